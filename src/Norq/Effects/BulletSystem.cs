using Engine.Entities;

namespace Norq;

/// <summary>Shots that are only seen flying: the hit comes when their time is over.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class BulletSystem : GameSystem
{
    public struct Bullet : IComponent, IEnableable
    {
        /// <summary>Seconds that it stays after its flight.</summary>
        public float fadeTime;
    }

    public struct BulletFire : IComponent, IEnableable
    {
        /// <summary>Seconds until the hit.</summary>
        public float time;
    }

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob, in LocalTransform transform) { }
}

using Engine.Entities;

namespace Norq;

/// <summary>Beams: they grow to their target, stay, and fade out.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class LaserSystem : GameSystem
{
    public struct Laser : IComponent
    {
        public float duration;
        /// <summary>Seconds since each began; the first is the largest number once the beam has arrived.</summary>
        public float fadeIn, fadeOut;
    }

    public struct LaserHit : IComponent
    {
        public Entity value;
    }

    public struct LaserFadeIn : IComponent, IEnableable;
    public struct LaserFadeOut : IComponent, IEnableable;

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob, in LocalTransform transform) { }
    public static void EnableLaserFadeOut(Entity e, in UnitEffectAtkBlobReference blob, CommandBuffer commands) { }
}

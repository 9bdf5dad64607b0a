using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Shots whose parts fly along curves.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class ProjectileSystem : GameSystem
{
    public struct Projectile : IComponent, IEnableable;
    public struct ProjectileFire : IComponent, IEnableable;
    public struct ProjectileArrived : IComponent, IEnableable;
    public struct ProjectileTrack : IComponent, IEnableable;

    public struct ProjectileHitPoint : IComponent
    {
        public Vector3 value;
    }

    public struct ProjectileHit : IComponent, IEnableable
    {
        /// <summary>Seconds since then.</summary>
        public float time;
    }

    public struct ProjectileChild : IComponent
    {
        public Entity parent;
        public ProjectilePhysics physics;
        public float time;
        public bool hit;
        /// <summary>How far along its curve, from 0 to 1.</summary>
        public float bezier;
    }

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob, in LocalTransform transform) { }
}

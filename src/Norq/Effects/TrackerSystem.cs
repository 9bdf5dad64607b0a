using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Missiles that look for their target by themselves.</summary>
[After<EffectSystemGroup>]
public sealed partial class TrackerSystem : GameSystem
{
    public struct Tracker : IComponent, IEnableable;
    public struct VisibleHitEffect : IComponent, IEnableable;

    public struct Fired : IComponent, IEnableable
    {
        public float flyTime;
    }

    public struct Hited : IComponent, IEnableable
    {
        /// <summary>Seconds since then.</summary>
        public float time;
    }

    public struct Missing : IComponent, IEnableable
    {
        /// <summary>Seconds since then.</summary>
        public float time;
    }

    public struct TrackerChild : IComponent
    {
        public Entity parent;
        public TrackerConfiguration config;
        public Vector3 velocity, position;
        public Quaternion rotation;
        public bool hited;
        /// <summary>It has come to its target's side and flies straight at it.</summary>
        public bool directly;
    }

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob, in LocalTransform transform) { }
}

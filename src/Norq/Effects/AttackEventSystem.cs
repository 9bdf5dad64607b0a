using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Collects hits, makes them count and tells of them, one frame later.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class AttackEventSystem : GameSystem
{
    /// <summary>Somebody wants to be heard, or, without a label, to be silent.</summary>
    public struct SoundEffectEvent : IComponent
    {
        public Entity emitter;
        public Vector3 translation;
        public Handle<AssetLabel> label;
        public UnitData.Animation animation;
    }

    public struct Delay : IComponent, IEnableable
    {
        /// <summary>Seconds until the event counts.</summary>
        public float time;
    }

    public static Entity Hit(CommandBuffer commands, Entity emitter, Entity receiver, Vector3 translation, UnitData.Animation animation, float value, bool sputtering) => Entity.Null;
    public static Entity SoundEffects(CommandBuffer commands, Entity emitter, Vector3 translation, Handle<AssetLabel> label, UnitData.Animation kind) => Entity.Null;
    public static Entity StopSoundEffects(CommandBuffer commands, Entity emitter) => Entity.Null;
    public static Entity WithDelay(CommandBuffer commands, Entity e, float duration) => e;
}

using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Pictures that are there at once and for a while.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class OneShotEffectSystem : GameSystem
{
    public struct DestroyAfter : IComponent
    {
        /// <summary>Seconds left.</summary>
        public float duration;
    }

    public struct DestroyAfterInvisible : IComponent;

    public static Entity Play(CommandBuffer commands, Entity template, Vector3 translation, Quaternion rotation, float scale) => Entity.Null;
    public static void WithLifetime(CommandBuffer commands, Entity fx, float duration) { }

    /// <summary>Ends when it goes out of sight.</summary>
    public static void WithBounds(CommandBuffer commands, Entity fx, Vector3 center, float radius) { }
}

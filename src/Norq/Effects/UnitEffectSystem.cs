using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Effects whose parts follow a unit's bones.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class UnitEffectSystem : GameSystem
{
    public struct UnitEffectFollowUnit : IComponent, IEnableable
    {
        /// <summary>1 for every frame, 0 for one.</summary>
        public int always;
    }

    public struct UnitEffectBindSceneObject : IComponent, IEnableable;

    public struct UnitEffectDestroyAfterFallback : IComponent;

    public struct UnitEffectNode : IComponent
    {
        public UnitEffectNodeBlob blob;
    }

    public static Entity Create(CommandBuffer commands, Entity emitter, UnitEffectTemplateBlob effect, in LocalTransform transform) =>
        Create(commands, emitter, effect, transform.Position, transform.Rotation, transform.Scale);
    public static Entity Create(CommandBuffer commands, Entity emitter, UnitEffectTemplateBlob effect, Vector3 position, Quaternion rotation, float scale = 1) => Entity.Null;
    public static void WithFollow(CommandBuffer commands, Entity fx, UnitEffectTranslateType type) { }

    /// <summary>Ends once it is out of sight, or its unit too far away to show attacks.</summary>
    public static void DestroyAfterFallback(CommandBuffer commands, Entity fx) { }
}

public struct UnitEffectEmitter : IComponent
{
    public Entity value;
}

/// <summary>The effect's parts, in the order of its template.</summary>
public struct UnitEffectChild : IBufferElement, ICleanup
{
    public Entity value;
}

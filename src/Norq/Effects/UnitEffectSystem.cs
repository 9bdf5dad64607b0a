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
    public static Entity Create(CommandBuffer commands, Entity emitter, UnitEffectTemplateBlob effect, Vector3 position, Quaternion rotation, float scale = 1)
    {
        Entity fx = EffectSystem.Play(commands, effect.template, position, rotation, scale);
        commands.Add(fx, new UnitEffectEmitter { value = emitter });
        commands.Add(fx, new UnitEffectFollowUnit());
        WithFollow(commands, fx, effect.translateType);
        commands.Add<UnitEffectBindSceneObject>(fx);
        commands.SetEnabled<UnitEffectBindSceneObject>(fx, false);
        commands.AddBuffer<UnitEffectChild>(fx);
        foreach (UnitEffectNodeBlob node in effect.nodes)
        {
            Entity child = commands.Create();
            Matrix4x4 unit = new LocalTransform(position, rotation, node.ignoreScale ? 1 : scale).ToMatrix();
            commands.Add(child, LocalTransform.FromMatrix(unit * node.localToParent));
            commands.Add(child, new UnitEffectNode { blob = node });
            commands.Append(fx, new UnitEffectChild { value = child });
        }
        EffectSystem.WithDelay(commands, fx, effect.delay);
        return fx;
    }

    public static void WithFollow(CommandBuffer commands, Entity fx, UnitEffectTranslateType type)
    {
        commands.Set(fx, new UnitEffectFollowUnit { always = type == UnitEffectTranslateType.Follow ? 1 : 0 });
        commands.SetEnabled<UnitEffectFollowUnit>(fx, type != UnitEffectTranslateType.None);
    }

    /// <summary>Ends once it is out of sight, or its unit too far away to show attacks.</summary>
    public static void DestroyAfterFallback(CommandBuffer commands, Entity fx) => commands.Add<UnitEffectDestroyAfterFallback>(fx);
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

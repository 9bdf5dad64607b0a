using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Updates effects whose parts can follow a unit's bones.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class UnitEffectSystem : GameSystem
{
    public struct UnitEffectFollowUnit : IComponent, IEnableable
    {
        /// <summary>1 if the effect keeps moving with its unit; 0 if it is moved to the unit once and then stays there.</summary>
        public int always;
    }

    /// <summary>Enabled while the effect's nodes move the children of its scene object.</summary>
    public struct UnitEffectBindSceneObject : IComponent, IEnableable;

    public struct UnitEffectDestroyAfterFallback : IComponent;

    public struct UnitEffectNode : IComponent
    {
        public UnitEffectNodeBlob blob;
    }

    /// <summary>
    /// The components that every effect of this system has. Creating the effect with all of them saves time, see
    /// <see cref="EffectSystem.Play"/>.
    /// </summary>
    public static readonly EntityKind Kind = EffectSystem.Kind
        .With(typeof(UnitEffectEmitter), typeof(UnitEffectFollowUnit), typeof(UnitEffectChild))
        .WithDisabled(typeof(UnitEffectBindSceneObject));

    /// <summary>The components that each node of an effect has.</summary>
    public static readonly EntityKind NodeKind = new(typeof(LocalTransform), typeof(UnitEffectNode));

    public static Entity Create(CommandBuffer commands, Entity emitter, UnitEffectTemplateBlob effect, in LocalTransform transform,
        EntityKind? kind = null, EntityKind? nodeKind = null) =>
        Create(commands, emitter, effect, transform.Position, transform.Rotation, transform.Scale, kind, nodeKind);
    public static Entity Create(CommandBuffer commands, Entity emitter, UnitEffectTemplateBlob effect,
        Vector3 position, Quaternion rotation, float scale = 1, EntityKind? kind = null, EntityKind? nodeKind = null)
    {
        // Creates all nodes before the effect, so that the commands for the effect are consecutive. Consecutive commands for one entity are
        // executed together, which is faster.
        int count = effect.nodes.Length;
        Span<UnitEffectChild> children = count <= 16 ? stackalloc UnitEffectChild[count] : new UnitEffectChild[count];
        for (int i = 0; i < count; i++)
        {
            UnitEffectNodeBlob node = effect.nodes[i];
            Matrix4x4 unit = new LocalTransform(position, rotation, node.ignoreScale ? 1 : scale).ToMatrix();
            children[i].value = commands.Create(nodeKind ?? NodeKind);
            commands.Set(children[i].value, LocalTransform.FromMatrix(unit * node.localToParent));
            commands.Set(children[i].value, new UnitEffectNode { blob = node });
        }
        Entity fx = EffectSystem.Play(commands, effect.template, position, rotation, scale, kind ?? Kind);
        commands.Set(fx, new UnitEffectEmitter { value = emitter });
        WithFollow(commands, fx, effect.translateType);
        commands.AddBuffer<UnitEffectChild>(fx, children);
        EffectSystem.WithDelay(commands, fx, effect.delay);
        return fx;
    }

    public static void WithFollow(CommandBuffer commands, Entity fx, UnitEffectTranslateType type)
    {
        commands.Set(fx, new UnitEffectFollowUnit { always = type == UnitEffectTranslateType.Follow ? 1 : 0 });
        commands.SetEnabled<UnitEffectFollowUnit>(fx, type != UnitEffectTranslateType.None);
    }

    /// <summary>
    /// Makes the effect end early if it is out of view, or if its unit isn't allowed to show attack effects. Only checked while the effect
    /// has a scene object.
    /// </summary>
    public static void DestroyAfterFallback(CommandBuffer commands, Entity fx) => commands.Add<UnitEffectDestroyAfterFallback>(fx);

    public static Query GetUnitEffectQuery(GameSystem system) => system.World.Query().All<UnitEffectEmitter>().Build();

    /// <summary>Returns a node's matrix relative to its unit, in the unit's current pose.</summary>
    public static Matrix4x4 GetEffectNodeLocalToObjectMatrix(in Unit unit, in GPUAnimationController controller, in UnitEffectNode node) =>
        node.blob.boneIndex >= 0
            ? GPUAnimationSystem.BlendAnimationMatrix(unit.animation.Value, controller, node.blob.boneIndex) * node.blob.localToParent
            : node.blob.localToParent;
}

public struct UnitEffectEmitter : IComponent
{
    public Entity value;
}

/// <summary>A node of an effect. The nodes have the same order as in the effect's template.</summary>
public struct UnitEffectChild : IBufferElement, ICleanup
{
    public Entity value;
}

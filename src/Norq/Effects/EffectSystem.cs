using System;
using System.Diagnostics.CodeAnalysis;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Plays effects. Each effect is an entity, which has a scene object while it is shown.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class EffectSystem : GameSystem
{
    public struct Effect : IComponent
    {
        /// <summary>
        /// Entity of the effect's template. If it is the null entity, this isn't an effect, but a request to end effects,
        /// see <see cref="RemoveFromContainer"/>.
        /// </summary>
        public Entity template;
    }

    public struct EffectDestroyAfter : IComponent
    {
        /// <summary>Seconds until the effect ends. Not counted down during an <see cref="EffectDelay"/>.</summary>
        public float time;
    }

    /// <summary>Disabled until the system has processed the new effect.</summary>
    public struct EffectState : IComponent, ICleanup, IEnableable
    {
        /// <summary>Entity of the effect's scene object; the null entity while there is none.</summary>
        public Entity instance;
    }

    /// <summary>
    /// Binds an effect to a container, which is another entity, such as a unit. The effect ends when that entity is destroyed.
    /// </summary>
    public struct EffectBinderState : IComponent, ICleanup
    {
        public int id;
        public Entity container;
        /// <summary>Maximum number of effects with the same id in one container.</summary>
        public int maxSameCount;
        /// <summary>Sort key that is higher for effects that were bound later. Comparable across threads.</summary>
        internal (long piece, long call) order;

        internal readonly bool IsBefore((long, long) other) => order.CompareTo(other) < 0;
    }

    [ThreadStatic] static long t_calls;

    /// <summary>The components that every effect has.</summary>
    public static readonly EntityKind Kind = new EntityKind(typeof(LocalTransform), typeof(LocalToWorld), typeof(Effect))
        .WithDisabled(typeof(EffectState));

    /// <param name="kind">
    /// The effect's components; null for <see cref="Kind"/>. Including further components is faster than adding them later, but the caller
    /// must set their values.
    /// </param>
    public static Entity Play(CommandBuffer commands, Entity template, Vector3 translation, Quaternion rotation, float scale,
        EntityKind? kind = null)
    {
        Entity fx = commands.Create(kind ?? Kind);
        var transform = new LocalTransform(translation, rotation, scale);
        commands.Set(fx, transform);
        commands.Set(fx, new LocalToWorld { Value = transform.ToMatrix() });
        commands.Set(fx, new Effect { template = template });
        return fx;
    }

    /// <summary>
    /// Shows the effect only while its centre is in view. Culling ignores the radius, which is only stored in
    /// <see cref="VisibilityBounds"/>.
    /// </summary>
    public static void WithBounds(CommandBuffer commands, Entity fx, Vector3 center, float radius)
    {
        commands.Add(fx, new Visibility());
        commands.Add(fx, new VisibilityBounds { translation = center, radius = radius });
    }

    /// <summary>
    /// Binds the effect to a container, which is another entity, such as a unit. The effect ends when that entity is destroyed or gets
    /// another effect with this id.
    /// </summary>
    public static void WithContainer(CommandBuffer commands, Entity fx, Entity container, int id) =>
        WithContainerMulti(commands, fx, container, id, 1);
    public static void WithContainerMulti(CommandBuffer commands, Entity fx, Entity container, int id, int maxSameCount) =>
        commands.Add(fx, new EffectBinderState
        {
            id = id, container = container, maxSameCount = maxSameCount, order = (Worker.Sequence, ++t_calls),
        });

    public static void WithDelay(CommandBuffer commands, Entity fx, float delay)
    {
        if (delay > 0) commands.Add(fx, new EffectDelay { time = delay });
    }

    public static void WithLifeTime(CommandBuffer commands, Entity fx, float duration) =>
        commands.Add(fx, new EffectDestroyAfter { time = duration });

    /// <summary>Ends all effects with this id that are bound to the given container.</summary>
    public static Entity RemoveFromContainer(CommandBuffer commands, Entity container, int id)
    {
        Entity request = commands.Create();
        commands.Add(request, new Effect());
        WithContainerMulti(commands, request, container, id, 0);
        return request;
    }

    /// <summary>Returns false while the effect has no scene object.</summary>
    public static bool TryGetInstanceSceneObject(World world, Entity fx, [NotNullWhen(true)] out SceneObject? instance)
    {
        instance = null;
        return world.TryGet(fx, out EffectState state) && TemplateEntitySystem.TryGetInstance(world, state.instance, out instance);
    }
}

public struct EffectDelay : IComponent
{
    /// <summary>Seconds until the effect starts.</summary>
    public float time;
}

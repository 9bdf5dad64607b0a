using System;
using System.Diagnostics.CodeAnalysis;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Effects are entities first and pictures only while somebody sees them.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class EffectSystem : GameSystem
{
    public struct Effect : IComponent
    {
        /// <summary>What it looks like. The null entity asks to remove others.</summary>
        public Entity template;
    }

    public struct EffectDestroyAfter : IComponent
    {
        /// <summary>Seconds left.</summary>
        public float time;
    }

    /// <summary>Off until the effect has been seen here for the first time.</summary>
    public struct EffectState : IComponent, ICleanup, IEnableable
    {
        /// <summary>The picture, the null entity while there is none.</summary>
        public Entity instance;
    }

    public struct EffectBinderState : IComponent, ICleanup
    {
        public int id;
        public Entity container;
        /// <summary>How many of its id the container keeps.</summary>
        public int maxSameCount;
        /// <summary>
        /// Later calls have higher numbers, whatever threads they come from: that of the piece of work, and the call's own in it.
        /// </summary>
        internal (long piece, long call) turn;

        internal readonly bool IsBefore((long, long) other) => turn.CompareTo(other) < 0;
    }

    [ThreadStatic] static long t_calls;

    /// <summary>What every effect has.</summary>
    public static readonly EntityKind Kind = new EntityKind(typeof(LocalTransform), typeof(LocalToWorld), typeof(Effect))
        .WithOff(typeof(EffectState));

    /// <param name="kind">One with all that is added afterwards saves time; what it names must be added then.</param>
    public static Entity Play(CommandBuffer commands, Entity template, Vector3 translation, Quaternion rotation, float scale,
        EntityKind? kind = null)
    {
        Entity fx = commands.Create(kind ?? Kind);
        var place = new LocalTransform(translation, rotation, scale);
        commands.Set(fx, place);
        commands.Set(fx, new LocalToWorld { Value = place.ToMatrix() });
        commands.Set(fx, new Effect { template = template });
        return fx;
    }

    /// <summary>It is a picture only while its middle is in view.</summary>
    public static void WithBounds(CommandBuffer commands, Entity fx, Vector3 center, float radius)
    {
        commands.Add(fx, new Visibility());
        commands.Add(fx, new VisibilityBounds { translation = center, radius = radius });
    }

    /// <summary>Ends with the container, or when that gets another one of this id.</summary>
    public static void WithContainer(CommandBuffer commands, Entity fx, Entity container, int id) =>
        WithContainerMulti(commands, fx, container, id, 1);
    public static void WithContainerMulti(CommandBuffer commands, Entity fx, Entity container, int id, int maxSameCount) =>
        commands.Add(fx, new EffectBinderState
        {
            id = id, container = container, maxSameCount = maxSameCount, turn = (Worker.Sequence, ++t_calls),
        });

    public static void WithDelay(CommandBuffer commands, Entity fx, float delay)
    {
        if (delay > 0) commands.Add(fx, new EffectDelay { time = delay });
    }

    public static void WithLifeTime(CommandBuffer commands, Entity fx, float duration) =>
        commands.Add(fx, new EffectDestroyAfter { time = duration });

    /// <summary>Ends all that have this id.</summary>
    public static Entity RemoveFromContainer(CommandBuffer commands, Entity container, int id)
    {
        Entity request = commands.Create();
        commands.Add(request, new Effect());
        WithContainerMulti(commands, request, container, id, 0);
        return request;
    }

    /// <summary>False while nobody sees the effect, and until its picture is made.</summary>
    public static bool TryGetInstanceSceneObject(World world, Entity fx, [NotNullWhen(true)] out SceneObject? instance)
    {
        instance = null;
        return world.TryGet(fx, out EffectState state) && TemplateEntitySystem.TryGetInstance(world, state.instance, out instance);
    }
}

public struct EffectDelay : IComponent
{
    /// <summary>Seconds until it starts.</summary>
    public float time;
}

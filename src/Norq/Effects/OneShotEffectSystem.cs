using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Plays effects, and ends them after their lifetime or when they leave the view.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class OneShotEffectSystem : GameSystem
{
    public struct DestroyAfter : IComponent
    {
        /// <summary>Seconds until the effect ends.</summary>
        public float duration;
    }

    public struct DestroyAfterInvisible : IComponent;

    Query _timed = null!, _culled = null!;
    BeginSimulation _begin = null!;

    /// <summary>
    /// Plays an effect. Call <see cref="WithLifetime"/> or <see cref="WithBounds"/> to end it automatically; otherwise the caller must
    /// destroy it.
    /// </summary>
    public static Entity Play(CommandBuffer commands, Entity template, Vector3 translation, Quaternion rotation, float scale) =>
        TemplateEntitySystem.Instantiate(commands, template, translation, rotation, scale, once: false);

    public static void WithLifetime(CommandBuffer commands, Entity fx, float duration) =>
        commands.Add(fx, new DestroyAfter { duration = duration });

    /// <summary>
    /// Ends the effect when its centre is out of view. Culling ignores the radius, which is only stored in <see cref="VisibilityBounds"/>.
    /// </summary>
    public static void WithBounds(CommandBuffer commands, Entity fx, Vector3 center, float radius)
    {
        commands.Add(fx, new Visibility { value = true });
        commands.Add(fx, new VisibilityBounds { translation = center, radius = radius });
        commands.Add<DestroyAfterInvisible>(fx);
    }

    protected override void OnCreate()
    {
        _begin = World.System<BeginSimulation>();
        _timed = World.Query().All<DestroyAfter>().Build();
        _culled = World.Query().All<Visibility, DestroyAfterInvisible>().Build();
    }

    protected override void OnUpdate()
    {
        CommandBuffer commands = _begin.CreateBuffer();
        Dependency = _timed.Schedule(new EndInTime { commands = commands, deltaTime = DeltaTime });
        Dependency = _culled.Schedule(new EndInvisible { commands = commands }, Dependency);
    }

    struct EndInTime : IChunkJob
    {
        public CommandBuffer commands;
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            Span<DestroyAfter> left = chunk.Write<DestroyAfter>();
            foreach (int i in chunk)
            {
                left[i].duration -= deltaTime;
                if (!(left[i].duration > 0)) commands.Destroy(ids[i]);
            }
        }
    }

    struct EndInvisible : IChunkJob
    {
        public CommandBuffer commands;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<Visibility> visibility = chunk.Read<Visibility>();
            foreach (int i in chunk)
                if (!visibility[i].value) commands.Destroy(ids[i]);
        }
    }
}

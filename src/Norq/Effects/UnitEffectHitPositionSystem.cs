using System;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Finds the points where shots land, and can update them when the target moves.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class UnitEffectHitPositionSystem : GameSystem
{
    public struct GetUnitEffectHitPoint : IComponent
    {
        public Entity tar;
        public bool rotateChildrenToTar;
    }

    /// <summary>Enabled on a shot while the system must still calculate where the shot lands.</summary>
    public struct UpdateUnitEffectHitPoint : IComponent, IEnableable;

    public struct FollowUnitEffectHitPoint : IComponent, IEnableable
    {
        /// <summary>Earlier positions of the shot and its target, to detect when they have moved.</summary>
        public Vector3 lsource, ldestination;
    }

    Query _following = null!, _requests = null!;
    EndSimulation _barrier = null!;

    /// <summary>Adds the components with which this system finds a shot's landing points.</summary>
    public static EntityKind With(EntityKind kind) =>
        kind.With(typeof(GetUnitEffectHitPoint), typeof(UpdateUnitEffectHitPoint), typeof(FollowUnitEffectHitPoint),
            typeof(UnitEffectHitPointBuffer)).WithDisabled(typeof(UnitEffectHitInfo));

    /// <summary>
    /// Requests the landing points of a shot. They are calculated again when the target or the shot has moved, unless
    /// <see cref="SetFollowEnabled"/> prevents this.
    /// </summary>
    public static void WithHitPosition(CommandBuffer commands, Entity fx, Entity tar, bool rotateChildrenToTar) =>
        commands.Set(fx, new GetUnitEffectHitPoint { tar = tar, rotateChildrenToTar = rotateChildrenToTar });

    public static void SetFollowEnabled(CommandBuffer commands, Entity fx, bool enabled) =>
        commands.SetEnabled<FollowUnitEffectHitPoint>(fx, enabled);

    protected override void OnCreate()
    {
        _barrier = World.System<EndSimulation>();
        _following = World.Query().All<LocalTransform, GetUnitEffectHitPoint, FollowUnitEffectHitPoint>().Build();
        _requests = World.Query().All<UnitEffectChild, GetUnitEffectHitPoint, UpdateUnitEffectHitPoint, UnitEffectHitPointBuffer>()
            .Present<UnitEffectHitInfo>().Absent<Parent, EffectDelay>().Build();
    }

    /// <summary>Calculates the landing points of new shots, and updates them when a shot or its target has moved.</summary>
    protected override void OnUpdate()
    {
        // Both jobs need the same command buffer, so that the second job can cancel requests of the first job that are no longer needed.
        CommandBuffer commands = _barrier.CreateBuffer();
        Dependency = _following.Schedule(new FollowHitPoint { entities = World.Entities, commands = commands });
        if (_requests.IsEmpty) return;
        ThreadRandom randoms = World.Singleton<GlobalThreadRandom>().Value;
        Dependency = _requests.Schedule(new GetHitPoint { entities = World.Entities, commands = commands, randoms = randoms }, Dependency);
    }

    public struct FollowHitPoint : IChunkJob
    {
        /// <summary>Squared distance below which a position counts as unchanged.</summary>
        const float MOVED_SQ = 1e-4f;

        public EntityRows entities;
        public CommandBuffer commands;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<LocalTransform> transforms = chunk.Read<LocalTransform>();
            ReadOnlySpan<GetUnitEffectHitPoint> requests = chunk.Read<GetUnitEffectHitPoint>();
            Span<FollowUnitEffectHitPoint> followed = chunk.Write<FollowUnitEffectHitPoint>();
            foreach (int i in chunk)
            {
                if (!entities[requests[i].tar].TryGet(out LocalTransform target)) continue;
                ref FollowUnitEffectHitPoint last = ref followed[i];
                bool isUnchanged = (last.ldestination - target.Position).sqrMagnitude < MOVED_SQ
                    && (last.lsource - transforms[i].Position).sqrMagnitude < MOVED_SQ;
                if (isUnchanged) continue;
                last.lsource = transforms[i].Position;
                last.ldestination = target.Position;
                commands.SetEnabled<UpdateUnitEffectHitPoint>(chunk.Entities[i], true);
            }
        }
    }
}

/// <summary>The target of a shot. Disabled until the landing points are known.</summary>
public struct UnitEffectHitInfo : IComponent, IEnableable
{
    public Entity aim;
    public Vector3 aimCenterPos, source;
    public bool isShield;
    public float shieldScale;
}

/// <summary>The points where a shot may land.</summary>
[InlineArray(Unit.CALCULATE_HIT_POINT_COUNT)]
public struct UnitEffectHitPointBuffer : IComponent
{
    UnitEffectHitPoint _first;
}

/// <summary>Where a shot lands if it hits the target itself, and where it lands if it hits the target's shield.</summary>
public struct UnitEffectHitPoint
{
    public Vector3 destination, shieldDestination;
}

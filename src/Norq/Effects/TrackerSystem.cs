using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Moves homing missiles. A shot normally hits when the first of its missiles arrives, and misses if none arrives in time.
/// </summary>
[After<EffectSystemGroup>]
public sealed partial class TrackerSystem : GameSystem
{
    /// <summary>Marks a shot that consists of homing missiles. Disabled until the shot is launched.</summary>
    public struct Tracker : IComponent, IEnableable;

    public struct TrackerChild : IComponent
    {
        /// <summary>The shot that the missile belongs to; the null entity until the missile is launched.</summary>
        public Entity parent;
        public TrackerConfiguration config;
        public Vector3 velocity, position;
        public Quaternion rotation;
        public bool hited;
        /// <summary>Whether the missile has flown past its target. It then turns back towards the target.</summary>
        public bool directly;
    }

    /// <summary>Seconds of flight after which a shot counts as missed.</summary>
    const float MISSING_TIME = 3;
    /// <summary>
    /// Distances to the target at launch. At MIN_DISTANCE, a missile starts straight towards the target; at MAX_DISTANCE, it starts in its
    /// configured direction.
    /// </summary>
    const float MIN_DISTANCE = 1, MAX_DISTANCE = 2.5f;

    static readonly EntityKind s_kind = AttackShot.FlyingKind.WithDisabled(typeof(Tracker));
    static readonly EntityKind s_missile = UnitEffectSystem.NodeKind.With(typeof(TrackerChild));

    FlyingShots<Tracker> _shots = null!;
    Query _any = null!, _aimed = null!, _missiles = null!, _flying = null!;
    EndSimulation _barrier = null!;
    BeginSimulation _destroyBarrier = null!;

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob,
        in LocalTransform transform)
    {
        AttackShot.CreateSource(commands, emitter, blob, transform, "Tracker Source");
        AttackShot.TryCreate(commands, emitter, aim, blob, transform, s_kind, "Tracker", out _, partKind: s_missile);
    }

    protected override void OnCreate()
    {
        _barrier = World.System<EndSimulation>();
        _destroyBarrier = World.System<BeginSimulation>();
        _shots = new FlyingShots<Tracker>(World, "Tracker Hit");
        _any = World.Query().Present<Tracker>().Build();
        _aimed = World.Query().All<UnitEffectHitInfo>().Disabled<Tracker>().Absent<EffectDelay>().Build();
        _missiles = World.Query().All<TrackerChild>().Build();
        _flying = World.Query().All<Tracker>().Disabled<AttackShot.Landed>().Build();
    }

    protected override void OnUpdate()
    {
        if (_any.IsEmpty) return;
        _shots.Arrive(_barrier.CreateBuffer());
        _shots.Fade(_destroyBarrier.CreateBuffer(), DeltaTime);
        // The calls below detect landings, which the calls above process in the next frame.
        var update = new UpdateTrackerChild { entities = World.Entities, deltaTime = DeltaTime, time = World.ElapsedTime };
        _missiles.ScheduleParallel(update).Complete();
        CheckArrivals();
        _shots.Fire();
        Launch(); // launched missiles move from the next frame on
    }

    /// <summary>
    /// Launches the missiles of new shots. Shots that have no missiles, or whose attacker no longer exists, land immediately.
    /// </summary>
    void Launch()
    {
        foreach (Chunk chunk in _aimed)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<LocalTransform> transforms = chunk.Read<LocalTransform>();
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            foreach (int i in chunk)
            {
                Buffer<UnitEffectChild> missiles = chunk.Buffer<UnitEffectChild>(i);
                if (missiles.Length > 0 && attacks[i].Validate(World.Everything)
                    && AttackShot.TryGetDestination(World.Entities, ids[i], out Vector3 destination, out _))
                {
                    TrackerConfiguration config = attacks[i].GetUnitAtkEffectBlob().trackerConfig;
                    foreach (ref UnitEffectChild missile in missiles)
                    {
                        if (!World.Has<TrackerChild>(missile.value)) continue;
                        Vector3 start = World.Get<LocalTransform>(missile.value).Position;
                        Vector3 heading = HeadingFrom(start, destination, transforms[i].Rotation * config.forward);
                        World.Get<TrackerChild>(missile.value) = new TrackerChild
                        {
                            parent = ids[i], config = config, velocity = heading * config.velocity,
                            position = start, rotation = EffectUtils.LookRotation(heading),
                        };
                    }
                }
                else chunk.SetEnabled<AttackShot.Landed>(i, true);
                chunk.SetEnabled<Tracker>(i, true);
            }
        }
    }

    /// <summary>
    /// Returns a missile's initial direction: straight towards the target if the target is <see cref="MIN_DISTANCE"/> away, forward if it
    /// is <see cref="MAX_DISTANCE"/> away, and interpolated or extrapolated for other distances.
    /// </summary>
    internal static Vector3 HeadingFrom(Vector3 start, Vector3 destination, Vector3 forward)
    {
        Vector3 toTarget = destination - start, straight = toTarget.normalized;
        return straight + (forward - straight) * ((toTarget.magnitude - MIN_DISTANCE) / (MAX_DISTANCE - MIN_DISTANCE));
    }

    /// <summary>
    /// Marks shots as landed when their first missile has arrived, or after <see cref="MISSING_TIME"/> without an arrival.
    /// </summary>
    void CheckArrivals()
    {
        foreach (Chunk chunk in _flying)
        {
            Span<AttackShot.Fired> flights = chunk.Write<AttackShot.Fired>();
            foreach (int i in chunk)
            {
                flights[i].time += DeltaTime;
                bool hasHit = HasArrived(chunk.Buffer<UnitEffectChild>(i));
                if (!hasHit && flights[i].time < MISSING_TIME) continue;
                chunk.SetEnabled<AttackShot.Landed>(i, true);
                if (!hasHit) chunk.SetEnabled<AttackShot.Pending>(i, false);
            }
        }
    }

    bool HasArrived(Buffer<UnitEffectChild> missiles)
    {
        foreach (ref UnitEffectChild missile in missiles)
            if (World.TryGet(missile.value, out TrackerChild own) && own.hited) return true;
        return false;
    }
}

using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Moves projectiles along curves, and lets them follow a target that moves away. A shot normally hits when its first projectile arrives.
/// </summary>
[InGroup<EffectSystemGroup>]
public sealed partial class ProjectileSystem : GameSystem
{
    /// <summary>Marks a shot that consists of projectiles. Disabled until the shot is launched.</summary>
    public struct Projectile : IComponent, IEnableable;
    /// <summary>Enabled on a shot and on its projectiles when they leave their curves to follow the target.</summary>
    public struct ProjectileTrack : IComponent, IEnableable;

    /// <summary>The landing point of a shot, as calculated when its projectiles were launched.</summary>
    public struct ProjectileHitPoint : IComponent
    {
        public Vector3 value;
    }

    public struct ProjectileChild : IComponent
    {
        /// <summary>The shot that the projectile belongs to; the null entity until the projectile is launched.</summary>
        public Entity parent;
        public ProjectilePhysics physics;
        public float time;
        public bool hit;
        /// <summary>Progress along the curve, from 0 to 1.</summary>
        public float bezier;
    }

    /// <summary>
    /// A shot's projectiles leave their curves to follow the target if the landing point has moved by at least the square root of
    /// TRACK_DISTANCE_SQ. This is only checked once one of the projectiles has reached TRACK_PROGRESS.
    /// </summary>
    const float TRACK_PROGRESS = 0.5f, TRACK_DISTANCE_SQ = 0.05f;

    static readonly EntityKind s_kind = AttackShot.FlyingKind
        .With(typeof(EffectSystem.EffectBinderState), typeof(UnitEffectSystem.UnitEffectDestroyAfterFallback), typeof(ProjectileHitPoint))
        .WithDisabled(typeof(Projectile), typeof(ProjectileTrack));
    static readonly EntityKind s_projectile = UnitEffectSystem.NodeKind
        .With(typeof(ProjectileChild), typeof(ProjectileCurve), typeof(ProjectileCurvePoint)).WithDisabled(typeof(ProjectileTrack));

    FlyingShots<ProjectileHitPoint> _shots = null!;
    Query _any = null!, _aimed = null!, _curving = null!, _tracking = null!, _onCurves = null!, _onTrack = null!;
    EndSimulation _barrier = null!;
    BeginSimulation _destroyBarrier = null!;

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob,
        Vector3 position, Quaternion rotation, float scale) =>
        Create(commands, emitter, aim, blob, new LocalTransform(position, rotation, scale));

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob,
        in LocalTransform transform)
    {
        AttackShot.CreateSource(commands, emitter, blob, transform, "Projectile Source");
        if (!AttackShot.TryCreate(commands, emitter, aim, blob, transform, s_kind, "Projectile", out Entity fx, partKind: s_projectile))
            return;
        UnitEffectSystem.DestroyAfterFallback(commands, fx);
        EffectSystem.WithContainerMulti(commands, fx, emitter,
            Unit.EFFECT_ATTACK_TRAJECTORY + blob.index, Unit.EFFECT_SAME_ATTACK_MULTI_COUNT);
    }

    protected override void OnCreate()
    {
        _barrier = World.System<EndSimulation>();
        _destroyBarrier = World.System<BeginSimulation>();
        _shots = new FlyingShots<ProjectileHitPoint>(World, "Projectile Hit");
        _any = World.Query().All<ProjectileHitPoint>().Build();
        _aimed = World.Query().All<ProjectileHitPoint, UnitEffectHitInfo>().Disabled<Projectile>().Absent<EffectDelay>().Build();
        _curving = World.Query().All<ProjectileChild>().None<ProjectileTrack>().Build();
        _tracking = World.Query().All<ProjectileChild, ProjectileTrack>().Build();
        _onCurves = World.Query().All<Projectile, UnitEffectHitInfo>().None<ProjectileTrack>().Disabled<AttackShot.Landed>().Build();
        _onTrack = World.Query().All<Projectile, ProjectileTrack>().Disabled<AttackShot.Landed>().Build();
    }

    protected override void OnUpdate()
    {
        if (_any.IsEmpty) return;
        CommandBuffer commands = _barrier.CreateBuffer();
        _shots.Fire();
        _shots.Arrive(commands);
        _shots.Fade(_destroyBarrier.CreateBuffer(), DeltaTime);
        // The calls below detect landings, which the calls above process in the next frame.
        Fly();
        CheckCurves();
        CheckTracks();
    }

    /// <summary>Moves the projectiles in flight, then launches new ones, which move from the next frame on.</summary>
    void Fly()
    {
        JobHandle curved = _curving.ScheduleParallel(new UpdateProjectileChildrenAlongBezierCurve { deltaTime = DeltaTime });
        var track = new UpdateProjectileChildrenTrackTarget { entities = World.Entities, deltaTime = DeltaTime };
        JobHandle tracked = _tracking.ScheduleParallel(track, curved);
        if (_aimed.IsEmpty) tracked.Complete();
        else
        {
            var launch = new Instantiate
            {
                entities = World.Entities, living = World.Everything, randoms = World.Singleton<GlobalThreadRandom>().Value,
            };
            _aimed.ScheduleParallel(launch, tracked, batch: 1).Complete();
        }
    }

    /// <summary>
    /// Finds shots that have landed because a projectile has reached the end of its curve, and shots that have to follow their target.
    /// </summary>
    void CheckCurves()
    {
        foreach (Chunk chunk in _onCurves)
        {
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            ReadOnlySpan<UnitEffectHitInfo> hits = chunk.Read<UnitEffectHitInfo>();
            ReadOnlySpan<UnitEffectHitPointBuffer> points = chunk.Read<UnitEffectHitPointBuffer>();
            ReadOnlySpan<ProjectileHitPoint> goals = chunk.Read<ProjectileHitPoint>();
            foreach (int i in chunk)
            {
                Buffer<UnitEffectChild> projectiles = chunk.Buffer<UnitEffectChild>(i);
                float progress = 0;
                foreach (ref UnitEffectChild projectile in projectiles)
                    if (World.TryGet(projectile.value, out ProjectileChild flight)) progress = Maths.Max(progress, flight.bezier);
                if (progress >= 1) chunk.SetEnabled<AttackShot.Landed>(i, true);
                if (progress < TRACK_PROGRESS) continue;
                Vector3 goal = attacks[i].GetDestination(hits[i], points[i]);
                if ((goals[i].value - goal).sqrMagnitude < TRACK_DISTANCE_SQ) continue;
                foreach (ref UnitEffectChild projectile in projectiles) World.SetEnabled<ProjectileTrack>(projectile.value, true);
                chunk.SetEnabled<ProjectileTrack>(i, true);
            }
        }
    }

    void CheckTracks()
    {
        foreach (Chunk chunk in _onTrack)
            foreach (int i in chunk)
                foreach (ref UnitEffectChild projectile in chunk.Buffer<UnitEffectChild>(i))
                {
                    if (!World.TryGet(projectile.value, out ProjectileChild flight) || !flight.hit) continue;
                    chunk.SetEnabled<AttackShot.Landed>(i, true);
                    break;
                }
    }
}

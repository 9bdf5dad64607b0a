using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Shots whose parts fly along curves, and straight after a target that has moved away. The first part to arrive is the hit.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class ProjectileSystem : GameSystem
{
    // What has happened to a shot; each is off until then.
    public struct Projectile : IComponent, IEnableable;
    public struct ProjectileFire : IComponent, IEnableable;
    public struct ProjectileArrived : IComponent, IEnableable;
    /// <summary>Also on its parts: they leave their curves and follow the target.</summary>
    public struct ProjectileTrack : IComponent, IEnableable;

    public struct ProjectileHit : IComponent, IEnableable
    {
        /// <summary>Seconds since then.</summary>
        public float time;
    }

    /// <summary>Where the target was when the parts left.</summary>
    public struct ProjectileHitPoint : IComponent
    {
        public Vector3 value;
    }

    public struct ProjectileChild : IComponent
    {
        /// <summary>None until it flies.</summary>
        public Entity parent;
        public ProjectilePhysics physics;
        public float time;
        public bool hit;
        /// <summary>How far along its curve, from 0 to 1.</summary>
        public float bezier;
    }

    /// <summary>How far along its curve a part must be to leave it, and how far the target must have gone, squared.</summary>
    const float TRACK_PROGRESS = 0.5f, TRACK_DISTANCE_SQ = 0.05f;

    static readonly EntityKind s_kind = AttackShot.Kind.With(typeof(EffectSystem.EffectBinderState), typeof(UnitEffectSystem.UnitEffectDestroyAfterFallback), typeof(ProjectileHitPoint))
        .WithOff(typeof(Projectile), typeof(ProjectileFire), typeof(ProjectileHit), typeof(ProjectileArrived), typeof(ProjectileTrack));
    static readonly EntityKind s_part = UnitEffectSystem.NodeKind.With(typeof(ProjectileChild), typeof(ProjectileCurve), typeof(ProjectileCurvePoint)).WithOff(typeof(ProjectileTrack));

    Query _aimed = null!, _unfired = null!, _parts = null!, _curving = null!, _tracking = null!, _onCurves = null!, _onTrack = null!, _arriving = null!, _landed = null!;
    EndSimulation _barrier = null!;
    BeginSimulation _destroyBarrier = null!;

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob, Vector3 position, Quaternion rotation, float scale) =>
        Create(commands, emitter, aim, blob, new LocalTransform(position, rotation, scale));

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob, in LocalTransform transform)
    {
        AttackShot.CreateSource(commands, emitter, blob, transform, "Projectile Source");
        if (!AttackShot.TryCreate(commands, emitter, aim, blob, transform, s_kind, "Projectile", out Entity fx, partKind: s_part)) return;
        UnitEffectSystem.DestroyAfterFallback(commands, fx);
        EffectSystem.WithContainerMulti(commands, fx, emitter, Unit.EFFECT_ATTACK_TRAJECTORY + blob.index, Unit.EFFECT_SAME_ATTACK_MULTI_COUNT);
    }

    protected override void OnCreate()
    {
        _barrier = World.System<EndSimulation>();
        _destroyBarrier = World.System<BeginSimulation>();
        _aimed = World.Query().All<UnitEffectAtkBlobReference, UnitEffectChild, UnitEffectHitInfo, UnitEffectHitPointBuffer, ProjectileHitPoint>().Disabled<Projectile>().Absent<EffectDelay>().Build();
        _unfired = World.Query().All<UnitEffectChild>().Disabled<ProjectileFire>().Absent<EffectDelay>().Build();
        _parts = World.Query().All<ProjectileChild>().Build();
        _curving = World.Query().All<ProjectileChild, ProjectileCurve, ProjectileCurvePoint, LocalTransform>().None<ProjectileTrack>().Build();
        _tracking = World.Query().All<ProjectileChild, ProjectileTrack, LocalTransform>().Build();
        _onCurves = World.Query().All<Projectile, ProjectileHitPoint, UnitEffectChild>().All<UnitEffectAtkBlobReference, UnitEffectHitInfo, UnitEffectHitPointBuffer>()
            .None<ProjectileTrack>().Disabled<ProjectileHit>().Build();
        _onTrack = World.Query().All<Projectile, ProjectileTrack, UnitEffectChild>().Disabled<ProjectileHit>().Build();
        _arriving = World.Query().All<ProjectileHit, LocalTransform>().All<UnitEffectAtkBlobReference, UnitEffectHitInfo, UnitEffectHitPointBuffer>().Disabled<ProjectileArrived>().Build();
        _landed = World.Query().All<ProjectileHit, UnitEffectAtkBlobReference>().Build();
    }

    protected override void OnUpdate()
    {
        if (_aimed.IsEmpty && _unfired.IsEmpty && _parts.IsEmpty && _landed.IsEmpty) return;
        CommandBuffer commands = _barrier.CreateBuffer();
        Fire(commands);
        Fly(commands);
        CheckCurves(commands);
        CheckTracks(commands);
        Arrive(commands);
        End(_destroyBarrier.CreateBuffer());
    }

    void Fire(CommandBuffer commands)
    {
        foreach (Chunk chunk in _unfired)
            foreach (int i in chunk)
            {
                if (!EffectSystem.TryGetInstanceSceneObject(World, chunk.Entities[i], out SceneObject? picture)) continue;
                picture.GetComponent<UnitEffectProjectile>()?.Fire();
                commands.SetEnabled<ProjectileFire>(chunk.Entities[i], true);
            }
    }

    /// <summary>Those that leave now move from the next frame on.</summary>
    void Fly(CommandBuffer commands)
    {
        JobHandle curved = _curving.ScheduleParallel(new UpdateProjectileChildrenAlongBezierCurve { deltaTime = DeltaTime });
        JobHandle tracked = _tracking.ScheduleParallel(new UpdateProjecticleChildrenTrackTarget { others = World.Others, deltaTime = DeltaTime }, curved);
        if (_aimed.IsEmpty) tracked.Complete();
        else
        {
            var launch = new Instantiate { others = World.Others, living = World.Everything, randoms = World.Singleton<GlobalThreadRandom>().Value, commands = commands };
            _aimed.ScheduleParallel(launch, tracked, batch: 1).Complete();
        }
    }

    /// <summary>The part that is farthest decides.</summary>
    void CheckCurves(CommandBuffer commands)
    {
        foreach (Chunk chunk in _onCurves)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            ReadOnlySpan<UnitEffectHitInfo> hits = chunk.Read<UnitEffectHitInfo>();
            ReadOnlySpan<ProjectileHitPoint> goals = chunk.Read<ProjectileHitPoint>();
            foreach (int i in chunk)
            {
                Buffer<UnitEffectChild> parts = chunk.Buffer<UnitEffectChild>(i);
                float progress = 0;
                foreach (ref UnitEffectChild part in parts)
                    if (World.TryGet(part.value, out ProjectileChild flight)) progress = Maths.Max(progress, flight.bezier);
                if (progress >= 1) commands.SetEnabled<ProjectileHit>(ids[i], true);
                if (progress < TRACK_PROGRESS) continue;
                Vector3 goal = attacks[i].GetDestination(hits[i], chunk.Buffer<UnitEffectHitPointBuffer>(i), World.Others);
                if ((goals[i].value - goal).sqrMagnitude < TRACK_DISTANCE_SQ) continue;
                foreach (ref UnitEffectChild part in parts) commands.SetEnabled<ProjectileTrack>(part.value, true);
                commands.SetEnabled<ProjectileTrack>(ids[i], true);
            }
        }
    }

    void CheckTracks(CommandBuffer commands)
    {
        foreach (Chunk chunk in _onTrack)
            foreach (int i in chunk)
                foreach (ref UnitEffectChild part in chunk.Buffer<UnitEffectChild>(i))
                {
                    if (!World.TryGet(part.value, out ProjectileChild flight) || !flight.hit) continue;
                    commands.SetEnabled<ProjectileHit>(chunk.Entities[i], true);
                    break;
                }
    }

    void Arrive(CommandBuffer commands)
    {
        foreach (Chunk chunk in _arriving)
            foreach (int i in chunk)
            {
                Entity shot = chunk.Entities[i];
                if (!EffectSystem.TryGetInstanceSceneObject(World, shot, out SceneObject? picture)) continue;
                picture.GetComponent<UnitEffectProjectile>()?.Arrived();
                if (AttackShot.Hit(commands, World, shot, lifetime: true, out Entity fx)) commands.SetName(fx, "Projectile Hit");
                commands.SetEnabled<ProjectileArrived>(shot, true);
            }
    }

    /// <summary>Without who sent it, it ends with all else of that one.</summary>
    void End(CommandBuffer commands)
    {
        foreach (Chunk chunk in _landed)
        {
            Span<ProjectileHit> ages = chunk.Write<ProjectileHit>();
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            foreach (int i in chunk)
            {
                ages[i].time += DeltaTime;
                if (!attacks[i].Validate(World.Everything) || !(ages[i].time >= attacks[i].GetUnitAtkEffectBlob().trajectoryFadeTime)) continue;
                AttackShot.HitUnseen(commands, World, chunk.Entities[i]);
                commands.Destroy(chunk.Entities[i]);
            }
        }
    }
}

using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Missiles that find their target by themselves, or miss it. The first to arrive is the hit.</summary>
[After<EffectSystemGroup>]
public sealed partial class TrackerSystem : GameSystem
{
    // What has happened to a shot; each is off until then.
    public struct Tracker : IComponent, IEnableable;
    public struct VisibleHitEffect : IComponent, IEnableable;

    public struct Fired : IComponent, IEnableable
    {
        /// <summary>Seconds since then, or since the missiles left while there is no picture.</summary>
        public float flyTime;
    }

    public struct Hited : IComponent, IEnableable
    {
        /// <summary>Seconds since then.</summary>
        public float time;
    }

    public struct Missing : IComponent, IEnableable
    {
        /// <summary>Seconds since then.</summary>
        public float time;
    }

    public struct TrackerChild : IComponent
    {
        /// <summary>None until it flies.</summary>
        public Entity parent;
        public TrackerConfiguration config;
        public Vector3 velocity, position;
        public Quaternion rotation;
        public bool hited;
        /// <summary>It has come to its target's side and flies straight at it.</summary>
        public bool directly;
    }

    /// <summary>Seconds of flight after which a shot has missed.</summary>
    const float MISSING_TIME = 3;
    /// <summary>A missile leaves straight at a target that is so near, and along its own way when it is so far.</summary>
    const float MIN_DISTANCE = 1, MAX_DISTANCE = 2.5f;

    static readonly EntityKind s_kind = AttackShot.Kind.WithOff(typeof(Tracker), typeof(Fired), typeof(Hited), typeof(Missing), typeof(VisibleHitEffect));
    static readonly EntityKind s_missile = UnitEffectSystem.NodeKind.With(typeof(TrackerChild));

    Query _aimed = null!, _missiles = null!, _unfired = null!, _flying = null!, _arriving = null!, _landed = null!, _lost = null!;
    EndSimulation _barrier = null!;
    BeginSimulation _destroyBarrier = null!;

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob, in LocalTransform transform)
    {
        AttackShot.CreateSource(commands, emitter, blob, transform, "Tracker Source");
        AttackShot.TryCreate(commands, emitter, aim, blob, transform, s_kind, "Tracker", out _, partKind: s_missile);
    }

    protected override void OnCreate()
    {
        _barrier = World.System<EndSimulation>();
        _destroyBarrier = World.System<BeginSimulation>();
        _aimed = World.Query().All<UnitEffectAtkBlobReference, UnitEffectHitInfo, UnitEffectChild, UnitEffectHitPointBuffer>().All<LocalTransform>().Disabled<Tracker>().Absent<EffectDelay>().Build();
        _missiles = World.Query().All<TrackerChild, LocalTransform>().Build();
        _unfired = World.Query().All<Tracker, UnitEffectChild>().Disabled<Fired>().Absent<EffectDelay>().Build();
        _flying = World.Query().All<Tracker, UnitEffectChild>().Present<Fired>().Disabled<Hited>().Disabled<Missing>().Build();
        _arriving = World.Query().All<Tracker, Hited, LocalTransform>().All<UnitEffectAtkBlobReference, UnitEffectHitInfo, UnitEffectHitPointBuffer>().Disabled<VisibleHitEffect>().Build();
        _landed = World.Query().All<UnitEffectAtkBlobReference, Hited>().Build();
        _lost = World.Query().All<UnitEffectAtkBlobReference, Missing>().Build();
    }

    protected override void OnUpdate()
    {
        if (_aimed.IsEmpty && _missiles.IsEmpty && _flying.IsEmpty && _landed.IsEmpty && _lost.IsEmpty) return;
        CommandBuffer commands = _barrier.CreateBuffer();
        _missiles.ScheduleParallel(new UpdateTrackerChild { others = World.Others, deltaTime = DeltaTime, time = (float)World.ElapsedTime }).Complete();
        Launch(commands); // they move from the next frame on
        Fire(commands);
        Watch(commands);
        Arrive(commands);
        CommandBuffer endings = _destroyBarrier.CreateBuffer();
        EndLanded(endings);
        EndLost(endings);
    }

    /// <summary>Without missiles, or without who sent them, the shot is over.</summary>
    void Launch(CommandBuffer commands)
    {
        foreach (Chunk chunk in _aimed)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<LocalTransform> places = chunk.Read<LocalTransform>();
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            foreach (int i in chunk)
            {
                Buffer<UnitEffectChild> missiles = chunk.Buffer<UnitEffectChild>(i);
                if (missiles.Length > 0 && attacks[i].Validate(World.Everything) && AttackShot.TryGetDestination(World.Others, ids[i], out Vector3 destination, out _))
                {
                    TrackerConfiguration config = attacks[i].GetUnitAtkEffectBlob().trackerConfig;
                    foreach (ref UnitEffectChild missile in missiles)
                    {
                        if (!World.Has<TrackerChild>(missile.value)) continue;
                        Vector3 start = World.Get<LocalTransform>(missile.value).Position, heading = HeadingFrom(start, destination, places[i].Rotation * config.forward);
                        World.Get<TrackerChild>(missile.value) = new TrackerChild
                        {
                            parent = ids[i], config = config, velocity = heading * config.velocity, position = start, rotation = EffectUtils.LookRotation(heading),
                        };
                    }
                }
                else commands.SetEnabled<Hited>(ids[i], true);
                commands.SetEnabled<Tracker>(ids[i], true);
            }
        }
    }

    /// <summary>The nearer the target, the straighter. What is very near or far goes beyond either way.</summary>
    internal static Vector3 HeadingFrom(Vector3 start, Vector3 destination, Vector3 forward)
    {
        Vector3 way = destination - start, straight = way.normalized;
        return straight + (forward - straight) * ((way.magnitude - MIN_DISTANCE) / (MAX_DISTANCE - MIN_DISTANCE));
    }

    void Fire(CommandBuffer commands)
    {
        foreach (Chunk chunk in _unfired)
            foreach (int i in chunk)
            {
                if (!EffectSystem.TryGetInstanceSceneObject(World, chunk.Entities[i], out SceneObject? picture)) continue;
                picture.GetComponent<UnitEffectTracker>()?.Fire();
                commands.Set(chunk.Entities[i], new Fired());
                commands.SetEnabled<Fired>(chunk.Entities[i], true);
            }
    }

    /// <summary>For the first missile that arrives, and for the time when none will.</summary>
    void Watch(CommandBuffer commands)
    {
        foreach (Chunk chunk in _flying)
        {
            Span<Fired> flights = chunk.Write<Fired>();
            foreach (int i in chunk)
            {
                foreach (ref UnitEffectChild part in chunk.Buffer<UnitEffectChild>(i))
                {
                    if (!World.TryGet(part.value, out TrackerChild missile) || !missile.hited) continue;
                    commands.SetEnabled<Hited>(chunk.Entities[i], true);
                    break;
                }
                flights[i].flyTime += DeltaTime;
                if (flights[i].flyTime >= MISSING_TIME) commands.SetEnabled<Missing>(chunk.Entities[i], true);
            }
        }
    }

    void Arrive(CommandBuffer commands)
    {
        foreach (Chunk chunk in _arriving)
            foreach (int i in chunk)
            {
                Entity shot = chunk.Entities[i];
                if (!EffectSystem.TryGetInstanceSceneObject(World, shot, out SceneObject? picture)) continue;
                picture.GetComponent<UnitEffectTracker>()?.Arrived();
                if (AttackShot.Hit(commands, World, shot, lifetime: true, out Entity fx)) commands.SetName(fx, "Tracker Hit");
                commands.SetEnabled<VisibleHitEffect>(shot, true);
            }
    }

    void EndLanded(CommandBuffer commands)
    {
        foreach (Chunk chunk in _landed)
        {
            Span<Hited> ages = chunk.Write<Hited>();
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            foreach (int i in chunk)
            {
                ages[i].time += DeltaTime;
                if (!IsOver(attacks[i], ages[i].time)) continue;
                AttackShot.HitUnseen(commands, World, chunk.Entities[i]);
                commands.Destroy(chunk.Entities[i]);
            }
        }
    }

    /// <summary>They hit nobody.</summary>
    void EndLost(CommandBuffer commands)
    {
        foreach (Chunk chunk in _lost)
        {
            Span<Missing> ages = chunk.Write<Missing>();
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            foreach (int i in chunk)
            {
                ages[i].time += DeltaTime;
                if (IsOver(attacks[i], ages[i].time)) commands.Destroy(chunk.Entities[i]);
            }
        }
    }

    bool IsOver(in UnitEffectAtkBlobReference attack, float time) => !attack.Validate(World.Everything) || time >= attack.GetUnitAtkEffectBlob().trajectoryFadeTime;
}

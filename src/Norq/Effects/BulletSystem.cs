using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Shows bullets as particles, which are adjusted to the target's distance when the bullet is fired. The hit is recorded shortly before the
/// end of the flight.
/// </summary>
[InGroup<EffectSystemGroup>]
public sealed partial class BulletSystem : GameSystem
{
    /// <summary>Enabled until the bullet is fired.</summary>
    public struct Bullet : IComponent, IEnableable
    {
        /// <summary>Seconds that the bullet remains after its hit, in addition to the duration of its effect.</summary>
        public float fadeTime;
    }

    /// <summary>Enabled during the flight.</summary>
    public struct BulletFire : IComponent, IEnableable
    {
        /// <summary>Seconds until the hit. Negative before the flight, while the bullet waits for its scene object.</summary>
        public float time;
    }

    /// <summary>
    /// FLIGHT: flight time in seconds for bullets whose scene object has no <see cref="UnitEffectBullet"/>.
    /// EARLY: how many seconds before the end of the flight the hit is recorded.
    /// </summary>
    const float FLIGHT = 0.1f, EARLY = 0.06f;
    /// <summary>Maximum seconds that a bullet waits for its scene object.</summary>
    const float MAX_WAIT = 1;

    static readonly EntityKind s_kind = AttackShot.Kind
        .With(typeof(EffectSystem.EffectBinderState), typeof(UnitEffectSystem.UnitEffectDestroyAfterFallback), typeof(Bullet))
        .WithDisabled(typeof(BulletFire));

    Query _aimed = null!, _flying = null!;
    EndSimulation _barrier = null!;

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob,
        Vector3 position, Quaternion rotation, float scale) =>
        Create(commands, emitter, aim, blob, new LocalTransform(position, rotation, scale));

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob,
        in LocalTransform transform)
    {
        AttackShot.CreateSource(commands, emitter, blob, transform, "Bullet Source");
        if (!AttackShot.TryCreate(commands, emitter, aim, blob, transform, s_kind, "Bullet", out Entity fx, facesTarget: true)) return;
        UnitEffectSystem.DestroyAfterFallback(commands, fx);
        EffectSystem.WithContainerMulti(commands, fx, emitter,
            Unit.EFFECT_ATTACK_TRAJECTORY + blob.index, Unit.EFFECT_SAME_ATTACK_MULTI_COUNT);
        commands.Set(fx, new Bullet { fadeTime = blob.GetUnitAtkEffectBlob().trajectoryFadeTime });
    }

    protected override void OnCreate()
    {
        _barrier = World.System<EndSimulation>();
        _aimed = World.Query().All<LocalTransform, Bullet, UnitEffectHitInfo, UnitEffectAtkBlobReference>()
            .All<UnitEffectHitPointBuffer, UnitEffectChild>().Absent<Parent>().Build();
        _flying = World.Query().All<LocalTransform, BulletFire, UnitEffectHitInfo, UnitEffectAtkBlobReference>()
            .All<UnitEffectHitPointBuffer, UnitEffectChild>().Absent<Parent>().Build();
    }

    protected override void OnUpdate()
    {
        if (_aimed.IsEmpty && _flying.IsEmpty) return;
        CommandBuffer commands = _barrier.CreateBuffer();
        Launch(commands);
        Land(commands);
    }

    /// <summary>Fires bullets once they have a landing point and a scene object.</summary>
    void Launch(CommandBuffer commands)
    {
        foreach (Entity shot in _aimed.OneByOne())
        {
            if (!EffectSystem.TryGetInstanceSceneObject(World, shot, out SceneObject? instance))
            {
                if ((World.Get<BulletFire>(shot).time -= DeltaTime) > -MAX_WAIT) continue;
                AttackShot.HitWithoutEffect(commands, World, shot);
                commands.Destroy(shot);
                continue;
            }
            float flight = FLIGHT, after = World.Get<Bullet>(shot).fadeTime;
            if (instance.GetComponent<UnitEffect>() is { } effect) after += MathF.Max(effect.info.duration, 0);
            if (instance.GetComponent<UnitEffectBullet>() is { } view)
            {
                AttackShot.TryGetDestination(World.Entities, shot, out Vector3 destination, out _);
                flight = view.Modify(destination);
                if (view.info.flyTime > 0) flight = view.info.flyTime;
            }
            float fire = MathF.Max(flight - EARLY, 0);
            EffectSystem.WithLifeTime(commands, shot, fire + after);
            commands.SetEnabled<Bullet>(shot, false);
            commands.Set(shot, new BulletFire { time = fire });
            commands.SetEnabled<BulletFire>(shot, true);
        }
    }

    void Land(CommandBuffer commands)
    {
        foreach (Chunk chunk in _flying)
        {
            Span<BulletFire> fires = chunk.Write<BulletFire>();
            foreach (int i in chunk)
            {
                fires[i].time -= DeltaTime;
                if (fires[i].time > 0) continue;
                AttackShot.Hit(commands, World, chunk.Entities[i], lifetime: true, out _);
                commands.SetEnabled<BulletFire>(chunk.Entities[i], false);
            }
        }
    }
}

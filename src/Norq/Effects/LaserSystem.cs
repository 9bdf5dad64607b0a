using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Updates laser beams. A beam grows to its target, hits it once, follows it while the beam's unit attacks, and fades out.
/// A beam with a speed of 0 is drawn at full length, but never hits.
/// </summary>
[InGroup<EffectSystemGroup>]
public sealed partial class LaserSystem : GameSystem
{
    public struct Laser : IComponent
    {
        /// <summary>
        /// Seconds until the beam fades out. If the emitter has an animator, the end of its attack animation is used instead.
        /// </summary>
        public float duration;
        /// <summary>Seconds since the beam was fired (float.MaxValue once it has arrived), and since it began to fade out.</summary>
        public float fadeIn, fadeOut;
    }

    /// <summary>The hit effect of the beam.</summary>
    public struct LaserHit : IComponent
    {
        public Entity value;
    }

    /// <summary>Enabled while the beam grows to its target.</summary>
    public struct LaserFadeIn : IComponent, IEnableable;
    /// <summary>Enabled when the beam starts to fade out.</summary>
    public struct LaserFadeOut : IComponent, IEnableable;

    const float ARRIVED = float.MaxValue;
    /// <summary>Duration of the fade-out in seconds, for beams that have neither a fade-out animation nor a speed.</summary>
    const float FADE_OUT = 0.1f;

    static readonly EntityKind s_kind = AttackShot.Kind
        .With(typeof(EffectSystem.EffectBinderState), typeof(Laser), typeof(LaserHit), typeof(LaserFadeIn))
        .WithDisabled(typeof(LaserFadeOut));

    Query _fadingIn = null!, _active = null!, _fadingOut = null!, _all = null!;
    EndSimulation _barrier = null!;
    BeginSimulation _destroyBarrier = null!;

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob,
        Vector3 position, Quaternion rotation, float scale) =>
        Create(commands, emitter, aim, blob, new LocalTransform(position, rotation, scale));

    public static void Create(CommandBuffer commands, Entity emitter, Entity aim, in UnitEffectAtkBlobReference blob,
        in LocalTransform transform)
    {
        AttackShot.CreateSource(commands, emitter, blob, transform, "Laser Source", isLasting: true);
        if (!AttackShot.TryCreate(commands, emitter, aim, blob, transform, s_kind, "Laser", out Entity fx)) return;
        UnitEffectSystem.WithFollow(commands, fx, UnitEffectTranslateType.Follow);
        EffectSystem.WithContainer(commands, fx, emitter, Unit.EFFECT_ATTACK_TRAJECTORY + blob.index);
        commands.Set(fx, new Laser { duration = blob.GetUnitAtkEffectBlob().trajectory.duration });
    }

    /// <summary>Starts to fade out the beam. It no longer follows its target, and its muzzle effect is removed.</summary>
    public static void EnableLaserFadeOut(Entity e, in UnitEffectAtkBlobReference blob, CommandBuffer commands)
    {
        commands.SetEnabled<LaserFadeOut>(e, true);
        UnitEffectHitPositionSystem.SetFollowEnabled(commands, e, false);
        EffectSystem.RemoveFromContainer(commands, blob.emitter, Unit.EFFECT_ATTACK_SOURCE + blob.index);
    }

    protected override void OnCreate()
    {
        _barrier = World.System<EndSimulation>();
        _destroyBarrier = World.System<BeginSimulation>();
        _fadingIn = World.Query().All<LocalTransform, UnitEffectAtkBlobReference, UnitEffectHitInfo>()
            .All<UnitEffectHitPointBuffer, LaserFadeIn, Laser>().Build();
        _active = World.Query().All<LaserHit, UnitEffectAtkBlobReference, UnitEffectHitInfo>()
            .All<UnitEffectHitPointBuffer, Laser>().Disabled<LaserFadeIn>().Disabled<LaserFadeOut>().Build();
        _fadingOut = World.Query().All<UnitEffectAtkBlobReference, UnitEffectHitInfo, UnitEffectHitPointBuffer>()
            .All<LaserFadeOut, Laser, LaserHit>().Build();
        _all = World.Query().All<Laser, UnitEffectAtkBlobReference, UnitEffectHitInfo, UnitEffectHitPointBuffer>().Build();
    }

    /// <summary>Each beam is in one of three stages: fading in, active or fading out. Commands change the stage after the update.</summary>
    protected override void OnUpdate()
    {
        if (_all.IsEmpty) return;
        CommandBuffer commands = _barrier.CreateBuffer();
        FadeIn(commands);
        Stay(commands);
        FadeOut(commands, _destroyBarrier.CreateBuffer());
        Draw();
    }

    void FadeIn(CommandBuffer commands)
    {
        foreach (Chunk chunk in _fadingIn)
        {
            Span<Laser> lasers = chunk.Write<Laser>();
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            foreach (int i in chunk)
            {
                Entity beam = chunk.Entities[i];
                if (!attacks[i].Validate(World.Everything))
                {
                    commands.SetEnabled<LaserFadeIn>(beam, false); // its emitter no longer exists
                    continue;
                }
                lasers[i].fadeIn += DeltaTime;
                lasers[i].duration -= DeltaTime;
                if (lasers[i].fadeIn * attacks[i].GetUnitAtkEffectBlob().laserConfig.lightSpeed < LengthOf(beam)) continue;
                lasers[i].fadeIn = ARRIVED;
                commands.SetEnabled<LaserFadeIn>(beam, false);
                if (!AttackShot.Hit(commands, World, beam, lifetime: false, out Entity fx)) continue;
                commands.SetName(fx, "Laser Hit");
                commands.Set(beam, new LaserHit { value = fx });
            }
        }
    }

    void Stay(CommandBuffer commands)
    {
        foreach (Chunk chunk in _active)
        {
            Span<Laser> lasers = chunk.Write<Laser>();
            ReadOnlySpan<LaserHit> landed = chunk.Read<LaserHit>();
            ReadOnlySpan<UnitEffectHitInfo> hits = chunk.Read<UnitEffectHitInfo>();
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            foreach (int i in chunk)
            {
                bool canAttack = attacks[i].Validate(World.Everything) && World.Everything.Matches(hits[i].aim);
                if (canAttack && IsAttacking(attacks[i].emitter, ref lasers[i])) Aim(chunk.Entities[i], landed[i].value);
                else EnableLaserFadeOut(chunk.Entities[i], attacks[i], commands);
            }
        }
    }

    bool IsAttacking(Entity emitter, ref Laser laser)
    {
        if (World.TryGet(emitter, out Unit.Animator animator))
            return UnitAnimationData.IsAttack(animator.animation) || UnitAnimationData.IsSkill(animator.animation);
        laser.duration -= DeltaTime;
        return laser.duration > 0;
    }

    /// <summary>Moves the hit effect along with the target.</summary>
    void Aim(Entity beam, Entity hit)
    {
        EntityRows entities = World.Entities;
        if (!entities[hit].TryGet(out Buffer<UnitEffectChild> parts)
            || !AttackShot.TryGetDestination(entities, beam, out Vector3 destination, out _)) return;
        if (entities[hit].Has<LocalTransform>()) entities[hit].Get<LocalTransform>().Position = destination;
        foreach (ref UnitEffectChild part in parts)
            if (entities[part.value].Has<LocalTransform>()) entities[part.value].Get<LocalTransform>().Position = destination;
    }

    void FadeOut(CommandBuffer commands, CommandBuffer endings)
    {
        foreach (Chunk chunk in _fadingOut)
        {
            Span<Laser> lasers = chunk.Write<Laser>();
            Span<LaserHit> landed = chunk.Write<LaserHit>();
            ReadOnlySpan<UnitEffectAtkBlobReference> attacks = chunk.Read<UnitEffectAtkBlobReference>();
            foreach (int i in chunk)
            {
                lasers[i].fadeOut += DeltaTime;
                (float seconds, float after) = GetFadeOutTimes(chunk.Entities[i], attacks[i]);
                if (lasers[i].fadeOut < seconds) continue;
                if (landed[i].value != Entity.Null)
                    EffectSystem.RemoveFromContainer(commands, attacks[i].emitter, Unit.EFFECT_ATTACK_HIT + attacks[i].index);
                landed[i].value = Entity.Null;
                if (lasers[i].fadeOut >= seconds + after) endings.Destroy(chunk.Entities[i]);
            }
        }
    }

    /// <summary>
    /// Returns the duration of the fade-out in seconds, and for how many seconds the beam remains afterwards. Both are 0 if the emitter no
    /// longer exists.
    /// </summary>
    (float seconds, float after) GetFadeOutTimes(Entity beam, in UnitEffectAtkBlobReference attack)
    {
        if (!attack.Validate(World.Everything)) return default;
        UnitAtkEffectBlob authored = attack.GetUnitAtkEffectBlob();
        LaserConfiguration config = authored.laserConfig;
        float seconds = config.useFadeOutAnima ? config.fadeOutAnimaTime
            : config.lightSpeed > 0 ? LengthOf(beam) / config.lightSpeed : FADE_OUT;
        return (seconds, authored.trajectoryFadeTime);
    }

    void Draw()
    {
        foreach (Entity beam in _all.OneByOne())
        {
            if (!EffectSystem.TryGetInstanceSceneObject(World, beam, out SceneObject? instance)
                || instance.GetComponent<UnitEffectLaser>() is not { } view) continue;
            UnitEffectAtkBlobReference attack = World.Get<UnitEffectAtkBlobReference>(beam);
            if (!attack.Validate(World.Everything)
                || !AttackShot.TryGetDestination(World.Entities, beam, out Vector3 destination, out _)) continue;
            Laser laser = World.Get<Laser>(beam);
            view.Modify(laser.fadeIn, laser.fadeOut, destination, attack.GetUnitAtkEffectBlob().laserConfig);
            view.ModifyRotation(destination);
        }
    }

    float LengthOf(Entity beam)
    {
        AttackShot.TryGetDestination(World.Entities, beam, out Vector3 destination, out Vector3 source);
        return Vector3.Distance(destination, source);
    }
}

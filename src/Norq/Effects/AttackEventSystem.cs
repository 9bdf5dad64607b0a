using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Applies hits, and reports hits and sounds to scripts and audio. They are recorded as entities, and normally reported two frames later.
/// </summary>
[InGroup<EffectSystemGroup>]
public sealed partial class AttackEventSystem : GameSystem
{
    /// <summary>
    /// A request to play a sound of a unit. If <see cref="label"/> isn't set, the unit's current sound is stopped instead.
    /// </summary>
    public struct SoundEffectEvent : IComponent
    {
        public Entity emitter;
        public Vector3 translation;
        public Handle<AssetLabel> label;
        public UnitData.Animation animation;
    }

    public struct Delay : IComponent, IEnableable
    {
        /// <summary>Seconds until the event is processed.</summary>
        public float time;
    }

    static readonly EntityKind s_hit = new(typeof(HitEvent)), s_sound = new(typeof(SoundEffectEvent));

    /// <summary>Hits to report in the next frame.</summary>
    readonly List<HitEvent> _hitEvents = new(64);
    readonly List<SoundEffectEvent> _soundEffectEvents = new(64);
    UnitGroupSystem _groups = null!;
    AssetHandleSystem _assets = null!;
    EndSimulation _end = null!;
    Query _hitEventQuery = null!, _soundEffectEventQuery = null!, _delayed = null!, _arcadeSoldierUnitQuery = null!;

    /// <param name="value">Damage; 0 if unknown, so that the system calculates it where possible.</param>
    /// <param name="sputtering">Whether this is splash damage from a hit on another unit.</param>
    public static Entity Hit(CommandBuffer commands, Entity emitter, Entity receiver, Vector3 translation,
        UnitData.Animation animation, float value, bool sputtering)
    {
        Entity e = commands.Create(s_hit);
        commands.Set(e, new HitEvent
        {
            emitter = emitter, receiver = receiver, translation = translation,
            animation = animation, attack = value, sputtering = sputtering,
        });
        return e;
    }

    /// <param name="label">Label of the unit's data. The unit's sounds are stored under the same label.</param>
    public static Entity SoundEffects(CommandBuffer commands, Entity emitter, Vector3 translation,
        Handle<AssetLabel> label, UnitData.Animation kind)
    {
        Entity e = commands.Create(s_sound);
        commands.Set(e, new SoundEffectEvent { emitter = emitter, translation = translation, label = label, animation = kind });
        return e;
    }

    public static Entity StopSoundEffects(CommandBuffer commands, Entity emitter) =>
        SoundEffects(commands, emitter, default, default, default);

    /// <param name="e">An event that was recorded in the same command buffer.</param>
    public static Entity WithDelay(CommandBuffer commands, Entity e, float duration)
    {
        if (duration > 0) commands.Add(e, new Delay { time = duration });
        return e;
    }

    protected override void OnCreate()
    {
        RunWhile<FrameworkStarted>();
        _groups = World.System<UnitGroupSystem>();
        _assets = World.System<AssetHandleSystem>();
        _end = World.System<EndSimulation>();
        World.System<ThreadRandomSystem>();
        _hitEventQuery = World.Query().All<HitEvent>().None<Delay>().Build();
        _soundEffectEventQuery = World.Query().All<SoundEffectEvent>().None<Delay>().Build();
        _delayed = World.Query().All<Delay>().Build();
        _arcadeSoldierUnitQuery = World.Query().All<LocalTransform, ArcadeUnit.Behaviour>().Build();
    }

    protected override void OnStopRunning()
    {
        _hitEvents.Clear();
        _soundEffectEvents.Clear();
    }

    protected override void OnUpdate()
    {
        ReportHits();
        PlaySounds();
        EndLongSounds();
        if (!_hitEventQuery.IsEmpty)
        {
            Splash();
            ApplyHits();
        }
        CollectSounds();
        // Destroys the events that were processed above. This must happen before CountDelays, after which further events match the queries.
        World.Destroy(_hitEventQuery);
        World.Destroy(_soundEffectEventQuery);
        CountDelays();
    }

    /// <summary>Counts down the delays of events. An event is processed in the frame after its delay has ended.</summary>
    void CountDelays()
    {
        foreach (Chunk chunk in _delayed)
        {
            Span<Delay> delays = chunk.Write<Delay>();
            foreach (int i in chunk)
            {
                delays[i].time -= DeltaTime;
                if (!(delays[i].time > 0)) chunk.SetEnabled<Delay>(i, false);
            }
        }
    }
}

using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>
/// The one road from battles to sound and scripts. Units and shots leave hits and sounds behind as entities:
/// they are collected in the next frame and told of in the one after.
/// </summary>
[InGroup<EffectSystemGroup>]
public sealed partial class AttackEventSystem : GameSystem
{
    /// <summary>Somebody wants to be heard, or, without a label, to be silent.</summary>
    public struct SoundEffectEvent : IComponent
    {
        public Entity emitter;
        public Vector3 translation;
        public Handle<AssetLabel> label;
        public UnitData.Animation animation;
    }

    public struct Delay : IComponent, IEnableable
    {
        /// <summary>Seconds until the event counts.</summary>
        public float time;
    }

    static readonly EntityKind s_hit = new(typeof(HitEvent)), s_sound = new(typeof(SoundEffectEvent));

    /// <summary>Those that are told of in the next frame.</summary>
    readonly List<HitEvent> _hitEvents = new(64);
    readonly List<SoundEffectEvent> _soundEffectEvents = new(64);
    UnitGroupSystem _groups = null!;
    AssetHandleSystem _assets = null!;
    EndSimulation _end = null!;
    Query _hitEventQuery = null!, _soundEffectEventQuery = null!, _delayed = null!, _arcadeSoldierUnitQuery = null!;

    /// <param name="value">What it takes; 0 lets the system reckon it.</param>
    /// <param name="sputtering">It comes from a hit on somebody else.</param>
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

    /// <param name="label">Whose sounds to choose from.</param>
    public static Entity SoundEffects(CommandBuffer commands, Entity emitter, Vector3 translation,
        Handle<AssetLabel> label, UnitData.Animation kind)
    {
        Entity e = commands.Create(s_sound);
        commands.Set(e, new SoundEffectEvent { emitter = emitter, translation = translation, label = label, animation = kind });
        return e;
    }

    public static Entity StopSoundEffects(CommandBuffer commands, Entity emitter) =>
        SoundEffects(commands, emitter, default, default, default);

    /// <param name="e">An event that was recorded with the same commands.</param>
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
            Strike();
        }
        CollectSounds();
        // Just those that were read: what is recorded in this frame comes into being at its end.
        World.Destroy(_hitEventQuery);
        World.Destroy(_soundEffectEventQuery);
        CountDelays();
    }

    /// <summary>Events whose time is over count from the next frame on.</summary>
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

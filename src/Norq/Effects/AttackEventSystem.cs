using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Collects hits, makes them count and tells of them, one frame later.</summary>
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

    /// <summary>Those that are told of in the next frame.</summary>
    readonly List<HitEvent> _collected = [];
    UnitGroupSystem _groups = null!;
    Query _hits = null!, _sounds = null!, _delayed = null!;

    /// <param name="value">What it takes; 0 lets the system reckon it.</param>
    /// <param name="sputtering">It comes from a hit on somebody else.</param>
    public static Entity Hit(CommandBuffer commands, Entity emitter, Entity receiver, Vector3 translation, UnitData.Animation animation, float value, bool sputtering) =>
        Record(commands, new HitEvent { emitter = emitter, receiver = receiver, translation = translation, animation = animation, attack = value, sputtering = sputtering });

    /// <param name="label">Whose sounds to choose from.</param>
    public static Entity SoundEffects(CommandBuffer commands, Entity emitter, Vector3 translation, Handle<AssetLabel> label, UnitData.Animation kind) =>
        Record(commands, new SoundEffectEvent { emitter = emitter, translation = translation, label = label, animation = kind });

    public static Entity StopSoundEffects(CommandBuffer commands, Entity emitter) => Record(commands, new SoundEffectEvent { emitter = emitter });

    /// <param name="e">An event that was recorded with the same commands.</param>
    public static Entity WithDelay(CommandBuffer commands, Entity e, float duration)
    {
        if (duration > 0) commands.Add(e, new Delay { time = duration });
        return e;
    }

    static Entity Record<T>(CommandBuffer commands, in T what) where T : IComponent
    {
        Entity e = commands.Create();
        commands.Add(e, what);
        return e;
    }

    protected override void OnCreate()
    {
        RunWhile<FrameworkStarted>();
        _groups = World.System<UnitGroupSystem>();
        _hits = World.Query().All<HitEvent>().None<Delay>().Build();
        _sounds = World.Query().All<SoundEffectEvent>().None<Delay>().Build();
        _delayed = World.Query().All<Delay>().Build();
    }

    protected override void OnStopRunning() => _collected.Clear();

    protected override void OnUpdate()
    {
        Tell();
        Collect();
        World.Destroy(_hits);
        World.Destroy(_sounds);
        Wait();
    }

    /// <summary>Whoever fails at one hit hears of the next.</summary>
    void Tell()
    {
        foreach (HitEvent hit in _collected)
        {
            try
            {
                PveBattleUnitGroup.OnHitEvent(World, hit);
                _groups.onAttackEffect?.Invoke(hit);
            }
            catch (Exception exception)
            {
                Log.Exception(nameof(AttackEventSystem), exception);
            }
        }
        _collected.Clear();
    }

    void Collect()
    {
        Others others = World.Others;
        float now = (float)World.ElapsedTime;
        foreach (Chunk chunk in _hits)
        {
            ReadOnlySpan<HitEvent> hits = chunk.Read<HitEvent>();
            foreach (int i in chunk) _collected.Add(Count(hits[i], others, now));
        }
    }

    /// <summary>Who was hit flashes. Scripts hear of groups, but for teams that fight on their own.</summary>
    static HitEvent Count(HitEvent hit, Others others, float now)
    {
        Other emitter = others[hit.emitter], receiver = others[hit.receiver];
        if (receiver.TryGet(out Unit.UnderAttack last) && now - last.time >= Unit.UNDER_ATTACK_TINT_TIME) receiver.Get<Unit.UnderAttack>().time = now;
        bool isAlone = emitter.Has<PveBattleUnit>();
        if (emitter.TryGet(out Unit attacker))
        {
            hit.label = attacker.data;
            if (!isAlone) hit.emitter = attacker.leader;
        }
        if (!isAlone && receiver.TryGet(out Unit struck)) hit.receiver = struck.leader;
        return hit;
    }

    /// <summary>Events whose time is over count from the next frame on.</summary>
    void Wait()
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

/*
 * Sets up a small shooting range in the default world, so that a test can fire an attack and watch
 * the shot and its hits. The constructor creates the pool, the two entities and the queries. A
 * test then fills authored and calls Fire, which converts the authored effects on its first call
 * and plays one attack per call. Until and Frame advance the engine and share one frame counter,
 * while shot, instance and hits read the current state of the world. Dispose ends the world along
 * with the range.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq.Tests.Effects;

/// <summary>A shooter at the origin that faces +z, and a target 10 ahead of it. Shots use real scene objects from the pool.</summary>
sealed class ShotRange : IDisposable
{
    public readonly World world;
    public readonly Entity emitter, target;
    /// <summary>
    /// Must be filled before the first call of Fire, which converts it once. Later changes don't
    /// reach the converted data.
    /// </summary>
    public readonly AttackEffectCombination authored = new();
    Blob<UnitEffectBlob> _effects;
    readonly Query _hits, _shots;
    /// <summary>
    /// Total of frames run by this range. Tests subtract two results of Until to measure how long
    /// something took.
    /// </summary>
    int _frame;

    public ShotRange()
    {
        // The default world is read below, so the entities must be initialized first.
        Framework.InitializeEntities();
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        world = Framework.DefaultWorld;
        emitter = world.Create(world.Archetype(typeof(LocalTransform), typeof(EffectContainer)));
        target = world.Create(world.Archetype(typeof(LocalTransform)));
        world.Set(emitter, LocalTransform.Identity);
        MoveTarget(new Vector3(0, 0, 10));
        _hits = world.Query().All<HitEvent>().Build();
        _shots = world.Query().All<UnitEffectAtkBlobReference>().Build();
    }

    /// <summary>Creates a template with one part per node. All parts are at the unit's position.</summary>
    public static SceneObject Template(string name, BulletType type, float fadeTime, float duration, int nodes = 1)
    {
        SceneObject template = SceneObject.CreateTemplate(name);
        UnitEffectTrajectory trajectory = template.AddComponent<UnitEffectTrajectory>();
        (trajectory.trajectoryType, trajectory.fadeTime) = (type, fadeTime);
        UnitEffect effect = template.AddComponent<UnitEffect>();
        (effect.info.duration, effect.info.type) = (duration, UnitEffectTranslateType.None);
        for (int i = 0; i < nodes; i++)
        {
            SceneObject part = SceneObject.CreateTemplate("part");
            part.transform.SetParent(template.transform, false);
            effect.info.nodes.Add(new UnitEffectNodeInfo
            {
                node = part, bonePath = "", localToParent = Matrix4x4.identity, localToRoot = Matrix4x4.identity,
            });
        }
        return template;
    }

    public void MoveTarget(Vector3 position) => world.Set(target, new LocalTransform(position, Quaternion.identity));

    /// <summary>
    /// Plays one attack from the emitter's current pose at the target. The shot is in the world
    /// when this returns, because the commands are played back here. The first call decides which
    /// animation gets the attack: a later call with another animation would use a slot that was
    /// never filled.
    /// </summary>
    public void Fire(UnitData.Animation animation = UnitData.Animation.ATTACK)
    {
        if (!_effects.IsCreated)
        {
            var blob = new UnitEffectBlob();
            UnitAtkEffectBlob[] attacks = [UnitAtkEffectBlob.Convert(world, new UnitData(), authored)];
            (blob.animationFxs[(int)animation].init, blob.animationFxs[(int)animation].atks) = (true, attacks);
            _effects = new Blob<UnitEffectBlob>(blob);
        }
        using CommandBuffer commands = world.Commands();
        var attack = new UnitEffectBlobReference { emitter = emitter, effectBlob = _effects, animation = animation };
        attack.CreateAttackEffect(commands, world.Get<LocalTransform>(emitter), target);
        commands.Playback();
    }

    public void Stop()
    {
        using CommandBuffer commands = world.Commands();
        // The emitter has no Unit component, so a temporary one passes on the effects.
        Unit.StopAttackEfx(commands, emitter, new Unit { effect = _effects }, UnitData.Animation.ATTACK);
        commands.Playback();
    }

    /// <summary>Unloads the data of the emitter's attacks.</summary>
    public void Forget() => _effects.Dispose();

    /// <summary>The first shot; the null entity if there is none.</summary>
    public Entity shot => _shots.IsEmpty ? Entity.Null : _shots.ToEntities(Allocator.Temporary)[0];
    public SceneObject? instance => EffectSystem.TryGetInstanceSceneObject(world, shot, out SceneObject? found) ? found : null;
    /// <summary>
    /// Needs a shot that already has its scene object; otherwise instance is null and this throws.
    /// </summary>
    public T View<T>() where T : Component => instance!.GetComponent<T>()!;
    public Vector3 PositionOf(int part) => world.Get<LocalTransform>(world.Buffer<UnitEffectChild>(shot)[part].value).Position;
    public HitEvent[] hits => _hits.ToComponents<HitEvent>(Allocator.Temporary).AsSpan().ToArray();
    public int entities => world.Everything.Count;

    /// <summary>
    /// Runs frames until the condition is true. Returns the total number of frames that this object has run, including earlier calls.
    /// </summary>
    public int Until(Func<bool> isTrue, float seconds = 1 / 16f)
    {
        // The condition is checked before each frame, so no frame runs if it is true at once. A
        // condition may therefore also do work once per frame, such as moving the target.
        for (int last = _frame + 300; !isTrue(); Frame(seconds))
            if (_frame > last) throw new InvalidOperationException("The condition was still false after 300 frames");
        return _frame;
    }

    /// <summary>
    /// The default step of 1/16 second is exact in binary, so times add up without rounding: 48
    /// frames are exactly 3 seconds.
    /// </summary>
    public void Frame(float seconds = 1 / 16f)
    {
        TestEngine.Frame(seconds);
        _frame++;
    }

    public void Dispose()
    {
        // The world goes first, because its entities may still refer to the effect data.
        world.Dispose();
        if (_effects.IsCreated) _effects.Dispose();
    }
}

/// <summary>Creates an entity whenever it is enabled.</summary>
[Stored]
sealed partial class Breeder : Behaviour
{
    protected override void OnEnable()
    {
        // Does nothing if there is no world or it has already been disposed, for example while a
        // test shuts down.
        if (Framework.DefaultWorld is { IsCreated: true } world) world.Create(world.Archetype(typeof(LocalTransform)));
    }
}

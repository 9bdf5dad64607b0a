/*
 * Measures the entity systems that play a shot's effects, from the attack to the hit. SetUp builds
 * a world with just the systems needed, one effect shared by 1,000 emitters, and a target. It then
 * runs Fight until the world is in a steady state and records which entities a single shot adds.
 * Entities copies and destroys that set 1,000 times, while Fight creates the attacks through a
 * command buffer and updates the world by one step.
 */
using System;
using System.Linq;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// In each frame, 1,000 shots start and 1,000 earlier ones hit. The baseline only creates and destroys their entities. Target: at most 3.5
/// times as long.
/// </summary>
[InvocationCount(4), IterationCount(100), WarmupCount(50)]
public class Shots
{
    const int COUNT = 1000, PARTS = 3;

    readonly UnitEffectBlobReference[] _attacks = new UnitEffectBlobReference[COUNT];
    /// <summary>
    /// All entities that the game creates for one shot. The baseline benchmark creates copies of them, without running the game's systems.
    /// </summary>
    Entity[] _shot = [];
    /// <summary>
    /// Holds the copies between creation and destruction. Its length is exactly COUNT times that of
    /// _shot, so it must be made after _shot is known.
    /// </summary>
    Entity[] _made = [];
    World _world = null!;
    Blob<UnitEffectBlob> _effects;
    Entity _target;

    [GlobalSetup]
    public void SetUp()
    {
        JobSystem.Start();
        _world = new World("bench");
        _world.System<ThreadRandomSystem>();
        _world.System<EffectSystem>();
        _world.System<UnitEffectSystem>();
        _world.System<UnitEffectHitPositionSystem>();
        _world.System<ProjectileSystem>();
        _world.System<HitDestroyer>();
        Entity template = _world.Create(_world.Archetype(typeof(Template), typeof(LocalTransform), typeof(LocalToWorld)));
        // The effect serves as both the flash at the source and the bullet. Its duration of 0.02
        // is longer than one step of 1/64, about 0.0156, so it outlasts the frame in which it
        // starts.
        var effect = new UnitEffectTemplateBlob { template = template, duration = 0.02f, nodes = new UnitEffectNodeBlob[PARTS] };
        foreach (ref UnitEffectNodeBlob node in effect.nodes.AsSpan()) (node.boneIndex, node.localToParent) = (-1, Matrix4x4.identity);
        var attack = new UnitAtkEffectBlob
        {
            init = true, source = effect,
            trajectory = effect, trajectoryType = BulletType.Projectile, projectilePhysics = new ProjectilePhysics { velocity = 1000 },
        };
        var blob = new UnitEffectBlob();
        // The ref makes the assignment reach the entry inside blob, which has to be complete
        // before the Blob is made from it.
        ref var shooting = ref blob.animationFxs[(int)UnitData.Animation.ATTACK];
        (shooting.init, shooting.atks) = (true, [attack]);
        _effects = new Blob<UnitEffectBlob>(blob);

        _target = _world.Create(_world.Archetype(typeof(LocalTransform)));
        // At a velocity of 1000, the 10 units to the target take 0.01, less than one step of
        // Fight.
        _world.Set(_target, new LocalTransform(new Vector3(0, 0, 10), Quaternion.identity));
        Archetype emitter = _world.Archetype(typeof(LocalTransform), typeof(EffectContainer));
        for (int i = 0; i < COUNT; i++)
        {
            _attacks[i] = new UnitEffectBlobReference
            {
                emitter = _world.Create(emitter), effectBlob = _effects, animation = UnitData.Animation.ATTACK,
            };
        }

        // Earlier shots must already be ending while new ones start, or the first measured frames
        // would have less to do.
        for (int i = 0; i < 20; i++) Fight();
        // What exists after the playback but not in this snapshot belongs to the one shot. No
        // update may run in between, because the systems would add or remove other entities.
        Entity[] before = _world.Everything.ToEntities(Allocator.Temporary).AsSpan().ToArray();
        using CommandBuffer commands = _world.Commands();
        _attacks[0].CreateAttackEffect(commands, LocalTransform.Identity, _target);
        for (int i = 0; i < 2; i++) commands.Instantiate(template); // the visuals of the flash and the bullet
        AttackEventSystem.Hit(commands, _target, _target, default, default, 0, false);
        commands.Playback();
        _shot = _world.Everything.ToEntities(Allocator.Temporary).AsSpan().ToArray().Except(before).ToArray();
        _made = new Entity[COUNT * _shot.Length];
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        // The world goes first, because its entities come from attacks that refer to _effects. The
        // job system was started before the world and stops after it.
        _world.Dispose();
        _effects.Dispose();
        JobSystem.Stop();
    }

    [Benchmark(Baseline = true)]
    public int Entities()
    {
        int made = 0;
        for (int i = 0; i < COUNT; i++)
            foreach (Entity original in _shot) _made[made++] = _world.Instantiate(original);
        // Destroying all copies in the same call leaves the world as it was, so calls don't slow
        // each other down.
        foreach (Entity entity in _made)
        {
            _world.Destroy(entity);
            if (!_world.Exists(entity)) continue;
            // The entity still exists, because it has cleanup components. In the game, the effect systems remove these.
            _world.Remove<UnitEffectChild>(entity);
            _world.Remove<EffectSystem.EffectBinderState>(entity);
            _world.Remove<EffectSystem.EffectState>(entity);
        }
        return made;
    }

    [Benchmark]
    public int Fight()
    {
        // Fight only records into this buffer and leaves the playback to EndSimulation, during the
        // update below.
        CommandBuffer commands = _world.System<EndSimulation>().CreateBuffer();
        foreach (UnitEffectBlobReference attack in _attacks) attack.CreateAttackEffect(commands, LocalTransform.Identity, _target);
        _world.Update(1 / 64f);
        return COUNT;
    }

    /// <summary>Destroys the hit events in place of the system that reports them.</summary>
    [InGroup<EffectSystemGroup>]
    sealed class HitDestroyer : GameSystem
    {
        /// <summary>
        /// Each frame brings 1,000 more hits, which would pile up in the world if they weren't
        /// destroyed here.
        /// </summary>
        Query _hits = null!;

        protected override void OnCreate() => _hits = World.Query().All<HitEvent>().Build();
        protected override void OnUpdate() => World.Destroy(_hits);
    }
}

/*
 * Splits the cost of a battle frame into collision avoidance and everything else. SetUp creates a
 * world with the battle's systems, fills it with pairs of groups that attack each other, and lets
 * them fight for a while. It has no attribute of its own: Freeze and StopAvoidance call it, then
 * disable opposite halves of the systems. Both benchmarks therefore run the same Update, and only
 * the setup decides what they measure.
 */
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// A battle of 8,000 soldiers without collision avoidance. The baseline is the collision avoidance alone. Target: not longer than the
/// baseline, nothing allocated.
/// </summary>
[InvocationCount(16), IterationCount(40), WarmupCount(60)]
public class BattleFrames
{
    /// <summary>
    /// The 80 groups form 40 pairs, which stand in 4 rows of 10.
    /// </summary>
    const int GROUPS = 80, UNITS = 100, ROW = 10;
    const float STEP = 1 / 30f;

    World _world = null!;
    ReciprocalCollisionAvoidanceSystem _avoidance = null!;

    void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        var quality = new AdaptiveQualitySystem();
        quality.OnInitialize();
        const int ALL = GROUPS * UNITS;
        // The limits equal the number of soldiers, so that none is left out because a limit is
        // reached.
        var details = new AdaptiveQuality { lods = [new() { maxUnitMeshes = ALL, maxUnitAttackEffects = ALL, maxUnitPersistentEffects = ALL }] };
        quality.Attach(0, details);
        quality.SetLevel(0);

        _world = new World("bench");
        _world.Add<FrameworkStarted>(_world.Create());
        _world.Add(_world.Create(), new TerrainAltitude());
        // World.System takes the type only as a type argument, so it is called through reflection
        // for this list. Looking it up by name alone works only as long as World has a single
        // public method of that name.
        foreach (System.Type system in (System.ReadOnlySpan<System.Type>)
        [
            typeof(UnitGroup.AttackRelationSystem), typeof(UnitGroup.MarchSystem),
            typeof(UnitGroup.StateMachineSystem), typeof(UnitGroup.HealthRatioSystem),
            typeof(UnitGroup.UpdatePlacementImmediateSystem), typeof(UnitGroup.UpdatePlacementSystem), typeof(UnitGroup.SyncMemberSystem),
            typeof(Unit.FallbackSystem), typeof(SoldierUnit.BehaviourSystem), typeof(Unit.StateMachineSystem),
            typeof(Unit.CollisionAvodianceSystem), typeof(Unit.MovementSystem),
            typeof(Unit.AnimatorSystem), typeof(Unit.UpdateHitPoint), typeof(Unit.UnderAttackSystem), typeof(Unit.PersistentEffectsSystem),
            typeof(SteeringBehaviourSystem), typeof(TransformGroup), typeof(AttackEventSystem), typeof(GPUAnimationSystem),
        ]) typeof(World).GetMethod(nameof(World.System))!.MakeGenericMethod(system).Invoke(_world, null);
        _avoidance = _world.System<ReciprocalCollisionAvoidanceSystem>();

        var groups = _world.System<UnitGroupSystem>();
        GPUAnimationData.ClipInfo Clip(string name, int from, int length) => new() { name = name, from = from, len = length, events = [] };
        // The clips follow each other without gaps: Idle has frames 1 to 30, Attack 31 to 48 and
        // Run 49 to 66. Changing a length means moving the clips after it.
        var data = new UnitData
        {
            animation = new GPUAnimationData
            {
                clips = [Clip("Idle", 1, 30), Clip("Attack", 31, 18), Clip("Run", 49, 18)],
                bounds = new Vector4(0, 1, 0, 0.5f),
            },
            maxTurnSpeed = 540,
        };
        UnitBuilder soldier = new UnitBuilder(_world, ArchetypeContext.Get<SoldierUnit.Archetype>(_world), data, 1)
            .InitializeSteeringBehaviour(collisionAvoidance: true).InitializeRenderer(Color.white, drawBehind: true).InitializePriority(15);
        Entity last = Entity.Null;
        for (int i = 0; i < GROUPS; i++)
        {
            int pair = i / 2, side = i % 2;
            // The groups of a pair stand 11.5 apart and face each other. For example, group 27 is
            // side 1 of pair 13: x = 3 * 13 = 39, z = 1 * 26 + 11.5 = 37.5, turned by 180 degrees.
            Entity leader = groups.Create(new Vector3(pair % ROW * 13, 0, pair / ROW * 26 + side * 11.5f), Quaternion.Euler(0, side * 180, 0));
            for (int k = 0; k < UNITS; k++) _world.Get<Visibility>(soldier.Build(leader, new UnitGroup.Placement(default, 0))).value = true;
            groups.UpdatePlacementsToSquare(leader, immediate: true);
            // Attacks can be ordered only once the second group of a pair exists. At that point,
            // last is its opponent: group 1 gets group 0, group 3 gets group 2.
            if (side == 1)
            {
                groups.Attack(leader, last);
                groups.Attack(last, leader);
            }
            last = leader;
        }
        // Simulates 200 / 30, or about 6.7 seconds, so that the measurement starts in a running
        // battle.
        for (int i = 0; i < 200; i++) Update();
    }

    /// <summary>
    /// Disables the systems for groups, units and drawing. The avoidance then uses the soldiers' last desired velocities in every frame.
    /// </summary>
    [GlobalSetup(Target = nameof(AvoidanceAlone))]
    public void Freeze()
    {
        SetUp();
        _world.System<SteeringBehaviourSystem>().Enabled = false; // keeps the desired velocities
        // This frame must come between the two steps. The unit systems still run and leave their
        // desired velocities, which the disabled steering system no longer changes. After that,
        // the unit systems can stop too.
        Update();
        _world.System<UnitGroupSystemGroup>().Enabled = _world.System<UnitSystemGroup>().Enabled = false;
        _world.System<TransformGroup>().Enabled = _world.System<EffectSystemGroup>().Enabled = false;
        _world.System<GPUAnimationSystem>().Enabled = false;
    }

    /// <summary>
    /// Disables the collision avoidance. Soldiers then fight without moving, because the same system also sets their velocities.
    /// </summary>
    [GlobalSetup(Target = nameof(EverythingElse))]
    public void StopAvoidance()
    {
        SetUp();
        _avoidance.Enabled = false;
        // Disabling the system leaves its last velocities in the components, and soldiers would
        // keep moving with them. Clearing once is enough, because no enabled system sets them
        // again.
        foreach (Chunk chunk in _world.Query().All<SteeringVel>().Build()) chunk.Write<SteeringVel>().Clear();
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _world.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public void AvoidanceAlone() => Update();

    [Benchmark]
    public void EverythingElse() => Update();

    void Update()
    {
        _world.Update(STEP);
        // Nothing is rendered here, so the requests of each frame are dropped. Otherwise they
        // would pile up over the frames.
        DrawRequests.Clear();
        JobSystem.EndFrame();
    }
}

using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// Updating 100 groups of 100 units for a frame, compared with summing their units' positions. Target: at most 4 times as long.
/// </summary>
[InvocationCount(16), IterationCount(400), WarmupCount(600)]
public class GroupFrames
{
    const int COUNT = 100;

    World _world = null!;
    Query _leaders = null!;
    UnitGroupSystem _groups = null!;
    Camera _camera = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _world = new World("bench");
        _world.Add(_world.Create(), new TerrainAltitude());
        UnitGroupSystem groups = _groups = _world.System<UnitGroupSystem>();
        _camera = new SceneObject("camera").AddComponent<Camera>();
        _camera.transform.SetPositionAndRotation(new Vector3(40, 100, 40), Quaternion.Euler(90, 0, 0));
        _world.System<UnitGroup.AttackRelationSystem>();
        _world.System<UnitGroup.MarchSystem>();
        _world.System<UnitGroup.StateMachineSystem>();
        _world.System<UnitGroup.HealthRatioSystem>();
        _world.System<UnitGroup.UpdatePlacementImmediateSystem>();
        _world.System<UnitGroup.UpdatePlacementSystem>();
        _world.System<OrderSystem>();
        _world.System<UnitGroup.SyncMemberSystem>();
        UnitBuilder soldier = new UnitBuilder(_world, ArchetypeContext.Get<SoldierUnit.Archetype>(_world), null, 1)
            .SetCustomRadius(0.25f).InitializeSteeringBehaviour(collisionAvoidance: true).InitializeRenderer(Color.white, drawBehind: true);
        Entity last = Entity.Null;
        for (int i = 0; i < COUNT; i++)
        {
            Entity leader = groups.Create(new Vector3(i % 10 * 8, 0, i / 10 * 8), Quaternion.identity);
            for (int j = 0; j < COUNT; j++) _world.Get<Visibility>(soldier.Build(leader, new UnitGroup.Placement(default, 0))).value = true;
            groups.UpdatePlacementsToSquare(leader, immediate: true);
            if (i % 4 == 1) groups.Attack(leader, last);
            if (i % 4 > 1) groups.March(leader, 1e6f, default, navigate: false);
            last = leader;
        }
        _leaders = _world.Query().All<UnitGroup, UnitGroup.Placement>().Build();
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _world.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public Vector3 SumOfPositions()
    {
        EntityRows entities = _world.Entities;
        Vector3 sum = default;
        foreach (Chunk chunk in _leaders)
            foreach (int i in chunk)
                foreach (ref UnitGroup.Placement slot in chunk.Buffer<UnitGroup.Placement>(i))
                    if (entities[slot.member].TryGet(out LocalTransform pose)) sum += pose.Position;
        return sum;
    }

    /// <summary>
    /// Finds the group whose members are at a screen position. Target: at most 3 times as long as summing all members' positions.
    /// </summary>
    [Benchmark]
    public Entity Picking() => _groups.PickPlacements(_camera, new Vector3(32, 32, 0), 0.5f, 0);

    [Benchmark]
    public void Groups()
    {
        _world.Update(0.01f);
        JobSystem.EndFrame();
    }
}

/// <summary>
/// Assigning 100 units to the slots of their rotated formation. Target: at most 30 times as long as calculating a weight for each pair of
/// unit and slot.
/// </summary>
public class SlotMatches
{
    const int COUNT = 100, ROW = 10;

    [Params(45, 180)] public int Turn;
    /// <summary>Units start at random offsets from their slots in the formation. This is the maximum offset along each axis.</summary>
    [Params(0.1f, 1.5f)] public float Scatter;

    SlotAssignment _assignment;

    [GlobalSetup]
    public void SetUp()
    {
        _assignment = new SlotAssignment(COUNT); // its temporary memory stays valid, because no frame ends here
        var random = new RandomState(7919);
        Quaternion turned = Quaternion.Euler(0, Turn, 0);
        for (int i = 0; i < COUNT; i++)
        {
            var slot = new Vector3((i % ROW - ROW / 2) * 0.575f, 0, (i / ROW - ROW / 2) * 0.575f);
            _assignment.Add(i, slot + new Vector3(random.NextFloat(-Scatter, Scatter), 0, random.NextFloat(-Scatter, Scatter)), turned * slot);
        }
        _assignment.CalculateWeights();
    }

    [Benchmark(Baseline = true)]
    public void Weights() => _assignment.CalculateWeights();

    [Benchmark]
    public void Matching() => _assignment.Match();
}

/// <summary>
/// Two teams that search for targets in every frame, but are too far apart to find any. The baseline is a frame without searches.
/// </summary>
[InvocationCount(16), IterationCount(40), WarmupCount(10)]
public abstract class TargetSearches
{
    const float STEP = 0.05f;

    [GlobalSetup(Target = nameof(Searching))]
    public void SetUp()
    {
        ArcadeFights.Start();
        CreateUnits(new UnitData
        {
            animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 0.5f) }, scale = 0.25f, maxSpeed = 2, maxTurnSpeed = 720,
        });
        for (int i = 0; i < 200; i++) Loop.Frame(STEP);
    }

    [GlobalSetup(Target = nameof(Idle))]
    public void SetUpIdle()
    {
        SetUp();
        DisableBehaviour();
    }

    protected abstract void CreateUnits(UnitData data);
    protected abstract void DisableBehaviour();

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void Idle() => Loop.Frame(STEP);

    [Benchmark]
    public void Searching() => Loop.Frame(STEP);
}

/// <summary>8,000 units that search for enemies. Target: a frame takes at most 1.5 times as long as a frame without searches.</summary>
public class TeamUnits : TargetSearches
{
    const int GROUPS = 160, UNITS = 50, ROW = 20;

    protected override void CreateUnits(UnitData data)
    {
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        for (int i = 0; i < GROUPS; i++)
        {
            int side = i % 2, file = i / 2;
            Entity leader = groups.Create(new Vector3(4 + file % ROW * 4, 0, 4 + file / ROW * 4 + side * 80), Quaternion.identity);
            for (int k = 0; k < UNITS; k++) PveBattleUnit.Create(leader, (ArcadeTeam)side, data, Color.white);
            groups.UpdatePlacementsToSquare(leader, immediate: true);
        }
    }

    protected override void DisableBehaviour() => Framework.DefaultWorld.System<PveBattleUnit.BehaviourSystem>().Enabled = false;
}

/// <summary>
/// 1,600 groups that search for enemies. Each group has one unit. Target: a frame takes at most 1.5 times as long as a frame without
/// searches.
/// </summary>
public class SingleUnitGroups : TargetSearches
{
    const int COUNT = 1600, ROW = 40;

    readonly PveBattleUnitGroup[] _groups = new PveBattleUnitGroup[COUNT];

    protected override void CreateUnits(UnitData data)
    {
        for (int i = 0; i < COUNT; i++)
        {
            PveBattleUnitGroup group = _groups[i] = new SceneObject("group").AddComponent<PveBattleUnitGroup>();
            group.transform.position = new Vector3(4 + i / 2 % ROW * 2, 0, 4 + i / 2 / ROW * 2 + i % 2 * 80);
            group.Create((ArcadeTeam)(i % 2));
            group.CreateUnit(data, attackRange: 1);
        }
    }

    protected override void DisableBehaviour()
    {
        foreach (PveBattleUnitGroup group in _groups) group.enabled = false;
    }
}

/// <summary>
/// 1,000 units that search for enemies and find none, compared with testing the distances between all pairs. Target: at most 0.1 times as
/// long.
/// </summary>
[InvocationCount(4), IterationCount(200), WarmupCount(200)]
public class TeamSearches
{
    const int COUNT = 1000;

    readonly Vector3[] _positions = new Vector3[COUNT];
    World _world = null!;
    PveBattleUnit.BehaviourSystem _system = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _world = new World("bench");
        _system = _world.System<PveBattleUnit.BehaviourSystem>();
        var groups = _world.System<UnitGroupSystem>();
        UnitBuilder fighter = new UnitBuilder(_world, ArchetypeContext.Get<PveBattleUnit.Archetype>(_world), null, 1)
            .InitializeSteeringBehaviour(collisionAvoidance: true);
        Entity leader = default;
        for (int i = 0; i < COUNT; i++)
        {
            if (i % 100 == 0) leader = groups.Create(default, Quaternion.identity);
            Entity unit = fighter.Build(leader, new UnitGroup.Placement(default, 0));
            _world.Get<LocalTransform>(unit).Position = _positions[i] = new Vector3(i % 2 * 500 + i % 40, 0, i / 40);
            _world.Get<PveBattleUnit>(unit) = new PveBattleUnit { Team = (ArcadeTeam)(i % 2), AttackRange = 2, AttackInterval = 2 };
        }
        groups.Enabled = false;
    }

    [GlobalCleanup]
    public void CleanUp()
    {
        _world.Dispose();
        Loop.Stop();
    }

    [Benchmark(Baseline = true)]
    public int AllPairs()
    {
        int near = 0;
        foreach (Vector3 one in _positions)
            foreach (Vector3 other in _positions)
                if ((one - other).sqrMagnitude < 36) near++;
        return near;
    }

    [Benchmark]
    public void Search()
    {
        _system.Update();
        JobSystem.EndFrame();
    }
}

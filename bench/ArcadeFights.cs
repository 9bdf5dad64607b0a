using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;

namespace Norq.Bench;

/// <summary>
/// A fight between groups that find their enemies themselves, compared with groups that are ordered to attack. Target: at most 1.3 times as
/// long, nothing allocated.
/// </summary>
[InvocationCount(40), IterationCount(100), WarmupCount(40)]
public class ArcadeFights
{
    const int GROUPS = 20, UNITS = 20;
    const float STEP = 0.05f;

    static readonly UnitData s_data = new()
    {
        animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 0.5f) }, maxSpeed = 4, maxTurnSpeed = 720,
    };

    [GlobalSetup(Target = nameof(PlainGroups))]
    public void Lead()
    {
        Start();
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        Entity last = Entity.Null;
        for (int i = 0; i < GROUPS; i++)
        {
            Entity leader = groups.Create(PositionOf(i), Quaternion.identity);
            for (int j = 0; j < UNITS; j++) SoldierUnit.Create(leader, s_data, Color.white, invincible: false);
            groups.UpdatePlacementsRandom(leader, immediate: true);
            if (i % 2 == 1)
            {
                groups.Attack(leader, last);
                groups.Attack(last, leader);
            }
            last = leader;
        }
        Settle();
    }

    [GlobalSetup(Target = nameof(ArcadeGroups))]
    public void Create()
    {
        Start();
        var troop = new ArcadePveTroopData
        {
            data = new() { health = 1e9f, speed = 4, attackRadius = 1, attackInterval = 0.5f, attackMax = 1 },
            searchDistance = 10, chaseDistance = 10,
        };
        for (int i = 0; i < GROUPS; i++)
        {
            ArcadeUnitGroup group = new SceneObject("group").AddComponent<ArcadeUnitGroup>();
            group.transform.position = PositionOf(i);
            group.Create(i % 2);
            group.CreateUnits(UNITS, s_data, troop);
            group.UpdatePlacements(true);
        }
        Settle();
    }

    /// <summary>Puts the two groups of a pair next to each other, and the pairs so far apart that they don't find each other.</summary>
    static Vector3 PositionOf(int i) => new(10 + i / 2 % 4 * 30, 0, 10 + i / 8 * 30 + i % 2 * 4);

    internal static void Start()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        var quality = new AdaptiveQualitySystem();
        quality.OnInitialize();
        // Allows all units of these fights to be drawn. In the baseline, units that aren't drawn would also skip collision avoidance, which
        // would make the comparison unfair.
        quality.Attach(0, new AdaptiveQuality { lods = [new() { maxUnitMeshes = GROUPS * UNITS }] });
        quality.SetLevel(0);
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        world.Add<FrameworkStarted>(Framework.DefaultEntity);
        world.Add(world.Create(), new TerrainAltitude());
        world.System<NavigationSystem>().Init(new Vector2(128, 128),
            new TerrainRuntimeData.TerrainNavs { cell = 1, nodes = new(new Vector2Int(128, 128), 1) });
    }

    static void Settle()
    {
        for (int i = 0; i < 400; i++) Loop.Frame(STEP);
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void PlainGroups() => Loop.Frame(STEP);

    [Benchmark]
    public void ArcadeGroups() => Loop.Frame(STEP);
}

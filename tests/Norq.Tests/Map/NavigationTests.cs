using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Pack;
using Norq.Utils;
using Xunit;
using static Norq.NavFlow.Direction;

namespace Norq.Tests.Terrain;

public class NavigationTests
{
    /// <summary>A world with a small navigation map. Rows are listed from the far edge to the near one; # is blocked.</summary>
    sealed class Ground : IDisposable
    {
        public readonly World world;
        public readonly NavigationSystem nav;

        public Ground(params string[] rows) : this(new World("ways"), rows) { }

        public Ground(World world, string[] rows)
        {
            this.world = world;
            nav = world.System<NavigationSystem>();
            nav.Init(new Vector2(rows[0].Length, rows.Length), Baked(rows));
        }

        public Entity Request(Vector2 from, Vector2 to, bool straighten = true)
        {
            Entity entity = world.Create(world.Archetype(typeof(NavPath), typeof(NavPathCorner)));
            world.Set(entity, NavPath.Create(from, to, false, straighten));
            return entity;
        }

        public string FindPath(Vector2 from, Vector2 to, bool straighten = true)
        {
            Entity entity = Request(from, to, straighten);
            world.Update(0.1f);
            return Describe(entity);
        }

        public string Describe(Entity entity)
        {
            string[] corners = [.. world.Buffer<NavPathCorner>(entity).AsSpan().ToArray()
                .Select(static corner => FormattableString.Invariant($"{corner.value.x},{corner.value.y}"))];
            return string.Join(' ', [world.Get<NavPath>(entity).status.ToString(), .. corners]);
        }

        public void Dispose() => world.Dispose();
    }

    static TerrainRuntimeData.TerrainNavs Baked(string[] rows)
    {
        var navs = new TerrainRuntimeData.TerrainNavs { cell = 1, nodes = new(new Vector2Int(rows[0].Length, rows.Length), 1) };
        for (int i = 0; i < rows.Length * rows[0].Length; i++)
            if (rows[^(i / rows[0].Length + 1)][i % rows[0].Length] == '#') navs.nodes.SetNavNode(i, TerrainRuntimeData.NavNode.OBSTACLE);
        return navs;
    }

    static string[] Wall(int gapFrom) => [.. Enumerable.Range(0, 10).Select(i => 9 - i < gapFrom ? ".....#...." : "..........")];

    [Fact]
    public void Paths_avoid_blocked_cells() => TestEngine.Run(() =>
    {
        using var wall = new Ground(Wall(8));
        Assert.Equal("COMPLETE 1.5,1.5 4.5,8.5 6.5,8.5 8.5,1.5", wall.FindPath(new(1.5f, 1.5f), new(8.5f, 1.5f)));
        Assert.Equal("COMPLETE 1.5,1.5 3.25,2", wall.FindPath(new(1.5f, 1.5f), new(3.25f, 2)));
        // A path within one cell is complete even if the cell is blocked.
        Assert.Equal("COMPLETE 5.25,1.5 5.5,1.75", wall.FindPath(new(5.25f, 1.5f), new(5.5f, 1.75f)));
        using var closed = new Ground(Wall(10));
        Assert.Equal("PARTIAL 1.5,1.5 4.5,1.5", closed.FindPath(new(1.5f, 1.5f), new(8.5f, 1.5f)));
        Assert.Equal("PARTIAL 1.5,1.5 4.5,1.5", closed.FindPath(new(1.5f, 1.5f), new(5.5f, 1.5f))); // the goal is on blocked ground
        using var bend = new Ground("#####.", "#####.", "#####.", "#####.", "#####.", "......");
        Assert.Equal("COMPLETE 0.5,0.5 1.5,0.5 5.5,0.5 5.5,5.5", bend.FindPath(new(0.5f, 0.5f), new(5.5f, 5.5f), straighten: false));
        Assert.Equal("COMPLETE 0.5,0.5 5.5,0.5 5.5,5.5", bend.FindPath(new(0.5f, 0.5f), new(5.5f, 5.5f)));
        Assert.StartsWith("COMPLETE 2.5,2.5 ", bend.FindPath(new(2.5f, 2.5f), new(5.5f, 5.5f))); // the start is on blocked ground
    });

    [Fact]
    public void Invalid_positions_are_handled() => TestEngine.Run(() =>
    {
        using var rock = new Ground([.. Enumerable.Repeat(new string('#', 60), 60)]);
        foreach ((float x, float y) in new[] { (-1, 1), (60, 1), (float.NaN, 1), (1, float.PositiveInfinity), (1e30f, 1), (30.5f, 30.5f) })
        {
            Assert.Equal("INVALID", rock.FindPath(new(x, y), new(1, 1)));
            if (x != 30.5f) Assert.Equal("INVALID", rock.FindPath(new(1, 1), new(x, y)));
        }
        foreach (float far in new[] { -1e9f, 1e9f, 1e30f, float.PositiveInfinity, float.NaN })
        {
            var position = new Vector2(far, 1);
            Assert.True(rock.nav.HasObstacle(position) && rock.nav.HasObstacle(position, 3), $"{far}");
            Assert.True(rock.nav.HasObstacle(new Vector2(1, far), Vector2.one) && !rock.nav.IsValid(position), $"{far}");
            Assert.False(rock.nav.HasObstacle(position, new Vector2(1, 0)) || rock.nav.HasObstacle(position, new Vector2(-1, 1)), $"{far}");
            rock.nav.RemoveObstacle(rock.nav.CreateObstacle(new Vector2(far, 1), new Vector2(2, 2)));
            rock.nav.RemoveObstacle(rock.nav.CreateObstacle(new Vector2(1, 1), new Vector2(far, far)));
        }
        using var meadow = new Ground([.. Enumerable.Repeat(new string('.', 60), 60)]);
        Assert.False(meadow.nav.HasObstacle(new Vector2(30, 30), new Vector2(59, 59)));
        Assert.True(meadow.nav.HasObstacle(new Vector2(30, 30), new Vector2(float.PositiveInfinity, 1)));
        Assert.True(meadow.nav.HasObstacle(new Vector2(30, 30), new Vector2(1, 1e30f)));
        rock.nav.Clear();
        Assert.True(rock.nav.HasObstacle(default) && rock.nav.HasObstacle(default, 1) && rock.nav.HasObstacle(default, Vector2.one));
        Assert.Equal(default, rock.nav.CreateObstacle(default, Vector2.one));
        rock.nav.RemoveObstacle(default);
    });

    [Fact]
    public void A_long_path_is_returned_in_parts() => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        var nav = map.world.System<NavigationSystem>();
        nav.Init(Maps.Make("Rocks", 256, static (_, _) => 0, static (x, z) => (int)x % 8 != 4 || (int)z % 8 == (int)x / 8 % 2 * 7));
        Entity asker = map.world.Create(map.world.Archetype(typeof(NavPath), typeof(NavPathCorner)));
        Vector2 position = new(1.5f, 1.5f), goal = new(250.5f, 240.5f);
        int parts = 0;
        do
        {
            map.world.Set(asker, NavPath.Create(position, goal, false, true));
            map.Step();
            position = map.world.Buffer<NavPathCorner>(asker)[^1].value;
        }
        while (map.world.Get<NavPath>(asker).status == NavStatus.PARTIAL && ++parts < 50);
        Assert.Equal((NavStatus.COMPLETE, goal), (map.world.Get<NavPath>(asker).status, position));
        Assert.InRange(parts, 1, 49);
    });

    [Fact]
    public void Obstacles_can_be_added_and_removed() => TestEngine.Run(() =>
    {
        using var ground = new Ground([.. Enumerable.Repeat("....................", 20)]);
        string Cross(float z) => ground.FindPath(new(1.5f, z), new(18.5f, z));
        string Clear(float z) => FormattableString.Invariant($"COMPLETE 1.5,{z} 18.5,{z}");
        Handle<NavObstacle> low = ground.nav.CreateObstacle(new(10, 5), new(2, 2)), high = ground.nav.CreateObstacle(new(10, 15), new(2, 2));
        Assert.False(ground.nav.HasObstacle(new Vector2(9.5f, 4.5f)));
        Assert.Equal([true, false, false, true], new[] { 3.5f, 4.5f, 5.5f, 6.5f }.Select(z => Cross(z) == Clear(z)));
        ground.nav.RemoveObstacle(low);
        ground.nav.RemoveObstacle(low);
        Assert.Equal((true, false), (Cross(4.5f) == Clear(4.5f), Cross(14.5f) == Clear(14.5f)));
        ground.nav.RemoveObstacle(high);
        Assert.Equal(Clear(14.5f), Cross(14.5f));
        // An obstacle that is partly outside the map blocks the cells inside.
        ground.nav.CreateObstacle(new(-1000, 10.5f), new(2020, 1));
        Assert.Equal((false, true), (Cross(10.5f) == Clear(10.5f), Cross(11.5f) == Clear(11.5f)));
        Assert.Equal(Clear(10.5f).Replace("1.5", "12.5"), ground.FindPath(new(12.5f, 10.5f), new(18.5f, 10.5f)));
    });

    [Fact]
    public void Obstacles_of_a_scene_block_paths_on_every_map() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        string[] rows = [.. Enumerable.Repeat("....................", 20)];
        NavObstacleBehaviour Place(float z)
        {
            var rock = new SceneObject("rock");
            rock.SetActive(false);
            rock.transform.position = new Vector3(9, 4, z);
            var obstacle = rock.AddComponent<NavObstacleBehaviour>();
            (obstacle.center, obstacle.size) = (Vector2.right, Vector2.one * 2);
            rock.SetActive(true);
            return obstacle;
        }
        NavObstacleBehaviour early = Place(5), gone = Place(10);
        Engine.Object.DestroyNow(gone.sceneObject);
        var ground = new Ground(Framework.DefaultWorld, rows);
        bool IsClear(float z) =>
            ground.FindPath(new(1.5f, z), new(18.5f, z)) == FormattableString.Invariant($"COMPLETE 1.5,{z} 18.5,{z}");
        bool[] Clear() => [IsClear(5.5f), IsClear(10.5f), IsClear(15.5f)];
        Assert.Equal([false, true, true], Clear());
        NavObstacleBehaviour late = Place(15);
        Assert.Equal([false, true, false], Clear());
        ground = new Ground(Framework.DefaultWorld, rows);
        Assert.Equal([false, true, false], Clear());
        early.enabled = false;
        Assert.Equal([true, true, false], Clear());
        late.sceneObject.SetActive(false);
        Assert.Equal([true, true, true], Clear());
    });

    [Fact]
    public void A_flow_field_leads_to_its_centre() => TestEngine.Run(() =>
    {
        using var ground = new Ground(".....", ".....", "...#.", ".....", ".....");
        (NavStatus, NavFlow.Direction[]) Field(Vector2 center, int dim)
        {
            Entity entity = ground.world.Create(ground.world.Archetype(typeof(NavFlowField), typeof(NavFlow)));
            ground.world.Set(entity, new NavFlowField { status = NavStatus.PENDING, center = center, dim = dim });
            ground.world.Update(0.1f);
            NavFlow.Direction[] flows = [.. ground.world.Buffer<NavFlow>(entity).AsSpan().ToArray().Select(static flow => flow.value)];
            return (ground.world.Get<NavFlowField>(entity).status, flows);
        }
        Assert.Equal([UR, U, UL, R, NONE, L, BR, B, BL], Field(new(1.5f, 1.5f), 3).Item2);
        // The cell to the right of the centre is blocked. So no path may cut its corners.
        Assert.Equal([UR, U, L, R, NONE, NONE, BR, B, L], Field(new(2.5f, 2.5f), 3).Item2);
        Assert.Equal([NONE, NONE, NONE, NONE, NONE, L, NONE, B, BL], Field(new(0.5f, 0.5f), 3).Item2);
        Assert.All(Field(new(3.5f, 2.5f), 3).Item2, static flow => Assert.Equal(NONE, flow));
        foreach ((Vector2 center, int dim) in new[] { (new Vector2(9, 1), 3), (Vector2.one, 0), (Vector2.one, int.MaxValue) })
        {
            (NavStatus status, NavFlow.Direction[] flows) = Field(center, dim);
            Assert.Equal((NavStatus.INVALID, 0), (status, flows.Length));
        }
    });

    [Fact]
    public void Entities_on_blocked_ground_are_pushed_back() => TestEngine.Run(() =>
    {
        using var ground = new Ground(".....", "..##.", ".....");
        Entity entity = ground.world.Create(ground.world.Archetype(typeof(NavCorrection), typeof(LocalTransform)));
        ground.world.Set(entity, new NavCorrection { speed = 1 });
        Vector3 Walk(float x, float z)
        {
            ground.world.Set(entity, new LocalTransform(new Vector3(x, 7, z), Quaternion.identity));
            ground.world.Update(0.125f);
            return ground.world.Get<LocalTransform>(entity).Position;
        }
        Assert.Equal(new Vector3(1.5f, 7, 0.75f), Walk(1.5f, 0.75f));
        Assert.Equal(new Vector3(2.5f, 7, 0.75f), Walk(2.5f, 1.25f)); // moves only along x, because z is blocked
        Assert.Equal(new Vector3(2.625f, 7, 0.75f), Walk(2.5f, 1.5f));
    });

    [Theory]
    [InlineData("5,3 1x1", "..........", "..........", ".....#....", "..........", "..........", "..........")]
    [InlineData("2,1 3x2", "..........", "..........", "..........", "..###.....", "..###.....", "..........")]
    [InlineData("2,1 1x2, 3,1 2x1", "..........", "..........", "..........", "..#.......", "..###.....", "..........")]
    // Blocked cells at the end of a row aren't merged with those at the start of the next one.
    [InlineData("9,2 1x1, 0,3 2x1", "..........", "..........", "##........", ".........#", "..........", "..........")]
    public void Blocked_cells_are_shown_with_few_quads(string quads, params string[] rows) => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        camera.transform.SetPositionAndRotation(new Vector3(5, 10, 3), Quaternion.Euler(90, 0, 0));
        var overlay = new SceneObject("overlay").AddComponent<Orvane.ObstacleLineRenderer>();
        Assert.Same(overlay, overlay.SetCamera(camera));
        TestEngine.Frame();
        Framework.Nav.Init(new Vector2(10, 6), Baked(rows)); // a map is loaded while the camera doesn't move
        TestEngine.Frame();
        Mesh mesh = overlay.GetComponent<MeshFilter>()!.sharedMesh!;
        Assert.Equal(quads, string.Join(", ", mesh.GetIndices().ToArray().Chunk(6)
            .Select(quad => (low: mesh.GetVertices()[quad[0]], high: mesh.GetVertices()[quad[2]]))
            .Select(static quad => $"{quad.low.x},{quad.low.z} {quad.high.x - quad.low.x}x{quad.high.z - quad.low.z}")));
        overlay.SetCamera(null);
        TestEngine.Frame();
        Assert.Null(overlay.GetComponent<MeshFilter>()!.sharedMesh);
    });
}

/*
 * Checks how a map's objects, regions, cells and named points are looked up, and how bad maps are
 * refused, through the system itself, its singleton data, the debug drawing and Lua scripts. Make
 * builds the small map that the tests share, and a callback can alter its raw lists before they
 * are packed. With gives a test a system in a world of its own, whereas the drawing and script
 * tests load the map into Framework.AreaOfInterest. The expected numbers follow from the ids and
 * coordinates in Make, so changing one there affects several tests.
 */
using System;
using System.IO;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Pack;
using Norq.Tests.Bindings;
using Text;
using Xunit;
using static Norq.TerrainAreaOfInterests;

namespace Norq.Tests.Terrain;

public class AreaTests
{
    /// <summary>A map 32 units wide. Country 1 is in the west, 2 in the east; region 5 is in the south, 6 in the north.</summary>
    static TerrainAreaOfInterests Make(Action<AreasMaker>? change = null, int leafSize = 8)
    {
        var maker = new AreasMaker();
        // Only object 1 gets a chunk, index 0; the others have -1 for none. Rotation and order are
        // derived from the id, so object 1 has rotation 1 and order 10. The position is the centre
        // of the area, at height 3.
        MapObject Thing(int id, int type, int country, RectInt area, int parent = 0, params int[] children) => new()
        {
            id = id, type = type, country = country, parent = parent, children = children.Length > 0 ? children : null,
            chunk = id == 1 ? 0 : -1, area = area, position = new Vector3(area.x + area.width / 2f, 3, area.y + area.height / 2f),
            rotate = id % 4, customOrder = id * 10,
        };
        // Objects 1 and 2 overlap on purpose in cell (12, 21), and object 6 has width 0, so it
        // covers no cell but still has a position. The parent and children arguments describe the
        // same tree from both sides: 1 holds 2 and 3, and 2 holds 4.
        maker.Things.AddRange([
            Thing(1, 7, 1, new RectInt(10, 20, 3, 2), 0, 2, 3),
            Thing(2, 7, 1, new RectInt(12, 21, 2, 2), 1, 4),
            Thing(3, 8, 1, new RectInt(2, 2, 1, 1), 1),
            Thing(4, 8, 2, new RectInt(20, 4, 2, 2), 2),
            Thing(5, 8, 2, new RectInt(26, 4, 2, 2)),
            Thing(6, 9, 2, new RectInt(25, 25, 0, 3)),
        ]);
        maker.Chunks.Add(new TerrainAreaOfInterests.Chunk { name = "harbour" });
        // Region 5 names its neighbour 6 twice, to show that duplicates are dropped. Region 6
        // names a region 9 that doesn't exist.
        maker.Regions.Add(new WonderChunk { id = 5, type = 2, towerClass = 4, bounds = new Rect(0, 0, 32, 16), neighbors = [6, 6] });
        maker.Regions.Add(new WonderChunk { id = 6, type = 3, neighbors = [5, 9] });
        InterestPoint Point(string key, float x, int first = 0, int count = 0) =>
            new() { key = key, position = new Vector3(x, 0, 0), childIndex = first, childCount = count };
        // The points form a tree through index ranges in this list. The unnamed root owns entries
        // 3 to 5, which are both piers and the mill, and the first pier owns entries 1 and 2, the
        // crane and the boat. Inserting a point shifts these ranges.
        maker.Points.AddRange(
            [Point("", 0, 3, 3), Point("crane", 6), Point("boat", 7), Point("pier", 5, 1, 2), Point("pier", 25), Point("mill", 9)]);
        // The change must come before the lists are packed, so that a test can add entries that
        // contradict the rest.
        change?.Invoke(maker);
        // The last two functions return true where a cell is free: columns 0 and 1 are restricted,
        // and columns 5 and 6 are obstacles.
        return maker.Make("Areas", 32, static (x, _) => (byte)(x < 16 ? 1 : 2), static (_, z) => z < 16 ? 5 : 6,
            static (x, _) => x > 1, static (x, _) => x is < 5 or > 6, leafSize);
    }

    static void With(Action<AreaOfInterestSystem> test) => TestEngine.Run(() =>
    {
        using World world = new("areas");
        var areas = world.System<AreaOfInterestSystem>();
        test(areas);
    });

    [Fact]
    public void Map_objects_are_found_by_cell_key_and_relation() => With(static areas =>
    {
        areas.Init(Make());
        // Returns the id of the object that covers the position, or a dash if there is none.
        string At(float x, float z) => areas.TryGetMapObject(new Vector2(x, z), out AOIKey key) ? $"{key.id}" : "-";
        // Cells include their lower edge but not their upper one: x = 10 hits object 1 and z = 22
        // misses it. In the shared cell (12, 21) object 1 wins, and (25, 26) misses object 6
        // because of its zero width.
        Assert.Equal("- 1 1 1 2 - - -", string.Join(' ',
            At(9.9f, 20), At(10, 20), At(12.9f, 20.5f), At(12.5f, 21.5f), At(13.5f, 21.5f), At(10, 22), At(25, 26), At(-0.5f, 2)));
        AOIKey harbour = new(1, 7), boat = new(4, 8), none = new(4, 7);
        Assert.Equal(new RectInt(10, 20, 3, 2), areas.GetMapObjectArea(harbour));
        Assert.Equal(new Vector2Int(3, 2), areas.GetMapObjectSize(harbour));
        Assert.Equal(new Vector2(11.5f, 21), areas.GetMapObjectCoords(harbour));
        Assert.Equal((1, 10), (areas.GetMapObjectCountry(harbour), areas.GetMapObjectCustomOrder(harbour)));
        // Rotation 1 is a quarter turn that takes forward to right. The comparer tolerates the
        // rounding of the quaternion.
        Assert.Equal(Vector3.right, areas.GetMapObjectRotation(harbour) * Vector3.forward, new NearlyEqual());
        // Id 4 exists, but with type 8. A key only matches if both parts do, and an unknown key
        // gives -1 or default values instead of an exception.
        Assert.Equal((-1, default, default),
            (areas.GetMapObjectCountry(none), areas.GetMapObjectRotation(none), areas.GetMapObjectPosition(none)));
        Assert.Equal((true, "harbour"), (areas.TryGetMapObjectChunkKey(harbour, out string? chunk), chunk));
        Assert.Equal((false, null), (areas.TryGetMapObjectChunkKey(boat, out string? other), other));
        // Children are listed depth first, each directly followed by its own, so 4 comes before 3.
        // The flag true puts the object itself in front.
        Assert.Equal([1, 2, 4, 3], areas.GetChildren(harbour, true).Select(static key => key.id));
        Assert.Equal((new AOIKey(2, 7), new AOIKey(-1, 0)), (areas.GetParent(boat), areas.GetParent(harbour)));
        Assert.Equal(6, areas.GetMapObjectAOIKeys().Length);
    });

    [Fact]
    public void The_nearest_map_object_and_point_are_found() => With(static areas =>
    {
        areas.Init(StoredCopy.Of(Make()));
        // A country or type of -1 matches everything. Distances are measured to the centres: from
        // (14, 22), object 2 at (13, 22) is nearer than object 1 at (11.5, 21).
        string Nearest(float x, float z, int country = -1, int type = -1) =>
            areas.TryGetNearestMapObject(new Vector2(x, z), country, type, out AOIKey key) ? $"{key.id}" : "-";
        // Map objects 4 and 5 are equally far from the position (24, 5). In this case, the last one that is found wins.
        Assert.Equal("5 2 2 3 -", string.Join(' ',
            Nearest(24, 5), Nearest(14, 22), Nearest(20, 20, 1, 7), Nearest(24, 5, 1, 8), Nearest(24, 5, 3)));
        areas.Init(Make(leafSize: 1)); // the search tree now has several leaves, as on large maps
        Assert.Equal("1 2 3 4 5 6 2 3", string.Join(' ', Nearest(10, 19), Nearest(15, 24), Nearest(0, 0), Nearest(19, 5), Nearest(31, 0),
            Nearest(25, 20), Nearest(20, 20, 1, 7), Nearest(24, 5, 1, 8)));
        // Also returns the position after a failed search, because it shows how far the path was
        // followed.
        string Point(string uri, float x)
        {
            bool isFound = areas.TryGetNearestInterestPoint(uri, new Vector3(x, 0, 0), out Vector3 at);
            return FormattableString.Invariant($"{isFound} {at.x}");
        }
        // At x = 15 both piers are 10 away and the first one wins. At x = 16 the distances are 11
        // and 9, so the second one does.
        Assert.Equal(["True 5", "True 25"], new[] { Point("pier", 15), Point("pier", 16) });
        Assert.Equal(["True 7", "True 7"], new[] { Point("pier.boat", 0), Point("pier//boat", 0) });
        // A failed search leaves the position of the last point that matched: the pier at 5 for
        // pier/mill, the root at 0 for boat. A separator at the end is ignored.
        Assert.Equal(["False 5", "False 0", "True 5"], new[] { Point("pier/mill", 0), Point("boat", 0), Point("pier/", 0) });
    });

    [Fact]
    public void Countries_regions_and_restrictions_are_found_by_position() => With(static areas =>
    {
        // Before the first Init, these lookups must answer with their values for "nothing" instead
        // of failing.
        Assert.Equal((0, -1, default), (areas.GetCountry(default), areas.GetArea(default), areas.FindWonderAOIKey(default)));
        areas.Init(Make());
        Assert.Equal((1, 2), (areas.GetCountry(new(15, 3)), areas.GetCountry(new(16, 3))));
        Assert.Equal((5, new AOIKey(6, 3)), (areas.GetArea(new(3, 15)), areas.FindWonderAOIKey(new(3, 16))));
        Assert.Equal([new AOIKey(6, 3)], areas.GetWonderNeghborAOIKeys(new AOIKey(5, 0)));
        Assert.ThrowsAny<Exception>(() => areas.GetWonderNeghborAOIKeys(new AOIKey(6, 0))); // its neighbour 9 doesn't exist
        Assert.Equal((4, -1, 16),
            (areas.GetWonderTowerClass(new(5, 0)), areas.GetWonderTowerClass(new(7, 0)), areas.GetWonderBounds(new(5, 0)).height));
        // An x slightly outside the map, here 32.5 or -0.5, counts as restricted.
        Assert.True(areas.HasRestriction(new(0.5f, 1)) && areas.HasRestriction(new(32.5f, 1)) && areas.HasRestriction(new(-0.5f, 3)));
        Assert.Equal((false, true), (areas.HasRestriction(new(5.5f, 1)), areas.IsRestrictionOrObstacle(new(5.5f, 1))));
        // Unlike a small step outside in x, a z far beyond the map throws.
        Assert.Throws<IndexOutOfRangeException>(() => areas.HasRestriction(new(3, 1e9f)));
        AreaOfInterestData data = areas.World.Singleton<AreaOfInterestData>();
        // The singleton's own check reports z = 32, just past the last row, as blocked, whereas z
        // = 31.9 still falls into the free row 31.
        Assert.True(data.IsRestrictionOrObstacle(new(5.5f, 1)) && data.IsRestrictionOrObstacle(new(8, 32)));
        Assert.False(data.IsRestrictionOrObstacle(new(8, 31.9f)));
        areas.SetAreaMark(5, 2);
        Assert.True(areas.TryGetAreaMark(5, out int mark) && mark == 2);
        // Loading a map, even an equal one, discards the marks set before.
        areas.Init(Make());
        Assert.False(areas.TryGetAreaMark(5, out _));
    });

    /// <summary>
    /// Each text is both the switch that selects the damage and a part of the expected message, so
    /// its beginning must match the conditions below.
    /// </summary>
    [Theory]
    [InlineData("two map objects 3 of type 8")]
    [InlineData("two regions 5")]
    [InlineData("map object 3 of type 8 is a child of 1 of type 7 and of 1 of type 9")]
    [InlineData("contains itself")]
    public void Maps_that_contradict_themselves_are_refused(string fault) => With(areas =>
    {
        // Packing accepts these contradictions; only Init refuses them. That is why Make stays
        // outside the assertion.
        TerrainAreaOfInterests data = Make(maker =>
        {
            if (fault.StartsWith("two map objects")) maker.Things.Add(new MapObject { id = 3, type = 8 });
            else if (fault.StartsWith("two regions")) maker.Regions.Add(new WonderChunk { id = 5 });
            else if (fault.StartsWith("map object")) maker.Things.Add(new MapObject { id = 1, type = 9, children = [3] });
            else
            {
                maker.Things.Add(new MapObject { id = 20, parent = 21, children = [21] });
                maker.Things.Add(new MapObject { id = 21, parent = 20, children = [20] });
            }
        });
        areas.Init(Make());
        Assert.Contains(fault, Assert.ThrowsAny<Exception>(() => areas.Init(data)).Message);
        Assert.Empty(areas.GetChildren(new AOIKey(20, 0), false)); // the cycle causes no endless loop
        // After a refused map, the same system must still accept a good one.
        areas.Init(Make());
    });

    [Theory]
    [InlineData(0, 33, "map object 9 covers 33 x 1 of 32 x 32 cells")]
    [InlineData(int.MaxValue, 1, "map object 9 covers")] // the end of the area, x + width, overflows and is less than x
    public void Map_objects_larger_than_their_map_are_refused(int x, int width, string fault) => TestEngine.Run(() =>
    {
        // Make must succeed here, since only the copying is expected to throw. The check uses
        // ToString because it also covers the messages of inner exceptions.
        TerrainAreaOfInterests data = Make(maker => maker.Things.Add(new MapObject { id = 9, chunk = -1, area = new RectInt(x, 0, width, 1) }));
        Assert.Contains(fault, Assert.ThrowsAny<Exception>(() => StoredCopy.Of(data)).ToString());
    });

    [Fact]
    public void Named_points_can_be_displayed() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        // Needs this font to be installed at this path, otherwise the test fails before anything
        // is drawn.
        FontAsset.standard = FontAsset.FromFile(File.ReadAllBytes("/usr/share/fonts/truetype/noto/NotoSans-Regular.ttf"));
        Framework.AreaOfInterest.Init(Make());
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        (camera.backgroundColor, camera.clearFlags) = (Color.black, CameraClearFlags.SolidColor);
        camera.transform.SetPositionAndRotation(new Vector3(9, 3, 0), Quaternion.Euler(90, 0, 0));
        (Framework.Camera.CullingMask, Framework.Camera.Camera) = (-1, camera);
        // Reads the whole screen back and counts the pixels that match.
        int Count(Func<Color32, bool> matches)
        {
            var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
            GraphicsDevice.screen.colors[0].Read<Color32>(pixels);
            return pixels.Count(matches);
        }
        TestEngine.Frame();
        // With the switch off, this call must draw nothing, so the black picture checked next is
        // the baseline for the counts below.
        Framework.DrawAlineInMainThread!();
        TestEngine.Frame();
        Assert.Equal(0, Count(static pixel => pixel.r > 100));
        AreaOfInterestSystem.ViewGizmosInterestPoints = true;
        Framework.DrawAlineInMainThread();
        // The switch is static and would leak into other tests. It can be reset before the frame
        // because the call above has already queued the shapes.
        AreaOfInterestSystem.ViewGizmosInterestPoints = false;
        TestEngine.Frame();
        // Red with little green selects the markers and leaves out the names, which are counted by
        // their green.
        Assert.InRange(Count(static pixel => pixel.r > 100 && pixel.g < 50), 400, 900);
        Assert.InRange(Count(static pixel => pixel.g > 100), 40, 400); // pixels of the points' names
    });

    /// <summary>
    /// Scripts return several values, joined by bars. E yields the error text of a failing call,
    /// and is compared with false where the text doesn't matter. Keys truncate towards zero, so 1.9
    /// and -2.7 become 1 and -2, and two keys with equal contents are still different objects to a
    /// script. The number given to Build makes searches coarser: with 9, a rect of 1 x 1 returns
    /// all five objects, so results can lie outside it. The digits 243 are the child ids 2, 4, 3 in
    /// order.
    /// </summary>
    [Theory]
    [InlineData("#Areas.Search(aoi, view, nil), Areas.Search(aoi, view, nil)[1].id, Areas.Search(aoi, view, nil)[1].x", "1 | 3.0 | 2.5")]
    [InlineData("E(Areas.Search, aoi, view), E(Areas.Search, nil, view, nil) ~= false",
        "failed to match arguments of method 'AreaOfInterestExtensions::Search' | true")]
    [InlineData("""
        local k = N.AOIKey(1.9, -2.7)
        local b = N.InterestObjectQueryBuilder()
        b:Add(7, V2(0,0), V2(1,1))
        b:Add(8, V2(10,10), V2(1,1))
        local r = b:Build(1):Search(Engine.Rect(0,0,2,2))
        return k.id == 1 and k.type == -2, k == N.AOIKey(1, -2), #r, r[1], E(N.AOIKey, 5)
        """, "true | false | 1 | 7 | failed to match arguments of constructor AOIKey")]
    [InlineData("""
        local b = N.InterestObjectQueryBuilder()
        local none = #b:Build(0):Search(Engine.Rect(0,0,9,9))
        for i, p in ipairs{V2(0,0), V2(4,0), V2(8,0), V2(0,6), V2(8,6)} do b:Add(9 + i, p, V2(1,1)) end
        local r = b:Build(1):Search(Engine.Rect(0,0,4,1))
        return none, table.concat(r, ' '), #b:Build(-3):Search(Engine.Rect(0,0,4,1)),
            #b:Build(9):Search(Engine.Rect(0,0,1,1)), E(b:Build(1).Search, b)
        """, "0 | 10 11 | 2 | 5 | failed to match arguments of method 'InterestObjectQuery::Search'")]
    [InlineData("""
        local found, key = aoi:TryGetMapObject(V2(10, 20))
        local all, n = aoi:GetChildren(key, false):GetEnumerator(), 0
        while all:MoveNext() do n = n * 10 + all.Current.id end
        return found, key.id, n, aoi.Size.x, E(aoi.HasRestriction, aoi, V2(3, 99)):match('%w+Exception')
        """, "true | 1.0 | 243.0 | 32 | IndexOutOfRangeException")]
    [InlineData("E(aoi.Init, aoi, nil) ~= false, aoi:GetArea(V2(3, 3))", "true | -1")] // Init fails, but still removes the old map
    [InlineData("""
        aoi:Clear()
        local found, key = aoi:TryGetNearestMapObject(V2(1, 1), -1, -1)
        return found, key.id, aoi:GetCountry(V2(1, 1)), aoi:GetParent(key).id,
            E(aoi.GetMapObjectCountry, aoi, N.AOIKey(1, 7)) ~= false, E(aoi.Init, aoi, nil) ~= false
        """, "false | 0.0 | 0 | -1.0 | true | true")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        var quality = new AdaptiveQualitySystem();
        quality.OnInitialize();
        Framework.AreaOfInterest.Init(Make());
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        // Looks straight down at (4, 4) from height 8, so that the view search finds only object
        // 3, at x = 2.5.
        camera.transform.SetPositionAndRotation(new Vector3(4, 8, 4), Quaternion.Euler(90, 0, 0));
        Framework.Camera.Camera = camera;
        Framework.DefaultWorld.Update(0.1f);
        // The first text declares the names that the scripts use; it runs in front of each script.
        Assert.Equal(results, ScriptLines.Values("""
            local N, V2, Areas = Norq, Engine.Vector2, Norq.AreaOfInterestExtensions
            local aoi, view = N.Framework.AreaOfInterest, N.Framework.Camera
            """, script));
    });

    sealed class NearlyEqual : System.Collections.Generic.IEqualityComparer<Vector3>
    {
        public bool Equals(Vector3 a, Vector3 b) => (a - b).magnitude < 1e-5f;
        /// <summary>
        /// Vectors that are nearly equal must have equal hashes, which only a constant can
        /// guarantee.
        /// </summary>
        public int GetHashCode(Vector3 v) => 0;
    }
}

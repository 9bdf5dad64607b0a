/*
 * Checks how a map is stored, from the bytes of one placed object up to a whole map that passes
 * through a file. Slope builds an intact map, and StoredCopy writes it and loads it again. The
 * fault tests change the map after Slope and before StoredCopy, some of them with drawables from
 * Wood and Nested. Each test builds its own data, and the tests that load files into the engine or
 * create engine objects run inside TestEngine.Run.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Engine;
using Norq.Pack;
using Norq.Utils;
using Xunit;
using static Norq.TerrainRuntimeData;

namespace Norq.Tests.Terrain;

/// <summary>Tests how map data is made by the packer, stored in a file, and read by the game.</summary>
public class MapDataTests
{
    static readonly Func<int, int, int, SceneObjectNode> s_node = static (ptr, len, _) => new() { ptr = ptr, len = len };

    /// <summary>A map that rises to the right, with a pond and two signs, one of them where four chunks meet.</summary>
    static TerrainRuntimeData Slope()
    {
        // The ground rises by 1 for 16 units of x, so it is 20 / 16 = 1.25 high at x = 20. The
        // second function is false for x from 32 up with z up to 3, so (40, 2) is an obstacle.
        TerrainRuntimeData map = Maps.Make("Slope", 64, static (x, _) => x / 16, static (x, z) => x < 32 || z > 3);
        map.specialSurface.altitudes = [128];
        map.specialSurface.nodes = QuadTreeMaker.Make<byte>(1, 64, static (_, _, _) => 0, static _ => (0, 0));
        map.sceneObjects.templates = [new() { uuid = "table/Sign" }];
        map.sceneObjects.extras = [new() { aabb = new Bounds(Vector3.zero, Vector3.one), Lod = 3 }];
        // The round-trip test needs the different levels: the sign at 5 has one level and is
        // absent from the tree that GetTree(9) returns, while the sign at 16 has three and is
        // present there.
        Placed Sign(float at, int levels)
        {
            var position = new Vector3(at, 1, at);
            return new(new InstancePointer { translation = position, scale = 1 }, new Bounds(position, Vector3.one), levels);
        }
        (map.sceneObjects.data, map.sceneObjects.trees) = ChunkMaker.Make([Sign(5, 1), Sign(16, 3)], 3, s_node);
        return map;
    }

    /// <summary>
    /// The first record has flags 02, index 00 05 = 5, x 01 00 = 256 / 32 = 8, z 00 40 = 64 / 32 =
    /// 2, height 81 = (129 - 127) / 8 = 0.25 and rotation 02 = 2 quarter turns. Flag 08 adds a
    /// tenth byte for the scale, where FF gives 8; without it the scale is 1. Records with flags 00
    /// pack height and rotation differently into the last two bytes.
    /// </summary>
    [Theory]
    [InlineData("02 00 05 01 00 00 40 81 02", 8, 0.25, 2, 180, 1)]
    [InlineData("00 00 05 01 00 00 40 7F 00", 8, -3.99222, 2, 0, 1)]
    [InlineData("02 00 01 00 20 00 20 87 03", 1, 1, 1, 270, 1)]
    [InlineData("0A 00 01 00 20 00 20 87 03 FF", 1, 1, 1, 270, 8)]
    [InlineData("0A 00 01 00 20 00 20 87 03 22", 1, 1, 1, 270, 1.5)]
    [InlineData("00 00 01 00 20 00 20 FE 80", 1, 8, 1, 0, 1)]
    public void Map_objects_are_stored_in_few_bytes(string hex, float x, float y, float z, float degrees, float scale)
    {
        byte[] bytes = Convert.FromHexString(hex.Replace(" ", ""));
        int end = 0;
        InstancePointer read = InstancePointer.Deserialize(bytes, ref end);
        // Deserialize must leave end exactly behind the record, because the records of a chunk
        // follow one another and the next one starts there.
        Assert.Equal((bytes.Length, bytes[1] << 8 | bytes[2]), (end, read.index));
        Vector3 at = read.translation;
        Assert.Equal(
            [x, y, z, degrees, scale], new[] { at.x, at.y, at.z, read.rotation * Maths.RAD_TO_DEG, read.scale },
            (a, b) => Math.Abs(a - b) < 0.02f);
        // Only reading is tested for these two heights, because Serialize would write different bytes for them.
        if (y is -3.99222f or 8) return;
        List<byte> written = [.. new byte[12]];
        var pointer = new InstancePointer
        {
            index = read.index, translation = new Vector3(x, y, z), rotation = degrees * Maths.DEG_TO_RAD, scale = scale,
        };
        Assert.Equal(end, InstancePointer.Serialize(pointer, written, 0));
        Assert.Equal(bytes, written[..end]);
    }

    [Fact]
    public void A_negative_rotation_does_not_change_the_height()
    {
        List<byte> written = [.. new byte[12]];
        // Minus 30 degrees is the same as 330, which must be read back. The height is checked too,
        // because both values are packed into the last bytes of the record.
        var pointer = new InstancePointer { translation = new Vector3(5, -0.55f, 5), rotation = -30 * Maths.DEG_TO_RAD, scale = 1 };
        InstancePointer.Serialize(pointer, written, 0);
        int at = 0;
        InstancePointer read = InstancePointer.Deserialize(written, ref at);
        Assert.Equal((-0.55f, 330f), (read.translation.y, read.rotation * Maths.RAD_TO_DEG), (a, b) =>
            MathF.Abs(a.Item1 - b.Item1) < 0.04f && MathF.Abs(a.Item2 - b.Item2) < 3);
    }

    [Fact]
    public void Rotated_objects_can_be_placed_on_high_hills()
    {
        int at = 0;
        // Both values are rounded: 11.3 to an eighth, (217 - 127) / 8 = 11.25, and 100 degrees to
        // the nearest quarter turn, 90.
        InstancePointer read = InstancePointer.Deserialize(Sign(new Vector3(5, 11.3f, 5), turn: 100), ref at);
        Assert.Equal((11.25f, 90), (read.translation.y, read.rotation * Maths.RAD_TO_DEG));
    }

    /// <summary>
    /// Each entry pairs a part of the expected message with the call that must fail. A height of 13
    /// is above 12.02, the most that a ground height byte can hold, and a scale of 9 is above 8,
    /// the value of scale byte FF.
    /// </summary>
    public static TheoryData<string, Action> Impossible => new()
    {
        { "256 cells, not 200", static () => Maps.Flat(200) },
        { "(0, 0) is 13 high", static () => Maps.Make("Peak", 4, static (_, _) => 13, static (_, _) => true) },
        { "(-3.00, 0.00, 5.00) is outside", static () => Sign(new Vector3(-3, 0, 5), scale: 1) },
        { "(3.00, 0.00, 5.00) is 9", static () => Sign(new Vector3(3, 0, 5), scale: 9) },
    };

    [Theory]
    [MemberData(nameof(Impossible))]
    public void Makers_report_values_that_a_map_cannot_store(string what, Action make) =>
        Assert.Contains(what, Assert.Throws<InvalidDataException>(make).Message);

    static byte[] Sign(Vector3 at, float turn = 0, float scale = 1)
    {
        var maker = new SceneObjectsMaker();
        maker.Place(maker.AddTemplate("table/Sign", new Bounds(Vector3.zero, Vector3.one), levels: 1), at, turn, scale);
        return maker.Make(1).data;
    }

    [Fact]
    public void Heights_have_three_encodings()
    {
        // A ground height byte b stands for (b - 36) * 14 / 255, so byte 36 is exactly 0 and the
        // range ends at 12.02. Heights above that and NaN are stored as 255.
        Assert.Equal(-1.9764707f, DecodeAltitude((byte)0), 1e-5f);
        Assert.Equal(12.023529f, DecodeAltitude((byte)255), 1e-5f);
        Assert.Equal(5.02353f, DecodeAltitude(127.5f), 1e-5f);
        Assert.Equal(0, DecodeAltitude(EncodeAltitude(0)), 1e-5f);
        Assert.Equal((36, 255, 255), (EncodeAltitude(0), EncodeAltitude(float.NaN), EncodeAltitude(99)));
        // Surface heights are (b - 127) / 8, so 123 gives -0.5. Special surfaces use (b - 127) /
        // 32, which is finer but ends at 4; heights beyond their range are clamped to 0 or 255.
        Assert.Equal((0f, -0.5f, -15.875f), (DecodeSurfaceAltitude(127), DecodeSurfaceAltitude(123), DecodeSurfaceAltitude(0)));
        Assert.Equal((-3.96875f, 4f), (DecodeSpecialSurfaceAltitude(0), DecodeSpecialSurfaceAltitude(255)));
        Assert.Equal((255, 0), (EncodeSpecialSurfaceAltitude(4.5f), EncodeSpecialSurfaceAltitude(-5)));
        Assert.Equal([1, 8, 8, 0], new[] { 1, 5, 8, -3 }.Select(GetNextNearestPower2));
        Assert.Equal(1024, GetNextNearestSize(new Vector2(1000.2f, 900)));

        // The single leaf covers 4 x 2 from the origin, so (1, 1.5) lies at 1/4 of its width and
        // 3/4 of its height. The bottom edge gives 10 + 20 / 4 = 15, the top edge 50 + 40 / 4 =
        // 60, and between them 15 + 45 * 3 / 4 = 48.75. Decoded, that is (48.75 - 36) * 14 / 255 =
        // 0.7.
        var corners = new NavAltitude { bl = 10, ul = 50, ur = 90, br = 30 };
        using var tree = new NativeQuadTree<NavAltitude>(
            Vector2.zero, new Vector2(4, 2), [new QuadTreeNode { children = -1 }], [corners], Allocator.Persistent);
        Assert.Equal(0.7f, SampleAltitude(tree, new Vector2(1, 1.5f)), 3);
    }

    /// <summary>
    /// Four corners lie in one plane when bl + ur equals ul + br. The second case slopes but is
    /// flat in this sense, as 0 + 90 = 0 + 90; the third has 90 against 10.
    /// </summary>
    [Theory]
    [InlineData(10, 10, 10, 10, true)]
    [InlineData(0, 0, 90, 90, true)]
    [InlineData(0, 0, 90, 10, false)]
    public void A_cell_of_ground_has_one_or_two_planes(byte bl, byte ul, byte ur, byte br, bool isFlat)
    {
        var corners = new NavAltitude { bl = bl, ul = ul, ur = ur, br = br };
        Assert.Equal(isFlat, NavAltitude.TryGetNormal(corners, new Rect(0, 0, 2, 2), out Vector3 first, out _));
        if (bl == ur) Assert.Equal(Vector3.up, first);
    }

    [Fact]
    public void A_map_is_read_back_from_its_file() => TestEngine.Run(() =>
    {
        TerrainRuntimeData map = StoredCopy.Of(Slope());
        using NativeQuadTree<NavAltitude> heights = map.navs.altitudes.ToNative(Allocator.Persistent);
        Assert.Equal(1.25f, SampleAltitude(heights, new Vector2(20, 9)), 0.06f);
        using NativeNavMesh grid = map.navs.nodes.ToNative(Allocator.Persistent);
        Assert.Equal((true, NavNode.OBSTACLE), (grid.TryGetNavNode(new Vector2(40, 2), out NavNode rock), rock));
        Assert.Equal((true, NavNode.NONE), (grid.TryGetNavNode(new Vector2(-0.5f, 2), out NavNode meadow), meadow)); // rounded towards zero
        // Positions outside the 64 cells and numbers that don't fit an integer must give OBSTACLE
        // as well as false, so a caller that ignores the result still finds the way blocked.
        foreach (float outside in new[] { -1, 64, float.NaN, float.PositiveInfinity, 1e30f })
            Assert.Equal((false, NavNode.OBSTACLE), (grid.TryGetNavNode(new Vector2(outside, 2), out NavNode nothing), nothing));
        Assert.Equal((true, false), (grid.SetNavNode(new Vector2(40, 2), NavNode.NONE), grid.SetNavNode(new Vector2(64, 2), NavNode.NONE)));
        Assert.Equal((true, NavNode.NONE), (grid.TryGetNavNode(new Vector2(40, 2), out rock), rock));

        // The map has an object where four chunks meet. All four chunks list this object, but its record is stored only once.
        HashSet<int> identities = [];
        LinearKdTree<SceneObjectNode> tree = map.sceneObjects.GetTree(9);
        foreach (int leaf in tree.Search(new Bounds(new Vector3(16, 0, 16), new Vector3(9, 99, 9))))
            for (int i = 0, at = tree.userdata![leaf].ptr; i < tree.userdata[leaf].len; i++)
            {
                // A chunk may hold a reference instead of a full record. The set takes the
                // position that it refers to, so the four entries of one sign count once. This
                // must come before Deserialize, which moves at to the next record.
                identities.Add(InstancePointer.TryGetReference(map.sceneObjects.data, at, out int reference) ? reference : at);
                Assert.Equal(16, InstancePointer.Deserialize(map.sceneObjects.data, ref at).translation.x);
            }
        Assert.Equal((4, 1, 2),
            (tree.userdata!.Count(static chunk => chunk.len > 0), identities.Count, map.sceneObjects.GetTree(0).userdata![0].len + 2));
    });

    /// <summary>
    /// At a distance d from the ground, a field of view of 90 degrees covers 2d in one direction.
    /// For d = 9 the area is 18 x 32 = 576, which implies a 16:9 picture; for d = 4.5 it is 9 x 16
    /// = 144. With a pitch of 40, the upper edge of the view rises 45 - 40 = 5 degrees above the
    /// horizontal.
    /// </summary>
    [Theory]
    [InlineData(90, 0, 576)]
    [InlineData(90, 4.5f, 144)]
    [InlineData(-90, 18, 576)]
    [InlineData(40, 0, 0)] // with the horizon in view, the area would be infinite
    public void The_visible_area_depends_on_the_height_of_the_ground(float pitch, float height, float area) => TestEngine.Run(() =>
    {
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        camera.fieldOfView = 90;
        camera.transform.SetPositionAndRotation(new Vector3(3, 9, 4), Quaternion.Euler(pitch, 0, 0));
        Assert.Equal(area, GetVisibleArea(camera, height), 0.1f);
    });

    /// <summary>
    /// Each entry has a name, a part of the expected message and a change that damages the map.
    /// Nested(9) would unfold to 10^9 parts, because each template contains the next one ten times.
    /// Its last template isn't nested, so the items there point to a renderer instead. In Nested(1)
    /// the only template is nested and its items point back to it.
    /// </summary>
    public static TheoryData<string, string, Action<TerrainRuntimeData>> Faults => new()
    {
        { "size", "4096", static map => map.size = new Vector2(4096, 9) },
        { "children outside", "node 0 of 1 has its children at 5",
            static map => map.surface.nodes = new QuadTree<byte>(default, default, [new() { children = 5 }], [0]) },
        { "a foreign parent", "node 1 is a child of 0, but its parent is 2", static map =>
        {
            QuadTreeNode[] nodes = [new() { children = 1 }, new() { children = -1, parent = 2 }, default, default, default];
            map.surface.nodes = new QuadTree<byte>(default, default, nodes, new byte[5]);
        } },
        { "too few values", "1 nodes and 0 values",
            static map => map.surface.nodes = new QuadTree<byte>(default, default, [new() { children = -1 }], []) },
        { "records past the end", "runs past the end", static map => map.sceneObjects.trees[0].userdata![^1].len = 400 },
        { "a circle of references", "leads to 0", static map =>
        {
            // The only record is a reference with target 0 and is itself at position 0, so
            // following it leads back to the start.
            map.sceneObjects.data = [InstancePointer.MASK_REFERENCE, 0, 0, 0, 0];
            map.sceneObjects.trees = [new() { nodes = [new() { children = -1 }], userdata = [new() { len = 1 }] }];
        } },
        { "an unknown template", "refers to template 0 of 0",
            static map => (map.sceneObjects.templates, map.sceneObjects.extras) = ([], []) },
        { "a short grid", "64 x 64 cells", static map => map.navs.nodes.data = new byte[3] },
        { "a template in itself", "template 0 contains itself", static map => map.drawables = Nested(1) },
        { "a template of millions", "more than 65536 parts", static map => map.drawables = Nested(9) },
        { "draws without end", "at most 1 parts can't make 400000000 draws", static map => map.drawables = Wood(400_000_000) },
        { "fewer draws than none", "make -1 draws", static map => map.drawables = Wood(-1) },
        { "a group among the looks of a thing", "template 0 of 2", static map => (map.drawables = Wood(1)).templates[1].IsNested = true },
    };

    /// <summary>The drawable objects of a map: a single tree, which has two levels of detail.</summary>
    /// <param name="draws">The number of draws to store in the map's data. It can be wrong, to test how invalid data is reported.</param>
    static TerrainDrawables Wood(int draws)
    {
        var maker = new DrawablesMaker();
        int mesh = maker.AddMesh(StandardMeshes.cube, new Material(Shader.Find("Engine/Unlit")), castsShadows: true);
        maker.Place(maker.AddTemplate(mesh, mesh), new Vector3(20, 0, 20));
        TerrainDrawables wood = maker.Make(2);
        wood.trees[0].userdata![0].renderers = draws;
        return wood;
    }

    /// <summary>Creates a chain of templates, each of which contains the next one ten times.</summary>
    /// <param name="depth">The number of templates. If it is 1, the only template contains itself.</param>
    static TerrainDrawables Nested(int depth) => new()
    {
        data = [],
        templates = [.. Enumerable.Range(0, depth)
            .Select(i => new DrawableTemplate { ptr = i * 10, len = 10, IsNested = depth == 1 || i < depth - 1 })],
        templateItems = [.. Enumerable.Range(0, depth * 10)
            .Select(i => new DrawableTemplateItem { Ptr = Math.Min(i / 10 + 1, depth - 1) % depth })],
        renderers = [.. Enumerable.Repeat(new DrawableRenderer(), depth)], meshes = [default], meshExtras = [default],
    };

    [Theory]
    [MemberData(nameof(Faults))]
    public void An_inconsistent_map_is_refused_with_its_name(
        string what, string number, Action<TerrainRuntimeData> damage) => TestEngine.Run(() =>
    {
        TerrainRuntimeData map = Slope();
        damage(map);
        // ToString is searched instead of Message because it includes inner exceptions, so the
        // map's name and the detail may come from different ones.
        string error = Assert.ThrowsAny<Exception>(() => StoredCopy.Of(map)).ToString();
        Assert.True(error.Contains("Slope") && error.Contains(number), $"{what}: {error}");
    });

    [Fact]
    public void Chunks_may_count_both_variants_of_a_fading_object() => TestEngine.Run(() =>
    {
        TerrainRuntimeData map = Slope();
        // The tree has one part in this chunk, yet two draws must be accepted, so the limit on
        // draws is higher than the number of parts.
        map.drawables = Wood(2);
        Assert.Equal(2, StoredCopy.Of(map).drawables!.trees[0].userdata![0].renderers);
    });

    [Fact]
    public void Damaged_maps_are_refused_or_harmless() => TestEngine.Run(() =>
    {
        byte[] good = StoredCopy.Write(Slope());
        var random = new Random(7);
        int refused = 0;
        using TempFolder folder = new();
        for (int i = 0; i < 600; i++)
        {
            byte[] bytes = (byte[])good.Clone();
            // Changes one to eight bytes, depending on i, behind the first eighth of the file. The
            // fixed seed makes each run damage the same places, so a failure can be repeated.
            for (int k = 0; k < 1 + i % 8; k++) bytes[random.Next(bytes.Length / 8, bytes.Length)] = (byte)random.Next(256);
            Bundle? bundle = null;
            try
            {
                File.WriteAllBytes(folder["map"], bytes);
                bundle = Bundle.Load(folder["map"]);
                if (bundle.LoadAsset<TerrainRuntimeData>("Slope") is not { } map) continue;
                using NativeQuadTree<NavAltitude> heights = map.navs.altitudes.ToNative(Allocator.Persistent);
                for (int x = 0; x < 64; x += 5) SampleAltitude(heights, new Vector2(x, x));
                for (int level = 0; level < 3; level++)
                {
                    LinearKdTree<SceneObjectNode> tree = map.sceneObjects.GetTree(level);
                    foreach (int leaf in tree.Search(new Bounds(Vector3.zero, Vector3.one * 1e9f)))
                        for (int k = 0, at = tree.userdata![leaf].ptr; k < tree.userdata[leaf].len; k++)
                            InstancePointer.Deserialize(map.sceneObjects.data, ref at);
                }
            }
            catch (InvalidDataException)
            {
                // Only this exception counts as a refusal. Another one, such as an index out of
                // range, ends the loop and fails the test.
                refused++;
            }
            finally
            {
                bundle?.Unload();
            }
        }
        Assert.InRange(refused, 100, 599);
    });
}

/*
 * Checks how a town answers questions about its cells, how free cells and blocks are painted into
 * a mask texture, how buildings are picked and how blocks become obstacles for paths. Town builds
 * the small town that several tests start from, and Row turns one row of the painted texture into
 * text, so that a picture can be compared as a string. The tests run inside TestEngine.Run and
 * call TestEngine.Frame where a change needs a frame to take effect. A cell is 0.25 units wide, so
 * the position 0.3 lies in cell 1.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Engine.Rendering.Universal;
using Norq.Pack;
using Xunit;
using static Norq.TerrainConstructableBlockData;

namespace Norq.Tests.Terrain;

/// <summary>A town with a plot of 2 x 2 cells and one of 3 x 1, which share a cell. A third plot has no cells.</summary>
public class TownTests
{
    /// <summary>
    /// The grid has 4 x 3 cells. Cell (1, 1) is in both plots with different altitudes, 3 and 9,
    /// which shows that the earlier block wins. The last argument of Initialize, 0, makes the first
    /// block the buildable area until UpdateBuildableArea chooses another.
    /// </summary>
    static TerrainConstructableBlocks Town()
    {
        Framework.InitializeEntities();
        var town = new SceneObject("town").AddComponent<TerrainConstructableBlocks>();
        town.Initialize(new TerrainConstructableBlockData
        {
            size = new Vector2Int(4, 3),
            blocks =
            [
                new Block
                {
                    plot = 1, blockAltitude = 2, translation = new Vector2Int(5, 6),
                    items = [new(0, 0), new(1, 0), new(0, 1), new(1, 1)],
                    altitudes = [new Plot { pos = new Vector2Int(1, 1), altitude = 3 }],
                },
                new Block
                {
                    plot = 2, blockAltitude = 4,
                    items = [new(1, 1), new(2, 1), new(3, 1)],
                    altitudes = [new Plot { pos = new Vector2Int(1, 1), altitude = 9 }],
                },
                new Block { plot = 7 },
            ],
        }, 0);
        return town;
    }

    /// <summary>
    /// Reads back one row of the mask, one character per cell: '.' for 0, 'x' for 10, '#' for other
    /// values. A block created with true shows as '#', one created with false as 'x'.
    /// </summary>
    static string Row(BlockRenderer renderer, Material material, int row, bool blocks)
    {
        // Changes made just before the call reach the texture only after a frame.
        TestEngine.Frame();
        var mask = (Texture2D)material.mainTexture!;
        // A pixel has two bytes, so row 1 of a mask that is 4 cells wide starts at byte 8 and is 8
        // bytes long.
        Span<byte> bytes = mask.GetPixels<byte>().Slice(row * mask.width * 2, mask.width * 2);
        string text = "";
        // The first byte of a pixel holds the free cell, the second the block. Starting at 0 or 1
        // and stepping by 2 keeps to one of them.
        for (int i = blocks ? 1 : 0; i < bytes.Length; i += 2) text += bytes[i] switch { 0 => '.', 10 => 'x', _ => '#' };
        return text;
    }

    [Fact]
    public void A_town_knows_its_cells_plots_and_heights() => TestEngine.Run(() =>
    {
        TerrainConstructableBlocks town = Town();
        // Cell (1, 1) belongs to both plots and reports the first. A cell outside the grid gives
        // -1.
        Assert.Equal((1, 2, -1), (town.GetPointPlot(1, 1), town.GetPointPlot(2, 1), town.GetPointPlot(9, 9)));
        // (0.3, 0.49) is in cell (1, 1), whose own altitude is 3. It counts only if the last
        // argument is true, and a cell without an entry gives 0.
        Assert.Equal((3f, 0f, 0f), (town.GetAltitude(0.3f, 0.49f, true), town.GetAltitude(0.3f, 0.49f), town.GetAltitude(0.1f, 0.1f, true)));
        // GetPlotAltitude finds a plot by its number, GetPlotBoundsRect by its position in the town's list of plots, starting at 1.
        Assert.Equal((4f, -1f), (town.GetPlotAltitude(2), town.GetPlotAltitude(3)));
        // Plot 2 covers the cells (1, 1) to (3, 1): it starts at 1 * 0.25 and is 3 * 0.25 = 0.75
        // wide.
        Assert.Equal(new Rect(0.25f, 0.25f, 0.75f, 0.25f), town.GetPlotBoundsRect(2));
        Assert.Throws<ArgumentOutOfRangeException>(() => town.GetPlotBoundsRect(0));
        Assert.Throws<ArgumentOutOfRangeException>(() => town.GetPlotBoundsRect(4));
        // GetOffset counts from 0, unlike GetPlotBoundsRect, and gives zero instead of throwing
        // when the index is out of range.
        Assert.Equal((new Vector2Int(5, 6), Vector2Int.zero, Vector2Int.zero), (town.GetOffset(0), town.GetOffset(-1), town.GetOffset(3)));

        // The area of 2 x 2 at (1, 0) fails because (2, 0) is in no plot. An area without any
        // cells is valid even outside the grid.
        Assert.Equal((true, false, true), (town.Validate(0, 0, 2, 2), town.Validate(1, 0, 2, 2), town.Validate(9, 9, 0, 5)));
        // The index counts from 0, so 1 selects plot 2. Its cells all have y = 1, which makes the
        // random point predictable in y.
        town.UpdateBuildableArea(1);
        Assert.Equal((false, true, 1), (town.Contains(0, 0), town.Contains(3, 1), town.GetRandomPoint().y));
        new SceneObject("fog").AddComponent<TerrainWarMaskRenderer>(); // cells where building is allowed stay visible
        // The two positions are in the cells (0, 0) and (3, 1). Only the second is in the
        // buildable area chosen above.
        Assert.Equal([false, true],
            new[] { new Vector3(0.1f, 0, 0.1f), new Vector3(0.8f, 0, 0.3f) }.Select(town.IsVisibleUnderWarMask));
        // An index beyond the last block throws, but the former area is gone afterwards: no cell
        // is contained and the random point is zero.
        Assert.Throws<ArgumentOutOfRangeException>(() => town.UpdateBuildableArea(3));
        Assert.Equal((false, Vector2Int.zero), (town.Contains(3, 1), town.GetRandomPoint()));
    });

    [Fact]
    public void Free_cells_and_blocks_are_painted_in_a_window_around_a_position() => TestEngine.Run(() =>
    {
        TerrainConstructableBlocks town = Town();
        var renderer = new SceneObject("paint").AddComponent<TerrainConstructableBlockRenderer>();
        var material = new Material(Shader.Find("Engine/Decal"));
        renderer.SetMaterial(material);
        town.ProvideBlockRenderer(renderer);
        // The position is in cell (2, 1), the middle of the window and not its corner.
        town.SetBlockRendererPosition(renderer, new Vector3(0.6f, 2, 0.3f)); // the painted area begins at cell (0, 0)
        Assert.Equal(("##..", "##..", "...."),
            (Row(renderer, material, 0, false), Row(renderer, material, 1, false), Row(renderer, material, 2, false)));
        town.UpdateBuildableArea(1);
        // The cells of plot 2 replace those of plot 1 without another call to the renderer.
        Assert.Equal(".###", Row(renderer, material, 1, false));

        // Later blocks cover earlier ones. Only the parts of blocks that are inside the painted area are drawn.
        Norq.Utils.Handle first = renderer.CreateBlock(new Vector2Int(-2, 1), new Vector2Int(4, 1), true);
        // The first block covers the columns -2 to 1, this one 1 to 9, and the next starts at
        // column 4, just outside. In row 1 that leaves '#' in column 0 and 'x' in columns 1 to 3.
        renderer.CreateBlock(new Vector2Int(1, 0), new Vector2Int(9, 9), false);
        renderer.CreateBlock(new Vector2Int(4, 0), new Vector2Int(2, 9), true);
        Assert.Equal("#xxx", Row(renderer, material, 1, true));
        renderer.RemoveBlock(first);
        // Removing a block a second time has no effect.
        renderer.RemoveBlock(first);
        Assert.Equal(".xxx", Row(renderer, material, 1, true));
        town.Clear();
        renderer.RemoveAllBlocks();
        Assert.Equal(".xxx", Row(renderer, material, 1, true)); // without a town, the texture keeps its old cells

        // Old handles don't match new blocks, neither after RemoveAllBlocks nor after the renderer was initialized again.
        town = Town();
        for (int round = 0; round < 2; round++)
        {
            town.ProvideBlockRenderer(renderer);
            Norq.Utils.Handle last = renderer.CreateBlock(new Vector2Int(0, 0), new Vector2Int(4, 3), true);
            // If the old handle matched the new block, the row below would be empty.
            renderer.RemoveBlock(first);
            Assert.Equal("####", Row(renderer, material, 1, true));
            if (round == 0) renderer.RemoveAllBlocks();
            // The handle of this round is the outdated one of the next.
            first = last;
        }
    });

    [Fact]
    public void The_projector_covers_the_window_and_more_than_128_blocks_are_refused() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        var holder = new SceneObject("paint");
        holder.SetActive(false); // an inactive component must clean up, too
        var renderer = holder.AddComponent<TerrainBlockRenderer>();
        var material = new Material(Shader.Find("Engine/Decal"));
        renderer.SetMaterial(material);
        renderer.Initialize(new Vector2Int(9, 9), 0.25f);
        renderer.SetPosition(new Vector2Int(4, 4), 2);
        // The projector sits on a scene object of its own, so it doesn't follow the active state
        // of the holder by itself. The renderer has to pass that state on.
        DecalProjector? projector = SceneObject.Find("[TerrainBlockRenderer Projector]")!.GetComponent<DecalProjector>();
        // 9 cells of 0.25 units make a width of 2.25.
        Assert.Equal((new Vector3(2, 1, 2), new Vector3(2.25f, 2.3f, 2.25f)), (projector!.transform.position, projector.size));
        Assert.False(projector.isActiveAndEnabled); // because its renderer is inactive
        holder.SetActive(true);
        Assert.True(projector.isActiveAndEnabled);
        // SetPosition took the first cell of the window, (4, 4), so the block at (6, 5) appears in
        // column 6 - 4 = 2 of row 5 - 4 = 1. The channel of free cells stays empty.
        renderer.CreateBlock(new Vector2Int(6, 5), new Vector2Int(3, 1), false);
        Assert.Equal(("..xxx....", "........."), (Row(renderer, material, 1, true), Row(renderer, material, 1, false)));
        renderer.RemoveAllBlocks();
        holder.SetActive(false);
        Assert.False(projector.isActiveAndEnabled);

        using var lines = new LogLines();
        // RemoveAllBlocks has freed the earlier slot, so these blocks take the indices 0 to 127
        // and reach the limit without a message.
        for (int i = 0; i < BlockRenderer.MAX_BLOCKS; i++) renderer.CreateBlock(Vector2Int.zero, Vector2Int.one, true);
        Assert.Empty(lines);
        // The call over the limit still returns a handle with the next index. Only the log tells
        // that there are too many blocks.
        Assert.Equal(new Norq.Utils.Handle(128, 1), renderer.CreateBlock(Vector2Int.zero, Vector2Int.one, true));
        Assert.Contains("Block count exceeds the maximum limit: 128", Assert.Single(lines));
        Object.Destroy(renderer);
        TestEngine.Frame();
        // The variable still holds its reference. The comparison is true because a destroyed
        // component counts as null, which it does only after the frame.
        Assert.True(projector == null);
    });

    [Fact]
    public void Free_cells_are_painted_over_the_whole_view_of_a_camera() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        // 8 x 4 cells are in view.
        (camera.orthographic, camera.orthographicSize, camera.targetTexture) = (true, 0.51f, new RenderTexture(64, 32, 24));
        // Looking straight down, the camera sees 1.02 units in z and, at 64 x 32 pixels, 2.04 in
        // x: just over 4 and 8 cells.
        camera.transform.SetPositionAndRotation(new Vector3(9, 5, 9), Quaternion.Euler(90, 0, 0));
        var renderer = new SceneObject("paint").AddComponent<TerrainRestrictionRenderer>();
        var material = new Material(Shader.Find("Engine/Decal"));
        renderer.SetMaterial(material);
        renderer.Initialize(camera);
        TestEngine.Frame();
        Assert.Null(material.mainTexture); // there is no map yet

        // Loads a map on which building is forbidden west of the given x, and walking is impossible north of z = 3.
        void Load(float west) => Framework.AreaOfInterest.Init(
            new AreasMaker().Make("Areas", 4, static (_, _) => 0, static (_, _) => 0, (x, _) => x > west, static (_, z) => z < 3));
        Load(1);
        // The position is in cell (4, 12). The window of 8 x 4 cells starts half its size before
        // it, at (0, 10), so row 2 is cell row 12, which begins at z = 3 and is not walkable.
        renderer.PushToBlockMesh(new Vector3(1, 0, 3.1f));
        Assert.Equal("....####", Row(renderer, material, 0, false));
        Assert.Equal("....####", Row(renderer, material, 1, false));
        Assert.Equal("........", Row(renderer, material, 2, false));
        Assert.Equal((false, true, false), (renderer.Contains(3, 11), renderer.Contains(4, 11), renderer.Contains(4, 12)));
        // A new map is painted without another call to PushToBlockMesh.
        Load(0);
        Assert.Equal("########", Row(renderer, material, 0, false));
        renderer.PushToBlockMesh(new Vector3(0, 0, 1)); // half of the painted area is outside the map
        Assert.Equal("....####", Row(renderer, material, 0, false));

        // The window now starts at cell (-4, 2). The cells -1 to 1 of the rectangle therefore
        // appear in the columns 3 to 5 of row 0.
        renderer.PushToMask(new RectInt(-1, 2, 3, 1), true);
        Assert.Equal("...###..", Row(renderer, material, 0, true));
        renderer.ClearMask();
        Assert.Equal("........", Row(renderer, material, 0, true));

        (camera.orthographic, camera.transform.rotation) = (false, Quaternion.Euler(10, 0, 0));
        renderer.Initialize(camera); // with the horizon in view, the visible ground has no bounds
        renderer.PushToMask(new RectInt(0, 0, 9, 9), true);
        TestEngine.Frame();
        camera.transform.rotation = Quaternion.Euler(30.01f, 0, 0); // the upper edge of the view is just below the horizon
        // Confirms that the view is really that wide: 10,000 units would be 40,000 cells, while
        // the texture below ends at 2048 pixels.
        Assert.InRange(camera.GetVisibleRect(0).width, 10_000, float.MaxValue);
        renderer.Initialize(camera);
        TestEngine.Frame();
        Assert.Equal(2048, material.mainTexture!.width);
    });

    [Fact]
    public void Only_the_building_under_the_pointer_is_picked() => TestEngine.Run(() =>
    {
        TerrainConstructableBlocks town = Town();
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        camera.transform.position = new Vector3(0, 0, -10);
        SceneObject Box(string layer, float x, float z)
        {
            var box = new SceneObject(layer) { layer = Layers.Find(layer) };
            box.AddComponent<BoxCollider>();
            box.transform.position = new Vector3(x, 0, z);
            return box;
        }
        SceneObject house = Box("CityBuilding", 0, 0);
        // The plot stands between the camera at z = -10 and the house at z = 0, so it would be hit
        // first if Pick didn't ignore its layer.
        Box("CityPlot", 0, -5);
        var centre = new Vector3(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2, 0);
        Assert.Same(house, town.Pick(camera, centre));
        // The corner of the screen shows no building, and without a camera there is nothing to
        // pick. Both give null.
        Assert.Null(town.Pick(camera, Vector3.zero));
        Assert.Null(town.Pick(null, centre));
        // A box is one unit deep, so the front of the plot is at -5 - 0.5.
        Assert.Equal(-5.5f, Framework.Terrain.Pick(camera, centre).z, 1e-3f); // the terrain system only picks the plot
        camera.targetTexture = new RenderTexture(64, 32, 24); // the pointer's position is still in pixels of the screen
        Assert.Same(house, town.Pick(camera, centre));
    });

    [Fact]
    public void Blocks_of_a_town_become_obstacles_from_a_given_index_on() => TestEngine.Run(() =>
    {
        TerrainConstructableBlocks town = Town();
        Framework.Nav.Init(Maps.Flat(16));
        var data = new TerrainConstructableBlockData
        {
            blocks =
            [
                new Block { items = [new(2, 0), new(2, 1), new(2, 2), new(2, 3)] },
                new Block { items = [new(5, 0), new(5, 1)] },
            ],
        };
        // The path is requested through NavPath, and its corners are read from the NavPathCorner
        // buffer of the same entity.
        Entity walker = Framework.DefaultWorld.Create(Framework.DefaultWorld.Archetype(typeof(NavPath), typeof(NavPathCorner)));
        int Reach() // how far north the path goes to avoid the blocks
        {
            Framework.DefaultWorld.Set(walker, NavPath.Create(new Vector2(0.5f, 0.5f), new Vector2(9.5f, 0.5f), false, true));
            TestEngine.Frame();
            // The cast cuts off the fraction, so a straight path at z = 0.5 gives 0.
            return Framework.DefaultWorld.Buffer<NavPathCorner>(walker).AsSpan().ToArray().Max(static corner => (int)corner.value.y);
        }
        Assert.Equal(0, Reach());
        town._AddBlockToNav(data, 0);
        town._AddBlockToNav(data, 0); // has no effect the second time
        // The first block fills the rows 0 to 3, so the path turns at 4. The lower second block
        // doesn't change the maximum.
        Assert.Equal(4, Reach());
        // A call replaces the obstacles of the one before. From index 1 on only the block with the
        // rows 0 and 1 is left, and from index 2 on there is none.
        town._AddBlockToNav(data, 1);
        Assert.Equal(2, Reach());
        town._AddBlockToNav(data, 2);
        Assert.Equal(0, Reach());
        town._AddBlockToNav(data, 0);
        // The obstacles belong to the town and must go when it is destroyed.
        Object.Destroy(town);
        TestEngine.Frame();
        Assert.Equal(0, Reach());
    });
}

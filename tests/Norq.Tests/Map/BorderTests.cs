/*
 * Checks the outlines drawn around areas: TerritoryOutline and TerritoryRenderer for groups of
 * square cells, WonderContours and WonderChunkContourSystem for groups of regions with the same
 * mark. Maps are written as text and turned into cells or regions, and results are compared as
 * corner counts, enclosed areas and names of materials. WonderContours does its work in steps, so
 * Settle calls Run until it is complete. The system calculates in the background, so its test
 * keeps stepping the map until the expected lines appear.
 */
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Linq;
using Engine;
using Norq.Orvane;
using Norq.Pack;
using Norq.Tests.Bindings;
using Norq.Utils;
using Xunit;
using static Norq.TerrainAreaOfInterests;

namespace Norq.Tests.Terrain;

public class BorderTests
{
    [Theory]
    [InlineData("#", "4")]
    [InlineData("##", "4")]
    [InlineData(".#/#.", "8")] // cells that touch at a corner share an outline
    [InlineData("#.#", "4 4")]
    [InlineData("###/#.#/###", "4 4")]
    [InlineData("###/#.#/#.#", "8")]
    [InlineData("", "")]
    public void Groups_of_cells_are_outlined(string rows, string corners)
    {
        // Rows go down in z, so the text looks like the map seen from above. An empty text splits
        // into one empty row and gives no cells.
        HashSet<Vector2Int> cells = [.. rows.Split('/')
            .SelectMany(static (row, z) => row.Select((cell, x) => (cell, x, z)))
            .Where(static at => at.cell == '#')
            .Select(static at => new Vector2Int(at.x, -at.z))];
        var outline = new TerritoryOutline();
        // Tracing another cell first shows that Trace replaces the earlier outlines instead of
        // adding to them.
        outline.Trace([new Vector2Int(70, 70)]);
        outline.Trace(cells);
        Assert.Equal(corners, string.Join(' ', Enumerable.Range(0, outline.Count).Select(i => outline[i].Length)));
        int area = 0; // twice the area inside the outlines; only correct if each outline has its cells on the left
        for (int i = 0; i < outline.Count; i++)
            for (int k = 0; k < outline[i].Length; k++)
            {
                // The shoelace formula, where the last corner connects back to the first. Holes
                // run the other way round and subtract: a ring of 8 cells gives 18 for the outer
                // square and -2 for the hole, which is twice 8.
                Vector2Int a = outline[i][k], b = outline[i][(k + 1) % outline[i].Length];
                area += a.x * b.y - a.y * b.x;
            }
        Assert.Equal(2 * cells.Count, area);
    }

    [Fact]
    public void Territories_are_outlined_and_return_their_lines_to_the_pool() => TestEngine.Run(static () =>
    {
        // The renderer takes its lines from this pool, so it has to exist before the first
        // territory.
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        var thing = new SceneObject("territories");
        // The order of the templates matters, because the style is used as an index: FullLine is 0
        // and BrokenLine is 1.
        TemplateList.Pair Kind(string name) => new() { template = new SceneObject(name, typeof(LineRenderer)) };
        thing.AddComponent<TemplateList>().items = [Kind("full"), Kind("broken")];
        TerritoryRenderer territories = thing.AddComponent<TerritoryRenderer>();
        LineRenderer[] Lines()
        {
            // Changes to the lines only show after a frame, so each check goes through this
            // method.
            TestEngine.Frame();
            return thing.GetComponentsInChildren<LineRenderer>();
        }
        Handle<TerritoryRenderer.Territory> first =
            territories.SetLineWidth(0.5f).Add(Color.red, TerritoryRenderer.ETerritoryStyle.BrokenLine, 2, 1);
        // A territory without cells gets a handle but no line, so the next check finds a single
        // line.
        Handle<TerritoryRenderer.Territory> empty = territories.Add(Color.green, 0);
        LineRenderer line = Assert.Single(Lines());
        Assert.Equal((4, 0.5f, Color.red), (line.positionCount, line.startWidth, line.colorGradient.Evaluate(0.3f)));
        // Cell (2, 1) with the default size 3 reaches from 6 to 9 in x and from 3 to 6 in z. The
        // corners are sorted because the one where the line starts doesn't matter.
        Assert.Equal(
            [new(6, 0.001f, 3), new(6, 0.001f, 6), new(9, 0.001f, 3), new(9, 0.001f, 6)],
            Enumerable.Range(0, 4).Select(line.GetPosition).OrderBy(static at => (at.x, at.z)));
        Assert.StartsWith("broken", line.name);
        // Cell (5, 5) doesn't touch (2, 1), so the territory now needs two lines. Adding the same
        // cell again changes nothing and returns false.
        Assert.True(territories.AddArea(first, 5, 5) && !territories.AddArea(first, 5, 5));
        // These settings also apply to territories that already exist, not just to later ones.
        territories.SetSizePerArea(1, 2).SetLineWidth(2);
        Assert.Equal([2, 2], Lines().Select(static line => line.endWidth));
        Assert.True(territories.ChangeColor(first, Color.blue));
        Assert.All(Lines(), static line => Assert.Equal(Color.blue, line.colorGradient.Evaluate(1)));
        Assert.True(territories.RemoveArea(first, 2, 1) && !territories.RemoveArea(first, 2, 1) && Lines().Length == 1);
        // A new territory reuses the slot of a removed one, but not the style of its lines.
        Assert.True(territories.Remove(first) && !territories.Remove(first));
        Handle<TerritoryRenderer.Territory> next = territories.Add(Color.red, TerritoryRenderer.ETerritoryStyle.FullLine, 0, 0);
        Assert.Equal(first.Index, next.Index);
        Assert.StartsWith("full", Assert.Single(Lines()).name);
        // The old handle has the same index as the new territory and must still be refused, or its
        // owner would change someone else's territory.
        Assert.False(territories.AddArea(first, 1, 1) || territories.ChangeColor(first, Color.red) || territories.RemoveArea(first, 0, 0));
        territories.Dispose();
        Assert.Empty(Lines());
        Assert.False(territories.AddArea(empty, 1, 1));
        // New territories after Dispose must not make handles from before it valid again.
        territories.Add(Color.red, 0, 0, 0);
        territories.Add(Color.red, 0, 2, 0);
        Assert.False(territories.AddArea(empty, 1, 1) || territories.Remove(next) || territories.Remove(first));
    });

    /// <summary>
    /// Makes regions from a map of letters: a becomes region 1, b region 2. Each border between two regions consists of two lines.
    /// </summary>
    static WonderChunk[] Regions(string rows)
    {
        // Each letter covers 8 x 8 units and the last row of text lies at z = 0. Columns are
        // checked against the first row only, so the rows must all have the same length. Dots and
        // everything outside the text become 0, which is no region.
        string[] map = rows.Split('/');
        return RegionMaker.Make(64, (x, z) =>
        {
            int row = (int)z / 8, column = (int)x / 8;
            if (row >= map.Length || column >= map[0].Length) return 0;
            char letter = map[^(row + 1)][column];
            return letter == '.' ? 0 : letter - 'a' + 1;
        }, static (_, _) => 0);
    }

    /// <summary>
    /// Groups are separated by spaces and get the marks 1, 2 and so on. A second outline of the
    /// same contour is the edge of a hole. Regions with equal marks that don't touch get separate
    /// contours, as in a.b.
    /// </summary>
    [Theory]
    [InlineData("ab", "1+2", "1 outline, 2 inner")]
    [InlineData("ab", "", "1 outline, 0 inner; 1 outline, 0 inner")] // regions without a mark stay separate
    [InlineData("abc/def", "1+2+3+4+5+6", "1 outline, 18 inner")] // 7 long borders and 2 very short ones, with two lines each
    [InlineData("abc/def", "1+2+4 3+5+6", "1 outline, 4 inner; 1 outline, 4 inner")]
    [InlineData("abc/dec/fgc", "1+2+3+4+6+7", "2 outline, 14 inner; 1 outline, 0 inner")] // the group surrounds region 5
    [InlineData("a.b", "1+2", "1 outline, 0 inner; 1 outline, 0 inner")]
    [InlineData("ba..bb", "1+2", "1 outline, 0 inner; 1 outline, 0 inner")] // only a region's largest part counts, so these don't touch
    [InlineData("aab/aa./..a", "1+2", "1 outline, 2 inner")] // a region that touches itself at a corner
    [InlineData("abb/a.b/.bb", "1+2", "2 outline, 4 inner")] // a group of regions that touches itself
    public void Neighbours_with_the_same_mark_share_an_outline(string map, string groups, string lines)
    {
        var contours = new WonderContours(Regions(map));
        int mark = 0;
        foreach (string group in groups.Split(' ', StringSplitOptions.RemoveEmptyEntries))
        {
            mark++;
            foreach (string id in group.Split('+')) contours.SetMark(int.Parse(id), mark, true);
        }
        Settle(contours);
        Assert.Equal(lines, string.Join("; ",
            contours.Contours.Select(static contour => $"{contour.Outlines.Count} outline, {contour.Inners.Count} inner")));
        // The outlines of a group enclose the same area as its regions.
        foreach (WonderContours.Contour contour in contours.Contours)
        {
            // Regions are made again for each member, which works because the same text gives the
            // same regions. Holes count as negative, and the tolerance of 1 absorbs rounding in
            // the sums.
            float area = contour.Members.Sum(id => SignedArea(Regions(map).First(region => region.id == id).vertices));
            Assert.Equal(area, contour.Outlines.Sum(SignedArea), 1f);
        }

        // Half the sum of the cross products, with height ignored; positive if the ring runs
        // counterclockwise in x and z.
        static float SignedArea(Vector3[] ring) =>
            Enumerable.Range(0, ring.Length).Sum(i => Vector2.Cross(ring[i].xz(), ring[(i + 1) % ring.Length].xz())) / 2;
    }

    /// <summary>
    /// Returns the number of runs that were needed. At least one is made even if the contours are
    /// complete, since only Run learns of a new focus. The limit of 100 turns an endless wait into
    /// a failing check.
    /// </summary>
    static int Settle(WonderContours contours, int focus = -1)
    {
        int runs = 0;
        do contours.Run(new Rect(0, 0, 64, 64), needsMark: false, focus);
        while (++runs < 100 && !contours.IsComplete);
        return runs;
    }

    [Fact]
    public void An_outline_stays_until_all_of_it_is_replaced()
    {
        var contours = new WonderContours(Regions("abc/def"));
        for (int id = 1; id <= 6; id++) contours.SetMark(id, 1, true);
        Assert.Equal(1, Settle(contours));
        WonderContours.Contour whole = contours.Contours.Single();
        // Taking out the middle column splits the regions left with mark 1 into 1+4 and 3+6, which
        // no longer touch.
        contours.SetMark(2, 2, true);
        contours.SetMark(5, 2, true);
        contours.Run(new Rect(0, 0, 64, 64), false, -1);
        // One run finishes one new contour. The old one has to stay because most of its regions
        // have no replacement yet, and removing it now would leave a gap on the screen.
        Assert.Equal(["1+4", "1+2+3+4+5+6"], contours.Contours.Select(static contour => string.Join('+', contour.Members)));
        Assert.Equal(2, Settle(contours));
        Assert.Equal(["1+4", "2+5", "3+6"], contours.Contours.Select(static contour => string.Join('+', contour.Members)));
        Assert.Equal([1, 2, 3, 4, 5, 6], contours.Areas.Select(static area => area.Id));
        // With a focus, region 3 is outlined alone, although it shares its mark with its neighbour
        // 6.
        Settle(contours, 3);
        Assert.Equal([3], contours.Contours.Single().Members);
        // The view ends at x = 15 and the third column starts at 16, so regions 3 and 6 drop out.
        contours.Run(new Rect(0, 0, 15, 64), needsMark: true, -1); // the last column is out of view
        Assert.Equal([1, 2, 4, 5], contours.Areas.Select(static area => area.Id));
        // Nothing is allocated while the camera moves and the groups don't change.
        Assert.Equal(0, Memory.Garbage(() =>
        {
            // The height shrinks from 64 to 54.1 and the regions end at 16, so the view differs
            // each time while the visible regions stay the same.
            for (int i = 0; i < 100; i++) contours.Run(new Rect(0, 0, 14, 64 - i * 0.1f), needsMark: true, -1);
        }));
    }

    [Fact]
    public void Two_squares_are_merged_into_one_outline()
    {
        // Corners run counterclockwise from (x, 0). The arguments low and high are the corner
        // indices of the shared side, which is 1 and 2 in the left square but 0 and 3 in the right
        // one. Both squares give these corners the ids 7 and 8, which is how the sides can be
        // matched. Cross points are sorted by their position along the ring.
        static WonderChunk Square(int id, int other, float x, int low, int high, int outer) => new()
        {
            id = id, neighbors = [other], bounds = new Rect(x, 0, 1, 1),
            vertices = [new(x, 0, 0), new(x + 1, 0, 0), new(x + 1, 0, 1), new(x, 0, 1)],
            crossPoints = [.. new CrossPoint[]
            {
                new() { id = 7, verticesIndex = low, neighborIds = [other] },
                new() { id = 8, verticesIndex = high, neighborIds = [other] },
                new() { id = 10 + id, verticesIndex = outer },
            }.OrderBy(static point => point.verticesIndex)],
        };
        var contours = new WonderContours([Square(1, 2, 0, 1, 2, 0), Square(2, 1, 1, 0, 3, 1)]);
        contours.SetMark(1, 1, true);
        contours.SetMark(2, 1, true);
        Settle(contours);
        WonderContours.Contour contour = contours.Contours.Single();
        // The 8 corners of both squares shrink to 6, because the two shared ones are counted once.
        // They stay in the outline although they lie on straight sides.
        Assert.Equal((6, 2), (contour.Outlines.Single().Length, contour.Inners.Single().Length));
        // The corners run counterclockwise but the triangles clockwise: 1, 0, 2 goes from (1, 0)
        // over (0, 0) to (1, 1).
        Assert.Equal([2, 0, 3, 1, 0, 2], contours.Areas[0].Triangles);
        // The list starts with an entry to show that it is emptied even if no triangle is found.
        List<int> triangles = [9];
        EarClipping.Triangulate([new(0, 0, 0), new(0, 0, 1), new(1, 0, 0)], triangles); // clockwise polygons give no triangles
        Assert.Empty(triangles);
    }

    [Fact]
    public void Outlines_fade_out_when_others_replace_them() => TestEngine.Run(static () =>
    {
        using var map = new TestMap();
        Framework.CreateEntityParents(2);
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        map.Look(new Vector3(32, 90, 32), 90);
        var system = map.world.System<WonderChunkContourSystem>();
        Material NamedMaterial(string name) => new() { name = name };
        // There are two active materials but only one inactive, so colour 1 has no inactive
        // counterpart.
        var style = new WonderChunkContour
        {
            width = 1, defaultMaterial = NamedMaterial("white"), areas = [NamedMaterial("wash")],
            materials = [NamedMaterial("red"), NamedMaterial("blue")], inactiveMaterials = [NamedMaterial("grey")],
        };
        system.Init(new TerrainAreaOfInterests { wonders = Regions("abc/def") }, style);
        system.OverrideWonderChunkContourMode = WonderChunkContourMode.MARK;
        for (int id = 1; id <= 6; id++) system.SetMark(id, 1);
        // Region 77 doesn't exist; marking it must do no harm.
        system.SetMark(77, 1);
        system.SetMarkColor(1, 0);
        system.SetMarkColor(2, 1);
        // Lines are spread over two parents, and each read of the property gives another one. If
        // both reads gave the same, every line would be counted twice and the result would be "red
        // red".
        Transform[] holders = [Framework.DefaultTransform!, Framework.DefaultTransform!];
        T[] All<T>() where T : Component => [.. holders.SelectMany(static holder => holder.GetComponentsInChildren<T>())];
        TerrainLineRenderer[] Lines() => All<TerrainLineRenderer>();
        // Sorted, so that the order in which the lines were made doesn't matter.
        string Shown() => string.Join(' ', Lines().Select(static line => $"{line.SharedMaterial?.name}").Order());
        // Gives up silently after 10 seconds of real time, so the result has to be checked
        // afterwards.
        void Run(Func<bool> isDone, float seconds = 0.01f)
        {
            // Waits for the outlines, because they are calculated on background threads.
            for (long start = Stopwatch.GetTimestamp(); !isDone() && Stopwatch.GetElapsedTime(start).TotalSeconds < 10;)
            {
                map.Step(1, seconds);
                System.Threading.Thread.Sleep(1);
            }
        }
        Run(() => Shown() == "red");
        Assert.Equal("red", Shown());
        // Five seconds of map time let fading and calculations end before allocations are
        // measured.
        map.Step(100, 0.05f);
        Assert.Equal(0, Memory.Garbage(() => map.Step(100, 0.05f))); // nothing is allocated while nothing changes
        // Region 5 is active and region 2 is not, so they aren't joined despite their equal mark.
        // The rest falls apart into 1+4 and 3+6, which gives the two red lines.
        system.SetMark(2, 2, active: false);
        system.SetMark(5, 2);
        int minimum = int.MaxValue;
        Run(() =>
        {
            minimum = Math.Min(minimum, Shown().Split(' ').Length);
            return Shown() == "blue red red";
        });
        // Region 2 is inactive, and there is no material for inactive outlines of its colour. So its outline is hidden.
        Assert.Equal(("blue red red", 1), (Shown(), minimum));
        Assert.Equal(1, Lines()[0].Width);
        system.OverrideWonderChunkContourMode = WonderChunkContourMode.NONE;
        // After 0.3 seconds the lines are still fading and present; after 0.9 seconds they must be
        // gone.
        map.Step(1, 0.3f);
        Assert.Equal("blue red red", Shown());
        map.Step(2, 0.3f);
        Assert.Equal("", Shown());
        system.OverrideWonderChunkContourMode = WonderChunkContourMode.ALL;
        Run(() => Shown().Length > 0);
        Assert.NotEmpty(Lines());
        system.OverrideWonderChunkContourMode = null;
        map.quality.Attach(0, null); // without quality settings there are no outlines
        map.Step(3, 0.3f);
        Assert.Empty(Lines());
        // An explicit mode brings the outlines back even though the quality settings are still
        // missing.
        system.OverrideWonderChunkContourMode = WonderChunkContourMode.ALL;
        Run(() => Shown().Length > 0);
        system.Clear();
        // Clear removes lines without fading them, but the removal takes effect with the next
        // frame.
        TestEngine.Frame();
        Assert.Empty(Lines());
        Assert.Empty(All<TerrainAreaRenderer>());
        Assert.ThrowsAny<Exception>(() => system.Init(null!, style));
        // The system must survive a step after an Init that failed.
        map.Step();
    });

    [Fact]
    public void Scripts_get_the_expected_results() => TestEngine.Run(static () =>
    {
        // A territory is passed to scripts as a handle, which is refused once it has been removed.
        // SetLineWidth returns the renderer itself, so calls can be chained. Add takes both cell
        // coordinates or neither, so a single one matches no overload.
        string? values = ScriptLines.Values("local N = Norq", """
            local t, c = Engine.SceneObject('x'):AddComponent(N.Orvane.TerritoryRenderer), Engine.Color(1, 0, 0, 1)
            local h = t:Add(c, 0)
            return t:AddArea(h, 1, 2), t:AddArea(h, 1, 2), t:Remove(h), t:AddArea(h, 3, 3), rawequal(t:SetLineWidth(2), t),
                E(t.Add, t, c, 0, 1), N.Orvane.TerritoryRenderer.ETerritoryStyle.BrokenLine
            """);
        Assert.Equal("true | false | true | false | true | failed to match arguments of method TerritoryRenderer::Add | 1", values);
    });
}

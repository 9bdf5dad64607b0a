/*
 * Checks that territory borders are traced as closed lines and drawn with line renderers. The
 * first test gives cells straight to TerritoryOutline and checks corners and direction. The second
 * drives TerritoryRenderer through its handles and passes a frame before it looks at the lines,
 * and the last makes similar calls from script.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Orvane;
using Norq.Tests.Bindings;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Terrain;

public class BorderTests
{
    /// <summary>
    /// A slash separates rows and # marks a cell; the second string has the corner count of each
    /// line. A ring of eight cells has an outer and an inner line, "4 4", while a U shape has a
    /// single line with 8 corners.
    /// </summary>
    [Theory]
    [InlineData("#", "4")]
    [InlineData("##", "4")]
    [InlineData(".#/#.", "8")] // touching at a corner they share a line
    [InlineData("#.#", "4 4")]
    [InlineData("###/#.#/###", "4 4")]
    [InlineData("###/#.#/#.#", "8")]
    [InlineData("", "")]
    public void Cells_have_lines_around_them(string rows, string corners)
    {
        HashSet<Vector2Int> cells = [.. rows.Split('/').SelectMany(static (row, z) => row.Select((cell, x) => (cell, x, z))).Where(static at => at.cell == '#').Select(static at => new Vector2Int(at.x, -at.z))];
        var outline = new TerritoryOutline();
        // Traces another cell first, so that corners left over from an earlier call would show up
        // in the result.
        outline.Trace([new Vector2Int(70, 70)]);
        outline.Trace(cells);
        Assert.Equal(corners, string.Join(' ', Enumerable.Range(0, outline.Count).Select(i => outline[i].Length)));
        int area = 0; // twice that of the cells, when all of them lie on the left
        for (int i = 0; i < outline.Count; i++)
            for (int k = 0; k < outline[i].Length; k++)
            {
                Vector2Int a = outline[i][k], b = outline[i][(k + 1) % outline[i].Length];
                // The cross products add up to twice the signed area. Lines around holes run the
                // other way and subtract: for the ring of eight cells, 18 - 2 = 16 = 2 * 8.
                area += a.x * b.y - a.y * b.x;
            }
        Assert.Equal(2 * cells.Count, area);
    }

    [Fact]
    public void Territories_are_outlined_and_give_their_lines_back() => TestEngine.Run(static () =>
    {
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        var thing = new SceneObject("territories");
        thing.AddComponent<TemplateList>().items = [.. new[] { "full", "broken" }.Select(static name => new TemplateList.Pair { template = new SceneObject(name, typeof(LineRenderer)) })];
        TerritoryRenderer territories = thing.AddComponent<TerritoryRenderer>();
        LineRenderer[] Lines()
        {
            TestEngine.Frame();
            return thing.GetComponentsInChildren<LineRenderer>();
        }
        Handle<TerritoryRenderer.Territory> land = territories.SetLineWidth(0.5f).Add(Color.red, TerritoryRenderer.ETerritoryStyle.BrokenLine, 2, 1), empty = territories.Add(Color.green, 0);
        LineRenderer line = Assert.Single(Lines());
        Assert.Equal((4, 0.5f, Color.red), (line.positionCount, line.startWidth, line.colorGradient.Evaluate(0.3f)));
        // Cells measure 3 by 3 until SetSizePerArea is called, so cell (2, 1) reaches from 6 to 9
        // in x and from 3 to 6 in z.
        Assert.Equal([new(6, 0.001f, 3), new(6, 0.001f, 6), new(9, 0.001f, 3), new(9, 0.001f, 6)], Enumerable.Range(0, 4).Select(line.GetPosition).OrderBy(static at => (at.x, at.z)));
        Assert.StartsWith("broken", line.name);
        Assert.True(territories.AddArea(land, 5, 5) && !territories.AddArea(land, 5, 5));
        territories.SetSizePerArea(1, 2).SetLineWidth(2);
        Assert.Equal([2, 2], Lines().Select(static line => line.endWidth));
        Assert.True(territories.ChangeColor(land, Color.blue));
        Assert.All(Lines(), static line => Assert.Equal(Color.blue, line.colorGradient.Evaluate(1)));
        Assert.True(territories.RemoveArea(land, 2, 1) && !territories.RemoveArea(land, 2, 1) && Lines().Length == 1);
        // The next owner of its place has lines of its own kind.
        Assert.True(territories.Remove(land) && !territories.Remove(land));
        Assert.Equal((land.Index, true), (territories.Add(Color.red, TerritoryRenderer.ETerritoryStyle.FullLine, 0, 0) is var next ? next.Index : -1, Assert.Single(Lines()).name.StartsWith("full")));
        // The new territory has the same index as the removed one, so the old handle must be
        // refused by more than its index.
        Assert.False(territories.AddArea(land, 1, 1) || territories.ChangeColor(land, Color.red) || territories.RemoveArea(land, 0, 0));
        territories.Dispose();
        Assert.Empty(Lines());
        Assert.False(territories.AddArea(empty, 1, 1));
    });

    /// <summary>
    /// The values are, in order: a new cell, the same cell again, removal, a cell for the removed
    /// territory, chaining, an Add with only one coordinate, and the enum's number.
    /// </summary>
    [Fact]
    public void Lines_of_script_hold() => TestEngine.Run(static () => Assert.Equal(
        "true | false | true | false | true | failed to match arguments of method TerritoryRenderer::Add | 1",
        ScriptLines.Values("local N = Norq; local function C(T) return Engine.SceneObject('x'):AddComponent(T) end", """
            (function() local t = C(N.Orvane.TerritoryRenderer); local c = Engine.Color(1,0,0,1); local h = t:Add(c, 0); return t:AddArea(h, 1, 2), t:AddArea(h, 1, 2), t:Remove(h), t:AddArea(h, 3, 3),
            rawequal(t:SetLineWidth(2), t), E(t.Add, t, c, 0, 1), N.Orvane.TerritoryRenderer.ETerritoryStyle.BrokenLine end)()
            """)));
}

/*
 * Checks a resizable map of short values and a dictionary, as plain collections and as fields of a
 * stored asset. Grid fills a map with row-major numbers, so an expected array shows directly which
 * old cell ended up where. The storage test follows both collections through a stored copy and
 * then through an instantiated one, inside TestEngine.Run.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Entities;

[Stored]
public sealed partial class Heights : SerializableMap<short>
{
    /// <summary>
    /// New cells start with 9, a value that Grid never writes in these tests, so added cells can be
    /// told apart from kept ones.
    /// </summary>
    public Heights() : base(0, 0, 9) { }
}

[Stored]
public sealed partial class Town : DataAsset
{
    public Heights heights = new();
    public GenericDictionary<string, int> prices = new();
}

/// <summary>Tests the grid and dictionary classes that can be stored in files.</summary>
public class StoredContainerTests
{
    static Heights Grid(int w, int h)
    {
        var grid = new Heights();
        grid.SetSize(w, h);
        for (int i = 0; i < w * h; i++) grid[i % w, i / w] = (short)i;
        return grid;
    }

    [Fact]
    public void A_resized_grid_keeps_the_values_that_fit()
    {
        Heights grid = Grid(2, 2);
        grid.SetSize(3, 3);
        // Values keep their x and y, not their place in the list: 2 was at (0, 1) and moves from
        // index 2 to index 3, as rows are now three cells wide.
        Assert.Equal(new short[] { 0, 1, 9, 2, 3, 9, 9, 9, 9 }, grid.Select(cell => cell.value));
        Assert.Equal((0, 0), (grid[-1, 0], grid[0, 3])); // 0 outside of the grid, not the value of new cells
        grid[3, 0] = 5;
        grid.Copy(Grid(4, 1));
        // Copy keeps the 3 x 3 size: of the source row 0, 1, 2, 3 the last value doesn't fit, and
        // cells that the source lacks go back to 9.
        Assert.Equal(new short[] { 0, 1, 2, 9, 9, 9, 9, 9, 9 }, grid.Select(cell => cell.value));
        grid.Clear();
        grid.SetSize(1, 1);
        Assert.Equal((0, 0, (short)9), grid.Single());
        Assert.True(new Heights().Empty);
    }

    [Theory]
    [InlineData(90, 2, 3, 3, 0, 4, 1, 5, 2)]
    [InlineData(180, 3, 2, 5, 4, 3, 2, 1, 0)]
    [InlineData(270, 2, 3, 2, 5, 1, 4, 0, 3)]
    [InlineData(45, 3, 2, 0, 1, 2, 3, 4, 5)]
    public void A_grid_can_be_rotated(int angle, int w, int h, params int[] cells)
    {
        Heights grid = Grid(3, 2);
        grid.Rotate(angle);
        Assert.Equal((w, h), grid.GetSize());
        Assert.Equal(cells, grid.Select(cell => (int)cell.value));
        // The turns add up to full circles: 4 x 90 = 360, 2 x 180 = 360 and 4 x 270 = 1080. An
        // angle of 45 changes nothing, however often it is applied.
        for (int i = 1; i < (angle == 180 ? 2 : 4); i++) grid.Rotate(angle);
        Assert.Equal(Grid(3, 2).AsEnumerable(), grid);
    }

    [Fact]
    public void Grids_and_dictionaries_can_be_stored_and_loaded() => TestEngine.Run(() =>
    {
        var town = new Town { name = "town", heights = Grid(2, 3) };
        (town.prices["bread"], town.prices["lamp"]) = (2, 30);
        Town read = StoredCopy.Of(town);
        Assert.Equal(town.heights.AsEnumerable(), read.heights);
        Assert.Equal((2, 2, 30, false), (read.prices.Count, read.prices["bread"], read.prices["lamp"], read.prices.keyCollision));
        read.prices["cake"] = 5;
        GenericDictionary<string, int> copied = Object.Instantiate(read)!.prices;
        Assert.Equal((2, 5, false), (copied["bread"], copied["cake"], read.prices.Contains(new("bread", 3))));
    });

    [Fact]
    public void A_dictionary_reports_wrong_arguments()
    {
        var prices = new GenericDictionary<string, int> { { "bread", 2 }, { "lamp", 30 } };
        var array = new KeyValuePair<string, int>[3];
        prices.CopyTo(array, 1);
        Assert.Equal([null, "bread", "lamp"], array.Select(pair => pair.Key));
        Assert.Equal("The array cannot be null.", Assert.Throws<ArgumentException>(() => prices.CopyTo(null!, 0)).Message);
        Exception early = Assert.Throws<ArgumentOutOfRangeException>(() => prices.CopyTo(array, -1));
        Assert.Equal("The starting array index cannot be negative.", early.Message);
        Exception late = Assert.Throws<ArgumentException>(() => prices.CopyTo(array, 2));
        Assert.Equal("The destination array has fewer elements than the collection.", late.Message);
        // Removing a pair compares the value too, so bread with 9 removes nothing and the next
        // call still finds bread with 2.
        Assert.False(prices.Remove(new KeyValuePair<string, int>("bread", 9)));
        Assert.True(prices.Remove(new KeyValuePair<string, int>("bread", 2)) && prices.Count == 1);
    }
}

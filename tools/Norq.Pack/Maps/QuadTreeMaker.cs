using System;
using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.Utils;

namespace Norq.Pack;

/// <summary>Makes quadtrees, which divide a map into the largest possible squares with one value each.</summary>
public static class QuadTreeMaker
{
    /// <summary>Returns the value of a whole square of cells, or null if no single value fits. A single cell always has one.</summary>
    public delegate T? ValueOf<T>(int x, int z, int side) where T : struct;

    /// <param name="side">The map's side length in cells, a power of two.</param>
    /// <param name="heights">Returns the lowest and the highest point of a square, given the square's value.</param>
    public static QuadTree<T> Make<T>(
        int side, float cell, ValueOf<T> valueOf, Func<T, (float low, float high)> heights) where T : unmanaged
    {
        if (TerrainRuntimeData.GetNextNearestPower2(side) is var next && next != side)
            throw new InvalidDataException($"The side of a map is a power of two: {next} cells, not {side}.");
        List<QuadTreeNode> nodes = [default];
        List<T> values = [default];
        Fill(0, 0, 0, side);
        return new QuadTree<T>(Vector2.zero, Vector2.one * (side * cell), [.. nodes], [.. values]);

        void Fill(int node, int x, int z, int side)
        {
            QuadTreeNode made = nodes[node];
            if (valueOf(x, z, side) is { } value)
            {
                made.children = -1;
                (made.minh, made.maxh) = heights(value);
                nodes[node] = made;
                values[node] = value;
                return;
            }
            int first = made.children = nodes.Count, half = side / 2;
            for (int i = 0; i < 4; i++)
            {
                nodes.Add(new QuadTreeNode { parent = node });
                values.Add(default);
            }
            made.minh = float.PositiveInfinity;
            made.maxh = float.NegativeInfinity;
            for (int i = 0; i < 4; i++)
            {
                Fill(first + i, x + i % 2 * half, z + i / 2 * half, half);
                made.minh = Math.Min(made.minh, nodes[first + i].minh);
                made.maxh = Math.Max(made.maxh, nodes[first + i].maxh);
            }
            nodes[node] = made;
        }
    }

    /// <summary>Returns a function that finds a value for a square only if all its cells are equal.</summary>
    /// <param name="cells">The cells' values, row by row.</param>
    public static ValueOf<T> Same<T>(T[] cells, int width) where T : unmanaged, IEquatable<T> => (x, z, side) =>
    {
        T first = cells[x + z * width];
        for (int row = z; row < z + side; row++)
            if (cells.AsSpan(x + row * width, side).ContainsAnyExcept(first)) return null;
        return first;
    };

    /// <summary>
    /// Returns a function that finds the heights of a square's corners. The function returns null if the heights between them can't be
    /// interpolated.
    /// </summary>
    /// <param name="corners">Heights of the cells' corners as bytes, row by row.</param>
    /// <param name="width">Number of corners in a row, which is one more than the number of cells.</param>
    public static ValueOf<TerrainRuntimeData.NavAltitude> Level(byte[] corners, int width) => (x, z, side) =>
    {
        byte At(int cx, int cz) => corners[x + cx + (z + cz) * width];
        var square = new TerrainRuntimeData.NavAltitude { bl = At(0, 0), ul = At(0, side), ur = At(side, side), br = At(side, 0) };
        for (int cz = 0; cz <= side; cz++)
        {
            float left = square.bl + (square.ul - square.bl) * (float)cz / side;
            float right = square.br + (square.ur - square.br) * (float)cz / side;
            for (int cx = 0; cx <= side; cx++)
                if (Math.Abs(left + (right - left) * cx / side - At(cx, cz)) > 0.01f) return null;
        }
        return square;
    };
}

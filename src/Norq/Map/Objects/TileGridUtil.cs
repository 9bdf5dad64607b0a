using System;
using Engine;

namespace Norq.TerrainEditor;

/// <summary>Rotations and grid coordinates for map tools.</summary>
public static class TerrainEditorUtils
{
    public const int TILE_POINT_MAX_BIT_COUNT = 8;

    /// <param name="theta">In degrees, counter-clockwise.</param>
    public static Vector2 Rotate(Vector2 r, float theta)
    {
        if (theta == 0) return r;
        (float sin, float cos) = MathF.SinCos(theta * Maths.DEG_TO_RAD);
        return new Vector2(r.x * cos - r.y * sin, r.x * sin + r.y * cos);
    }

    /// <summary>Rotates a point around the y axis.</summary>
    public static Vector3 Rotate(Vector3 r, float theta) => Rotate(r.xz(), theta).xz(r.y);

    /// <summary>Returns the lowest x and y of the cells that an object covers. The object's size is given in cells.</summary>
    public static Vector2Int CenterToMinCoords(Vector2 center, Vector2Int size)
    {
        return new Vector2Int(Min(center.x, size.x), Min(center.y, size.y));

        static int Min(float center, int size) =>
            (size & 1) != 0 ? Numbers.ToInt32(MathF.Floor(center)) - (size - 1) / 2 : Nearest(center - size / 2);
    }

    public static Vector2Int MinToCenterCoords(Vector2Int min, Vector2Int size)
    {
        return new Vector2Int(Center(min.x, size.x), Center(min.y, size.y));

        static int Center(int min, int size) => min + (min & 1) + (size >> 1) - 1;
    }

    public static int TwoDimensionalIndicesToLinearArrayIndex(int x, int y, int width) => x + y * width;
    public static int TwoDimensionalIndicesToLinearArrayIndex(Vector2Int point, int width) => point.x + point.y * width;
    public static Vector2Int LinearArrayIndexToTwoDimensionalIndices(int index, int width) => new(index % width, index / width);

    /// <summary>Rounds to the nearest integer. If two integers are equally near, returns the even one.</summary>
    internal static int Nearest(float value) => Numbers.ToInt32(MathF.Round(value));
}

/// <summary>
/// Identifies an edge of a grid by one number. Its low 16 bits contain the smaller index
/// of the edge's two points, its high 16 bits the larger index.
/// </summary>
public static class TileGridUtil
{
    public static uint GetEdgeIndex(int a, int b) => (uint)Math.Min(a, b) | (uint)Math.Max(a, b) << 16;

    public static uint GetEdgeIndex(Vector2Int a, Vector2Int b, int pointWidth) =>
        GetEdgeIndex(
            TerrainEditorUtils.TwoDimensionalIndicesToLinearArrayIndex(a, pointWidth),
            TerrainEditorUtils.TwoDimensionalIndicesToLinearArrayIndex(b, pointWidth));

    public static (int min, int max) GetEdgePointIndex(uint edge) => ((int)(edge & 0xFFFF), (int)(edge >> 16));

    public static (Vector2Int min, Vector2Int max) GetEdgePoints(uint edge, int pointWidth)
    {
        (int min, int max) = GetEdgePointIndex(edge);
        return (
            TerrainEditorUtils.LinearArrayIndexToTwoDimensionalIndices(min, pointWidth),
            TerrainEditorUtils.LinearArrayIndexToTwoDimensionalIndices(max, pointWidth));
    }

    /// <summary>Whether an edge has cells on both sides.</summary>
    /// <param name="size">Size of the grid in points.</param>
    public static bool IsInsideEdge(Vector2Int a, Vector2Int b, Vector2Int size) =>
        !(a.x == b.x && (a.x == 0 || a.x == size.x - 1) || a.y == b.y && (a.y == 0 || a.y == size.y - 1));
}

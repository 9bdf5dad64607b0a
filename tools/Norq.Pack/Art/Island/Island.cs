using System;
using Engine;

namespace Norq.Pack;

/// <summary>The shape of the island that lies on the table, 20 times as wide: what kind of ground is where, and how high.</summary>
static class Island
{
    public const int SIZE = 256;
    public const float WATER = -1.3125f;
    /// <summary>How far the lake reaches on the map. The toy's own disc shows its rim.</summary>
    public const float LAKE = 138;
    /// <summary>Below the table.</summary>
    const float OUTSIDE = -4;

    /// <summary>A part of it whose edge runs as that of the table's pieces does.</summary>
    readonly record struct Layer(float X, float Z, float Radius, float Turn)
    {
        /// <summary>How far inside a point is; negative outside.</summary>
        public float Depth(float x, float z)
        {
            (x, z) = (x - X, z - Z);
            return Radius * TableMeshes.Coast(MathF.Atan2(x, z) - Turn * Maths.DEG_TO_RAD) - MathF.Sqrt(x * x + z * z);
        }
    }

    static readonly Layer s_beach = new(128, 128, 95, 0), s_meadow = new(128, 128, 82.5f, 7), s_hill = new(146, 150, 33.5f, 52), s_rock = new(150, 154, 18.5f, 115);
    static readonly Layer[] s_islets = [new(38, 150, 10, 0), new(228, 116, 10, 140)];

    /// <summary>As on the table: a slope leads from each piece to the one on top of it.</summary>
    public static float Height(float x, float z)
    {
        if ((x - 128) * (x - 128) + (z - 128) * (z - 128) > LAKE * LAKE) return OUTSIDE;
        float height = -2 + 2.1f * Slope(s_beach, x, z, 6) + 2.4f * Slope(s_meadow, x, z, 8) + 4 * Slope(s_hill, x, z, 14) + 4.5f * Slope(s_rock, x, z, 9);
        foreach (Layer islet in s_islets) height = Math.Max(height, -2 + 3 * Slope(islet, x, z, 5));
        return height;
    }

    /// <summary>How much felt, sand and rock covers a point, from 0 to 1 with 0.5 on their edges.</summary>
    public static (float felt, float sand, float rock) Cover(float x, float z)
    {
        float rock = s_rock.Depth(x, z);
        foreach (Layer islet in s_islets) rock = Math.Max(rock, islet.Depth(x, z));
        return (Soft(s_meadow.Depth(x, z), 3), Soft(s_beach.Depth(x, z), 14), Soft(rock, 3));
    }

    public static bool IsLand(float x, float z) => Height(x, z) > WATER;

    static float Slope(in Layer layer, float x, float z, float width)
    {
        float t = Math.Clamp(layer.Depth(x, z) / width, 0, 1);
        return t * t * (3 - 2 * t);
    }

    static float Soft(float depth, float width) => Math.Clamp(0.5f + depth / width / 2, 0, 1);
}

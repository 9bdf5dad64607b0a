using System;
using Engine;

namespace Norq.Pack;

/// <summary>The shape of the map's island: flat pieces on top of each other, with vertical edges and some ramps.</summary>
static class Island
{
    public const int SIZE = 256;
    public const float WATER = -1.3125f;
    /// <summary>Radius of the lake around the island. Beyond it, the map's ground is hidden below scenery.</summary>
    public const float LAKE = 138;

    const float BED = -2;
    /// <summary>Height of the tiles outside of the lake. They are hidden below the scenery that surrounds the map.</summary>
    const float OUTSIDE = -4;
    /// <summary>
    /// At least half of a tile's diagonal: a tile whose centre is this far inside the edge of an island piece is completely on that piece.
    /// </summary>
    const float TILE = 0.75f;

    /// <summary>One of the flat pieces that form the island. Their outlines have the same shape, but are scaled and rotated.</summary>
    public readonly record struct Piece(float X, float Z, float Radius, float Turn, float Height)
    {
        /// <summary>Returns how far inside the edge a point is, measured along the line from the centre; negative outside.</summary>
        public float Depth(float x, float z)
        {
            x -= X;
            z -= Z;
            return Reach(MathF.Atan2(x, z)) - MathF.Sqrt(x * x + z * z);
        }

        /// <summary>Returns the point on the edge at that angle.</summary>
        public Vector2 At(float angle) => new Vector2(X, Z) + new Vector2(MathF.Sin(angle), MathF.Cos(angle)) * Reach(angle);

        public float Reach(float angle) => Radius * TableMeshes.Coast(angle - Turn * Maths.DEG_TO_RAD);
    }

    /// <summary>
    /// Length of the flat part at the top of each ramp. This part covers the gap between the slope and the island piece's curved edge.
    /// </summary>
    public const float LANDING = 3;

    /// <summary>A ramp that leads down from the edge of an island piece, in the direction away from the piece's centre.</summary>
    /// <param name="Angle">In degrees, clockwise from north.</param>
    public readonly record struct Ramp(int Piece, float Angle, float Width, float Length, float Foot)
    {
        public (Vector2 top, Vector2 direction) Line
        {
            get
            {
                Piece piece = Pieces[Piece];
                float angle = Angle * Maths.DEG_TO_RAD;
                var direction = new Vector2(MathF.Sin(angle), MathF.Cos(angle));
                return (new Vector2(piece.X, piece.Z) + direction * (piece.Reach(angle) - 1), direction);
            }
        }

        /// <summary>Returns the ramp's height at a point, or negative infinity outside the ramp.</summary>
        public float Height(float x, float z)
        {
            (Vector2 top, Vector2 direction) = Line;
            Vector2 from = new Vector2(x, z) - top;
            float along = Vector2.Dot(from, direction);
            bool isBeside = along < -LANDING || along > Length || MathF.Abs(Vector2.Cross(from, direction)) > Width / 2;
            return isBeside ? float.NegativeInfinity : Maths.Lerp(Pieces[Piece].Height, Foot, along / Length);
        }
    }

    /// <summary>Beach, meadow, hill and rock, from the lowest to the highest, and then two islets.</summary>
    public static readonly Piece[] Pieces =
    [
        new(128, 128, 95, 0, 0.125f), new(128, 128, 82.5f, 7, 2.5f), new(146, 150, 33.5f, 52, 6.5f), new(150, 154, 18.5f, 115, 11),
        new(38, 150, 10, 0, 2), new(228, 116, 10, 140, 2),
    ];

    public static readonly Ramp[] Ramps =
    [
        new(1, 186, 12, 8, 0.125f), new(1, 318, 10, 8, 0.125f), new(1, 80, 10, 8, 0.125f), new(2, 225, 10, 16, 2.5f), new(3, 235, 7, 13, 6.5f),
    ];

    /// <summary>Returns the height of the ground on which units stand.</summary>
    public static float Height(float x, float z)
    {
        float height = Top(x, z, 0);
        foreach (Ramp ramp in Ramps) height = Math.Max(height, ramp.Height(x, z));
        return height;
    }

    /// <summary>
    /// Returns the height of the ground tile with this centre. Tiles on an island piece's edge have the height of the lower ground.
    /// </summary>
    public static float TileHeight(float x, float z) => Top(x, z, TILE);

    /// <summary>Returns how much felt, sand and rock covers a point, from 0 to 1 with soft edges.</summary>
    public static (float felt, float sand, float rock) Cover(float x, float z)
    {
        float rock = Math.Max(Pieces[3].Depth(x, z), Math.Max(Pieces[4].Depth(x, z), Pieces[5].Depth(x, z)));
        return (Soft(Pieces[1].Depth(x, z) + 1, 3), Soft(Pieces[0].Depth(x, z) + 1, 14), Soft(rock + 1, 3));
    }

    /// <summary>Returns whether units can walk at a point. Returns false in water, on steep ground and where a landmark stands.</summary>
    public static bool CanWalk(float x, float z)
    {
        float height = Height(x, z);
        if (height < WATER || IslandLandmarks.Covers(x, z)) return false;
        for (int i = 0; i < 8; i++)
        {
            float angle = i * MathF.PI / 4;
            if (MathF.Abs(Height(x + MathF.Sin(angle) * 0.9f, z + MathF.Cos(angle) * 0.9f) - height) > 0.9f) return false;
        }
        return true;
    }

    static float Top(float x, float z, float inside)
    {
        if ((x - 128) * (x - 128) + (z - 128) * (z - 128) > LAKE * LAKE) return OUTSIDE;
        float height = BED;
        foreach (Piece piece in Pieces)
            if (piece.Depth(x, z) > inside) height = Math.Max(height, piece.Height);
        return height;
    }

    static float Soft(float depth, float width) => Math.Clamp(0.5f + depth / width / 2, 0, 1);
}

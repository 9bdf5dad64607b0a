using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>
/// Places paper trees and rocks on the map. When the camera is far away, a toy island with a similar forest replaces the map.
/// </summary>
static class IslandForest
{
    const int TRIES = 9000;
    /// <summary>Half the width of a road, enough for a marching group.</summary>
    const float ROAD = 7.5f;

    /// <summary>Areas without trees and rocks, such as the quay, the fairground in the north, and the standing stones.</summary>
    static readonly (Vector2 at, float radius)[] s_fields =
    [
        (new(93, 214), 23), (new(148, 200), 27), (new(138, 60), 13), (new(70, 150), 14), (new(176, 118), 20), (new(148, 108), 14),
    ];

    /// <summary>A road around the hill, and one up to its top. Scripts lead groups along them, see scripts/Roads.lua.</summary>
    static readonly Vector2[][] s_roads =
    [
        [
            new(99, 138), new(109, 112), new(135, 112), new(158, 109), new(184, 130), new(190, 146), new(189, 164),
            new(180, 182), new(155, 190), new(131, 184), new(100, 192), new(81, 181), new(80, 160), new(99, 138),
        ],
        [new(99, 138), new(109, 120), new(124, 128), new(124, 135), new(140, 148)],
    ];

    public static void Plant(DrawablesMaker maker, IReadOnlyList<int> trees, int rock, Func<float, float, bool> canWalk)
    {
        bool IsFree(float x, float z) => canWalk(x, z) && canWalk(x + 1.5f, z) && canWalk(x - 1.5f, z)
            && canWalk(x, z + 1.5f) && canWalk(x, z - 1.5f) && !IsOpen(new Vector2(x, z));
        var random = new Random(3);
        List<Vector2> planted = [];
        for (int i = 0; i < TRIES; i++)
        {
            float x = 128 + (random.NextSingle() - 0.5f) * 170, z = 128 + (random.NextSingle() - 0.5f) * 170;
            float threshold = random.NextSingle(), turn = random.NextSingle() * 360, size = 3.6f + random.NextSingle() * 2.6f;
            if (Island.Pieces[1].Depth(x, z) < 5 || !IsFree(x, z)) continue;
            float density = Density(x, z);
            var at = new Vector2(x, z);
            if (threshold > density || planted.Exists(other => (other - at).sqrMagnitude < 4.5f)) continue;
            planted.Add(at);
            maker.Place(trees[random.Next(trees.Count)], new Vector3(x, Island.Height(x, z) - 0.05f, z), turn, size);
        }
        for (int i = 0; i < 260; i++)
        {
            float angle = random.NextSingle() * MathF.Tau, inside = random.NextSingle() * 9 - 1;
            Island.Piece piece = Island.Pieces[i % 3 == 0 ? 0 : 2];
            float reach = piece.Reach(angle) + (i % 3 == 0 ? -inside : 1.5f + inside);
            float x = piece.X + MathF.Sin(angle) * reach, z = piece.Z + MathF.Cos(angle) * reach;
            if (IsFree(x, z))
                maker.Place(rock, new Vector3(x, Island.Height(x, z) - 0.1f, z), random.NextSingle() * 360, 0.5f + random.NextSingle());
        }
    }

    static bool IsOpen(Vector2 at)
    {
        foreach ((Vector2 centre, float radius) in s_fields)
            if ((at - centre).magnitude < radius) return true;
        foreach (Vector2[] road in s_roads)
            for (int i = 1; i < road.Length; i++)
            {
                Vector2 segment = road[i] - road[i - 1];
                float fraction = Math.Clamp(Vector2.Dot(at - road[i - 1], segment) / segment.sqrMagnitude, 0, 1);
                if ((at - road[i - 1] - segment * fraction).magnitude < ROAD) return true;
            }
        return false;
    }

    /// <summary>Returns the forest's density at a point. The forest is a crescent with clearings, open to the north.</summary>
    static float Density(float x, float z)
    {
        float dx = x - 128, dz = z - 122, reach = MathF.Sqrt(dx * dx + dz * dz), angle = MathF.Atan2(dx, dz) * Maths.RAD_TO_DEG;
        float ring = Math.Clamp(1 - MathF.Abs(reach - 42) / 16, 0, 1), side = Math.Clamp((MathF.Abs(angle) - 75) / 25, 0, 1);
        float clearing = 0.5f + 0.5f * MathF.Sin(x * 0.21f + 2 * MathF.Sin(z * 0.13f));
        return ring * side * (0.35f + 0.65f * clearing) + 0.006f;
    }
}

using System;
using System.Collections.Generic;
using Engine;

namespace Norq.Pack;

/// <summary>Paper trees and rocks. The wood lies where the table's does, in the south and the west, and thins out towards the meadow.</summary>
static class IslandForest
{
    const int TRIES = 9000;
    /// <summary>No rocks where so many people walk.</summary>
    const float QUAY = 23;

    static readonly Vector2 s_quay = new(93, 214);
    /// <summary>The fairground in the north, where armies meet and weapons are tried, has no trees.</summary>
    const float FAIR_X = 148, FAIR_Z = 200, FAIR_RADIUS = 27;

    public static void Plant(DrawablesMaker maker, IReadOnlyList<int> trees, int rock)
    {
        var random = new Random(3);
        List<Vector2> planted = [];
        for (int i = 0; i < TRIES; i++)
        {
            float x = 128 + (random.NextSingle() - 0.5f) * 170, z = 128 + (random.NextSingle() - 0.5f) * 170, dice = random.NextSingle(), turn = random.NextSingle() * 360, size = 3.6f + random.NextSingle() * 2.6f;
            if (Island.Pieces[1].Depth(x, z) < 5 || !IsFlat(x, z)) continue;
            float density = Density(x, z);
            var at = new Vector2(x, z);
            if (dice > density || (at - new Vector2(FAIR_X, FAIR_Z)).magnitude < FAIR_RADIUS || planted.Exists(other => (other - at).sqrMagnitude < 4.5f)) continue;
            planted.Add(at);
            maker.Place(trees[random.Next(trees.Count)], new Vector3(x, Island.Height(x, z) - 0.05f, z), turn, size);
        }
        for (int i = 0; i < 260; i++)
        {
            float angle = random.NextSingle() * MathF.Tau, inside = random.NextSingle() * 9 - 1;
            Island.Piece piece = Island.Pieces[i % 3 == 0 ? 0 : 2];
            float reach = piece.Reach(angle) + (i % 3 == 0 ? -inside : 1.5f + inside), x = piece.X + MathF.Sin(angle) * reach, z = piece.Z + MathF.Cos(angle) * reach;
            if (!IsFlat(x, z)) continue;
            float turn = random.NextSingle() * 360, size = 0.5f + random.NextSingle();
            if ((new Vector2(x, z) - s_quay).magnitude > QUAY) maker.Place(rock, new Vector3(x, Island.Height(x, z) - 0.1f, z), turn, size);
        }
    }

    static bool IsFlat(float x, float z) => Island.CanWalk(x, z) && Island.CanWalk(x + 1.5f, z) && Island.CanWalk(x - 1.5f, z) && Island.CanWalk(x, z + 1.5f) && Island.CanWalk(x, z - 1.5f);

    /// <summary>A crescent round the hill's foot, from the west over the south, with clearings.</summary>
    static float Density(float x, float z)
    {
        float dx = x - 128, dz = z - 122, reach = MathF.Sqrt(dx * dx + dz * dz), angle = MathF.Atan2(dx, dz) * Maths.RAD_TO_DEG;
        float ring = Math.Clamp(1 - MathF.Abs(reach - 42) / 16, 0, 1), side = Math.Clamp((MathF.Abs(angle) - 75) / 25, 0, 1);
        float clearing = 0.5f + 0.5f * MathF.Sin(x * 0.21f + 2 * MathF.Sin(z * 0.13f));
        return ring * side * (0.35f + 0.65f * clearing) + 0.006f;
    }
}

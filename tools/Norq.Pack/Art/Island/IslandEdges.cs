using System;
using System.Collections.Generic;
using System.Linq;
using Engine;

namespace Norq.Pack;

/// <summary>
/// Makes steering obstacles, so that units don't push each other over the vertical edges of the island's pieces or into houses.
/// </summary>
static class IslandEdges
{
    /// <summary>Approximate distance between two checks along an edge.</summary>
    const float STEP = 0.5f;
    /// <summary>Approximate distance between two points of an obstacle.</summary>
    const float SPAN = 4;
    /// <summary>
    /// Half the thickness of obstacles along the edges of island pieces and along ramps.
    /// Thick obstacles keep units on level ground, but ramps are too narrow for them.
    /// </summary>
    const float PIECE = 0.95f, RAMP = 0.5f;
    /// <summary>Half the width of the obstacle for a house: a square that isn't rotated with the house.</summary>
    const float HOUSE = 1.6f;
    /// <summary>Height difference above which an edge gets an obstacle.</summary>
    const float SHEER = 0.95f;

    public static SceneObject Make(IEnumerable<Vector3> houses)
    {
        var edges = new SceneObject("Edges");
        foreach (Vector3 house in houses)
        {
            Vector2 at = house.xz();
            edges.AddComponent<SteeringObstacleBehaviour>().corners =
                [at + new Vector2(HOUSE, HOUSE), at + new Vector2(-HOUSE, HOUSE), at - new Vector2(HOUSE, HOUSE), at + new Vector2(HOUSE, -HOUSE)];
        }
        foreach (Island.Piece piece in Island.Pieces)
        {
            int sides = (int)(piece.Radius * MathF.Tau / STEP);
            // Starts at a ramp if the piece has one, because the obstacle along the edge is interrupted there anyway.
            float start = Island.Ramps.FirstOrDefault(ramp => Island.Pieces[ramp.Piece] == piece).Angle * Maths.DEG_TO_RAD;
            Add(edges, PIECE, sides, i => piece.At(start + MathF.Tau * i / sides));
        }
        foreach (Island.Ramp ramp in Island.Ramps)
        {
            (Vector2 top, Vector2 direction) = ramp.Line;
            var side = new Vector2(direction.y, -direction.x) * (ramp.Width / 2);
            int steps = (int)((Island.LANDING + ramp.Length) / STEP);
            Vector2 At(int i) => top + direction * (i * STEP - Island.LANDING);
            Add(edges, RAMP, steps, i => At(i) + side);
            Add(edges, RAMP, steps, i => At(i) - side);
        }
        return edges;
    }

    /// <summary>Adds an obstacle along each stretch of a line where the ground on one side is much higher than on the other.</summary>
    static void Add(SceneObject edges, float half, int steps, Func<int, Vector2> at)
    {
        List<Vector2> line = [];
        for (int i = 0; i < steps; i++)
        {
            Vector2 from = at(i), to = at(i + 1);
            bool isSheer = IsSheer(from, to), isEnd = i == steps - 1 || !IsSheer(to, at(i + 2));
            if (!isSheer) continue;
            if (line.Count == 0) line.Add(from);
            if (isEnd || (to - line[^1]).magnitude >= SPAN) line.Add(to);
            if (!isEnd) continue;
            edges.AddComponent<SteeringObstacleBehaviour>().corners = Thicken(line, half);
            line.Clear();
        }
    }

    static bool IsSheer(Vector2 from, Vector2 to)
    {
        Vector2 middle = (from + to) / 2, across = Across(from, to) * 1.1f, left = middle + across, right = middle - across;
        return MathF.Abs(Island.Height(left.x, left.y) - Island.Height(right.x, right.y)) > SHEER;
    }

    /// <summary>
    /// Returns a counter-clockwise polygon around a line. Its ends are pointed, because units would get stuck at blunt ends.
    /// </summary>
    static Vector2[] Thicken(List<Vector2> line, float half)
    {
        int last = line.Count - 1;
        var corners = new Vector2[line.Count * 2 + 2];
        corners[0] = line[0];
        corners[last + 2] = line[last];
        for (int i = 0; i <= last; i++)
        {
            Vector2 before = line[Math.Max(i - 1, 0)], at = line[i], after = line[Math.Min(i + 1, last)];
            Vector2 across = Across(before, after) * half;
            if (i == 0) at += Vector2.ClampMagnitude((after - at) / 3, half);
            if (i == last) at += Vector2.ClampMagnitude((before - at) / 3, half);
            corners[i + 1] = at - across;
            corners[^(i + 1)] = at + across;
        }
        return corners;
    }

    /// <summary>Returns the unit normal on the left side of a line segment.</summary>
    static Vector2 Across(Vector2 from, Vector2 to) => (to - from).normalized is var along ? new Vector2(-along.y, along.x) : default;
}

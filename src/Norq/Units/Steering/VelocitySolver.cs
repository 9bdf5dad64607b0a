using System;
using Engine;

namespace Norq;

/// <summary>A line in velocity space. Velocities to its left are allowed.</summary>
struct VelocityLine
{
    public Vector2 direction, point;
}

/// <summary>
/// Finds the velocity nearest to the desired one that the maximum speed and all <see cref="VelocityLine"/>s allow.
/// If there is none, finds a compromise.
/// </summary>
static class VelocitySolver
{
    public const float EPSILON = 0.00001f;
    /// <summary>One line for each neighbour and each obstacle edge.</summary>
    public const int MAX_LINES = Nearest.MAX_COUNT + ObstacleTree.MAX_EDGES;

    /// <param name="obstacles">Number of obstacle lines. They come first, and have priority over the lines for other agents.</param>
    public static Vector2 Solve(ReadOnlySpan<VelocityLine> lines, int obstacles, float speed, Vector2 desired)
    {
        Vector2 start = desired.sqrMagnitude > speed * speed ? SteeringBehaviour.Direction(desired) * speed : desired;
        int failed = Fit(lines, speed, desired, isDirection: false, start, out Vector2 result);
        if (failed < lines.Length) CrossLeast(lines, obstacles, failed, speed, ref result);
        return result;
    }

    /// <summary>Finds the best velocity that respects the first n lines, for the largest possible n. Returns n.</summary>
    /// <param name="isDirection">Whether "best" means fastest in the desired direction, instead of nearest to the desired velocity.</param>
    static int Fit(ReadOnlySpan<VelocityLine> lines, float speed, Vector2 desired, bool isDirection, Vector2 start, out Vector2 result)
    {
        result = start;
        for (int i = 0; i < lines.Length; i++)
            if (Excess(lines[i], result) > 0 && !FitOn(lines[i], lines[..i], speed, desired, isDirection, ref result)) return i;
        return lines.Length;
    }

    /// <summary>Finds the best velocity on the line itself. If there is none, returns false and leaves the result unchanged.</summary>
    static bool FitOn(in VelocityLine line, ReadOnlySpan<VelocityLine> earlier, float speed, Vector2 desired, bool isDirection,
        ref Vector2 result)
    {
        float dot = Vector2.Dot(line.point, line.direction), discriminant = dot * dot + speed * speed - line.point.sqrMagnitude;
        if (discriminant < 0) return false;
        float root = MathF.Sqrt(discriminant), left = -dot - root, right = -dot + root;
        foreach (ref readonly VelocityLine other in earlier)
        {
            float slope = Vector2.Cross(line.direction, other.direction), offset = Vector2.Cross(other.direction, line.point - other.point);
            if (MathF.Abs(slope) <= EPSILON)
            {
                if (offset < 0) return false;
                continue;
            }
            if (slope >= 0) right = MathF.Min(right, offset / slope);
            else left = MathF.Max(left, offset / slope);
            if (left > right) return false;
        }
        float along = isDirection
            ? Vector2.Dot(desired, line.direction) > 0 ? right : left
            : MathF.Min(MathF.Max(Vector2.Dot(line.direction, desired - line.point), left), right);
        result = line.point + along * line.direction;
        return true;
    }

    /// <summary>
    /// Finds a compromise if no velocity is allowed by all lines. It exceeds the limits that other agents set, but as little as possible.
    /// </summary>
    static void CrossLeast(ReadOnlySpan<VelocityLine> lines, int obstacles, int first, float speed, ref Vector2 result)
    {
        Span<VelocityLine> constraints = stackalloc VelocityLine[MAX_LINES];
        lines[..obstacles].CopyTo(constraints);
        float excess = 0;
        for (int i = first; i < lines.Length; i++)
        {
            if (Excess(lines[i], result) <= excess) continue;
            int count = obstacles;
            for (int j = obstacles; j < i; j++)
                if (TryGetBisector(lines[i], lines[j], out constraints[count])) count++;
            var inwards = new Vector2(-lines[i].direction.y, lines[i].direction.x);
            if (Fit(constraints[..count], speed, inwards, isDirection: true, inwards * speed, out Vector2 better) == count) result = better;
            excess = Excess(lines[i], result);
        }
    }

    /// <summary>Calculates the bisector of two lines. Returns false if they have the same direction.</summary>
    static bool TryGetBisector(in VelocityLine line, in VelocityLine other, out VelocityLine bisector)
    {
        bisector = default;
        Vector2 turn = other.direction - line.direction;
        float length = turn.magnitude;
        if (length <= EPSILON) return false;
        // The bisector's distance from the origin. The intersection of the two lines isn't used, because it would be inaccurate if they are
        // nearly parallel.
        float distance = (Vector2.Cross(other.direction, other.point) - Vector2.Cross(line.direction, line.point)) / length;
        bisector.direction = turn / length;
        bisector.point = distance * new Vector2(-bisector.direction.y, bisector.direction.x);
        return true;
    }

    /// <summary>How far a velocity is on the wrong side of the line.</summary>
    static float Excess(in VelocityLine line, Vector2 velocity) => Vector2.Cross(line.direction, line.point - velocity);
}

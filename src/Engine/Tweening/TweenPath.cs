using System;
using Engine;

/// <summary>A path for tweens. The speed along it is constant, apart from the tween's ease.</summary>
public abstract class TweenPath
{
    readonly Spline _curve;

    /// <summary>The points that the path was created from.</summary>
    public Vector3[] points { get; }
    /// <summary>
    /// Whether moved objects face along the path. With orientToPath2d, they only turn about z, and their x axis points along the path.
    /// </summary>
    public bool orientToPath, orientToPath2d;

    private protected TweenPath(Vector3[] points, BezierKnot[] knots)
    {
        this.points = points;
        _curve = new Spline(knots);
    }

    public float length => _curve.Length;
    public Vector3 GetPoint(float ratio) => _curve.EvaluatePosition(ratio);

    internal abstract TweenPath Reversed();

    private protected Vector3[] ReversedPoints() => [.. System.Linq.Enumerable.Reverse(points)];

    internal Quaternion GetRotation(float ratio)
    {
        Vector3 ahead = _curve.EvaluateTangent(Maths.Clamp(ratio, 0.001f, 0.999f)); // a path may have no direction at its very ends
        return orientToPath2d ? Quaternion.Euler(0, 0, MathF.Atan2(ahead.y, ahead.x) * Maths.RAD_TO_DEG) : Quaternion.LookRotation(ahead);
    }
}

/// <summary>
/// Cubic Bézier curves, joined end to end.
/// Each has four points: its start, two control points and its end, where the next curve starts.
/// </summary>
public sealed class TweenBezierPath(Vector3[] points) : TweenPath(points, MakeKnots(points))
{
    internal override TweenPath Reversed() =>
        new TweenBezierPath(ReversedPoints()) { orientToPath = orientToPath, orientToPath2d = orientToPath2d };

    static BezierKnot[] MakeKnots(Vector3[] points)
    {
        if (points.Length == 0 || points.Length % 4 != 0)
            throw new ArgumentException($"A path needs four points for each of its curves, but has {points.Length} in total");
        var knots = new BezierKnot[points.Length / 4 + 1];
        for (int i = 0; i < knots.Length; i++)
        {
            Vector3 position = i == 0 ? points[0] : points[i * 4 - 1];
            Vector3 toStart = i == 0 ? default : points[i * 4 - 2] - position;
            Vector3 toEnd = i * 4 == points.Length ? default : points[i * 4 + 1] - position;
            knots[i] = new BezierKnot(position, toStart, toEnd, Quaternion.identity);
        }
        return knots;
    }
}

/// <summary>A smooth path through all its points.</summary>
public sealed class TweenSpline(Vector3[] points) : TweenPath(points, BezierKnot.Through(points))
{
    internal override TweenPath Reversed() =>
        new TweenSpline(ReversedPoints()) { orientToPath = orientToPath, orientToPath2d = orientToPath2d };
}

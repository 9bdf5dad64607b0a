using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A point on a spline. Its tangents are offsets from the point, in the knot's own rotated space.</summary>
public struct BezierKnot
{
    public Vector3 Position, TangentIn, TangentOut;
    public Quaternion Rotation;

    public BezierKnot(Vector3 position) : this(position, default, default, Quaternion.identity) { }

    public BezierKnot(Vector3 position, Vector3 tangentIn, Vector3 tangentOut, Quaternion rotation)
    {
        Position = position;
        TangentIn = tangentIn;
        TangentOut = tangentOut;
        Rotation = rotation;
    }

    /// <summary>
    /// Returns the knots of a smooth path through these points. If the last point equals the first, the path is a closed loop.
    /// </summary>
    internal static BezierKnot[] Through(Vector3[] points)
    {
        if (points.Length == 0) throw new ArgumentException("A path needs at least one point");
        List<Vector3> path = [];
        foreach (Vector3 point in points)
            if (path.Count == 0 || point != path[^1]) path.Add(point); // repeated points would make a corner
        bool isLoop = path.Count > 2 && path[0] == path[^1];
        var knots = new BezierKnot[path.Count];
        for (int i = 0; i < knots.Length; i++)
        {
            Vector3 before = i > 0 ? path[i - 1] : isLoop ? path[^2] : path[0];
            Vector3 after = i + 1 < path.Count ? path[i + 1] : isLoop ? path[1] : path[^1];
            // Splits the tangent in proportion to the distances to both neighbours. With equal halves, the path would overshoot where two
            // points are close together.
            float ahead = (after - path[i]).magnitude, back = (path[i] - before).magnitude;
            float outFraction = ahead / MathF.Max(ahead + back, float.Epsilon);
            Vector3 slope = (after - before) / 3;
            knots[i] = new BezierKnot(path[i], slope * (outFraction - 1), slope * outFraction, Quaternion.identity);
        }
        return knots;
    }

    public readonly Vector3 Up => Rotation * Vector3.up;

    /// <summary>Transforms the knot to another space. The curve through transformed knots is the transformed curve.</summary>
    public readonly BezierKnot Transform(Matrix4x4 matrix)
    {
        if (matrix.isIdentity) return this;
        Quaternion rotation = matrix.rotation * Rotation, back = Quaternion.Inverse(rotation);
        Vector3 tangentIn = back * matrix.MultiplyVector(Rotation * TangentIn);
        Vector3 tangentOut = back * matrix.MultiplyVector(Rotation * TangentOut);
        return new BezierKnot(matrix.MultiplyPoint3x4(Position), tangentIn, tangentOut, rotation);
    }
}

/// <summary>An entry of a curve's length table: from its start to parameter T, the curve is Distance long.</summary>
public record struct CurveLength(float Distance, float T);

/// <summary>A cubic Bézier curve from P0 to P3. Parameters are clamped to 0 to 1.</summary>
public struct BezierCurve
{
    public Vector3 P0, P1, P2, P3;

    public BezierCurve(in BezierKnot a, in BezierKnot b)
    {
        P0 = a.Position;
        P1 = a.Position + a.Rotation * a.TangentOut;
        P2 = b.Position + b.Rotation * b.TangentIn;
        P3 = b.Position;
    }

    public readonly Vector3 EvaluatePosition(float t) => GeometryUtils.SampleBeserCurve(P0, P3, P1, P2, Maths.Clamp01(t));

    /// <summary>Returns the derivative of the position with respect to t.</summary>
    public readonly Vector3 EvaluateTangent(float t)
    {
        t = Maths.Clamp01(t);
        return P0 * (-3 * (1 - t) * (1 - t)) + P1 * (9 * t * t - 12 * t + 3) + P2 * (6 * t - 9 * t * t) + P3 * (3 * t * t);
    }

    /// <summary>Calculates the position and the tangent together, by repeated linear interpolation of the control points.</summary>
    public readonly void Evaluate(float t, out Vector3 position, out Vector3 tangent)
    {
        t = Maths.Clamp01(t);
        Vector3 a = Vector3.LerpUnclamped(P0, P1, t), b = Vector3.LerpUnclamped(P1, P2, t), c = Vector3.LerpUnclamped(P2, P3, t);
        Vector3 start = Vector3.LerpUnclamped(a, b, t), chord = Vector3.LerpUnclamped(b, c, t) - start;
        position = start + chord * t;
        tangent = chord * 3;
    }

    /// <summary>Fills a length table: measures the curve as line segments between even steps of the parameter.</summary>
    public readonly void FillLengths(Span<CurveLength> lengths)
    {
        float distance = 0;
        Vector3 last = P0;
        lengths[0] = default;
        for (int i = 1; i < lengths.Length; i++)
        {
            float t = i / (lengths.Length - 1f);
            Vector3 point = EvaluatePosition(t);
            distance += Vector3.Distance(point, last);
            lengths[i] = new CurveLength(distance, t);
            last = point;
        }
    }
}

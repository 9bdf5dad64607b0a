using System;

namespace Engine;

/// <summary>
/// A spline with precalculated tables of lengths and up vectors. Its methods take t as a fraction of the spline's length, from 0 to 1.
/// </summary>
public readonly ref struct SplineTables
{
    public const int SAMPLES = 30;

    /// <summary>Curve i leads from knot i to knot i + 1. The last curve leads back to the first knot, for closed splines.</summary>
    public readonly ReadOnlySpan<BezierCurve> Curves;
    /// <summary>Each curve has <see cref="SAMPLES"/> consecutive entries in this table, and as many in <see cref="Ups"/>.</summary>
    public readonly ReadOnlySpan<CurveLength> Lengths;
    public readonly ReadOnlySpan<Vector3> Ups;
    public readonly bool Closed;
    public readonly float Length;

    public SplineTables(ReadOnlySpan<BezierCurve> curves, ReadOnlySpan<CurveLength> lengths,
        ReadOnlySpan<Vector3> ups, bool closed, float length)
    {
        Curves = curves;
        Lengths = lengths;
        Ups = ups;
        Closed = closed;
        Length = length;
    }

    /// <summary>Fills the tables from the knots and returns the spline's length.</summary>
    public static float Measure(ReadOnlySpan<BezierKnot> knots, bool closed,
        Span<BezierCurve> curves, Span<CurveLength> lengths, Span<Vector3> ups)
    {
        float length = 0;
        for (int i = 0; i < knots.Length; i++)
        {
            BezierKnot from = knots[i], to = knots[(i + 1) % knots.Length];
            curves[i] = new BezierCurve(from, to);
            curves[i].FillLengths(lengths.Slice(i * SAMPLES, SAMPLES));
            CurveFrames.FillUpVectors(curves[i], from.Up, to.Up, ups.Slice(i * SAMPLES, SAMPLES));
            if (closed || i < knots.Length - 1) length += lengths[i * SAMPLES + SAMPLES - 1].Distance;
        }
        return length;
    }

    /// <summary>Returns an infinite vector if there are no knots; <see cref="EvaluateTangent"/> does the same.</summary>
    public Vector3 EvaluatePosition(float t) =>
        Curves.IsEmpty ? Vector3.one * float.PositiveInfinity : Curves[Locate(t, out float at)].EvaluatePosition(at);
    public Vector3 EvaluateTangent(float t) =>
        Curves.IsEmpty ? Vector3.one * float.PositiveInfinity : Curves[Locate(t, out float at)].EvaluateTangent(at);

    /// <summary>
    /// Calculates the position and the tangent together. This is faster than separate calls of <see cref="EvaluatePosition"/> and
    /// <see cref="EvaluateTangent"/>.
    /// </summary>
    public void Evaluate(float t, out Vector3 position, out Vector3 tangent)
    {
        if (Curves.IsEmpty) position = tangent = Vector3.one * float.PositiveInfinity;
        else Curves[Locate(t, out float at)].Evaluate(at, out position, out tangent);
    }

    public Vector3 EvaluateUpVector(float t)
    {
        if (Curves.IsEmpty) return default;
        ReadOnlySpan<Vector3> ups = Ups.Slice(Locate(t, out float at) * SAMPLES, SAMPLES);
        float step = at * (SAMPLES - 1);
        int low = Math.Clamp((int)step, 0, SAMPLES - 2);
        return Vector3.LerpUnclamped(ups[low], ups[low + 1], step - low);
    }

    /// <summary>Finds the curve at a fraction of the whole length, and the curve's parameter there.</summary>
    int Locate(float t, out float curveT)
    {
        curveT = 0;
        if (Curves.Length < 2) return 0;
        float left = Maths.Clamp01(t) * Length;
        int count = Closed ? Curves.Length : Curves.Length - 1;
        for (int i = 0; i < count; i++)
        {
            ReadOnlySpan<CurveLength> lengths = Lengths.Slice(i * SAMPLES, SAMPLES);
            if (left <= lengths[^1].Distance)
            {
                curveT = ParameterAt(lengths, left);
                return i;
            }
            left -= lengths[^1].Distance;
        }
        curveT = 1; // normally only reached at the very end of the spline, because of rounding errors
        return count - 1;
    }

    static float ParameterAt(ReadOnlySpan<CurveLength> lengths, float distance)
    {
        if (distance <= 0) return 0;
        for (int i = 1; i < lengths.Length; i++)
        {
            if (lengths[i].Distance <= distance) continue;
            CurveLength from = lengths[i - 1], to = lengths[i];
            return from.T + (to.T - from.T) * (distance - from.Distance) / (to.Distance - from.Distance);
        }
        return 1;
    }
}

using System;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Entities;

namespace Norq;

// The ways of projectiles. Each flies along a curve of its own, at an even speed whatever the curve's shape.
public sealed partial class ProjectileSystem
{
    /// <summary>Pieces in which a curve is measured.</summary>
    public const int TOTAL_STEP = 32;
    public static readonly Vector3 UP_DIR = Vector3.up;

    /// <summary>One part's way through the world. Tangents are points.</summary>
    public struct ProjectileCurve : IComponent
    {
        public Vector3 start, startTangent, end, endTangent;

        public readonly Vector3 Sample(float t) => GeometryUtils.SampleBeserCurve(start, end, startTangent, endTangent, t);
    }

    /// <summary>How long the curve is up to each of its steps.</summary>
    [InlineArray(TOTAL_STEP + 1)]
    public struct ProjectileCurvePoint : IComponent
    {
        public float distance;
    }

    /// <summary>The authored shape for the distance, rolled about the straight way. Without any it is that way itself.</summary>
    /// <param name="baseCurves">The nearest first.</param>
    /// <param name="randomAngle">In degrees.</param>
    public static ProjectileCurve CalculateCurve(ReadOnlySpan<Norq.ProjectileCurve> baseCurves, Vector3 worldStart, Vector3 worldEnd,
        float randomAngle)
    {
        Vector3 way = worldEnd - worldStart;
        float distance = way.magnitude, scale = distance / Norq.ProjectileCurve.NORMALIZED_DISTANCE;
        Norq.ProjectileCurve shape = ShapeFor(baseCurves, distance);
        Quaternion rolled = EffectUtils.LookRotation(way) * Quaternion.AngleAxis(randomAngle, Vector3.forward);
        return new ProjectileCurve
        {
            start = worldStart, startTangent = worldStart + rolled * (shape.startTangent * scale),
            end = worldEnd, endTangent = worldEnd + rolled * (shape.endTangent * scale),
        };
    }

    /// <summary>A blend of the two curves that the distance lies between; the last one where there are none.</summary>
    static Norq.ProjectileCurve ShapeFor(ReadOnlySpan<Norq.ProjectileCurve> curves, float distance)
    {
        for (int i = 1; i < curves.Length; i++)
        {
            float low = curves[i - 1].distance, high = curves[i].distance;
            if (distance >= low && distance < high)
                return Norq.ProjectileCurve.Lerp(curves[i - 1], curves[i], (distance - low) / (high - low));
        }
        return curves.Length > 0 ? curves[^1] : default;
    }

    /// <summary>Seconds until so much way is behind somebody who starts with this speed.</summary>
    public static float CalculateDuration(float d, float v, float a) => a != 0 ? MathF.Abs((MathF.Sqrt(v * v + 2 * a * d) - v) / a) : d / v;

    /// <summary>The curve's length up to each of its steps.</summary>
    internal static void Measure(in ProjectileCurve curve, Span<float> lengths)
    {
        // From one step to the next a cubic changes by what itself changes evenly: three sums in place of a sample.
        const float STEP = 1f / TOTAL_STEP;
        Vector3 a = (curve.end - curve.start + (curve.startTangent - curve.endTangent) * 3) * (STEP * STEP * STEP);
        Vector3 b = (curve.start - curve.startTangent * 2 + curve.endTangent) * (3 * STEP * STEP);
        Vector3 way = a + b + (curve.startTangent - curve.start) * (3 * STEP), turn = a * 6 + b * 2, twist = a * 6;
        float length = lengths[0] = 0;
        for (int i = 1; i < lengths.Length; i++)
        {
            lengths[i] = length += way.magnitude;
            way += turn;
            turn += twist;
        }
    }

    /// <summary>How far along its curve somebody is who has gone so much of it, from 0 to 1.</summary>
    internal static float ProgressAt(ReadOnlySpan<float> lengths, float distance)
    {
        if (distance <= 0) return 0; // who would fly backwards waits at the start
        int low = 0, high = TOTAL_STEP; // the first step that lies no nearer
        while (low < high)
        {
            int middle = (low + high) >> 1;
            if (lengths[middle] >= distance) high = middle;
            else low = middle + 1;
        }
        float before = lengths[low - 1];
        return Maths.Clamp01((low - 1 + (distance - before) / (lengths[low] - before)) / TOTAL_STEP);
    }
}

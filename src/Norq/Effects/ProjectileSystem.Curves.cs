using System;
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
        /// <summary>As seen from the start, with the goal ahead, before the roll.</summary>
        public Vector3 localStart, localEnd, localStartTangent, localEndTangent;

        public readonly Vector3 Sample(float t) => GeometryUtils.SampleBeserCurve(start, end, startTangent, endTangent, t);
    }

    /// <summary>How long the curve is up to here.</summary>
    public struct ProjectileCurvePoint : IBufferElement
    {
        public float distance;
    }

    /// <summary>The authored shape for the distance, rolled about the straight way. Without any it is that way itself.</summary>
    /// <param name="baseCurves">The nearest first.</param>
    /// <param name="randomAngle">In degrees.</param>
    public static ProjectileCurve CalculateCurve(ReadOnlySpan<Norq.ProjectileCurve> baseCurves, Vector3 worldStart, Vector3 worldEnd, float randomAngle)
    {
        float distance = Vector3.Distance(worldStart, worldEnd), scale = distance / Norq.ProjectileCurve.NORMALIZED_DISTANCE;
        Norq.ProjectileCurve shape = ShapeFor(baseCurves, distance);
        Matrix4x4 frame = Matrix4x4.TRS(worldStart, EffectUtils.LookRotation(worldEnd - worldStart), Vector3.one), back = frame.inverse;
        Matrix4x4 rolled = frame * Matrix4x4.Rotate(Quaternion.AngleAxis(randomAngle, Vector3.forward));
        var curve = new ProjectileCurve { start = worldStart, end = worldEnd, localStart = back.MultiplyPoint3x4(worldStart), localEnd = back.MultiplyPoint3x4(worldEnd) };
        curve.localStartTangent = curve.localStart + shape.startTangent * scale;
        curve.localEndTangent = curve.localEnd + shape.endTangent * scale;
        curve.startTangent = rolled.MultiplyPoint3x4(curve.localStartTangent);
        curve.endTangent = rolled.MultiplyPoint3x4(curve.localEndTangent);
        return curve;
    }

    /// <summary>A blend of the two curves that the distance lies between; the last one where there are none.</summary>
    static Norq.ProjectileCurve ShapeFor(ReadOnlySpan<Norq.ProjectileCurve> curves, float distance)
    {
        for (int i = 1; i < curves.Length; i++)
        {
            float low = curves[i - 1].distance, high = curves[i].distance;
            if (distance >= low && distance < high) return Norq.ProjectileCurve.Lerp(curves[i - 1], curves[i], (distance - low) / (high - low));
        }
        return curves.Length > 0 ? curves[^1] : default;
    }

    /// <summary>Seconds until so much way is behind somebody who starts with this speed.</summary>
    public static float CalculateDuration(float d, float v, float a) => a != 0 ? MathF.Abs((MathF.Sqrt(v * v + 2 * a * d) - v) / a) : d / v;

    /// <summary>The curve's length up to each of its steps.</summary>
    internal static void Measure(in ProjectileCurve curve, Span<ProjectileCurvePoint> lengths)
    {
        Vector3 last = curve.start;
        lengths[0].distance = 0;
        for (int i = 1; i < lengths.Length; i++)
        {
            Vector3 point = curve.Sample((float)i / TOTAL_STEP);
            lengths[i].distance = lengths[i - 1].distance + Vector3.Distance(last, point);
            last = point;
        }
    }

    /// <summary>How far along its curve somebody is who has gone so much of it, from 0 to 1.</summary>
    internal static float ProgressAt(ReadOnlySpan<ProjectileCurvePoint> lengths, float distance)
    {
        if (distance <= 0) return 0; // who would fly backwards waits at the start
        int low = 0, high = TOTAL_STEP; // the first step that lies no nearer
        while (low < high)
        {
            int middle = (low + high) >> 1;
            if (lengths[middle].distance >= distance) high = middle;
            else low = middle + 1;
        }
        float before = lengths[low - 1].distance;
        return Maths.Clamp01((low - 1 + (distance - before) / (lengths[low].distance - before)) / TOTAL_STEP);
    }
}

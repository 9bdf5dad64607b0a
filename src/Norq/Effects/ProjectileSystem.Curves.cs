using System;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Entities;

namespace Norq;

// Paths of projectiles. Each projectile of a shot has a curve of its own, and its speed doesn't depend on the curve's shape.
public sealed partial class ProjectileSystem
{
    /// <summary>Number of steps into which a curve is divided to measure its length.</summary>
    public const int TOTAL_STEP = 32;
    public static readonly Vector3 UP_DIR = Vector3.up;

    /// <summary>The path of one projectile in world space. The tangents are control points, not directions.</summary>
    public struct ProjectileCurve : IComponent
    {
        public Vector3 start, startTangent, end, endTangent;

        public readonly Vector3 Sample(float t) => GeometryUtils.SampleBeserCurve(start, end, startTangent, endTangent, t);
    }

    /// <summary>
    /// A table of lengths along one <see cref="ProjectileCurve"/>, which is divided into <see cref="TOTAL_STEP"/> steps. Entry i of this
    /// inline array is the length of the first i steps.
    /// </summary>
    [InlineArray(TOTAL_STEP + 1)]
    public struct ProjectileCurvePoint : IComponent
    {
        public float distance;
    }

    /// <summary>
    /// Returns the path of a projectile. Its shape is interpolated from the base curves; if there are none, the path is straight.
    /// </summary>
    /// <param name="baseCurves">Shapes of the path for different distances to the target, nearest first.</param>
    /// <param name="randomAngle">Rotation of the path about the straight line from start to end, in degrees.</param>
    public static ProjectileCurve CalculateCurve(ReadOnlySpan<Norq.ProjectileCurve> baseCurves, Vector3 worldStart, Vector3 worldEnd,
        float randomAngle)
    {
        Vector3 direction = worldEnd - worldStart;
        float distance = direction.magnitude, scale = distance / Norq.ProjectileCurve.NORMALIZED_DISTANCE;
        Norq.ProjectileCurve shape = ShapeFor(baseCurves, distance);
        Quaternion rolled = EffectUtils.LookRotation(direction) * Quaternion.AngleAxis(randomAngle, Vector3.forward);
        return new ProjectileCurve
        {
            start = worldStart, startTangent = worldStart + rolled * (shape.startTangent * scale),
            end = worldEnd, endTangent = worldEnd + rolled * (shape.endTangent * scale),
        };
    }

    /// <summary>
    /// Returns the path's shape for this distance, interpolated between the curves for the next smaller and the next larger distance.
    /// If either of these curves is missing, returns the last curve.
    /// </summary>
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

    /// <summary>Returns the seconds that it takes to cover the distance d with the initial speed v and the acceleration a.</summary>
    public static float CalculateDuration(float d, float v, float a) => a != 0 ? MathF.Abs((MathF.Sqrt(v * v + 2 * a * d) - v) / a) : d / v;

    /// <summary>Divides the curve into steps and measures it: entry i of the result is the length of the first i steps.</summary>
    internal static void Measure(in ProjectileCurve curve, Span<float> lengths)
    {
        // Uses forward differences: each step along a cubic curve takes only a few additions, which is faster than sampling the curve.
        const float STEP = 1f / TOTAL_STEP;
        Vector3 a = (curve.end - curve.start + (curve.startTangent - curve.endTangent) * 3) * (STEP * STEP * STEP);
        Vector3 b = (curve.start - curve.startTangent * 2 + curve.endTangent) * (3 * STEP * STEP);
        Vector3 velocity = a + b + (curve.startTangent - curve.start) * (3 * STEP), acceleration = a * 6 + b * 2, jerk = a * 6;
        float length = lengths[0] = 0;
        for (int i = 1; i < lengths.Length; i++)
        {
            lengths[i] = length += velocity.magnitude;
            velocity += acceleration;
            acceleration += jerk;
        }
    }

    /// <summary>Returns how far a projectile is along its curve, from 0 to 1, after it has flown this distance.</summary>
    internal static float ProgressAt(ReadOnlySpan<float> lengths, float distance)
    {
        if (distance <= 0) return 0; // projectiles with a negative speed wait at the start
        int low = 0, high = TOTAL_STEP; // binary search for the step that the projectile has reached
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

using System;
using Engine;

namespace Norq;

/// <summary>The shape of a projectile's path for one distance to the target. The path is a cubic Bézier curve.</summary>
[Stored(asBytes = true)]
public partial struct ProjectileCurve
{
    public const float NORMALIZED_DISTANCE = 2;
    public static readonly float[] CRITICAL_DISTANCES = [0, 1, 2, 4];

    public float distance;
    /// <summary>The curve's inner control points, relative to its start and end. The unit is half the distance from start to end.</summary>
    public Vector3 startTangent, endTangent;

    public static ProjectileCurve Lerp(in ProjectileCurve a, in ProjectileCurve b, float t)
    {
        t = Math.Clamp(t, 0, 1);
        return new ProjectileCurve
        {
            distance = a.distance + (b.distance - a.distance) * t,
            startTangent = a.startTangent + (b.startTangent - a.startTangent) * t,
            endTangent = a.endTangent + (b.endTangent - a.endTangent) * t,
        };
    }

    public static ProjectileCurve[] GetBaseCurves() =>
        Array.ConvertAll(CRITICAL_DISTANCES, distance => new ProjectileCurve { distance = distance });
}

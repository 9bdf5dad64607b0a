using System;

namespace Engine;

public static partial class GeometryUtils
{
    /// <summary>Returns a point on a cubic Bézier curve. The tangents are control points, not directions.</summary>
    public static Vector3 SampleBeserCurve(Vector3 start, Vector3 end, Vector3 startTangent, Vector3 endTangent, float t)
    {
        float u = 1 - t;
        return start * (u * u * u) + startTangent * (3 * u * u * t) + endTangent * (3 * u * t * t) + end * (t * t * t);
    }

    public static float BeserCurveFindTGivenZ(float z, Vector3 start, Vector3 end, Vector3 startTangent, Vector3 endTangent) =>
        BeserCurveGetRoots(start.z - z, startTangent.z - z, endTangent.z - z, end.z - z);

    /// <summary>
    /// Finds a parameter at which a cubic Bézier curve with these control values is 0.
    /// The result is always from 0 to 1, even if no root is found there.
    /// </summary>
    public static float BeserCurveGetRoots(float pa, float pb, float pc, float pd)
    {
        float d = -pa + 3 * pb - 3 * pc + pd, a = 3 * pa - 6 * pb + 3 * pc, b = 3 * pb - 3 * pa, c = pa;
        // A coefficient this small is probably a rounding error of 0, and dividing by it would give wrong roots.
        float negligible = 1e-6f * (MathF.Abs(pa) + MathF.Abs(pb) + MathF.Abs(pc) + MathF.Abs(pd));
        if (MathF.Abs(d) <= negligible) return MathF.Abs(a) <= negligible ? LinearRoot(b, c) : QuadraticRoot(a, b, c);

        a /= d;
        b /= d;
        c /= d;
        float p = (3 * b - a * a) / 3, q2 = (2 * a * a * a - 9 * a * b + 27 * c) / 27 / 2, disc = p / 3 * (p / 3) * (p / 3) + q2 * q2;
        if (disc < 0)
        {
            float r = MathF.Sqrt(-p / 3 * (p / 3) * (p / 3)), phi = MathF.Acos(Maths.Clamp(-q2 / r, -1, 1)), t1 = 2 * BeserCurveCubeRoot(r);
            for (int turn = 0; turn < 3; turn++)
            {
                float root = t1 * MathF.Cos((phi + turn * MathF.Tau) / 3) - a / 3;
                if (BeserCurveAccept(root)) return root; // a root at 0 may be missed: rounding can make it negative
            }
            return 1;
        }
        if (disc == 0)
        {
            float u = -BeserCurveCubeRoot(q2);
            if (BeserCurveAccept(2 * u - a / 3)) return 2 * u - a / 3;
            if (BeserCurveAccept(-u - a / 3)) return -u - a / 3;
        }
        float sd = MathF.Sqrt(disc);
        return Maths.Clamp01(BeserCurveCubeRoot(sd - q2) - BeserCurveCubeRoot(q2 + sd) - a / 3);
    }

    static float LinearRoot(float b, float c) => b == 0 ? 0 : Maths.Clamp01(-c / b);

    static float QuadraticRoot(float a, float b, float c)
    {
        float root = MathF.Sqrt(b * b - 4 * a * c), first = (root - b) / (2 * a), second = (-root - b) / (2 * a);
        return !BeserCurveAccept(first) && BeserCurveAccept(second) ? second : Maths.Min(MathF.Abs(first), 1);
    }

    public static float BeserCurveCubeRoot(float v) => MathF.CopySign(MathF.Pow(MathF.Abs(v), 1f / 3), v);
    public static bool BeserCurveAccept(float t) => t >= 0 && t <= 1;
}

using System;

namespace Engine;

/// <summary>Calculates up vectors along a curve that rotate about it as little as possible (double reflection method).</summary>
static class CurveFrames
{
    const int FRAMES = 16;

    struct Frame
    {
        public Vector3 origin, tangent, normal, binormal;
    }

    /// <summary>
    /// Calculates up vectors at even steps of the curve's parameter. The first is <paramref name="startUp"/>, the last
    /// <paramref name="endUp"/>.
    /// </summary>
    public static void FillUpVectors(BezierCurve curve, Vector3 startUp, Vector3 endUp, Span<Vector3> ups)
    {
        ups[0] = startUp;
        for (int i = 1; i < ups.Length - 1; i++) ups[i] = UpVector(curve, i / (ups.Length - 1f), startUp, endUp);
        ups[^1] = endUp;
    }

    /// <summary>Returns zero if the curve starts parallel to its up vector.</summary>
    static Vector3 UpVector(BezierCurve curve, float t, Vector3 startUp, Vector3 endUp)
    {
        // A knot without a tangent gives the curve no direction there, so its control point is moved towards the other knot.
        Vector3 third = (curve.P3 - curve.P0) / 3;
        if (AlmostZero((curve.P1 - curve.P0).magnitude)) curve.P1 = curve.P0 + third;
        if (AlmostZero((curve.P2 - curve.P3).magnitude)) curve.P2 = curve.P3 - third;

        var frame = new Frame { origin = curve.P0, tangent = curve.P1 - curve.P0, normal = startUp };
        frame.binormal = Unit(Vector3.Cross(frame.tangent, frame.normal));
        if (float.IsNaN(frame.binormal.x)) return default;

        Span<Vector3> normals = stackalloc Vector3[FRAMES];
        normals[0] = startUp;
        Vector3 up = default;
        const float STEP = 1f / (FRAMES - 1);
        float from = 0, to = STEP;
        for (int i = 1; i < FRAMES; i++, from = to, to += STEP)
        {
            frame = Next(curve, frame, to);
            normals[i] = frame.normal;
            if (from <= t && t <= to) up = Vector3.Slerp(normals[i - 1], normals[i], (t - from) / STEP);
        }

        // The last up vector usually differs from the end knot's by an angle, which is distributed along the curve.
        float remaining = AngleBetween(normals[^1], endUp);
        if (remaining == 0) return up;
        Vector3 axis = Unit(frame.tangent);
        if (AngleBetween(Rotated(endUp, axis, remaining), normals[^1]) > AngleBetween(Rotated(endUp, axis, -remaining), normals[^1]))
            remaining = -remaining;

        from = 0;
        to = STEP;
        for (int i = 1; i < FRAMES; i++, from = to, to += STEP)
        {
            normals[i] = Rotated(normals[i], Unit(curve.EvaluateTangent(to)), -(remaining * to));
            if (from <= t && t <= to) return Vector3.Slerp(normals[i - 1], normals[i], (t - from) / STEP);
        }
        return endUp;
    }

    static Frame Next(in BezierCurve curve, in Frame last, float t)
    {
        var next = new Frame { origin = curve.EvaluatePosition(t), tangent = curve.EvaluateTangent(t) };
        Vector3 step = next.origin - last.origin;
        Vector3 binormal = Reflected(last.binormal, step), difference = next.tangent - Reflected(last.tangent, step);
        next.binormal = Unit(Reflected(binormal, difference));
        next.normal = Unit(Vector3.Cross(next.binormal, next.tangent));
        return next;
    }

    static Vector3 Reflected(Vector3 v, Vector3 across) => v - across * (2 / across.sqrMagnitude * Vector3.Dot(across, v));
    static Vector3 Rotated(Vector3 v, Vector3 axis, float radians) => Quaternion.AngleAxis(radians * Maths.RAD_TO_DEG, axis) * v;
    static float AngleBetween(Vector3 a, Vector3 b) => MathF.Acos(Maths.Clamp(Vector3.Dot(a, b), -1, 1));
    static Vector3 Unit(Vector3 v) => v / v.magnitude;
    static bool AlmostZero(float length) => length < 0.0008f;
}

using System;
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;
using Native = System.Numerics.Quaternion;

namespace Engine;

/// <summary>A rotation. Angles are in degrees. Euler angles are applied in the order z, x, y.</summary>
public struct Quaternion : IEquatable<Quaternion>
{
    /// <summary>Rotations with a dot product above this count as equal.</summary>
    const float SAME_DOT = 0.999999f;

    internal Native native;

    public Quaternion(float x, float y, float z, float w) => native = new Native(x, y, z, w);
    internal Quaternion(Native native) => this.native = native;

    public float x { readonly get => native.X; set => native.X = value; }
    public float y { readonly get => native.Y; set => native.Y = value; }
    public float z { readonly get => native.Z; set => native.Z = value; }
    public float w { readonly get => native.W; set => native.W = value; }

    public static Quaternion identity => new(0, 0, 0, 1);

    public readonly Quaternion normalized
    {
        get
        {
            float length = native.Length();
            return length > float.Epsilon ? new Quaternion(native * (1 / length)) : identity;
        }
    }

    /// <summary>Euler angles in degrees, from 0 to 360 except for rounding errors.</summary>
    public Vector3 eulerAngles
    {
        readonly get => new(PositiveAngle(ToEuler(normalized)));
        set => this = Euler(value);
    }

    public void SetFromToRotation(Vector3 fromDirection, Vector3 toDirection) => this = FromToRotation(fromDirection, toDirection);
    public void SetLookRotation(Vector3 view) => this = LookRotation(view);
    public void SetLookRotation(Vector3 view, Vector3 up) => this = LookRotation(view, up);

    /// <summary>For the identity, the angle is 0 and the axis is x.</summary>
    public readonly void ToAngleAxis(out float angle, out Vector3 axis)
    {
        Native q = normalized.native;
        if (q.W < 0) q = -q;
        var side = new System.Numerics.Vector3(q.X, q.Y, q.Z);
        float sine = side.Length();
        angle = 2 * MathF.Atan2(sine, q.W) * Maths.RAD_TO_DEG;
        axis = sine > 1e-7f ? new Vector3(side / sine) : Vector3.right;
    }

    /// <summary>
    /// The order of the sum matters: it changes the rounding, and so the result of == for rotations that are just about equal.
    /// </summary>
    public static float Dot(Quaternion a, Quaternion b) => a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;

    public static float Angle(Quaternion a, Quaternion b)
    {
        float dot = MathF.Min(MathF.Abs(Dot(a, b)), 1);
        if (dot > SAME_DOT) return 0;
        float half = MathF.Acos(dot);
        return (half + half) * Maths.RAD_TO_DEG;
    }

    public static Quaternion AngleAxis(float angle, Vector3 axis)
    {
        Vector3 unit = axis.normalized;
        return unit.sqrMagnitude == 0 ? identity : new Quaternion(Native.CreateFromAxisAngle(unit.native, angle * Maths.DEG_TO_RAD));
    }

    public static Quaternion Euler(Vector3 euler) => Euler(euler.x, euler.y, euler.z);
    public static Quaternion Euler(float x, float y, float z) =>
        new(Native.CreateFromYawPitchRoll(y * Maths.DEG_TO_RAD, x * Maths.DEG_TO_RAD, z * Maths.DEG_TO_RAD));

    /// <summary>Returns the shortest rotation from one direction to the other.</summary>
    public static Quaternion FromToRotation(Vector3 fromDirection, Vector3 toDirection)
    {
        Vector3 from = fromDirection.normalized, to = toDirection.normalized;
        if (from.sqrMagnitude == 0 || to.sqrMagnitude == 0) return identity;
        float dot = Vector3.Dot(from, to);
        if (dot > -0.999999f)
        {
            Vector3 cross = Vector3.Cross(from, to);
            return new Quaternion(cross.x, cross.y, cross.z, 1 + dot).normalized;
        }
        // Opposite directions: half a turn about any axis at a right angle to them.
        Vector3 axis = Vector3.Cross(from, MathF.Abs(from.x) < 0.9f ? Vector3.right : Vector3.up).normalized;
        return new Quaternion(axis.x, axis.y, axis.z, 0);
    }

    public static Quaternion Inverse(Quaternion rotation) => new(Native.Inverse(rotation.native));

    /// <summary>
    /// Rotates the z axis to forward, and the y axis as close to upwards as possible.
    /// Several times faster than the overload with an up vector.
    /// </summary>
    public static Quaternion LookRotation(Vector3 forward)
    {
        float x = forward.x, y = forward.y, z = forward.z, length = forward.magnitude, level = MathF.Sqrt(x * x + z * z);
        if (!(length > Vector3.MIN_LENGTH && level > Vector3.MIN_LENGTH * length)) return LookSteeply(forward);
        // A tilt (cosX, sinX) and a rotation about y (cosY, sinY), as cosine and sine of half the angle. The last line normalises both.
        float cosX = length + level, sinX = 0 - y; // 0 - y instead of -y, which could be -0
        bool isAhead = (level + z) * cosX > level * length;
        float larger = isAhead ? level + z : level - z;
        (float cosY, float sinY) = isAhead ? (larger, x) : (x, larger);
        return new Quaternion(new Native(cosY * sinX, sinY * cosX, sinY * y, cosY * cosX)
            * (0.5f / (MathF.Sqrt(length * cosX) * MathF.Sqrt(level * larger))));
    }

    /// <summary>Handles vertical and zero directions. A separate method, because the common case is faster without this code.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static Quaternion LookSteeply(Vector3 forward) => LookRotation(forward, Vector3.up);

    /// <summary>
    /// Rotates the z axis to forward, and the y axis as close to upwards as possible. Returns the identity if forward is zero.
    /// </summary>
    public static Quaternion LookRotation(Vector3 forward, Vector3 upwards)
    {
        Vector3 z = forward.normalized;
        if (z.sqrMagnitude == 0) return identity;
        Vector3 x = Vector3.Cross(upwards.normalized, z).normalized;
        if (x.sqrMagnitude == 0) return FromToRotation(Vector3.forward, z);
        return FromAxes(x, Vector3.Cross(z, x), z);
    }

    /// <summary>Returns the rotation whose matrix has these columns, which must be unit vectors at right angles.</summary>
    internal static Quaternion FromAxes(Vector3 x, Vector3 y, Vector3 z) => new(Native.CreateFromRotationMatrix(new System.Numerics.Matrix4x4(
        x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, 0, 0, 0, 1)));

    public static Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegreesDelta)
    {
        float angle = Angle(from, to);
        return angle == 0 ? to : SlerpUnclamped(from, to, MathF.Min(1, maxDegreesDelta / angle));
    }

    /// <summary>Interpolates along the shorter arc. Faster than <see cref="Slerp"/>, but not at a constant speed.</summary>
    public static Quaternion Lerp(Quaternion a, Quaternion b, float t) => new(Native.Lerp(a.native, b.native, Maths.Clamp01(t)));

    public static Quaternion Slerp(Quaternion a, Quaternion b, float t) => SlerpUnclamped(a, b, Maths.Clamp01(t));
    public static Quaternion SlerpUnclamped(Quaternion a, Quaternion b, float t) => new(Native.Slerp(a.native, b.native, t));

    public static Quaternion operator *(Quaternion lhs, Quaternion rhs) => new(lhs.native * rhs.native);

    /// <summary>Uses two cross products, because they take two thirds of the time of two quaternion products.</summary>
    public static Vector3 operator *(Quaternion rotation, Vector3 point)
    {
        System.Numerics.Vector3 axis = rotation.native.AsVector128().AsVector3();
        System.Numerics.Vector3 across = System.Numerics.Vector3.Cross(axis, point.native) * 2;
        return new Vector3(point.native + across * rotation.native.W + System.Numerics.Vector3.Cross(axis, across));
    }

    public static bool operator ==(Quaternion lhs, Quaternion rhs) => Dot(lhs, rhs) > SAME_DOT;
    public static bool operator !=(Quaternion lhs, Quaternion rhs) => !(lhs == rhs);

    /// <summary>
    /// Returns radians. If the rotation looks straight up or down, y and z rotate about the same axis (gimbal lock); z is then 0.
    /// </summary>
    static System.Numerics.Vector3 ToEuler(Quaternion q)
    {
        const float MIN_COSINE = 5e-4f; // for a smaller cosine, the angles of y and z would mostly be rounding errors
        float sinX = 2 * (q.w * q.x - q.y * q.z);
        float m10 = 2 * (q.x * q.y + q.w * q.z), m11 = 1 - 2 * (q.x * q.x + q.z * q.z); // elements of the rotation's matrix
        float cosX = MathF.Sqrt(m10 * m10 + m11 * m11);
        if (cosX < MIN_COSINE)
            return new(MathF.CopySign(MathF.PI / 2, sinX), MathF.Atan2(2 * (q.w * q.y - q.x * q.z), 1 - 2 * (q.y * q.y + q.z * q.z)), 0);
        return new(MathF.Atan2(sinX, cosX),
            MathF.Atan2(2 * (q.x * q.z + q.w * q.y), 1 - 2 * (q.x * q.x + q.y * q.y)),
            MathF.Atan2(m10, m11));
    }

    /// <summary>Returns degrees from 0 to 360. Rounding errors just below 0 stay negative instead of becoming almost 360.</summary>
    static System.Numerics.Vector3 PositiveAngle(System.Numerics.Vector3 radians)
    {
        const float TOLERANCE = 0.005f;
        System.Numerics.Vector3 degrees = radians * Maths.RAD_TO_DEG;
        if (degrees.X < -TOLERANCE) degrees.X += 360;
        if (degrees.Y < -TOLERANCE) degrees.Y += 360;
        if (degrees.Z < -TOLERANCE) degrees.Z += 360;
        return degrees;
    }

    /// <summary>Compares exactly, unlike ==, to be consistent with the hash code.</summary>
    public readonly bool Equals(Quaternion other) => native.Equals(other.native);
    public override readonly bool Equals(object? other) => other is Quaternion q && Equals(q);
    public override readonly int GetHashCode() => native.GetHashCode();
    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture, $"({x:F5}, {y:F5}, {z:F5}, {w:F5})");
}

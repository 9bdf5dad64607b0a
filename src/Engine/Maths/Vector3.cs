using System;
using System.Globalization;
using Native = System.Numerics.Vector3;

namespace Engine;

/// <summary>Three floats, such as a point or direction in space: x right, y up, z forward.</summary>
public struct Vector3 : IEquatable<Vector3>
{
    /// <summary>Vectors that are closer than 0.00001 count as equal; this is the square of that distance in single precision.</summary>
    internal const float EQUAL_DISTANCE_SQ = 9.99999944e-11f;
    /// <summary>Vectors up to this length have no direction: they are normalised to zero.</summary>
    internal const float MIN_LENGTH = 0.00001f;

    internal Native native;

    public Vector3(float x, float y) : this(x, y, 0) { }
    public Vector3(float x, float y, float z) => native = new Native(x, y, z);
    internal Vector3(Native native) => this.native = native;

    public float x { readonly get => native.X; set => native.X = value; }
    public float y { readonly get => native.Y; set => native.Y = value; }
    public float z { readonly get => native.Z; set => native.Z = value; }

    public static Vector3 zero => default;
    public static Vector3 one => new(1, 1, 1);
    public static Vector3 up => new(0, 1, 0);
    public static Vector3 down => new(0, -1, 0);
    public static Vector3 left => new(-1, 0, 0);
    public static Vector3 right => new(1, 0, 0);
    public static Vector3 forward => new(0, 0, 1);
    public static Vector3 back => new(0, 0, -1);

    public readonly float magnitude => native.Length();
    public readonly float sqrMagnitude => native.LengthSquared();

    public readonly Vector3 normalized
    {
        get
        {
            float length = native.Length();
            return length > MIN_LENGTH ? new Vector3(native / length) : default;
        }
    }

    /// <summary>
    /// Like <see cref="normalized"/>, but works for short vectors too, such as the normals calculated from small triangles.
    /// </summary>
    internal readonly Vector3 direction => native.Length() is > 0 and var length ? new Vector3(native / length) : default;

    public readonly bool AlmostZero() => native.LengthSquared() < 0.0001f * 0.0001f;

    public static Vector3 operator +(Vector3 a, Vector3 b) => new(a.native + b.native);
    public static Vector3 operator -(Vector3 a, Vector3 b) => new(a.native - b.native);
    public static Vector3 operator -(Vector3 a) => new(-a.native);
    public static Vector3 operator *(Vector3 a, float d) => new(a.native * d);
    public static Vector3 operator *(float d, Vector3 a) => new(a.native * d);
    public static Vector3 operator /(Vector3 a, float d) => new(a.native / d);
    public static bool operator ==(Vector3 a, Vector3 b) => Native.DistanceSquared(a.native, b.native) < EQUAL_DISTANCE_SQ;
    public static bool operator !=(Vector3 a, Vector3 b) => !(a == b);

    public static Vector3 Normalize(Vector3 value) => value.normalized;
    public static float Dot(Vector3 a, Vector3 b) => Native.Dot(a.native, b.native);
    public static Vector3 Cross(Vector3 a, Vector3 b) => new(Native.Cross(a.native, b.native));
    public static float Distance(Vector3 a, Vector3 b) => Native.Distance(a.native, b.native);
    /// <summary>The product of each pair of components.</summary>
    public static Vector3 Scale(Vector3 a, Vector3 b) => new(a.native * b.native);
    public static Vector3 Max(Vector3 a, Vector3 b) => new(Native.MaxNumber(a.native, b.native));
    public static Vector3 Min(Vector3 a, Vector3 b) => new(Native.MinNumber(a.native, b.native));
    public static Vector3 Abs(Vector3 a) => new(Native.Abs(a.native));
    public static Vector3 Lerp(Vector3 a, Vector3 b, float t) => LerpUnclamped(a, b, Maths.Clamp01(t));
    public static Vector3 LerpUnclamped(Vector3 a, Vector3 b, float t) => new(a.native + (b.native - a.native) * t);

    public static Vector3 MoveTowards(Vector3 current, Vector3 target, float step)
    {
        Native offset = target.native - current.native;
        float distance = offset.Length();
        return distance == 0 || distance <= step ? target : new Vector3(current.native + offset / distance * step);
    }

    public static Vector3 ClampMagnitude(Vector3 vector, float maxLength)
    {
        float lengthSq = vector.sqrMagnitude;
        return lengthSq <= maxLength * maxLength ? vector : new Vector3(vector.native / MathF.Sqrt(lengthSq) * maxLength);
    }

    public static Vector3 Project(Vector3 vector, Vector3 onNormal)
    {
        float lengthSq = onNormal.sqrMagnitude;
        return lengthSq < float.Epsilon ? default : onNormal * (Dot(vector, onNormal) / lengthSq);
    }

    /// <summary>The angle between two directions in degrees, 0 to 180.</summary>
    public static float Angle(Vector3 from, Vector3 to) => Maths.Angle(from.sqrMagnitude, to.sqrMagnitude, Dot(from, to));

    /// <summary>
    /// Like <see cref="Angle"/>, but negative if turning from the first direction to the second is a negative rotation about the axis.
    /// </summary>
    public static float SignedAngle(Vector3 from, Vector3 to, Vector3 axis) =>
        Dot(axis, Cross(from, to)) < 0 ? -Angle(from, to) : Angle(from, to);

    /// <summary>Interpolates direction and length, each at a constant speed.</summary>
    public static Vector3 Slerp(Vector3 a, Vector3 b, float t)
    {
        t = Maths.Clamp01(t);
        float lengthA = a.magnitude, lengthB = b.magnitude;
        if (lengthA <= MIN_LENGTH || lengthB <= MIN_LENGTH) return LerpUnclamped(a, b, t);
        Vector3 from = a / lengthA, to = b / lengthB;
        float angle = Angle(from, to) * Maths.DEG_TO_RAD;
        return RotateInPlane(from, to, angle * t) * (lengthA + (lengthB - lengthA) * t);
    }

    /// <summary>
    /// Rotates current towards target by at most maxRadiansDelta, and changes its length by at most maxMagnitudeDelta.
    /// A negative angle rotates it away from target.
    /// </summary>
    public static Vector3 RotateTowards(Vector3 current, Vector3 target, float maxRadiansDelta, float maxMagnitudeDelta)
    {
        float currentLength = current.magnitude, targetLength = target.magnitude;
        if (currentLength <= MIN_LENGTH || targetLength <= MIN_LENGTH) return MoveTowards(current, target, maxMagnitudeDelta);
        Vector3 from = current / currentLength, to = target / targetLength;
        float angle = Angle(from, to) * Maths.DEG_TO_RAD;
        float length = Maths.MoveTowards(currentLength, targetLength, maxMagnitudeDelta);
        return maxRadiansDelta >= angle ? to * length : RotateInPlane(from, to, MathF.Max(maxRadiansDelta, angle - MathF.PI)) * length;
    }

    /// <summary>Rotates the unit vector <paramref name="from"/> by an angle in the plane that both vectors span.</summary>
    static Vector3 RotateInPlane(Vector3 from, Vector3 to, float angle)
    {
        Vector3 side = (to - from * Dot(from, to)).normalized;
        if (side.sqrMagnitude == 0) // equal or opposite directions don't span a plane, so any plane is fine
            side = Cross(from, MathF.Abs(from.y) < 0.9f ? up : right).normalized;
        return from * MathF.Cos(angle) + side * MathF.Sin(angle);
    }

    public static Vector3 SmoothDamp(Vector3 current, Vector3 target, ref Vector3 currentVelocity, float smoothTime) =>
        SmoothDamp(current, target, ref currentVelocity, smoothTime, float.PositiveInfinity, Maths.frameDelta);

    public static Vector3 SmoothDamp(Vector3 current, Vector3 target, ref Vector3 currentVelocity, float smoothTime, float maxSpeed) =>
        SmoothDamp(current, target, ref currentVelocity, smoothTime, maxSpeed, Maths.frameDelta);

    /// <summary>
    /// Follows the target like a critically damped spring, about smoothTime seconds behind a moving target. Normally stops at the target
    /// instead of overshooting.
    /// </summary>
    public static Vector3 SmoothDamp(Vector3 current, Vector3 target, ref Vector3 currentVelocity,
        float smoothTime, float maxSpeed, float deltaTime)
    {
        smoothTime = MathF.Max(0.0001f, smoothTime);
        float omega = 2 / smoothTime, decay = Maths.SpringDecay(omega * deltaTime);
        Vector3 change = ClampMagnitude(current - target, maxSpeed * smoothTime);
        Vector3 pull = (currentVelocity + change * omega) * deltaTime;
        Vector3 velocity = (currentVelocity - pull * omega) * decay;
        Vector3 result = current - change + (change + pull) * decay;
        if (Dot(target - current, result - target) > 0)
        {
            result = target;
            velocity = default;
        }
        currentVelocity = velocity;
        return result;
    }

    /// <summary>Compares exactly, unlike ==, to be consistent with the hash code.</summary>
    public readonly bool Equals(Vector3 other) => native.Equals(other.native);
    public override readonly bool Equals(object? other) => other is Vector3 v && Equals(v);
    public override readonly int GetHashCode() => native.GetHashCode();
    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture, $"({x:F2}, {y:F2}, {z:F2})");
}

/*
 * Wraps the vector type of System.Numerics, so that arithmetic works on both components at once,
 * and adds the game-facing operations on top. Operators and static methods unwrap their arguments,
 * calculate with the native type and wrap the result in a new value. There are two kinds of
 * equality: == accepts small differences, while Equals and the hash code are exact. Limits for
 * tiny lengths and distances come from Vector3, so both vector types share them.
 */
using System;
using System.Globalization;
using Native = System.Numerics.Vector2;

namespace Engine;

/// <summary>Two floats, such as a point, direction or size in a plane: x right, y up.</summary>
public struct Vector2 : IEquatable<Vector2>
{
    internal Native native;

    public Vector2(float x, float y) => native = new Native(x, y);
    internal Vector2(Native native) => this.native = native;

    public float x { readonly get => native.X; set => native.X = value; }
    public float y { readonly get => native.Y; set => native.Y = value; }

    public static Vector2 zero => default;
    public static Vector2 one => new(1, 1);
    public static Vector2 up => new(0, 1);
    public static Vector2 down => new(0, -1);
    public static Vector2 left => new(-1, 0);
    public static Vector2 right => new(1, 0);

    public readonly float magnitude => native.Length();
    public readonly float sqrMagnitude => native.LengthSquared();

    public readonly Vector2 normalized
    {
        get
        {
            float length = native.Length();
            // Vectors too short to have a reliable direction become zero instead of being divided
            // by almost nothing. A NaN length fails the comparison too and also gives zero.
            return length > Vector3.MIN_LENGTH ? new Vector2(native / length) : default;
        }
    }

    public static Vector2 operator +(Vector2 a, Vector2 b) => new(a.native + b.native);
    public static Vector2 operator -(Vector2 a, Vector2 b) => new(a.native - b.native);
    public static Vector2 operator -(Vector2 a) => new(-a.native);
    /// <summary>
    /// Multiplies component by component; for the scalar product, use Dot.
    /// </summary>
    public static Vector2 operator *(Vector2 a, Vector2 b) => new(a.native * b.native);
    public static Vector2 operator *(Vector2 a, float d) => new(a.native * d);
    public static Vector2 operator *(float d, Vector2 a) => new(a.native * d);
    public static Vector2 operator /(Vector2 a, Vector2 b) => new(a.native / b.native);
    /// <summary>
    /// Dividing by 0 throws no exception, but gives infinite or NaN components.
    /// </summary>
    public static Vector2 operator /(Vector2 a, float d) => new(a.native / d);
    /// <summary>
    /// Compares squared distances, which saves a square root. Closeness doesn't carry over: a == b
    /// and b == c don't imply a == c.
    /// </summary>
    public static bool operator ==(Vector2 a, Vector2 b) => Native.DistanceSquared(a.native, b.native) < Vector3.EQUAL_DISTANCE_SQ;
    public static bool operator !=(Vector2 a, Vector2 b) => !(a == b);

    public static Vector2 Normalize(Vector2 value) => value.normalized;
    public static float Dot(Vector2 a, Vector2 b) => Native.Dot(a.native, b.native);
    /// <summary>Positive if b is to the left of a.</summary>
    public static float Cross(Vector2 a, Vector2 b) => a.x * b.y - a.y * b.x;
    public static float Distance(Vector2 a, Vector2 b) => Native.Distance(a.native, b.native);
    /// <summary>
    /// Works on each component separately, so the result may be neither argument: (1, 5) and (3, 2)
    /// give (3, 5). If one component is NaN, the other vector's number is used.
    /// </summary>
    public static Vector2 Max(Vector2 a, Vector2 b) => new(Native.MaxNumber(a.native, b.native));
    public static Vector2 Min(Vector2 a, Vector2 b) => new(Native.MinNumber(a.native, b.native));
    public static Vector2 Abs(Vector2 a) => new(Native.Abs(a.native));
    public static Vector2 Lerp(Vector2 a, Vector2 b, float t) => LerpUnclamped(a, b, Maths.Clamp01(t));
    /// <summary>
    /// A t outside 0 to 1 extrapolates beyond a or b.
    /// </summary>
    public static Vector2 LerpUnclamped(Vector2 a, Vector2 b, float t) => new(a.native + (b.native - a.native) * t);

    public static Vector2 MoveTowards(Vector2 current, Vector2 target, float step)
    {
        Native way = target.native - current.native;
        float distance = way.Length();
        // Returns the target itself when it is within reach, so the result neither overshoots nor
        // misses it by rounding. The test for 0 prevents a division by zero if step is negative.
        // From (0, 0) towards (3, 4), the distance is 5, and a step of 2 gives (1.2, 1.6).
        return distance == 0 || distance <= step ? target : new Vector2(current.native + way / distance * step);
    }

    public static Vector2 ClampMagnitude(Vector2 vector, float maxLength)
    {
        float lengthSq = vector.sqrMagnitude;
        // The square root is only needed for vectors that are too long. A zero vector is returned
        // before the division. For (3, 4) and a maximum of 2, 25 > 4, so the result is (1.2, 1.6).
        return lengthSq <= maxLength * maxLength ? vector : new Vector2(vector.native / MathF.Sqrt(lengthSq) * maxLength);
    }

    /// <summary>The angle between two directions in degrees, 0 to 180.</summary>
    public static float Angle(Vector2 from, Vector2 to) => Maths.Angle(from.sqrMagnitude, to.sqrMagnitude, Dot(from, to));

    /// <summary>Like <see cref="Angle"/>, but negative if the rotation from the first to the second direction is clockwise.</summary>
    public static float SignedAngle(Vector2 from, Vector2 to) => Cross(from, to) < 0 ? -Angle(from, to) : Angle(from, to);

    /// <summary>Compares exactly, unlike ==, to be consistent with the hash code.</summary>
    public readonly bool Equals(Vector2 other) => native.Equals(other.native);
    public override readonly bool Equals(object? other) => other is Vector2 v && Equals(v);
    public override readonly int GetHashCode() => native.GetHashCode();
    /// <summary>
    /// The invariant culture keeps the decimal point the same in every locale. Two decimals can
    /// make unequal vectors look alike.
    /// </summary>
    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture, $"({x:F2}, {y:F2})");
}

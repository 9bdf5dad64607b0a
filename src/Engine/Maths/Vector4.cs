/*
 * Wraps the System.Numerics vector, which does the arithmetic, behind lower-case components and
 * operators. All four components count equally, so w takes part in lengths, dot products and
 * comparisons. There are two kinds of equality: == accepts a small distance, while Equals and the
 * hash use the exact values. The tolerance and the shortest length that can be normalised are
 * shared with Vector3, so changing them there affects both types.
 */
using System;
using System.Globalization;
using Native = System.Numerics.Vector4;

namespace Engine;

/// <summary>Four floats, such as a point with a weight, a tangent, or shader parameters.</summary>
public struct Vector4 : IEquatable<Vector4>
{
    internal Native native;

    public Vector4(float x, float y) : this(x, y, 0, 0) { }
    public Vector4(float x, float y, float z) : this(x, y, z, 0) { }
    public Vector4(float x, float y, float z, float w) => native = new Native(x, y, z, w);
    internal Vector4(Native native) => this.native = native;

    public float x { readonly get => native.X; set => native.X = value; }
    public float y { readonly get => native.Y; set => native.Y = value; }
    public float z { readonly get => native.Z; set => native.Z = value; }
    public float w { readonly get => native.W; set => native.W = value; }

    public static Vector4 zero => default;
    public static Vector4 one => new(1, 1, 1, 1);

    public readonly float magnitude => native.Length();
    public readonly float sqrMagnitude => native.LengthSquared();

    public readonly Vector4 normalized
    {
        get
        {
            float length = native.Length();
            // Dividing by a tiny or zero length would give huge or NaN components, so such vectors
            // become zero. A NaN length fails the comparison and also gives zero. For example, (3,
            // 0, 0, 4) has length 5 and becomes (0.6, 0, 0, 0.8).
            return length > Vector3.MIN_LENGTH ? new Vector4(native / length) : default;
        }
    }

    public static Vector4 operator +(Vector4 a, Vector4 b) => new(a.native + b.native);
    public static Vector4 operator -(Vector4 a, Vector4 b) => new(a.native - b.native);
    public static Vector4 operator -(Vector4 a) => new(-a.native);
    public static Vector4 operator *(Vector4 a, float d) => new(a.native * d);
    public static Vector4 operator *(float d, Vector4 a) => new(a.native * d);
    public static Vector4 operator /(Vector4 a, float d) => new(a.native / d);
    /// <summary>
    /// Vectors 0.000005 apart are equal, since 2.5e-11 is below the limit; at 0.00002 the square is
    /// 4e-10 and they differ. Equality is therefore not transitive, and a NaN component makes the
    /// result false.
    /// </summary>
    public static bool operator ==(Vector4 a, Vector4 b) => Native.DistanceSquared(a.native, b.native) < Vector3.EQUAL_DISTANCE_SQ;
    public static bool operator !=(Vector4 a, Vector4 b) => !(a == b);

    public static float Dot(Vector4 a, Vector4 b) => Native.Dot(a.native, b.native);
    /// <summary>The product of each pair of components.</summary>
    public static Vector4 Scale(Vector4 a, Vector4 b) => new(a.native * b.native);
    /// <summary>
    /// MaxNumber prefers a number over NaN, so a NaN in one argument doesn't spread to the result.
    /// </summary>
    public static Vector4 Max(Vector4 a, Vector4 b) => new(Native.MaxNumber(a.native, b.native));
    public static Vector4 Min(Vector4 a, Vector4 b) => new(Native.MinNumber(a.native, b.native));
    public static Vector4 Lerp(Vector4 a, Vector4 b, float t) => LerpUnclamped(a, b, Maths.Clamp01(t));
    /// <summary>
    /// Values of t outside 0 to 1 extrapolate: from 0 to 10, a t of 1.5 gives 15. At 1, rounding
    /// can leave the result slightly off b.
    /// </summary>
    public static Vector4 LerpUnclamped(Vector4 a, Vector4 b, float t) => new(a.native + (b.native - a.native) * t);

    /// <summary>Compares exactly, unlike ==, to be consistent with the hash code.</summary>
    public readonly bool Equals(Vector4 other) => native.Equals(other.native);
    public override readonly bool Equals(object? other) => other is Vector4 v && Equals(v);
    public override readonly int GetHashCode() => native.GetHashCode();
    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture, $"({x:F2}, {y:F2}, {z:F2}, {w:F2})");
}

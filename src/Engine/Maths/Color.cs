/*
 * Keeps the four channels in one SIMD vector, in the order r, g, b, a, so that arithmetic handles
 * them together. Alpha takes part in every operator like the other channels, and results are not
 * clamped. Conversions to and from Vector4 keep the values as they are, while those from bytes
 * scale them to the range 0 to 1.
 */
using System;
using System.Globalization;
using Native = System.Numerics.Vector4;

namespace Engine;

/// <summary>A colour of four floats. Channels may be outside the range from 0 to 1.</summary>
public struct Color : IEquatable<Color>
{
    internal Native native;

    public Color(float r, float g, float b) : this(r, g, b, 1) { }
    public Color(float r, float g, float b, float a) => native = new Native(r, g, b, a);
    internal Color(Native native) => this.native = native;

    public float r { readonly get => native.X; set => native.X = value; }
    public float g { readonly get => native.Y; set => native.Y = value; }
    public float b { readonly get => native.Z; set => native.Z = value; }
    public float a { readonly get => native.W; set => native.W = value; }

    public static Color white => new(1, 1, 1, 1);
    public static Color black => new(0, 0, 0, 1);
    /// <summary>
    /// Has alpha 0, unlike black, and is also what an unassigned Color holds.
    /// </summary>
    public static Color clear => default;
    public static Color red => new(1, 0, 0, 1);
    public static Color green => new(0, 1, 0, 1);
    public static Color blue => new(0, 0, 1, 1);
    public static Color yellow => new(1, 1, 0, 1);

    /// <summary>
    /// Only t is clamped, so t = 2 returns b, but channels above 1 are still blended as they are.
    /// </summary>
    public static Color Lerp(Color a, Color b, float t) => new(a.native + (b.native - a.native) * Maths.Clamp01(t));

    public static Color operator +(Color a, Color b) => new(a.native + b.native);
    public static Color operator -(Color a, Color b) => new(a.native - b.native);
    public static Color operator *(Color a, Color b) => new(a.native * b.native);
    public static Color operator *(Color a, float b) => new(a.native * b);
    public static Color operator *(float b, Color a) => new(a.native * b);
    public static Color operator /(Color a, float b) => new(a.native / b);
    /// <summary>
    /// Tolerates small differences, summed over all four channels. Two colours can therefore be ==
    /// and still have different hash codes, and a NaN channel makes a colour unequal even to
    /// itself.
    /// </summary>
    public static bool operator ==(Color lhs, Color rhs) => Native.DistanceSquared(lhs.native, rhs.native) < Vector3.EQUAL_DISTANCE_SQ;
    public static bool operator !=(Color lhs, Color rhs) => !(lhs == rhs);

    public static implicit operator Vector4(Color c) => new(c.native);
    public static implicit operator Color(Vector4 v) => new(v.native);
    /// <summary>
    /// Dividing by 255 maps byte 255 to exactly 1, and 51 to 0.2.
    /// </summary>
    public static implicit operator Color(Color32 c) => new(new Native(c.r, c.g, c.b, c.a) / 255);

    /// <summary>Compares exactly, unlike ==, to be consistent with the hash code.</summary>
    public readonly bool Equals(Color other) => native.Equals(other.native);
    public override readonly bool Equals(object? other) => other is Color c && Equals(c);
    public override readonly int GetHashCode() => native.GetHashCode();
    /// <summary>
    /// The invariant culture keeps the decimal point a dot, so commas only separate channels.
    /// </summary>
    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture, $"RGBA({r:F3}, {g:F3}, {b:F3}, {a:F3})");
}

/// <summary>
/// The implicit conversion to Color32 gives other bytes than this one, because it clamps and
/// rounds: 0.5 becomes 128 there, and 1.01 becomes 255.
/// </summary>
public static class ColorExtensions
{
    /// <summary>Multiplies channels by 255, truncates them and keeps the low 8 bits: 0.5 becomes 127, 1.01 becomes 1.</summary>
    public static Color32 ToColor32(this Color c) =>
        new(Numbers.ToByte(c.r * 255), Numbers.ToByte(c.g * 255), Numbers.ToByte(c.b * 255), Numbers.ToByte(c.a * 255));
}

using System;
using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>A colour of four bytes, as stored in pixels and vertices.</summary>
public struct Color32 : IEquatable<Color32>
{
    public byte r, g, b, a;

    public Color32(byte r, byte g, byte b, byte a)
    {
        this.r = r;
        this.g = g;
        this.b = b;
        this.a = a;
    }

    /// <summary>Clamps each channel to 0 to 1, and rounds it to the nearest byte value.</summary>
    public static implicit operator Color32(Color c)
    {
        Vector128<float> clamped = Vector128.Clamp(c.native.AsVector128(), Vector128<float>.Zero, Vector128<float>.One);
        Vector128<int> channels = Vector128.ConvertToInt32(Vector128.Round(clamped * 255));
        uint bytes = Vector128.Narrow(Vector128.Narrow(channels, channels).AsUInt16(), default).AsUInt32().ToScalar();
        return Unsafe.BitCast<uint, Color32>(bytes);
    }

    public readonly bool Equals(Color32 other) => r == other.r && g == other.g && b == other.b && a == other.a;
    public override readonly bool Equals(object? other) => other is Color32 c && Equals(c);
    public override readonly int GetHashCode() => r | g << 8 | b << 16 | a << 24;
    public override readonly string ToString() => $"RGBA({r}, {g}, {b}, {a})";
}

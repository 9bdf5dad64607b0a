using System.Runtime.InteropServices;

namespace Engine;

public enum GpuCompare : byte { Always, Never, Less, LessEqual, Equal, NotEqual, GreaterEqual, Greater }
public enum GpuCull : byte { None, Back, Front }
public enum GpuBlendFactor : byte
{
    Zero, One, SourceColor, OneMinusSourceColor, TargetColor, OneMinusTargetColor,
    SourceAlpha, OneMinusSourceAlpha, TargetAlpha, OneMinusTargetAlpha, SourceAlphaSaturated,
}
public enum GpuBlendOperation : byte { Add, Subtract, ReverseSubtract, Min, Max }
public enum GpuStencilOperation : byte { Keep, Zero, Replace, Increase, Decrease, IncreaseWrap, DecreaseWrap, Invert }

/// <summary>How a drawn colour is combined with the target's colour. By default, the drawn colour replaces the target's.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 1)]
public record struct GpuBlend(GpuBlendFactor source, GpuBlendFactor target, GpuBlendFactor sourceAlpha, GpuBlendFactor targetAlpha,
    GpuBlendOperation operation = GpuBlendOperation.Add, GpuBlendOperation alphaOperation = GpuBlendOperation.Add)
{
    public static readonly GpuBlend OFF = default;
    public static readonly GpuBlend ALPHA = new(
        GpuBlendFactor.SourceAlpha, GpuBlendFactor.OneMinusSourceAlpha, GpuBlendFactor.One, GpuBlendFactor.OneMinusSourceAlpha);
    public static readonly GpuBlend PREMULTIPLIED = new(
        GpuBlendFactor.One, GpuBlendFactor.OneMinusSourceAlpha, GpuBlendFactor.One, GpuBlendFactor.OneMinusSourceAlpha);
    /// <summary>
    /// Adds light. Keeps the target's alpha, because the black area around a glow in a texture must not make the target opaque.
    /// </summary>
    public static readonly GpuBlend ADD = new(
        GpuBlendFactor.SourceAlpha, GpuBlendFactor.One, GpuBlendFactor.Zero, GpuBlendFactor.One);
    public static readonly GpuBlend MULTIPLY = new(
        GpuBlendFactor.TargetColor, GpuBlendFactor.Zero, GpuBlendFactor.TargetAlpha, GpuBlendFactor.Zero);
}

/// <summary>The stencil test of each pixel, and how the pixel's stencil value changes. The default has no effect.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 1)]
public record struct GpuStencil(GpuCompare test, byte reference, byte readMask = 255, byte writeMask = 255,
    GpuStencilOperation pass = GpuStencilOperation.Keep, GpuStencilOperation fail = GpuStencilOperation.Keep,
    GpuStencilOperation depthFail = GpuStencilOperation.Keep);

/// <summary>
/// Settings that determine how triangles become pixels. By default, both sides are drawn, without blending or a depth test.
/// </summary>
[StructLayout(LayoutKind.Sequential, Pack = 1)] // without padding, because states are compared byte by byte
public struct GpuState
{
    public GpuBlend blend;
    public GpuStencil stencil;
    public GpuCompare depthTest;
    public GpuCull cull;
    /// <summary>Bit mask of colour channels that aren't written: 1 red, 2 green, 4 blue, 8 alpha.</summary>
    public byte lockedChannels;
    byte _writesDepth, _skipsPixels, _isMirrored;
    /// <summary>
    /// How far the drawn depth is moved away from the camera. The unit of depthBias is the depth format's smallest step; slopeBias is
    /// multiplied by the triangle's slope.
    /// </summary>
    public float depthBias, slopeBias;
    /// <summary>Nothing is drawn outside of this rectangle. The default, a rectangle without a size, disables this limit.</summary>
    public RectInt scissor;

    public bool writesDepth { readonly get => _writesDepth != 0; set => _writesDepth = value ? (byte)1 : (byte)0; }
    /// <summary>Whether drawing runs only the vertex shader and writes no pixels.</summary>
    public bool skipsPixels { readonly get => _skipsPixels != 0; set => _skipsPixels = value ? (byte)1 : (byte)0; }
    /// <summary>Whether front faces are counter-clockwise.</summary>
    public bool isMirrored { readonly get => _isMirrored != 0; set => _isMirrored = value ? (byte)1 : (byte)0; }

    public static readonly GpuState OPAQUE = new() { depthTest = GpuCompare.LessEqual, writesDepth = true, cull = GpuCull.Back };
}

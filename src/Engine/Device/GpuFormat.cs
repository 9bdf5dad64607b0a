using Silk.NET.OpenGL;

namespace Engine;

/// <summary>How a texture stores a pixel.</summary>
public enum GpuFormat : byte
{
    R8, RG8, RGBA8,
    /// <summary>sRGB colours, which shaders read and write as linear values.</summary>
    SRGBA8,
    RGB565, R16F, RG16F, RGBA16F, R32F, RGBA32F, R11G11B10F,
    Depth16, Depth24Stencil8, Depth32F,
}

/// <summary>A format in OpenGL's terms: how the texture stores a pixel, and how pixels are laid out in main memory.</summary>
readonly record struct GpuPixel(InternalFormat stored, PixelFormat channels, PixelType type, int bytes)
{
    static readonly GpuPixel[] s_table =
    [
        new(InternalFormat.R8, PixelFormat.Red, PixelType.UnsignedByte, 1),
        new(InternalFormat.RG8, PixelFormat.RG, PixelType.UnsignedByte, 2),
        new(InternalFormat.Rgba8, PixelFormat.Rgba, PixelType.UnsignedByte, 4),
        new(InternalFormat.Srgb8Alpha8, PixelFormat.Rgba, PixelType.UnsignedByte, 4),
        new(InternalFormat.Rgb565, PixelFormat.Rgb, PixelType.UnsignedShort565, 2),
        new(InternalFormat.R16f, PixelFormat.Red, PixelType.HalfFloat, 2),
        new(InternalFormat.RG16f, PixelFormat.RG, PixelType.HalfFloat, 4),
        new(InternalFormat.Rgba16f, PixelFormat.Rgba, PixelType.HalfFloat, 8),
        new(InternalFormat.R32f, PixelFormat.Red, PixelType.Float, 4),
        new(InternalFormat.Rgba32f, PixelFormat.Rgba, PixelType.Float, 16),
        new(InternalFormat.R11fG11fB10f, PixelFormat.Rgb, PixelType.UnsignedInt10f11f11fRev, 4),
        new(InternalFormat.DepthComponent16, PixelFormat.DepthComponent, PixelType.UnsignedShort, 2),
        new(InternalFormat.Depth24Stencil8, PixelFormat.DepthStencil, PixelType.UnsignedInt248, 4),
        new(InternalFormat.DepthComponent32f, PixelFormat.DepthComponent, PixelType.Float, 4),
    ];

    public static GpuPixel Of(GpuFormat format) => s_table[(int)format];
}

using System;

namespace Engine;

/// <summary>The formats of render textures, with the names that scripts use for them.</summary>
public enum RenderTextureFormat
{
    ARGB32 = 0, Depth = 1, ARGBHalf = 2, Shadowmap = 3, RGB565 = 4, ARGB4444 = 5, ARGB1555 = 6, Default = 7, ARGB2101010 = 8,
    DefaultHDR = 9, ARGB64 = 10, ARGBFloat = 11, RGFloat = 12, RGHalf = 13, RFloat = 14, RHalf = 15, R8 = 16, ARGBInt = 17,
    RGInt = 18, RInt = 19, BGRA32 = 20, RGB111110Float = 22, RG32 = 23, RGBAUShort = 24, RG16 = 25, BGRA10101010_XR = 26,
    BGR101010_XR = 27, R16 = 28,
}

/// <summary>Memoryless parts of a render texture: phones needn't store them in main memory. Has no effect on desktops.</summary>
[Flags]
public enum RenderTextureMemoryless { None = 0, Color = 1, Depth = 2, MSAA = 4 }

/// <summary>
/// Whether shaders read colours unchanged (Linear) or converted from sRGB to linear light (sRGB and Default).
/// Only affects colours that are stored as RGBA with 8 bits per channel.
/// </summary>
public enum RenderTextureReadWrite { Default, Linear, sRGB }

public enum DefaultFormat { LDR, HDR, DepthStencil, Shadow, Video }

public enum RenderTextureSubElement { Color, Depth, Stencil, Default }

/// <summary>The formats of <see cref="GpuFormat"/>, but numbered from 1, because 0 means none.</summary>
public enum GraphicsFormat
{
    None, R8_UNorm, R8G8_UNorm, R8G8B8A8_UNorm, R8G8B8A8_SRGB, R5G6B5_UNorm,
    R16_SFloat, R16G16_SFloat, R16G16B16A16_SFloat, R32_SFloat, R32G32B32A32_SFloat, B10G11R11_UFloat,
    D16_UNorm, D24_UNorm_S8_UInt, D32_SFloat,
}

/// <summary>Settings with which a render texture is created.</summary>
public struct RenderTextureDescriptor
{
    public int width, height, depthBufferBits, msaaSamples, mipCount;
    public GraphicsFormat graphicsFormat;
    public bool useMipMap;

    public RenderTextureDescriptor(int width, int height, GraphicsFormat format = GraphicsFormat.R8G8B8A8_SRGB, int depthBufferBits = 0)
    {
        (this.width, this.height) = (width, height);
        (graphicsFormat, this.depthBufferBits) = (format, depthBufferBits);
        msaaSamples = 1;
    }
}

static class RenderFormats
{
    /// <summary>Returns the engine's format that fits best.</summary>
    public static GpuFormat Of(RenderTextureFormat format, RenderTextureReadWrite readWrite = RenderTextureReadWrite.Default) => format switch
    {
        RenderTextureFormat.Depth => GpuFormat.Depth24Stencil8,
        RenderTextureFormat.Shadowmap => GpuFormat.Depth32F,
        RenderTextureFormat.RGB565 => GpuFormat.RGB565,
        RenderTextureFormat.ARGBHalf or RenderTextureFormat.DefaultHDR or RenderTextureFormat.ARGB64
            or RenderTextureFormat.RGBAUShort or RenderTextureFormat.ARGB2101010
            or RenderTextureFormat.BGRA10101010_XR or RenderTextureFormat.BGR101010_XR => GpuFormat.RGBA16F,
        RenderTextureFormat.ARGBFloat or RenderTextureFormat.ARGBInt
            or RenderTextureFormat.RGFloat or RenderTextureFormat.RGInt => GpuFormat.RGBA32F,
        RenderTextureFormat.RGHalf or RenderTextureFormat.RG32 => GpuFormat.RG16F,
        RenderTextureFormat.RFloat or RenderTextureFormat.RInt => GpuFormat.R32F,
        RenderTextureFormat.RHalf or RenderTextureFormat.R16 => GpuFormat.R16F,
        RenderTextureFormat.R8 => GpuFormat.R8,
        RenderTextureFormat.RG16 => GpuFormat.RG8,
        RenderTextureFormat.RGB111110Float => GpuFormat.R11G11B10F,
        _ => readWrite == RenderTextureReadWrite.Linear ? GpuFormat.RGBA8 : GpuFormat.SRGBA8,
    };

    public static GpuFormat Of(DefaultFormat format) => format switch
    {
        DefaultFormat.HDR => GpuFormat.RGBA16F,
        DefaultFormat.DepthStencil => GpuFormat.Depth24Stencil8,
        DefaultFormat.Shadow => GpuFormat.Depth32F,
        _ => GpuFormat.SRGBA8,
    };

    /// <summary>Converts a format to <see cref="GpuFormat"/>, which is numbered from 0 instead of 1.</summary>
    public static GpuFormat Of(GraphicsFormat format) => format is > GraphicsFormat.None and <= GraphicsFormat.D32_SFloat
        ? (GpuFormat)(format - 1) : throw new ArgumentException($"There is no graphics format {(int)format}");

    public static GraphicsFormat NumberOf(GpuFormat format) => (GraphicsFormat)format + 1;
}

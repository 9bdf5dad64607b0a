/*
 * Creates textures in OpenGL, sets how shaders sample them, and copies pixels to and from them.
 * The constructor fixes format, size, levels and samples and allocates the storage; afterwards
 * only the pixels and the sampling can change. Changes to a texture go through
 * GraphicsDevice.BindForChanges first, because OpenGL applies them to the bound texture. Write and
 * Read share Checked, which validates level, layer, area and byte count before a pointer reaches
 * the driver. Read borrows a temporary GpuTarget, since pixels are read through a framebuffer.
 */
using System;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// Trilinear differs from Linear only in a texture with several levels: it also blends between two
/// of them.
/// </summary>
public enum GpuFilter : byte { Point, Linear, Trilinear }
public enum GpuWrap : byte { Repeat, Clamp, Mirror }

/// <summary>How shaders filter a texture, and what they read outside of it.</summary>
/// <param name="comparesDepth">Whether shaders read the result of a depth comparison instead of the depth, as for shadow maps.</param>
public readonly record struct GpuSampling(GpuFilter filter, GpuWrap wrapU, GpuWrap wrapV, float anisotropy = 1, bool comparesDepth = false)
{
    public GpuSampling(GpuFilter filter, GpuWrap wrap) : this(filter, wrap, wrap) { }
}

/// <summary>A texture on the graphics card. The bottom row is first.</summary>
public sealed unsafe class GpuTexture : GpuResource
{
    internal readonly TextureTarget target;
    /// <summary>
    /// The sampling last sent to the driver, which lets the setter skip calls that change nothing.
    /// </summary>
    GpuSampling _sampling;

    public GpuFormat format { get; }
    public int width { get; }
    public int height { get; }
    /// <summary>Number of layers of an array texture; 0 for a plain texture.</summary>
    public int layers { get; }
    public int levels { get; }
    public int samples { get; }
    /// <summary>
    /// Relies on the order of GpuFormat: each format from Depth16 on counts as depth, so a colour
    /// format has to be declared before it.
    /// </summary>
    public bool hasDepth => format >= GpuFormat.Depth16;

    public GpuTexture(string name, GpuFormat format, int width, int height, int layers = 0, int levels = 1, int samples = 1) : base(name)
    {
        if (width < 1 || height < 1 || width > GraphicsDevice.maxTextureSize || height > GraphicsDevice.maxTextureSize)
            throw new ArgumentException(
                $"Texture '{name}' can't be {width} x {height}: each side must have 1 to {GraphicsDevice.maxTextureSize} pixels");
        this.format = format;
        this.width = width;
        this.height = height;
        this.layers = layers;
        // The parameters are overwritten together with the properties, so the code below uses the
        // clamped values. If samples is reduced to 1 here, the result is an ordinary texture that
        // can have mipmaps.
        this.samples = samples = Math.Clamp(samples, 1, GraphicsDevice.maxSamples);
        this.levels = levels = samples > 1 ? 1 : Math.Clamp(levels, 1, LevelsOf(width, height));
        target = samples > 1 ? TextureTarget.Texture2DMultisample : layers > 0 ? TextureTarget.Texture2DArray : TextureTarget.Texture2D;
        GL gl = GraphicsDevice.gl;
        Own(gl.GenTexture());
        GraphicsDevice.BindForChanges(this);
        GpuPixel pixel = GpuPixel.Of(format);
        if (samples > 1)
        {
            gl.TexImage2DMultisample(target, (uint)samples, pixel.stored, (uint)width, (uint)height, true);
            return;
        }
        // Allocates each level without filling it, so its content is undefined until it is written
        // or drawn. Sides are halved separately: 8 x 2 is followed by 4 x 1, 2 x 1 and 1 x 1.
        for (int level = 0; level < levels; level++)
        {
            uint w = (uint)Math.Max(width >> level, 1), h = (uint)Math.Max(height >> level, 1);
            if (layers > 0) gl.TexImage3D(target, level, pixel.stored, w, h, (uint)layers, 0, pixel.channels, pixel.type, null);
            else gl.TexImage2D(target, level, pixel.stored, w, h, 0, pixel.channels, pixel.type, null);
        }
        // OpenGL otherwise expects levels down to one pixel, and a shorter chain would be
        // incomplete with a mipmap filter.
        gl.TexParameter(target, TextureParameterName.TextureMaxLevel, levels - 1);
        // The "or" belongs to the pattern, so the condition on layers applies to all three
        // formats.
        if (layers == 0 && format is GpuFormat.R8 or GpuFormat.R16F or GpuFormat.R32F)
        {
            // Makes shaders read textures with a single channel as grey instead of red.
            Set(TextureParameterName.TextureSwizzleG, (int)GLEnum.Red);
            Set(TextureParameterName.TextureSwizzleB, (int)GLEnum.Red);
        }
        // This differs from the field's default value, whose wrap is Repeat and anisotropy 0, so
        // the setter doesn't return early and the driver gets a full set of parameters.
        sampling = new GpuSampling(hasDepth ? GpuFilter.Point : GpuFilter.Linear, GpuWrap.Clamp);
    }

    /// <summary>Returns the number of mipmap levels from full size down to one pixel.</summary>
    public static int LevelsOf(int width, int height) => 1 + (int)Math.Log2(Math.Max(width, height));

    public GpuSampling sampling
    {
        get => _sampling;
        set
        {
            // Multisampled textures have no sampling parameters in OpenGL, so for them the
            // assignment is ignored and the getter keeps returning the default value.
            if (value == _sampling || samples > 1) return;
            _sampling = value;
            GraphicsDevice.BindForChanges(this);
            // A texture with one level gets a filter without mipmaps, so Trilinear acts like
            // Linear there.
            Set(TextureParameterName.TextureMinFilter, (int)(levels == 1 ? Smaller(value.filter) : SmallerByLevels(value.filter)));
            TextureMagFilter enlarged = value.filter == GpuFilter.Point ? TextureMagFilter.Nearest : TextureMagFilter.Linear;
            Set(TextureParameterName.TextureMagFilter, (int)enlarged);
            Set(TextureParameterName.TextureWrapS, (int)Mode(value.wrapU));
            Set(TextureParameterName.TextureWrapT, (int)Mode(value.wrapV));
            Set(TextureParameterName.TextureCompareMode, (int)(value.comparesDepth ? GLEnum.CompareRefToTexture : GLEnum.None));
            // The maximum is 1 if the driver lacks the extension, and the parameter must not be
            // set then.
            if (GraphicsDevice.maxAnisotropy > 1)
                GraphicsDevice.gl.TexParameter(target, TextureParameterName.TextureMaxAnisotropy,
                    Math.Clamp(value.anisotropy, 1, GraphicsDevice.maxAnisotropy));
        }
    }

    /// <summary>Replaces an area of a level, by default all of it. The number of pixels must match the area.</summary>
    public void Write<T>(ReadOnlySpan<T> pixels, int level = 0, int layer = 0, RectInt? area = null) where T : unmanaged
    {
        GpuPixel pixel = GpuPixel.Of(format);
        // T can be any unmanaged type, as only the total size counts: 2 x 2 pixels of 4 bytes can
        // come as 16 bytes or as 4 uints. Rows follow each other without padding, which works
        // because GraphicsDevice.Open sets the pixel alignment to 1.
        RectInt part = Checked(area, level, layer, pixels.Length * sizeof(T), pixel);
        GL gl = GraphicsDevice.gl;
        GraphicsDevice.BindForChanges(this);
        fixed (T* source = pixels)
        {
            uint w = (uint)part.width;
            uint h = (uint)part.height;
            if (layers > 0) gl.TexSubImage3D(target, level, part.x, part.y, layer, w, h, 1, pixel.channels, pixel.type, source);
            else gl.TexSubImage2D(target, level, part.x, part.y, w, h, pixel.channels, pixel.type, source);
        }
    }

    /// <summary>Waits for the graphics card, then copies pixels back in the texture's format.</summary>
    public void Read<T>(Span<T> pixels, int level = 0, int layer = 0, RectInt? area = null) where T : unmanaged
    {
        if (samples > 1) throw new InvalidOperationException($"Texture '{name}' is multisampled: copy it to one that isn't, and read that");
        GpuPixel pixel = GpuPixel.Of(format);
        RectInt part = Checked(area, level, layer, pixels.Length * sizeof(T), pixel);
        // The target's constructor rebinds the device's own target when it ends, so the reader has
        // to be bound again for reading. It also selected the colour attachment as the source. The
        // reader is disposed when the method returns, after RebindTarget.
        using var reader = new GpuTarget(name, hasDepth ? [] : [this], hasDepth ? this : null, level, layer);
        GraphicsDevice.gl.BindFramebuffer(FramebufferTarget.ReadFramebuffer, reader.id);
        fixed (T* target = pixels)
            GraphicsDevice.gl.ReadPixels(part.x, part.y, (uint)part.width, (uint)part.height, pixel.channels, pixel.type, target);
        GraphicsDevice.RebindTarget();
    }

    /// <summary>Generates the smaller mipmap levels from the first one.</summary>
    public void GenerateMipmaps()
    {
        // Also covers multisampled textures, which have one level. Write doesn't update the
        // smaller levels, so call this after changing level 0.
        if (levels == 1) return;
        GraphicsDevice.BindForChanges(this);
        GraphicsDevice.gl.GenerateMipmap(target);
    }

    protected override void Free()
    {
        GraphicsDevice.Forget(this);
        GraphicsDevice.gl.DeleteTexture(id);
    }

    RectInt Checked(RectInt? area, int level, int layer, int bytes, GpuPixel pixel)
    {
        // The casts turn negative numbers into huge ones, so one comparison checks both ends. A
        // plain texture accepts only layer 0.
        if ((uint)level >= levels || (uint)layer >= Math.Max(layers, 1))
            throw new ArgumentException($"Texture '{name}' has no level {level} in layer {layer}");
        int w = Math.Max(width >> level, 1), h = Math.Max(height >> level, 1);
        RectInt part = area ?? new RectInt(0, 0, w, h);
        // Subtracting from the level's size avoids the overflow that part.x + part.width could
        // have with huge values. An empty area is accepted and needs 0 bytes.
        if (part.x < 0 || part.y < 0 || part.width < 0 || part.height < 0 || part.width > w - part.x || part.height > h - part.y)
            throw new ArgumentException($"The area {part} is outside of texture '{name}', {w} x {h}");
        int needed = part.width * part.height * pixel.bytes;
        if (bytes != needed)
            throw new ArgumentException($"{part.width} x {part.height} pixels of texture '{name}' are {needed} bytes, not {bytes}");
        return part;
    }

    /// <summary>
    /// Changes whichever texture is bound to this target, so the caller must have bound this one.
    /// </summary>
    void Set(TextureParameterName parameter, int value) => GraphicsDevice.gl.TexParameter(target, parameter, value);

    static TextureMinFilter Smaller(GpuFilter filter) => filter == GpuFilter.Point ? TextureMinFilter.Nearest : TextureMinFilter.Linear;

    static TextureMinFilter SmallerByLevels(GpuFilter filter) => filter switch
    {
        GpuFilter.Point => TextureMinFilter.NearestMipmapNearest,
        GpuFilter.Linear => TextureMinFilter.LinearMipmapNearest,
        _ => TextureMinFilter.LinearMipmapLinear,
    };

    static TextureWrapMode Mode(GpuWrap wrap) => wrap switch
    {
        GpuWrap.Repeat => TextureWrapMode.Repeat,
        GpuWrap.Mirror => TextureWrapMode.MirroredRepeat,
        _ => TextureWrapMode.ClampToEdge,
    };
}

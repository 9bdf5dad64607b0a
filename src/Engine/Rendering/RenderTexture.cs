using System;

namespace Engine;

/// <summary>
/// A texture that cameras, passes and videos draw into.
/// Its graphics memory is only allocated when the texture is used.
/// </summary>
[Stored]
public partial class RenderTexture : Texture
{
    [Stored] int _width = 256, _height = 256, _samples = 1, _levels;
    [Stored] GpuFormat _format = GpuFormat.SRGBA8;
    /// <summary>0 for no depth buffer. Any higher value creates one with 24 bits per pixel, and a stencil buffer.</summary>
    [Stored] int _depthBits;
    [Stored] bool _hasLevels;

    GpuTexture? _color, _depth, _plain, _plainDepth;
    GpuTarget? _target, _plainTarget, _plainDepthTarget, _pair;
    bool _isDrawn;
    DepthView? _depthView;

    public RenderTexture() => wrap = GpuWrap.Clamp;

    public RenderTexture(RenderTextureDescriptor desc)
        : this(desc.width, desc.height, desc.depthBufferBits, RenderFormats.Of(desc.graphicsFormat))
    {
        _samples = Math.Max(desc.msaaSamples, 1);
        (_hasLevels, _levels) = (desc.useMipMap, desc.mipCount);
    }

    /// <summary>Makes a new texture with the same size, format and sampling, but without the content.</summary>
    public RenderTexture(RenderTexture? textureToCopy)
        : this((textureToCopy ?? throw new ArgumentNullException(nameof(textureToCopy))).descriptor)
    {
        (filter, wrap, anisotropy) = (textureToCopy.filter, textureToCopy.wrap, textureToCopy.anisotropy);
    }

    /// <param name="depth">0 for no depth buffer. Any higher value creates one with 24 bits per pixel, and a stencil buffer.</param>
    public RenderTexture(int width, int height, int depth) : this(width, height, depth, GpuFormat.SRGBA8) { }
    public RenderTexture(int width, int height, int depth, DefaultFormat format) : this(width, height, depth, RenderFormats.Of(format)) { }
    public RenderTexture(int width, int height, int depth, GraphicsFormat format) : this(width, height, depth, RenderFormats.Of(format)) { }
    public RenderTexture(int width, int height, int depth, GraphicsFormat format, int mipCount)
        : this(width, height, depth, RenderFormats.Of(format)) => (_levels, _hasLevels) = (mipCount, mipCount > 1);
    public RenderTexture(int width, int height, int depth, RenderTextureFormat format,
        RenderTextureReadWrite readWrite = RenderTextureReadWrite.Default)
        : this(width, height, depth, RenderFormats.Of(format, readWrite)) { }

    public RenderTexture(int width, int height, int depth, RenderTextureFormat format, int mipCount)
        : this(width, height, depth, RenderFormats.NumberOf(RenderFormats.Of(format)), mipCount) { }
    public RenderTexture(int width, int height, GraphicsFormat colorFormat, GraphicsFormat depthStencilFormat)
        : this(width, height, depthStencilFormat == GraphicsFormat.None ? 0 : 24, colorFormat) { }
    public RenderTexture(int width, int height, GraphicsFormat colorFormat, GraphicsFormat depthStencilFormat, int mipCount)
        : this(width, height, depthStencilFormat == GraphicsFormat.None ? 0 : 24, colorFormat, mipCount) { }

    internal RenderTexture(int width, int height, int depth, GpuFormat format) : this()
    {
        CheckSize(width, nameof(width));
        CheckSize(height, nameof(height));
        (_width, _height) = (width, height);
        (_depthBits, _format) = (depth, format);
    }

    public override int width
    {
        get => _width;
        set => Change(ref _width, CheckSize(value, nameof(width)));
    }

    public override int height
    {
        get => _height;
        set => Change(ref _height, CheckSize(value, nameof(height)));
    }

    /// <summary>Samples per pixel: 1, 2, 4 or 8, as far as the graphics card supports them.</summary>
    public int antiAliasing
    {
        get => _samples;
        set => Change(ref _samples, value is 1 or 2 or 4 or 8
            ? value
            : throw new ArgumentOutOfRangeException(nameof(antiAliasing), value, "A pixel has 1, 2, 4 or 8 samples"));
    }

    public bool useMipMap
    {
        get => _hasLevels;
        set
        {
            if (value != _hasLevels) Release();
            _hasLevels = value;
        }
    }

    public RenderTextureMemoryless memorylessMode { get; set; }

    public RenderTextureDescriptor descriptor => new(_width, _height, RenderFormats.NumberOf(_format), _depthBits)
    {
        msaaSamples = _samples, useMipMap = _hasLevels, mipCount = _levels,
    };

    internal GpuFormat format => _format;
    /// <summary>
    /// Whether a camera cleared this texture's content to transparent before drawing, as for a 3D character in the interface.
    /// </summary>
    internal bool hasTransparentBackground { get; set; }
    bool isDepth => _format >= GpuFormat.Depth16;
    /// <summary>Whether the depth of a camera's image can be copied to this texture, which requires the same depth format.</summary>
    internal bool hasPlainDepth => isDepth ? _format == GpuFormat.Depth24Stencil8 : _depthBits > 0;

    public bool IsCreated() => _target != null;

    /// <summary>Frees the graphics memory, and with it the content.</summary>
    public void Release() => FreeResources();

    /// <summary>The content for shaders, with one sample per pixel and all mip levels.</summary>
    public override GpuTexture gpu
    {
        get
        {
            Create();
            if (_isDrawn)
            {
                if (_plainTarget != null) GraphicsDevice.Copy(_target!, _plainTarget);
                _plain!.GenerateMipmaps();
                _isDrawn = false;
            }
            return _plain!;
        }
    }

    /// <summary>The target for drawing. Reading this property marks the content as changed.</summary>
    public GpuTarget target
    {
        get
        {
            Create();
            _isDrawn = true;
            return _target!;
        }
    }

    /// <summary>Returns a target without a depth buffer, for drawing into this texture and the second one at the same time.</summary>
    internal GpuTarget TargetWith(RenderTexture second)
    {
        GpuTarget first = target, other = second.target;
        if (_pair != null && _pair.isAlive && _pair.colors[1] == other.colors[0]) return _pair;
        _pair?.Dispose();
        return _pair = Track(new GpuTarget(name, [first.colors[0], other.colors[0]], null));
    }

    /// <summary>
    /// Returns the separate depth buffer as a texture if Depth or Stencil is requested.
    /// Otherwise, or if there is no such buffer, returns this texture.
    /// </summary>
    internal Texture Element(RenderTextureSubElement element)
    {
        if (element is RenderTextureSubElement.Color or RenderTextureSubElement.Default || _depthBits == 0 || isDepth) return this;
        return _depthView ??= new DepthView(this) { name = name };
    }

    /// <summary>
    /// Replaces the content. Returns false if the size differs, or if the texture isn't SRGBA8 with one sample per pixel.
    /// </summary>
    internal bool TryWrite(ReadOnlySpan<Color32> pixels, int width, int height)
    {
        if (width != _width || height != _height || _samples > 1 || _format != GpuFormat.SRGBA8) return false;
        Create();
        _plain!.Write(pixels);
        _isDrawn = _hasLevels;
        return true;
    }

    public void Read<T>(Span<T> pixels) where T : unmanaged => gpu.Read(pixels);

    protected virtual void OnCreated() { }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (_depthView != null) DestroyNow(_depthView);
    }

    void Create()
    {
        CheckAlive();
        if (_target != null) return;
        int levels = !_hasLevels || isDepth ? 1 : _levels > 0 ? _levels : GpuTexture.LevelsOf(_width, _height);
        _plain = Track(new GpuTexture(name, _format, _width, _height, levels: levels)
        {
            sampling = isDepth && _format == GpuFormat.Depth32F ? sampling with { comparesDepth = true } : sampling,
        });
        bool isSmooth = _samples > 1 && !isDepth;
        if (isSmooth) _color = Track(new GpuTexture(name, _format, _width, _height, samples: _samples));
        if (_depthBits > 0 && !isDepth)
            _depth = Track(new GpuTexture(name, GpuFormat.Depth24Stencil8, _width, _height, samples: isSmooth ? _samples : 1));
        if (isSmooth) _plainTarget = Track(new GpuTarget(name, [_plain], null));
        _target = Track(new GpuTarget(name, isDepth ? [] : [_color ?? _plain], isDepth ? _plain : _depth));
        OnCreated();
    }

    private protected override void OnFreed()
    {
        _target = _plainTarget = _plainDepthTarget = _pair = null;
        _color = _depth = _plain = _plainDepth = null;
    }

    private protected override void OnSamplingChanged()
    {
        if (_plain != null) _plain.sampling = _plain.sampling.comparesDepth ? sampling with { comparesDepth = true } : sampling;
    }

    void Change(ref int setting, int value)
    {
        if (setting == value) return;
        Release();
        setting = value;
        hasFailed = false;
    }

    static int CheckSize(int value, string side) => value > 0 && (value <= GraphicsDevice.maxTextureSize || !Window.isOpen)
        ? value
        : throw new ArgumentOutOfRangeException(side, value, $"A render texture has 1 to {GraphicsDevice.maxTextureSize} pixels per side");

    /// <summary>Returns the depth with one sample per pixel.</summary>
    GpuTexture PlainDepth()
    {
        Create();
        if (_depth!.samples == 1) return _depth;
        _plainDepth ??= Track(new GpuTexture(name, GpuFormat.Depth24Stencil8, _width, _height));
        _plainDepthTarget ??= Track(new GpuTarget(name, [], _plainDepth));
        GraphicsDevice.Copy(_target!, _plainDepthTarget, color: false, depth: true);
        return _plainDepth;
    }

    /// <summary>The depth of a render texture, for shaders.</summary>
    sealed class DepthView(RenderTexture owner) : Texture
    {
        public override int width { get => owner.width; set => throw new NotSupportedException(); }
        public override int height { get => owner.height; set => throw new NotSupportedException(); }
        public override GpuTexture gpu => owner.PlainDepth();
        private protected override void OnFreed() { }
        private protected override void OnSamplingChanged() { }
    }
}

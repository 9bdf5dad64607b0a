using System;
using System.IO;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A texture whose pixels can be read and written in place, from any thread.
/// <see cref="Upload"/> makes the changes visible. Rows go from bottom to top.
/// </summary>
[Stored]
public sealed partial class Texture2D : Texture, IStoredHooks, IDecodedSize
{
    static Texture2D? s_white, s_black, s_bump;

    /// <summary>
    /// The PNG or JPEG file with the pixels. After the upload, only this file stays in main memory, until code accesses the pixels.
    /// </summary>
    [Stored] byte[] _file = [];
    [Stored] byte[] _pixels = [];
    [Stored] int _width, _height;
    [Stored] GpuFormat _format = GpuFormat.SRGBA8;
    [Stored] bool _hasLevels = true;
    [Stored] bool _isCutOut;

    GpuTexture? _gpu;
    bool _isStale = true, _isPinned;

    public Texture2D() { }

    /// <param name="hasLevels">Whether it has mip levels, for viewing it from afar.</param>
    public Texture2D(int width, int height, GpuFormat format = GpuFormat.SRGBA8, bool hasLevels = false)
    {
        if (width < 1 || height < 1) throw new ArgumentException($"A texture can't be {width} x {height}");
        (_width, _height) = (width, height);
        (_format, _hasLevels) = (format, hasLevels);
        Allocate();
    }

    /// <summary>Makes a texture from a PNG or JPEG file. The file is decoded when the pixels or the size are needed.</summary>
    public static Texture2D FromFile(byte[] file, bool hasLevels = true, GpuFormat format = GpuFormat.SRGBA8) =>
        new() { _file = file, _hasLevels = hasLevels, _format = format };

    public static Texture2D white => s_white ??= Plain("white", new Color32(255, 255, 255, 255), GpuFormat.RGBA8);
    public static Texture2D black => s_black ??= Plain("black", new Color32(0, 0, 0, 255), GpuFormat.RGBA8);
    /// <summary>A normal map of a flat surface.</summary>
    public static Texture2D bump => s_bump ??= Plain("bump", new Color32(128, 128, 255, 255), GpuFormat.RGBA8);

    public override int width { get => Measured._width; set => throw new NotSupportedException("Use Resize to change the size"); }
    public override int height { get => Measured._height; set => throw new NotSupportedException("Use Resize to change the size"); }
    /// <summary>
    /// Format of the pixels. If an image file contains data instead of colours, set this to RGBA8 before the texture is first drawn.
    /// </summary>
    public GpuFormat format { get => _format; set => _format = value; }
    /// <summary>
    /// Whether the alpha channel contains opacity. If so, decoding recolours transparent pixels, to prevent fringes around visible parts.
    /// Must be set before the file is decoded.
    /// </summary>
    public bool isCutOut { get => _isCutOut; set => _isCutOut = value; }
    public long decodedSize => (long)width * _height * GpuPixel.Of(_format).bytes * (_hasLevels ? 4 : 3) / 3;

    /// <summary>Returns the pixels of the largest mip level, to be read and written in place.</summary>
    public Span<T> GetPixels<T>() where T : unmanaged => MemoryMarshal.Cast<byte, T>(Opened._pixels.AsSpan());

    /// <summary>Returns the address of the pixels, for jobs. It is valid as long as the texture exists and isn't resized.</summary>
    public nint GetAddress()
    {
        if (!Opened._isPinned)
        {
            byte[] pixels = _pixels;
            Allocate();
            pixels.CopyTo(_pixels, 0);
        }
        return Marshal.UnsafeAddrOfPinnedArrayElement(_pixels, 0);
    }

    /// <summary>Makes written pixels visible.</summary>
    public void Upload()
    {
        _isStale = true;
        hasFailed = false;
    }

    public void SetPixels<T>(ReadOnlySpan<T> pixels) where T : unmanaged
    {
        ReadOnlySpan<byte> bytes = MemoryMarshal.AsBytes(pixels);
        if (bytes.Length != Opened._pixels.Length)
            throw new ArgumentException($"Texture '{name}' has {_pixels.Length} bytes, not {bytes.Length}");
        bytes.CopyTo(_pixels);
        Upload();
    }

    /// <summary>Changes the size and sets all pixels to zero.</summary>
    public void Resize(int width, int height)
    {
        if (width < 1 || height < 1) throw new ArgumentException($"A texture can't be {width} x {height}");
        FreeResources();
        _file = [];
        _width = width;
        _height = height;
        Allocate();
        Upload();
    }

    public byte[] EncodePng() => ImageCodec.EncodePng(AsColors(), width, _height);
    public byte[] EncodeJpeg(int quality = 75) => ImageCodec.EncodeJpeg(AsColors(), width, _height, quality);

    public override GpuTexture gpu
    {
        get
        {
            CheckAlive();
            if (_gpu == null)
            {
                if (Decoded._pixels.Length == 0) throw new InvalidOperationException($"Texture '{name}' has no pixels");
                int levels = _hasLevels ? GpuTexture.LevelsOf(_width, _height) : 1;
                _gpu = Track(new GpuTexture(name, _format, _width, _height, levels: levels) { sampling = sampling });
                _isStale = true;
            }
            if (!_isStale) return _gpu;
            _gpu.Write<byte>(_pixels);
            _gpu.GenerateMipmaps();
            _isStale = false;
            if (_file.Length > 0) _pixels = [];
            return _gpu;
        }
    }

    void IStoredHooks.BeforeStore()
    {
        if (_file.Length > 0) _pixels = [];
    }

    void IStoredHooks.Prepare()
    {
        if (Decoded._width < 1 || _height < 1 || _pixels.Length != (long)_width * _height * GpuPixel.Of(_format).bytes)
            throw new InvalidDataException(
                $"The texture is damaged: {_width} x {_height} pixels of {_format} aren't {_pixels.Length} bytes");
    }

    private protected override void OnFreed() => _gpu = null;

    private protected override void OnSamplingChanged()
    {
        if (_gpu != null) _gpu.sampling = sampling;
    }

    Texture2D Measured => _width > 0 ? this : Decoded;

    Texture2D Decoded
    {
        get
        {
            if (_file.Length == 0 || _pixels.Length > 0) return this;
            if (_format is not (GpuFormat.SRGBA8 or GpuFormat.RGBA8))
                throw new InvalidDataException($"An image file can't be decoded as {_format}");
            _pixels = ImageCodec.Decode(_file, out _width, out _height);
            if (_isCutOut) ClearPixels.Color(_pixels, _width, _height);
            return this;
        }
    }

    /// <summary>
    /// Prepares the texture for changes to its pixels, and returns it. The image file is decoded and then discarded, because changed pixels
    /// would no longer match it.
    /// </summary>
    Texture2D Opened
    {
        get
        {
            _file = Decoded._pixels.Length > 0 ? [] : _file;
            return this;
        }
    }

    void Allocate()
    {
        _pixels = GC.AllocateArray<byte>(_width * _height * GpuPixel.Of(_format).bytes, pinned: true);
        _isPinned = true;
    }

    byte[] AsColors()
    {
        if (_format is GpuFormat.RGBA8 or GpuFormat.SRGBA8) return Decoded._pixels;
        int channels = _format switch
        {
            GpuFormat.R8 => 1,
            GpuFormat.RG8 => 2,
            _ => throw new NotSupportedException($"An image file can't contain {_format}"),
        };
        var colors = new byte[_width * _height * 4];
        for (int i = 0; i < _width * _height; i++)
        {
            for (int c = 0; c < channels; c++) colors[i * 4 + c] = _pixels[i * channels + c];
            colors[i * 4 + 3] = 255;
        }
        return colors;
    }

    static Texture2D Plain(string name, Color32 color, GpuFormat format)
    {
        var texture = new Texture2D(4, 4, format) { name = name };
        texture.GetPixels<Color32>().Fill(color);
        return texture;
    }
}

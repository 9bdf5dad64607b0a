using System;
using System.Collections.Generic;
using Engine;

namespace Text;

/// <summary>
/// A glyph's rectangle in the atlas, and the same rectangle relative to the glyph's origin on the baseline.
/// Both are left, bottom, right and top in pixels of the atlas.
/// </summary>
readonly record struct GlyphSlot(Vector4 texels, Vector4 edges);

/// <summary>
/// The texture with the glyphs of all texts.
/// Texture coordinates are in pixels, so they stay valid when the texture grows, but not when it is cleared.
/// </summary>
sealed class GlyphAtlas : Texture
{
    /// <summary>Font size in pixels at which distance fields are drawn. Finer fields are drawn at two or four times this size.</summary>
    public const int FIELD_SIZE = 48;
    /// <summary>
    /// A glyph size that requests a distance field. FIELDS + 1 doubles the field's resolution, and FIELDS + 2 quadruples it.
    /// </summary>
    public const int FIELDS = 1 << 15;
    const int WIDTH = 2048, FIRST_HEIGHT = 256, MAX_HEIGHT = 8192, RECENT = 1 << 12;
    /// <summary>
    /// Position of an opaque spot in the atlas, in pixels. Underlines and strikethrough lines use this spot as their texture.
    /// </summary>
    public static readonly Vector2 SOLID = new(2, 2);

    struct Shelf
    {
        public int y, height, x;
    }

    static GlyphAtlas? s_instance;

    readonly Dictionary<ulong, GlyphSlot> _slots = [];
    /// <summary>
    /// A small cache that is faster than _slots. Each key has a fixed index; keys with the same index replace each other.
    /// </summary>
    readonly (ulong key, GlyphSlot slot)[] _recent = new (ulong, GlyphSlot)[RECENT];
    readonly List<Shelf> _shelves = [];
    byte[] _pixels = new byte[WIDTH * FIRST_HEIGHT];
    int _height = FIRST_HEIGHT, _top;
    int _staleFrom, _staleTo = FIRST_HEIGHT;
    int _clearedAt = int.MinValue / 2;
    bool _isFull;
    GpuTexture? _gpu;

    public static GlyphAtlas instance => s_instance ??= new GlyphAtlas { name = "Glyphs", wrap = GpuWrap.Clamp };

    /// <summary>Changes when the atlas is cleared, which invalidates the positions of all glyphs.</summary>
    public static int version { get; private set; }

    GlyphAtlas() => Clear();

    public override int width { get => WIDTH; set => throw new NotSupportedException("The atlas sets its size automatically"); }
    public override int height { get => _height; set => throw new NotSupportedException("The atlas sets its size automatically"); }

    /// <param name="size">Font size in quarters of a pixel, or <see cref="FIELDS"/> to get a distance field.</param>
    /// <param name="quarter">How far the glyph is moved to the right, in quarters of a pixel.</param>
    public ref readonly GlyphSlot Find(FontFile font, int glyph, GlyphStyle look, int size, int quarter)
    {
        ulong key = (ulong)font.number << 40 | (ulong)(uint)glyph << 24 | (uint)size << 8 | (uint)look << 4 | (uint)quarter << 1 | 1;
        ref (ulong key, GlyphSlot slot) recent = ref _recent[(uint)(glyph + quarter * (RECENT / 4) + size * 61) % RECENT];
        if (recent.key != key) recent = (key, FindOrDraw(key, font, glyph, look, size, quarter));
        return ref recent.slot;
    }

    GlyphSlot FindOrDraw(ulong key, FontFile font, int glyph, GlyphStyle look, int size, int quarter)
    {
        if (_slots.TryGetValue(key, out GlyphSlot known)) return known;
        return Add(key, size >= FIELDS
            ? GlyphRasteriser.DrawField(font, glyph, FIELD_SIZE << (size - FIELDS), look)
            : GlyphRasteriser.Draw(font, glyph, size * 0.25f, quarter * 0.25f, look));
    }

    /// <summary>
    /// Clears the atlas if it had no space for a glyph.
    /// Must be called before the canvases build their vertices, which contain positions in the atlas.
    /// </summary>
    public static void ClearIfFull()
    {
        // Never clears in two successive frames: that doesn't help if a single frame needs more space than the atlas has.
        if (s_instance is not { _isFull: true } atlas || Time.frameCount - atlas._clearedAt is 1) return;
        atlas._clearedAt = Time.frameCount;
        atlas.Clear();
    }

    public override GpuTexture gpu
    {
        get
        {
            if (_gpu is null || _gpu.height != _height)
            {
                _gpu?.Dispose();
                _gpu = Track(new GpuTexture(name, GpuFormat.R8, WIDTH, _height) { sampling = sampling });
                _staleFrom = 0;
                _staleTo = _height;
            }
            if (_staleFrom >= _staleTo) return _gpu;
            _gpu.Write<byte>(_pixels.AsSpan(_staleFrom * WIDTH, (_staleTo - _staleFrom) * WIDTH),
                area: new RectInt(0, _staleFrom, WIDTH, _staleTo - _staleFrom));
            _staleFrom = int.MaxValue;
            _staleTo = 0;
            return _gpu;
        }
    }

    private protected override void OnFreed() => _gpu = null;

    private protected override void OnSamplingChanged()
    {
        if (_gpu is not null) _gpu.sampling = sampling;
    }

    void Clear()
    {
        _slots.Clear();
        Array.Clear(_recent);
        _shelves.Clear();
        Array.Clear(_pixels);
        for (int y = 0; y < 4; y++) _pixels.AsSpan(y * WIDTH, 4).Fill(255);
        _top = 5;
        _isFull = false;
        _staleFrom = 0;
        _staleTo = _height;
        version++;
    }

    GlyphSlot Add(ulong key, GlyphBitmap bitmap)
    {
        if (bitmap.width == 0) return _slots[key] = default;
        if (!TryPlace(bitmap.width + 1, bitmap.height + 1, out int x, out int y))
        {
            _isFull = true;
            return default;
        }
        for (int row = 0; row < bitmap.height; row++)
            bitmap.pixels.Slice(row * bitmap.width, bitmap.width).CopyTo(_pixels.AsSpan((y + row) * WIDTH + x));
        _staleFrom = Math.Min(_staleFrom, y);
        _staleTo = Math.Max(_staleTo, y + bitmap.height);
        var edges = new Vector4(bitmap.left, bitmap.bottom, bitmap.left + bitmap.width, bitmap.bottom + bitmap.height);
        return _slots[key] = new GlyphSlot(new Vector4(x, y, x + bitmap.width, y + bitmap.height), edges);
    }

    /// <summary>
    /// Finds space on a shelf (a row of glyphs) that isn't much higher than the glyph, or on a new shelf. Returns false if there is none.
    /// </summary>
    bool TryPlace(int width, int height, out int x, out int y)
    {
        for (int i = 0; i < _shelves.Count; i++)
        {
            Shelf shelf = _shelves[i];
            if (shelf.height < height || shelf.height > height + height / 4 + 2 || shelf.x + width > WIDTH) continue;
            x = shelf.x;
            y = shelf.y;
            shelf.x += width;
            _shelves[i] = shelf;
            return true;
        }
        height = (height + 3) / 4 * 4;
        x = 0;
        y = _top;
        if (width > WIDTH) return false;
        while (_top + height > _height)
        {
            if (_height == MAX_HEIGHT) return false;
            _height *= 2;
            Array.Resize(ref _pixels, WIDTH * _height);
        }
        _shelves.Add(new Shelf { y = _top, height = height, x = width });
        _top += height;
        return true;
    }
}

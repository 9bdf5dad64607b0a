using System;
using Engine;
using Engine.UI;

namespace Text;

/// <summary>Writes the corners of a text that is laid out.</summary>
/// <param name="pixels">Those of a unit, for letters in their true size; 0 draws them from distance fields.</param>
readonly ref struct TextMesh(RichText text, VertexList vertices, float pixels)
{
    const float PLAIN = 0, FIELD = 1, PICTURE = 2;
    /// <summary>Letters of this many pixels and more are drawn from distance fields; smaller ones in their true size.</summary>
    const float LARGE = 64;

    readonly TextLayout _layout = text.layout;
    readonly float _size = text.fontSize;
    readonly Vector2 _origin = text.origin;
    readonly Color32 _color = text.color;

    public void Fill()
    {
        (float left, float up) = (_origin.x, _origin.y);
        int limit = Math.Max(text.maxVisibleCharacters, 0);
        GlyphAtlas atlas = GlyphAtlas.instance;
        foreach (ref readonly PlacedGlyph glyph in _layout.placed)
        {
            if (glyph.character >= limit) continue;
            ref readonly TextStyle style = ref _layout.StyleOf(glyph.character);
            float x = left + glyph.x * _size, y = up - glyph.y * _size, size = glyph.size * _size;
            if (glyph.font is null) AddPicture(glyph.glyph, x, y, size, style);
            else if (pixels > 0 && size * pixels < LARGE)
            {
                // Letters stand on quarters of a pixel, counted from the whole ones that the shader puts the text on.
                float place = MathF.Floor(x * pixels * 4 + 0.5f) / 4, whole = MathF.Floor(place);
                GlyphSlot slot = atlas.Find(glyph.font, glyph.glyph, size * pixels, (int)((place - whole) * 4), glyph.look);
                AddGlyph(slot, (whole + slot.left) / pixels, (MathF.Floor(y * pixels + 0.5f) + slot.bottom) / pixels, 1 / pixels, style, PLAIN);
            }
            else
            {
                GlyphSlot slot = atlas.FindField(glyph.font, glyph.glyph, glyph.look);
                float unit = size / GlyphAtlas.FIELD_SIZE;
                AddGlyph(slot, x + slot.left * unit, y + slot.bottom * unit, unit, style, FIELD);
            }
        }
        AddLines(left, up, limit);
    }

    void AddGlyph(GlyphSlot slot, float x, float y, float unit, in TextStyle style, float kind)
    {
        if (slot.width == 0) return;
        Add(new Rect(x, y, slot.width * unit, slot.height * unit), new Rect(slot.x, slot.y, slot.width, slot.height), ColorOf(style), kind);
    }

    void AddPicture(int number, float x, float y, float size, in TextStyle style)
    {
        if (text.sprites?.Get(number) is not { } sprite || sprite.texture is not { } texture || text.spriteTextures.IndexOf(texture) is not (>= 0 and var place)) return;
        Rect part = sprite.textureRect;
        float width = size * sprite.rect.width / Math.Max(sprite.rect.height, 1);
        // It hangs as far below the line as letters do.
        Color32 color = style.hasColor ? ColorOf(style) : new Color32(255, 255, 255, _color.a);
        Vector2 whole = new(texture.width, texture.height);
        Add(new Rect(x, y - size * 0.2f, width, size), new Rect(part.position / whole, part.size / whole), color, PICTURE + place * 2 + (texture.format == GpuFormat.SRGBA8 ? 1 : 0));
    }

    /// <summary>Lines below and through the letters.</summary>
    void AddLines(float left, float up, int limit)
    {
        FontFile font = text.font!.file;
        foreach (ref readonly TextLine line in _layout.lines)
            for (int i = line.start; i < Math.Min(line.end, limit);)
            {
                TextStyle style = _layout.StyleOf(i);
                int first = i;
                float low = float.MaxValue, high = float.MinValue;
                for (; i < Math.Min(line.end, limit) && _layout.markup.styleOf[i] == _layout.markup.styleOf[first]; i++)
                {
                    if (_layout.widths[i] == 0) continue;
                    (low, high) = (Math.Min(low, _layout.lefts[i]), Math.Max(high, _layout.lefts[i] + _layout.widths[i]));
                }
                if ((style.font & (FontStyle.Underline | FontStyle.Strikethrough)) == 0 || high <= low) continue;
                float thickness = font.underlineWidth * style.size * _size;
                if (pixels > 0) thickness = Math.Max(MathF.Round(thickness * pixels), 1) / pixels;
                if ((style.font & FontStyle.Underline) != 0) AddLine(low, high, line.baseline - font.underlineOffset * style.size, thickness, left, up, style);
                if ((style.font & FontStyle.Strikethrough) != 0) AddLine(low, high, line.baseline - font.ascent * 0.28f * style.size, thickness, left, up, style);
            }
    }

    void AddLine(float low, float high, float y, float thickness, float left, float up, in TextStyle style)
    {
        var place = new Rect(left + low * _size, up - y * _size - thickness, (high - low) * _size, thickness);
        Add(place, new Rect(GlyphAtlas.SOLID, Vector2.zero), ColorOf(style), pixels > 0 ? PLAIN : FIELD);
    }

    void Add(Rect place, Rect part, Color32 color, float kind)
    {
        float snaps = kind == PLAIN ? 1 : 0;
        CanvasVertex Corner(float x, float y, float u, float v) => new(new Vector3(x, y, 0), color, default) { uv0 = new Vector4(u, v, kind, snaps) };
        vertices.AddQuad(Corner(place.x, place.y, part.x, part.y), Corner(place.x, place.yMax, part.x, part.yMax),
            Corner(place.xMax, place.yMax, part.xMax, part.yMax), Corner(place.xMax, place.y, part.xMax, part.y));
    }

    Color32 ColorOf(in TextStyle style)
    {
        Color32 color = style.hasColor ? style.color : _color;
        color.a = (byte)(style.color.a * _color.a / 255);
        return color;
    }
}

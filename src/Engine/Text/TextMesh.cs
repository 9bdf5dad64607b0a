using System;
using System.Runtime.CompilerServices;
using Engine;
using Engine.UI;

namespace Text;

/// <summary>Writes the vertices of a text that is laid out.</summary>
/// <param name="pixels">Pixels per unit, for letters that are rasterised in their exact size; 0 to use distance fields.</param>
/// <param name="roughPixels">Approximate pixels per unit, for the resolution of distance fields; 0 if it depends on the camera.</param>
readonly ref struct TextMesh(RichText text, VertexList vertices, float pixels, float roughPixels)
{
    const float PLAIN = 0, FIELD = 1, FINER = 0.125f, SPRITE = 2;
    /// <summary>
    /// Font size in pixels from which letters always use distance fields. Smaller letters are rasterised in their exact size if possible.
    /// </summary>
    const float LARGE = 80;
    /// <summary>
    /// Maximum length of texts whose large letters get more detailed distance fields, for sharper corners.
    /// In longer texts, these could fill the glyph atlas.
    /// </summary>
    const int LONGEST_TITLE = 64;

    readonly TextLayout _layout = text.layout;
    readonly float _size = text.fontSize;
    readonly Vector2 _origin = text.origin;
    readonly Color32 _color = text.color;

    public void Fill()
    {
        int limit = Math.Max(text.maxVisibleCharacters, 0);
        foreach (ref readonly TextPiece piece in _layout.pieces)
            if (!piece.isBlank) AddPiece(piece, _layout.runs[piece.run], limit);
        AddLines(limit);
    }

    void AddPiece(in TextPiece piece, in TextRun run, int limit)
    {
        float pen = piece.x, scale = run.size, size = scale * _size;
        bool isExact = pixels > 0 && size * pixels < LARGE;
        int finer = size * roughPixels < LARGE || _layout.length > LONGEST_TITLE ? 0 : size * roughPixels < LARGE * 2 ? 1 : 2;
        float unit = isExact ? 1 / pixels : size / (GlyphAtlas.FIELD_SIZE << finer), kind = isExact ? PLAIN : FIELD + finer * FINER;
        int quarterPixels = isExact ? (int)(size * pixels * 4 + 0.5f) : GlyphAtlas.FIELDS + finer, styleNumber = -1;
        if (isExact && quarterPixels <= 0) return; // too small to be seen
        Color32 color = default;
        GlyphAtlas atlas = GlyphAtlas.instance;
        ReadOnlySpan<ushort> styles = _layout.markup.styleNumbers;
        foreach (ref readonly ShapedGlyph glyph in _layout.GlyphsOf(piece))
        {
            float left = _origin.x + (pen + glyph.x * scale) * _size, bottom = _origin.y - (piece.y - glyph.y * scale) * _size;
            pen += glyph.advance * scale;
            if (glyph.character >= limit || glyph.glyph < 0) continue;
            if (styles[glyph.character] != styleNumber)
            {
                styleNumber = styles[glyph.character];
                color = ColorOf(_layout.StyleOf(glyph.character));
            }
            if (run.font is null)
            {
                AddSprite(glyph.glyph, left, bottom, size, _layout.StyleOf(glyph.character));
                continue;
            }
            int quarters = 0;
            if (isExact)
            {
                // Aligns letters horizontally to quarters of a pixel. The shader aligns the whole text to pixels.
                quarters = (int)MathF.Floor(left * pixels * 4 + 0.5f);
                left = (quarters >> 2) * unit;
                bottom = MathF.Floor(bottom * pixels + 0.5f) * unit;
            }
            ref readonly GlyphSlot slot = ref atlas.Find(run.font, glyph.glyph, run.look, quarterPixels, quarters & 3);
            if (slot.texels.z > 0) Add(new Vector4(left, bottom, left, bottom) + slot.edges * unit, slot.texels, color, kind);
        }
    }

    void AddSprite(int number, float x, float y, float size, in TextStyle style)
    {
        if (text.sprites?.Get(number) is not { } sprite || sprite.texture is not { } texture
            || text.spriteTextures.IndexOf(texture) is not (>= 0 and var textureIndex)) return;
        float width = size * sprite.rect.width / Math.Max(sprite.rect.height, 1);
        Color32 color = ColorOf(style);
        if (!style.hasColor) (color.r, color.g, color.b) = (255, 255, 255);
        // Sprites extend below the baseline by a fifth of their height, about as far as letters do.
        SpriteQuad quad = SpriteShape.Stretch(sprite, texture, new Rect(x, y - size * 0.2f, width, size), size / sprite.rect.height);
        Add(new Rect(quad.low, quad.high - quad.low), new Rect(quad.uvLow, quad.uvHigh - quad.uvLow),
            color, SPRITE + textureIndex * 2 + (texture.format == GpuFormat.SRGBA8 ? 1 : 0));
    }

    /// <summary>Adds the lines of underlined and struck-through text.</summary>
    void AddLines(int limit)
    {
        if (!_layout.markup.hasLines) return;
        FontFile font = text.font!.file;
        foreach (ref readonly TextLine line in _layout.lines)
        {
            // Spaces at an automatic line break aren't underlined. Others are, because a text may use underlined spaces to draw a line.
            bool isBroken = line.end < _layout.length && _layout.markup.characters[line.end - 1] != '\n';
            int end = Math.Min(isBroken ? line.shown : line.end, limit);
            for (int i = line.start; i < end;)
            {
                TextStyle style = _layout.StyleOf(i);
                int first = i;
                float low = float.MaxValue, high = float.MinValue;
                for (; i < end && _layout.markup.styleOf[i] == _layout.markup.styleOf[first]; i++)
                {
                    if (_layout.widths[i] == 0) continue;
                    low = Math.Min(low, _layout.lefts[i]);
                    high = Math.Max(high, _layout.lefts[i] + _layout.widths[i]);
                }
                if ((style.font & TextStyle.LINES) == 0 || high <= low) continue;
                float thickness = font.underlineWidth * style.size * _size;
                if (pixels > 0) thickness = Math.Max(MathF.Round(thickness * pixels), 1) / pixels;
                else if (roughPixels > 0) thickness = Math.Max(thickness, 1.42f / roughPixels); // thinner lines would have gaps
                if ((style.font & FontStyle.Underline) != 0)
                    AddLine(low, high, line.baseline - font.underlineOffset * style.size, thickness, style);
                if ((style.font & FontStyle.Strikethrough) != 0)
                    AddLine(low, high, line.baseline - font.ascent * 0.28f * style.size, thickness, style);
            }
        }
    }

    void AddLine(float low, float high, float y, float thickness, in TextStyle style)
    {
        var rect = new Rect(_origin.x + low * _size, _origin.y - y * _size - thickness, (high - low) * _size, thickness);
        Add(rect, new Rect(GlyphAtlas.SOLID, Vector2.zero), ColorOf(style), pixels > 0 ? PLAIN : FIELD);
    }

    void Add(Rect rect, Rect uv, Color32 color, float kind) =>
        Add(new Vector4(rect.x, rect.y, rect.xMax, rect.yMax), new Vector4(uv.x, uv.y, uv.xMax, uv.yMax), color, kind);

    /// <summary>Adds a rectangle. The components of both vectors are in the order left, bottom, right, top.</summary>
    void Add(Vector4 edges, Vector4 uv, Color32 color, float kind)
    {
        float packedColor = Unsafe.BitCast<Color32, float>(color), snaps = kind == PLAIN ? 1 : 0;
        Span<CanvasVertex> quad = vertices.AddQuad();
        quad[0].head = new Vector4(edges.x, edges.y, 0, packedColor);
        quad[0].uv0 = new Vector4(uv.x, uv.y, kind, snaps);
        quad[1].head = new Vector4(edges.x, edges.w, 0, packedColor);
        quad[1].uv0 = new Vector4(uv.x, uv.w, kind, snaps);
        quad[2].head = new Vector4(edges.z, edges.w, 0, packedColor);
        quad[2].uv0 = new Vector4(uv.z, uv.w, kind, snaps);
        quad[3].head = new Vector4(edges.z, edges.y, 0, packedColor);
        quad[3].uv0 = new Vector4(uv.z, uv.y, kind, snaps);
    }

    Color32 ColorOf(in TextStyle style)
    {
        Color32 color = style.hasColor ? style.color : _color;
        color.a = (byte)(style.color.a * _color.a / 255);
        return color;
    }
}

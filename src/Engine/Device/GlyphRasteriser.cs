using System;
using SkiaSharp;

namespace Engine;

/// <summary>Styles that are emulated by changing a font's regular glyphs.</summary>
[Flags]
public enum GlyphStyle : byte { Plain = 0, Bold = 1, Italic = 2 }

/// <summary>A drawn glyph: the covered fraction of each pixel, or its distance from the glyph's edge. The bottom row is first.</summary>
public readonly ref struct GlyphBitmap(Span<byte> pixels, int width, int height, int left, int bottom)
{
    public readonly Span<byte> pixels = pixels;
    public readonly int width = width, height = height;
    /// <summary>Offset from the glyph's origin on the baseline to the lower left corner of the bitmap, in pixels.</summary>
    public readonly int left = left, bottom = bottom;
}

/// <summary>Draws single glyphs. A bitmap is valid until the next one is drawn.</summary>
public static unsafe class GlyphRasteriser
{
    static byte[] s_pixels = new byte[64 * 64];

    /// <param name="size">Font size in pixels.</param>
    /// <param name="shift">Moves the glyph to the right by less than a pixel.</param>
    public static GlyphBitmap Draw(FontFile file, int glyph, float size, float shift, GlyphStyle look) =>
        Draw(file, glyph, size, shift, look, 1);

    /// <summary>Draws a distance field. Its values from 0 to 255 span an eighth of the font size on either side of the edge.</summary>
    public static GlyphBitmap DrawField(FontFile file, int glyph, int size, GlyphStyle look)
    {
        GlyphBitmap bitmap = Draw(file, glyph, size, 0, look, size / 8 + 1);
        DistanceField.Make(bitmap.pixels, bitmap.width, bitmap.height, size / 8);
        return bitmap;
    }

    static GlyphBitmap Draw(FontFile file, int glyph, float size, float shift, GlyphStyle look, int margin)
    {
        using var font = new SKFont(file.typeface, size)
        {
            Edging = SKFontEdging.Antialias, Subpixel = true, Hinting = margin == 1 ? SKFontHinting.Slight : SKFontHinting.None,
            Embolden = look.HasFlag(GlyphStyle.Bold), SkewX = look.HasFlag(GlyphStyle.Italic) ? -0.2f : 0,
        };
        using SKPath? path = font.GetGlyphPath((ushort)glyph);
        if (path is null || path.IsEmpty) return default;
        SKRect bounds = path.TightBounds;
        int left = (int)MathF.Floor(bounds.Left + shift) - margin, top = (int)MathF.Floor(bounds.Top) - margin;
        int width = (int)MathF.Ceiling(bounds.Right + shift) + margin - left, height = (int)MathF.Ceiling(bounds.Bottom) + margin - top;
        if (s_pixels.Length < width * height) s_pixels = new byte[width * height * 2];
        Span<byte> pixels = s_pixels.AsSpan(0, width * height);
        pixels.Clear();
        fixed (byte* target = pixels)
        {
            var info = new SKImageInfo(width, height, SKColorType.Alpha8, SKAlphaType.Premul);
            using SKSurface surface = SKSurface.Create(info, (nint)target, width);
            using var paint = new SKPaint { IsAntialias = true, Color = SKColors.White };
            // Flipped vertically, because the first row of a texture is the bottom one.
            surface.Canvas.Scale(1, -1);
            surface.Canvas.Translate(shift - left, -top - height);
            surface.Canvas.DrawPath(path, paint);
            surface.Canvas.Flush();
        }
        return new GlyphBitmap(pixels, width, height, left, -top - height);
    }
}

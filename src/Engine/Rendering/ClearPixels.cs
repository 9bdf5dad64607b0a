using System;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Replaces the colours of transparent pixels, because texture filtering mixes them into the visible edges of an image.
/// Paint programs often leave transparent pixels white or black.
/// </summary>
static class ClearPixels
{
    /// <summary>
    /// Gives each transparent pixel the colour of visible pixels nearby. A single colour for the whole texture wouldn't fit, because
    /// several sprites may share the texture.
    /// </summary>
    public static void Color(Span<byte> pixels, int width, int height) => Color(MemoryMarshal.Cast<byte, Color32>(pixels), width, height);

    static void Color(Span<Color32> pixels, int width, int height)
    {
        if (pixels.Length == 1 || !HasFaint(pixels)) return;
        // Transparent pixels take their colours from a half-size copy, whose own transparent pixels are filled first, in the same way.
        int halfWidth = (width + 1) / 2, halfHeight = (height + 1) / 2;
        var blocks = new Color32[halfWidth * halfHeight];
        for (int y = 0; y < halfHeight; y++)
            for (int x = 0; x < halfWidth; x++) blocks[y * halfWidth + x] = Mix(pixels, width, height, x * 2, y * 2);
        Color(blocks, halfWidth, halfHeight);
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
            {
                ref Color32 pixel = ref pixels[y * width + x];
                int tolerance = ToleranceOf(pixel);
                if (tolerance == 0) continue;
                Color32 near = Mix(blocks, halfWidth, halfHeight, (x - 1) >> 1, (y - 1) >> 1);
                if (near.a == 0) near = blocks[y / 2 * halfWidth + x / 2];
                pixel = new Color32(
                    Toward(near.r, pixel.r, tolerance), Toward(near.g, pixel.g, tolerance), Toward(near.b, pixel.b, tolerance), pixel.a);
            }
    }

    static bool HasFaint(ReadOnlySpan<Color32> pixels)
    {
        foreach (ref readonly Color32 pixel in pixels)
            if (ToleranceOf(pixel) > 0) return true;
        return false;
    }

    /// <summary>
    /// Returns the maximum correction for each colour channel of a pixel, from 0 to 255.
    /// It grows as alpha decreases, because nearly transparent pixels often have imprecise colours.
    /// </summary>
    static int ToleranceOf(Color32 pixel) => pixel.a == 0 ? 255 : (255 - pixel.a) / pixel.a;

    static byte Toward(byte near, byte own, int tolerance) => (byte)Math.Clamp(near, own - tolerance, own + tolerance);

    /// <summary>Average colour of up to four pixels, weighted by alpha, with the highest alpha among them.</summary>
    static Color32 Mix(ReadOnlySpan<Color32> pixels, int width, int height, int left, int low)
    {
        int r = 0, g = 0, b = 0, a = 0;
        byte most = 0;
        for (int y = Math.Max(low, 0); y < Math.Min(low + 2, height); y++)
            for (int x = Math.Max(left, 0); x < Math.Min(left + 2, width); x++)
            {
                Color32 pixel = pixels[y * width + x];
                r += pixel.r * pixel.a;
                g += pixel.g * pixel.a;
                b += pixel.b * pixel.a;
                a += pixel.a;
                most = Math.Max(most, pixel.a);
            }
        return a == 0 ? default : new Color32((byte)(r / a), (byte)(g / a), (byte)(b / a), most);
    }
}

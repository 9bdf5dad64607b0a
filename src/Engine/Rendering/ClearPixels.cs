using System;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// The colours under what is transparent. Nobody sees them, but they mix with the edges wherever a picture is seen larger or smaller.
/// Paint programs leave white or black there, and round the colours of faint pixels, up to a bright yellow beside brown.
/// </summary>
static class ClearPixels
{
    /// <summary>They take the colours nearest to them, so that pictures on one sheet don't take each other's.</summary>
    public static void Color(Span<byte> pixels, int width, int height) => Color(MemoryMarshal.Cast<byte, Color32>(pixels), width, height);

    static void Color(Span<Color32> pixels, int width, int height)
    {
        if (pixels.Length == 1 || !HasFaint(pixels)) return;
        // Where the four blocks around a pixel have no colour either, one of a smaller picture does.
        int halfWidth = (width + 1) / 2, halfHeight = (height + 1) / 2;
        var blocks = new Color32[halfWidth * halfHeight];
        for (int y = 0; y < halfHeight; y++)
            for (int x = 0; x < halfWidth; x++) blocks[y * halfWidth + x] = Mix(pixels, width, height, x * 2, y * 2);
        Color(blocks, halfWidth, halfHeight);
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
            {
                ref Color32 pixel = ref pixels[y * width + x];
                int doubt = DoubtOf(pixel);
                if (doubt == 0) continue;
                Color32 near = Mix(blocks, halfWidth, halfHeight, (x - 1) >> 1, (y - 1) >> 1);
                if (near.a == 0) near = blocks[y / 2 * halfWidth + x / 2];
                pixel = new Color32(
                    Toward(near.r, pixel.r, doubt), Toward(near.g, pixel.g, doubt), Toward(near.b, pixel.b, doubt), pixel.a);
            }
    }

    static bool HasFaint(ReadOnlySpan<Color32> pixels)
    {
        foreach (ref readonly Color32 pixel in pixels)
            if (DoubtOf(pixel) > 0) return true;
        return false;
    }

    /// <summary>How far its colour may be from what was painted, when a program has kept it as dark as it is thin.</summary>
    static int DoubtOf(Color32 pixel) => pixel.a == 0 ? 255 : (255 - pixel.a) / pixel.a;

    static byte Toward(byte near, byte own, int doubt) => (byte)Math.Clamp(near, own - doubt, own + doubt);

    /// <summary>The colour of up to four pixels, each as far as it is seen, with the alpha of the one that is seen best.</summary>
    static Color32 Mix(ReadOnlySpan<Color32> pixels, int width, int height, int left, int low)
    {
        int r = 0, g = 0, b = 0, a = 0;
        byte most = 0;
        for (int y = Math.Max(low, 0); y < Math.Min(low + 2, height); y++)
            for (int x = Math.Max(left, 0); x < Math.Min(left + 2, width); x++)
            {
                Color32 pixel = pixels[y * width + x];
                (r, g, b, a) = (r + pixel.r * pixel.a, g + pixel.g * pixel.a, b + pixel.b * pixel.a, a + pixel.a);
                most = Math.Max(most, pixel.a);
            }
        return a == 0 ? default : new Color32((byte)(r / a), (byte)(g / a), (byte)(b / a), most);
    }
}

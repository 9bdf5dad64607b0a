/*
 * Adds five layers of value noise, from 4 to 64 cells across, each with half the weight of the one
 * before.
 */
using System;
using Engine;

namespace Norq.Pack;

/// <summary>Draws a tileable texture of clouds.</summary>
static class CloudTexture
{
    const int SIZE = 256;

    public static Texture2D Make()
    {
        var texture = new Texture2D(SIZE, SIZE, GpuFormat.R8, hasLevels: true) { name = "Clouds", wrap = GpuWrap.Repeat };
        Span<byte> pixels = texture.GetPixels<byte>();
        for (int i = 0; i < pixels.Length; i++)
        {
            float x = (i % SIZE + 0.5f) / SIZE, y = (i / SIZE + 0.5f) / SIZE, sum = 0, weight = 0.5f;
            for (int cells = 4; cells <= 64; cells *= 2, weight *= 0.5f) sum += weight * Noise(x * cells, y * cells, cells);
            // Stretches the contrast: sums up to 0.2 become 0, 0.5 becomes 127, and 0.8 or more
            // becomes 255.
            pixels[i] = (byte)(Maths.Clamp01((sum - 0.2f) / 0.6f) * 255);
        }
        return texture;
    }

    static float Noise(float x, float y, int cells)
    {
        int i = (int)x;
        int j = (int)y;
        float u = Smooth(x - i), v = Smooth(y - j);
        return Maths.Lerp(Maths.Lerp(Corner(i, j), Corner(i + 1, j), u), Maths.Lerp(Corner(i, j + 1), Corner(i + 1, j + 1), u), v);

        float Corner(int a, int b)
        {
            // The remainders give corner number cells the same value as corner 0, so opposite
            // edges of the texture match.
            uint mixed = (uint)(a % cells * 73856093 ^ b % cells * 19349663 ^ cells * 83492791) * 2654435761;
            return (mixed >> 8 & 0xFFFF) / 65535f;
        }
    }

    /// <summary>
    /// The slope is 0 at both ends, which avoids visible creases between cells.
    /// </summary>
    static float Smooth(float t) => t * t * (3 - 2 * t);
}

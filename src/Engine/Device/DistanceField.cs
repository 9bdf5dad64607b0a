using System;

namespace Engine;

/// <summary>
/// Converts an antialiased image of a shape to a distance field: each pixel then tells how far it is from the shape's edge.
/// </summary>
static class DistanceField
{
    const float FAR = 1e10f;

    static float[] s_outside = [], s_inside = [], s_line = [], s_borders = [];
    static int[] s_parabolas = [];

    /// <param name="reach">
    /// Distance from the edge, in pixels, at which the result reaches 0 outside of the shape and 255 inside. The edge itself is halfway.
    /// </param>
    public static void Make(Span<byte> pixels, int width, int height, int reach)
    {
        int side = Math.Max(width, height);
        if (s_outside.Length < pixels.Length)
        {
            s_outside = new float[pixels.Length];
            s_inside = new float[pixels.Length];
        }
        if (s_line.Length < side)
        {
            s_line = new float[side];
            s_borders = new float[side + 1];
            s_parabolas = new int[side];
        }
        for (int i = 0; i < pixels.Length; i++)
        {
            // The shape's edge runs through this pixel if the pixel is partly covered. The covered fraction then tells approximately how
            // far the edge is from the pixel's centre.
            float past = 0.5f - pixels[i] / 255f;
            (s_outside[i], s_inside[i]) = pixels[i] switch
            {
                255 => (0, FAR),
                0 => (FAR, 0),
                _ => (past > 0 ? past * past : 0, past < 0 ? past * past : 0),
            };
        }
        Spread(s_outside, width, height);
        Spread(s_inside, width, height);
        for (int i = 0; i < pixels.Length; i++)
            pixels[i] = (byte)Math.Clamp(255 * (0.5f - (MathF.Sqrt(s_outside[i]) - MathF.Sqrt(s_inside[i])) / (2 * reach)), 0, 255);
    }

    static void Spread(float[] squares, int width, int height)
    {
        for (int x = 0; x < width; x++) SpreadLine(squares, x, width, height);
        for (int y = 0; y < height; y++) SpreadLine(squares, y * width, 1, width);
    }

    /// <summary>
    /// Finds the smallest squared distance for each pixel of a row or column. The squared distances from one pixel form a parabola, so the
    /// result at each pixel is the lowest parabola there.
    /// </summary>
    static void SpreadLine(float[] squares, int first, int step, int count)
    {
        s_parabolas[0] = 0;
        s_borders[0] = -1e20f;
        s_borders[1] = 1e20f;
        s_line[0] = squares[first];
        for (int i = 1, last = 0; i < count; i++)
        {
            s_line[i] = squares[first + i * step];
            float border;
            do
            {
                int other = s_parabolas[last];
                border = (s_line[i] - s_line[other] + i * (float)i - other * (float)other) / (i - other) / 2;
            } while (border <= s_borders[last] && --last > -1);
            last++;
            s_parabolas[last] = i;
            s_borders[last] = border;
            s_borders[last + 1] = 1e20f;
        }
        for (int i = 0, nearest = 0; i < count; i++)
        {
            while (s_borders[nearest + 1] < i) nearest++;
            float distance = i - s_parabolas[nearest];
            squares[first + i * step] = s_line[s_parabolas[nearest]] + distance * distance;
        }
    }
}

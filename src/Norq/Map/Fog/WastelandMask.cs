using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>
/// How much of a burnt area is healed, with two bytes per texel: the current value, and the one before the last change.
/// </summary>
sealed class WastelandMask(int side)
{
    /// <summary>Size of the burnt area in units, along x and z.</summary>
    public Vector2 extent;
    public readonly byte[] pixels = new byte[side * side * 2];
    /// <summary>
    /// Circles of healed land for the next painting: x, z, and the inner and outer radius of the soft edge.
    /// The lower left corner of the burnt area is at (0, 0).
    /// </summary>
    public readonly List<Vector4> circles = [];

    public void Paint()
    {
        for (int i = 0; i < pixels.Length; i += 2)
        {
            pixels[i + 1] = pixels[i];
            pixels[i] = 0;
        }
        foreach (Vector4 circle in circles) Reveal(circle);
        circles.Clear();
    }

    void Reveal(Vector4 circle)
    {
        float texelsX = side / extent.x, texelsZ = side / extent.y, stretch = texelsX / texelsZ;
        float inner = circle.z * texelsX;
        float outer = circle.w * texelsX;
        int x = Math.Clamp(Nearest(circle.x * texelsX), 0, side - 1), z = Math.Clamp(Nearest(circle.y * texelsZ), 0, side - 1);
        int whole = Nearest(inner * inner), rim = Nearest(outer * outer);
        (int x0, int x1) = Range(circle.x, texelsX);
        (int z0, int z1) = Range(circle.y, texelsZ);
        for (int j = z0; j < z1; j++)
            for (int i = x0; i < x1; i++)
            {
                int distance = Nearest((i - x) * (i - x) + (j - z) * (j - z) * stretch * stretch);
                if (distance >= rim) continue;
                float t = Maths.Clamp01((distance - whole) / (float)(rim - whole));
                ref byte texel = ref pixels[(i + j * side) * 2];
                texel = Math.Max(texel, (byte)((1 - t * t * (3 - 2 * t)) * 255));
            }

        // Returns the texels that the circle covers along one axis, except the mask's outermost texels, which always stay burnt.
        (int, int) Range(float middle, float texels)
        {
            int from = Nearest((middle - circle.w) * texels), to = Nearest((middle + circle.w) * texels);
            return (Math.Max(from, 1), Math.Min(to, side - 1));
        }
    }

    /// <summary>Rounds to the nearest integer. If two integers are equally near, returns the even one.</summary>
    static int Nearest(float value) => Numbers.ToInt32(MathF.Round(value));
}

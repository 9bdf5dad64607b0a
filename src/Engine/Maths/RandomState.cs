using System;

namespace Engine;

/// <summary>A random number generator (xorshift with the shifts 13, 17 and 5). The state must not be 0.</summary>
public struct RandomState
{
    public uint state;

    public RandomState(uint seed) => state = seed == 0 ? 0x6E624EB7 : seed;

    public uint NextUInt()
    {
        uint drawn = state;
        state ^= state << 13;
        state ^= state >> 17;
        state ^= state << 5;
        return drawn;
    }

    /// <summary>Returns a number from min (inclusive) to max (exclusive); min if the range is empty.</summary>
    public int NextInt(int min, int max) => max <= min ? min : (int)(min + (long)(NextUInt() * (ulong)((long)max - min) >> 32));

    /// <summary>Returns a number from 0 (inclusive) to 1 (exclusive).</summary>
    public float NextFloat() => (NextUInt() >> 8) * (1f / (1 << 24));
    public float NextFloat(float min, float max) => min + (max - min) * NextFloat();

    /// <summary>Returns a number from min to max, both inclusive.</summary>
    public float NextFloatInclusive(float min, float max)
    {
        float t = (NextUInt() >> 8) * (1f / ((1 << 24) - 1));
        return min * (1 - t) + max * t;
    }

    /// <summary>Returns a point in the disc of radius 1, uniformly distributed.</summary>
    public Vector2 NextInDisc()
    {
        (float sine, float cosine) = MathF.SinCos(NextFloat() * MathF.Tau);
        return new Vector2(cosine, sine) * MathF.Sqrt(NextFloatInclusive(0, 1));
    }
}

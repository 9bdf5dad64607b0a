using System;

namespace Engine;

/// <summary>Random numbers for the main thread. Jobs need their own <see cref="RandomState"/>.</summary>
public static class MainRandom
{
    static RandomState s_random = new((uint)Random.Shared.NextInt64());

    /// <summary>Makes the following numbers reproducible.</summary>
    public static void Seed(uint seed) => s_random = new RandomState(seed);

    /// <summary>Returns a number from min (inclusive) to max (exclusive); min if the range is empty.</summary>
    public static int Range(int min, int max) => s_random.NextInt(min, max);
    /// <summary>Returns a number from min to max, both inclusive.</summary>
    public static float Range(float min, float max) => s_random.NextFloatInclusive(min, max);
    public static Vector2 InDisc() => s_random.NextInDisc();
}

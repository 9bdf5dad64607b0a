using System;

namespace Engine;

/// <summary>The random numbers of the main thread. Jobs have states of their own.</summary>
public static class MainRandom
{
    static RandomState s_random = new((uint)Random.Shared.NextInt64());

    /// <summary>Makes what follows repeatable.</summary>
    public static void Seed(uint seed) => s_random = new RandomState(seed);

    /// <summary>Without the upper bound; min when the range is empty.</summary>
    public static int Range(int min, int max) => s_random.NextInt(min, max);
    /// <summary>With both ends.</summary>
    public static float Range(float min, float max) => s_random.NextFloatInclusive(min, max);
    public static Vector2 InDisc() => s_random.NextInDisc();
}

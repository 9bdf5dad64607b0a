using System.Collections.Generic;
using Engine;

namespace Norq.Utils;

/// <summary>How many of something authors ask for. One digit too many would take all memory, or minutes.</summary>
public static class AuthoredCount
{
    public const int MOST = 10_000;

    /// <summary>Owners that were complained about.</summary>
    static readonly HashSet<int> s_told = [];

    /// <param name="owner">Whom the log names, once, when he asks for more.</param>
    public static int Limit(int count, Component owner)
    {
        if (count <= MOST) return count;
        if (s_told.Add(owner.instanceId)) Log.Warning(owner.GetType().Name, $"{owner.name} asks for {count} at once: {MOST} is the most");
        return MOST;
    }
}

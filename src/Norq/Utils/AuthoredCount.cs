using System.Collections.Generic;
using Engine;

namespace Norq.Utils;

/// <summary>Limits numbers that authors set. Without a limit, one digit too many could use up all memory, or take minutes.</summary>
public static class AuthoredCount
{
    public const int MAX = 10_000;

    /// <summary>Ids of components for which a warning was logged.</summary>
    static readonly HashSet<int> s_warned = [];

    /// <param name="owner">Named in a warning if the count is too high, but only the first time.</param>
    public static int Limit(int count, Component owner)
    {
        if (count <= MAX) return count;
        if (s_warned.Add(owner.instanceId)) Log.Warning(owner.GetType().Name, $"A count of {owner.name} is {count}: only {MAX} are used");
        return MAX;
    }
}

/*
 * Gathers numbers under names and tells whether it holds an exact pair.
 */
using System.Collections.Generic;

namespace Norq;

/// <summary>What a player has, by name.</summary>
public sealed class UnlockValues
{
    readonly Dictionary<string, HashSet<int>> _values = [];

    /// <summary>
    /// Adds to earlier values instead of replacing them: after 1, then 2, Contains finds both.
    /// </summary>
    public void Set(string name, int value)
    {
        if (!_values.TryGetValue(name, out HashSet<int>? values)) _values.Add(name, values = []);
        values.Add(value);
    }

    public void Clear() => _values.Clear();
    public bool Contains(string name, int value) => _values.TryGetValue(name, out HashSet<int>? values) && values.Contains(value);
}

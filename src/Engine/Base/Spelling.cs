using System;
using System.Collections.Generic;
using System.Linq;

namespace Engine;

/// <summary>Suggests existing names for a misspelt one.</summary>
public static class Spelling
{
    const int COUNT = 3;
    /// <summary>
    /// How much each missing or wrong letter adds to the distance between two names.
    /// Missing letters cost less, because they are more common.
    /// </summary>
    const int MISSING_COST = 1, WRONG_COST = 3;

    /// <summary>Returns an addition to an error message, such as " (nearest: softness, color, mode)".</summary>
    public static string Nearest(string written, IEnumerable<string> known)
    {
        string names = string.Join(", ", known.OrderBy(name => Distance(written, name)).Take(COUNT));
        return names == "" ? "" : $" (nearest: {names})";
    }

    static int Distance(string written, string name)
    {
        int[] row = [.. Enumerable.Range(0, name.Length + 1).Select(static i => i * MISSING_COST)];
        foreach (char letter in written)
        {
            int before = row[0];
            row[0] += WRONG_COST;
            for (int i = 1; i < row.Length; i++)
            {
                int same = char.ToLowerInvariant(letter) == char.ToLowerInvariant(name[i - 1]) ? before : before + WRONG_COST;
                before = row[i];
                row[i] = Math.Min(same, Math.Min(before + WRONG_COST, row[i - 1] + MISSING_COST));
            }
        }
        return row[^1];
    }
}

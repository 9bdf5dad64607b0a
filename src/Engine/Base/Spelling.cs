using System;
using System.Collections.Generic;
using System.Linq;

namespace Engine;

/// <summary>Finds what somebody may have meant who wrote a name that doesn't exist.</summary>
public static class Spelling
{
    const int COUNT = 3;
    /// <summary>Letters are left out more often than they are wrong.</summary>
    const int MISSING = 1, WRONG = 3;

    /// <summary>Goes behind an error's text, as in " (nearest: softness, color, mode)".</summary>
    public static string Nearest(string written, IEnumerable<string> known)
    {
        string names = string.Join(", ", known.OrderBy(name => Distance(written, name)).Take(COUNT));
        return names == "" ? "" : $" (nearest: {names})";
    }

    static int Distance(string written, string name)
    {
        int[] row = [.. Enumerable.Range(0, name.Length + 1).Select(static i => i * MISSING)];
        foreach (char letter in written)
        {
            int before = row[0];
            row[0] += WRONG;
            for (int i = 1; i < row.Length; i++)
            {
                int same = char.ToLowerInvariant(letter) == char.ToLowerInvariant(name[i - 1]) ? before : before + WRONG;
                before = row[i];
                row[i] = Math.Min(same, Math.Min(before + WRONG, row[i - 1] + MISSING));
            }
        }
        return row[^1];
    }
}

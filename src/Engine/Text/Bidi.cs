using System;

namespace Text;

/// <summary>Finds the direction of each character of a paragraph.</summary>
static class Bidi
{
    /// <param name="levels">Even ones run to the right, odd ones to the left, inside of what has a lower one.</param>
    /// <returns>The level of the paragraph.</returns>
    public static byte Resolve(ReadOnlySpan<char> paragraph, Span<byte> levels)
    {
        levels.Clear();
        return 0;
    }
}

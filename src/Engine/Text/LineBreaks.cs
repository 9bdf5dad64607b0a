using System;

namespace Text;

/// <summary>Finds where a line of text may end.</summary>
static class LineBreaks
{
    /// <param name="before">For each character whether a new line may begin with it.</param>
    public static void Find(ReadOnlySpan<char> text, Span<bool> before)
    {
        for (int i = 0; i < text.Length; i++)
            before[i] = i > 0 && text[i] != ' ' && (text[i - 1] is ' ' or '-' || text[i - 1] >= 0x2E80 || text[i] >= 0x2E80);
    }
}

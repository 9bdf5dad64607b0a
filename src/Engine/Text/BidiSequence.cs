using System;
using System.Collections.Generic;
using static Text.BidiClass;

namespace Text;

/// <summary>
/// Resolves the directions of numbers, brackets and neutral characters in an isolating run sequence: the rules W1 to I2 of UAX 9.
/// </summary>
static class BidiSequence
{
    const int MOST_BRACKETS = 63;

    static readonly (char closing, int index)[] s_open = new (char, int)[MOST_BRACKETS];
    static readonly List<(int open, int close)> s_pairs = [];
    /// <summary>The classes of the sequence's characters, by their index in the sequence, not in the text.</summary>
    static BidiClass[] s_classes = [];

    /// <param name="indices">Indices of the sequence's characters in the text.</param>
    /// <param name="first">The direction that is assumed for the text before the sequence (sos in UAX 9).</param>
    /// <param name="last">The direction that is assumed for the text after the sequence (eos in UAX 9).</param>
    public static void Resolve(ReadOnlySpan<char> text, BidiClass[] classes, BidiClass[] original,
        ReadOnlySpan<int> indices, Span<byte> levels, BidiClass first, BidiClass last)
    {
        if (s_classes.Length < indices.Length) s_classes = new BidiClass[indices.Length * 2];
        Span<BidiClass> own = s_classes.AsSpan(0, indices.Length);
        for (int n = 0; n < own.Length; n++) own[n] = classes[indices[n]];
        BidiClass embedding = (levels[indices[0]] & 1) == 0 ? L : R;
        ResolveWeak(own, first);
        ResolveBrackets(text, own, original, indices, embedding, first);
        ResolveNeutral(own, embedding, first, last);
        for (int n = 0; n < own.Length; n++)
            if (own[n] != embedding) levels[indices[n]] += (byte)(embedding == L && own[n] != R ? 2 : 1);
    }

    static void ResolveWeak(Span<BidiClass> classes, BidiClass first)
    {
        BidiClass before = first, letter = first;
        bool hasSigns = false;
        foreach (ref BidiClass c in classes)
        {
            if (c == NSM) c = before is LRI or RLI or FSI or PDI ? ON : before;
            before = c;
            if (c is L or R or AL) letter = c;
            else if (c == EN && letter == AL) c = AN;
            hasSigns |= c is ES or ET or CS or EN;
        }
        foreach (ref BidiClass c in classes)
            if (c == AL) c = R;
        if (!hasSigns) return;
        for (int n = 1; n < classes.Length - 1; n++)
        {
            BidiClass a = classes[n - 1], b = classes[n + 1];
            ref BidiClass c = ref classes[n];
            if (a == b && (a == EN && c is ES or CS || a == AN && c == CS)) c = a;
        }
        for (int n = 0; n < classes.Length; n++)
        {
            if (classes[n] != ET) continue;
            int end = n;
            while (end < classes.Length && classes[end] == ET) end++;
            bool isBesideNumber = n > 0 && classes[n - 1] == EN || end < classes.Length && classes[end] == EN;
            classes[n..end].Fill(isBesideNumber ? EN : ON);
            n = end - 1;
        }
        letter = first;
        foreach (ref BidiClass c in classes)
        {
            if (c is ES or CS) c = ON;
            else if (c is L or R) letter = c;
            else if (c == EN && letter == L) c = L;
        }
    }

    /// <summary>
    /// Gives brackets the embedding's direction if any text between them has it.
    /// If that text only has the other direction, they get the direction of the text before them.
    /// </summary>
    static void ResolveBrackets(ReadOnlySpan<char> text, Span<BidiClass> classes, BidiClass[] original,
        ReadOnlySpan<int> indices, BidiClass embedding, BidiClass first)
    {
        FindPairs(text, classes, indices);
        foreach ((int open, int close) in s_pairs)
        {
            bool hasOwn = false, hasOther = false;
            foreach (BidiClass inside in classes[(open + 1)..close])
            {
                BidiClass c = Strong(inside);
                hasOwn |= c == embedding;
                hasOther |= c != embedding && c != ON;
            }
            if (!hasOwn && !hasOther) continue;
            BidiClass result = embedding;
            if (!hasOwn)
            {
                BidiClass before = first;
                for (int n = open - 1; n >= 0; n--)
                    if (Strong(classes[n]) is not ON and var found)
                    {
                        before = found;
                        break;
                    }
                if (before != embedding) result = before;
            }
            for (int side = 0; side < 2; side++)
            {
                int n = side == 0 ? open : close;
                classes[n] = result;
                // Combining marks after a bracket get its direction, too.
                for (n++; n < classes.Length && original[indices[n]] == NSM; n++) classes[n] = result;
            }
        }
    }

    static void FindPairs(ReadOnlySpan<char> text, ReadOnlySpan<BidiClass> classes, ReadOnlySpan<int> indices)
    {
        s_pairs.Clear();
        int depth = 0;
        for (int n = 0; n < classes.Length; n++)
        {
            if (classes[n] != ON) continue;
            char c = text[indices[n]];
            if (UnicodeData.IsOpening(c, out char closing))
            {
                if (depth == MOST_BRACKETS) break;
                s_open[depth++] = (closing, n);
            }
            else if (UnicodeData.IsClosing(c))
                for (int i = depth - 1; i >= 0; i--)
                {
                    if (s_open[i].closing != UnicodeData.Plain(c)) continue;
                    s_pairs.Add((s_open[i].index, n));
                    depth = i;
                    break;
                }
        }
        s_pairs.Sort(static (a, b) => a.open - b.open);
    }

    static void ResolveNeutral(Span<BidiClass> classes, BidiClass embedding, BidiClass first, BidiClass last)
    {
        for (int n = 0; n < classes.Length; n++)
        {
            if (!IsNeutral(classes[n])) continue;
            int end = n;
            while (end < classes.Length && IsNeutral(classes[end])) end++;
            BidiClass before = n == 0 ? first : Strong(classes[n - 1]), behind = end == classes.Length ? last : Strong(classes[end]);
            classes[n..end].Fill(before == behind ? before : embedding);
            n = end - 1;
        }
    }

    static bool IsNeutral(BidiClass c) => c is B or S or WS or ON or LRI or RLI or FSI or PDI;

    /// <summary>Numbers count as text that runs to the left.</summary>
    static BidiClass Strong(BidiClass c) => c switch { L => L, R or EN or AN => R, _ => ON };
}

using System;
using System.Collections.Generic;
using static Text.BidiClass;

namespace Text;

/// <summary>A part of a paragraph whose characters decide together which way numbers, signs and blanks among them run: the later rules of UAX 9.</summary>
static class BidiSequence
{
    const int MOST_BRACKETS = 63;

    static readonly (char closing, int place)[] s_open = new (char, int)[MOST_BRACKETS];
    static readonly List<(int open, int close)> s_pairs = [];

    /// <param name="places">Of the sequence's characters in the text.</param>
    /// <param name="first">The direction before the sequence; <paramref name="last"/> is that behind it.</param>
    public static void Resolve(ReadOnlySpan<char> text, BidiClass[] classes, BidiClass[] original, List<int> places, Span<byte> levels, BidiClass first, BidiClass last)
    {
        ResolveWeak(classes, places, first);
        BidiClass own = (levels[places[0]] & 1) == 0 ? L : R;
        ResolveBrackets(text, classes, original, places, own, first);
        ResolveNeutral(classes, places, own, first, last);
        foreach (int i in places)
            levels[i] += (byte)((levels[i] & 1) == 0 ? classes[i] switch { R => 1, AN or EN => 2, _ => 0 } : classes[i] == R ? 0 : 1);
    }

    static void ResolveWeak(BidiClass[] classes, List<int> places, BidiClass first)
    {
        BidiClass before = first, letter = first;
        for (int n = 0; n < places.Count; n++)
        {
            ref BidiClass c = ref classes[places[n]];
            if (c == NSM) c = before is LRI or RLI or FSI or PDI ? ON : before;
            before = c;
            if (c is L or R or AL) letter = c;
            else if (c == EN && letter == AL) c = AN;
        }
        foreach (int i in places)
            if (classes[i] == AL) classes[i] = R;
        for (int n = 1; n < places.Count - 1; n++)
        {
            BidiClass a = classes[places[n - 1]], b = classes[places[n + 1]];
            ref BidiClass c = ref classes[places[n]];
            if (a == b && (a == EN && c is ES or CS || a == AN && c == CS)) c = a;
        }
        for (int n = 0; n < places.Count; n++)
        {
            if (classes[places[n]] != ET) continue;
            int end = n;
            while (end < places.Count && classes[places[end]] == ET) end++;
            bool isBesideNumber = n > 0 && classes[places[n - 1]] == EN || end < places.Count && classes[places[end]] == EN;
            for (; n < end; n++) classes[places[n]] = isBesideNumber ? EN : ON;
            n--;
        }
        letter = first;
        foreach (int i in places)
        {
            ref BidiClass c = ref classes[i];
            if (c is ES or CS) c = ON;
            else if (c is L or R) letter = c;
            else if (c == EN && letter == L) c = L;
        }
    }

    /// <summary>A pair of brackets runs as what it encloses, or as what stands before it.</summary>
    static void ResolveBrackets(ReadOnlySpan<char> text, BidiClass[] classes, BidiClass[] original, List<int> places, BidiClass own, BidiClass first)
    {
        FindPairs(text, classes, places);
        foreach ((int open, int close) in s_pairs)
        {
            bool hasOwn = false, hasOther = false;
            for (int n = open + 1; n < close; n++)
            {
                BidiClass c = Strong(classes[places[n]]);
                hasOwn |= c == own;
                hasOther |= c != own && c != ON;
            }
            if (!hasOwn && !hasOther) continue;
            BidiClass result = own;
            if (!hasOwn)
            {
                BidiClass before = first;
                for (int n = open - 1; n >= 0; n--)
                    if (Strong(classes[places[n]]) is not ON and var found)
                    {
                        before = found;
                        break;
                    }
                if (before != own) result = before;
            }
            Set(open);
            Set(close);

            void Set(int n)
            {
                classes[places[n]] = result;
                // Accents on a bracket go with it.
                for (n++; n < places.Count && original[places[n]] == NSM; n++) classes[places[n]] = result;
            }
        }
    }

    static void FindPairs(ReadOnlySpan<char> text, BidiClass[] classes, List<int> places)
    {
        s_pairs.Clear();
        int depth = 0;
        for (int n = 0; n < places.Count; n++)
        {
            if (classes[places[n]] != ON) continue;
            char c = text[places[n]];
            if (UnicodeData.IsOpening(c, out char closing))
            {
                if (depth == MOST_BRACKETS) break;
                s_open[depth++] = (closing, n);
            }
            else if (UnicodeData.IsClosing(c))
                for (int i = depth - 1; i >= 0; i--)
                {
                    if (s_open[i].closing != UnicodeData.Plain(c)) continue;
                    s_pairs.Add((s_open[i].place, n));
                    depth = i;
                    break;
                }
        }
        s_pairs.Sort(static (a, b) => a.open - b.open);
    }

    static void ResolveNeutral(BidiClass[] classes, List<int> places, BidiClass own, BidiClass first, BidiClass last)
    {
        for (int n = 0; n < places.Count; n++)
        {
            if (!IsNeutral(classes[places[n]])) continue;
            int end = n;
            while (end < places.Count && IsNeutral(classes[places[end]])) end++;
            BidiClass before = n == 0 ? first : Strong(classes[places[n - 1]]), behind = end == places.Count ? last : Strong(classes[places[end]]);
            for (; n < end; n++) classes[places[n]] = before == behind ? before : own;
        }
    }

    static bool IsNeutral(BidiClass c) => c is B or S or WS or ON or LRI or RLI or FSI or PDI;

    /// <summary>Numbers count as text that runs to the left.</summary>
    static BidiClass Strong(BidiClass c) => c switch { L => L, R or EN or AN => R, _ => ON };
}

using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using static Text.BidiClass;

namespace Text;

/// <summary>
/// Finds the direction of each character of a paragraph with Unicode's bidirectional algorithm (UAX 9).
/// Embedding levels are even for left-to-right text and odd for right-to-left text. Nested text has higher levels.
/// </summary>
static class Bidi
{
    const int DEEPEST = 125;

    /// <summary>An embedding or isolate that is still open, or the paragraph itself.</summary>
    /// <param name="forced">The class that its characters get; ON (other neutral) if they keep their own classes.</param>
    readonly record struct Embedding(byte level, BidiClass forced, bool isIsolate);

    static readonly Embedding[] s_open = new Embedding[DEEPEST + 2];
    static BidiClass[] s_classes = [], s_original = [];
    /// <summary>For each character that opens or closes an isolate: the index of its counterpart, or -1 if there is none.</summary>
    static int[] s_partners = [];
    /// <summary>
    /// The levels that result from embeddings and isolates alone. Numbers and text of the other direction get higher levels later.
    /// </summary>
    static byte[] s_embeddings = [];
    static readonly List<int> s_sequence = [], s_isolates = [];

    /// <param name="paragraph">A paragraph with the line feed at its end, if there is one.</param>
    /// <param name="given">The embedding level of the whole paragraph, or -1 to determine it from the first letter.</param>
    /// <returns>The embedding level of the whole paragraph.</returns>
    public static byte Resolve(ReadOnlySpan<char> paragraph, Span<byte> levels, int given = -1)
    {
        levels.Clear();
        if (given <= 0 && IsPlain(paragraph)) return 0;
        int count = paragraph.Length;
        if (s_classes.Length < count) Allocate(count * 2);
        Span<BidiClass> classes = s_classes.AsSpan(0, count);
        bool hasEmbeddings = false;
        for (int i = 0; i < count; i++)
        {
            // The algorithm only processes the first half of a surrogate pair. Its level is copied to the second half afterwards.
            bool isPair = char.IsHighSurrogate(paragraph[i]) && i + 1 < count && char.IsLowSurrogate(paragraph[i + 1]);
            classes[i] = UnicodeData.BidiOf(isPair ? char.ConvertToUtf32(paragraph[i], paragraph[i + 1]) : paragraph[i]);
            hasEmbeddings |= classes[i] >= LRE;
            if (isPair) classes[++i] = BN;
        }
        classes.CopyTo(s_original);
        if (hasEmbeddings) FindIsolates(classes);
        byte level = given >= 0 ? (byte)given : LevelOf(classes, 0, count);
        if (hasEmbeddings)
        {
            ResolveEmbeddings(classes, levels, level);
            ResolveSequences(paragraph, levels, level);
        }
        else ResolveWhole(paragraph, levels, level);
        for (int i = 0; i < count; i++)
            if (IsRemoved(s_original[i])) levels[i] = i == 0 ? level : levels[i - 1];
        ResetBlanks(levels, level);
        return level;
    }

    /// <summary>Whether the whole text is certainly left-to-right.</summary>
    static bool IsPlain(ReadOnlySpan<char> text)
    {
        foreach (char c in text)
            if (c >= 0x590 && (char.IsSurrogate(c) || UnicodeData.BidiOf(c) is R or AL or AN or >= LRE)) return false;
        return true;
    }

    static void Allocate(int count)
    {
        s_classes = new BidiClass[count];
        s_original = new BidiClass[count];
        s_partners = new int[count];
        s_embeddings = new byte[count];
    }

    static bool IsRemoved(BidiClass c) => c is LRE or LRO or RLE or RLO or PDF or BN;

    static void FindIsolates(ReadOnlySpan<BidiClass> classes)
    {
        s_isolates.Clear();
        for (int i = 0; i < classes.Length; i++)
        {
            s_partners[i] = -1;
            if (classes[i] is LRI or RLI or FSI) s_isolates.Add(i);
            if (classes[i] != PDI || s_isolates.Count == 0) continue;
            int open = s_isolates[^1];
            s_isolates.RemoveAt(s_isolates.Count - 1);
            s_partners[open] = i;
            s_partners[i] = open;
        }
    }

    /// <summary>Returns 1 if the first letter outside of isolates is a right-to-left letter, otherwise 0.</summary>
    static byte LevelOf(ReadOnlySpan<BidiClass> classes, int start, int end)
    {
        for (int i = start; i < end; i++)
        {
            if (classes[i] == L) return 0;
            if (classes[i] is R or AL) return 1;
            if (classes[i] is not (LRI or RLI or FSI)) continue;
            if (s_partners[i] < 0) return 0;
            i = s_partners[i];
        }
        return 0;
    }

    static void ResolveEmbeddings(Span<BidiClass> classes, Span<byte> levels, byte paragraph)
    {
        int depth = 0, overflowIsolates = 0, overflowEmbeddings = 0, isolates = 0;
        s_open[0] = new Embedding(paragraph, ON, false);
        for (int i = 0; i < classes.Length; i++)
        {
            BidiClass c = classes[i];
            Embedding current = s_open[depth];
            levels[i] = current.level;
            switch (c)
            {
                case RLE or LRE or RLO or LRO or RLI or LRI or FSI:
                    bool isIsolate = c is RLI or LRI or FSI;
                    if (isIsolate && current.forced != ON) classes[i] = current.forced;
                    if (c == FSI) c = LevelOf(s_original, i + 1, s_partners[i] < 0 ? classes.Length : s_partners[i]) == 1 ? RLI : LRI;
                    int next = c is RLE or RLO or RLI ? current.level + 1 | 1 : current.level + 2 & ~1;
                    if (next <= DEEPEST && overflowIsolates == 0 && overflowEmbeddings == 0)
                    {
                        s_open[++depth] = new Embedding((byte)next, c switch { RLO => R, LRO => L, _ => ON }, isIsolate);
                        if (isIsolate) isolates++;
                    }
                    else if (isIsolate) overflowIsolates++;
                    else if (overflowIsolates == 0) overflowEmbeddings++;
                    break;
                case PDI:
                    if (overflowIsolates > 0) overflowIsolates--;
                    else if (isolates > 0)
                    {
                        overflowEmbeddings = 0;
                        while (!s_open[depth].isIsolate) depth--;
                        depth--;
                        isolates--;
                    }
                    levels[i] = s_open[depth].level;
                    if (s_open[depth].forced != ON) classes[i] = s_open[depth].forced;
                    break;
                case PDF:
                    if (overflowIsolates > 0) break;
                    if (overflowEmbeddings > 0) overflowEmbeddings--;
                    else if (!current.isIsolate && depth > 0) depth--;
                    break;
                case B: levels[i] = paragraph; break;
                case BN: break;
                default:
                    if (current.forced != ON) classes[i] = current.forced;
                    break;
            }
        }
    }

    /// <summary>
    /// Resolves each isolating run sequence (see UAX 9) separately. A sequence is text of one embedding level.
    /// Isolates nested in it interrupt the sequence, but don't end it.
    /// </summary>
    static void ResolveSequences(ReadOnlySpan<char> text, Span<byte> levels, byte paragraph)
    {
        int count = text.Length;
        levels.CopyTo(s_embeddings);
        byte[] embeddings = s_embeddings;
        for (int start = 0; start < count; start++)
        {
            if (IsRemoved(s_original[start])) continue;
            int before = Neighbour(start, -1, count);
            bool beginsRun = before < 0 || embeddings[before] != embeddings[start];
            // Skips characters that don't begin a sequence. A sequence continues after a nested isolate, so the text after the isolate was
            // already resolved together with the text before it.
            if (!beginsRun || s_original[start] == PDI && s_partners[start] >= 0) continue;
            s_sequence.Clear();
            int last = start;
            for (int i = start; i >= 0;)
            {
                s_sequence.Add(last = i);
                int next = Neighbour(i, 1, count);
                bool goesOn = next >= 0 && embeddings[next] == embeddings[start];
                if (s_original[i] is LRI or RLI or FSI && s_partners[i] >= 0) i = s_partners[i];
                else i = goesOn ? next : -1;
            }
            int behind = s_original[last] is LRI or RLI or FSI ? -1 : Neighbour(last, 1, count);
            byte level = embeddings[start];
            BidiClass first = DirectionOf(Math.Max(level, before < 0 ? paragraph : embeddings[before]));
            BidiClass end = DirectionOf(Math.Max(level, behind < 0 ? paragraph : embeddings[behind]));
            BidiSequence.Resolve(text, s_classes, s_original, CollectionsMarshal.AsSpan(s_sequence), levels, first, end);
        }
    }

    /// <summary>Resolves a paragraph without embeddings, which is the usual case, as a single sequence.</summary>
    static void ResolveWhole(ReadOnlySpan<char> text, Span<byte> levels, byte paragraph)
    {
        levels.Fill(paragraph);
        s_sequence.Clear();
        for (int i = 0; i < text.Length; i++)
            if (s_original[i] != BN) s_sequence.Add(i);
        if (s_sequence.Count > 0)
            BidiSequence.Resolve(text, s_classes, s_original, CollectionsMarshal.AsSpan(s_sequence),
                levels, DirectionOf(paragraph), DirectionOf(paragraph));
    }

    static int Neighbour(int i, int step, int count)
    {
        for (i += step; (uint)i < (uint)count; i += step)
            if (!IsRemoved(s_original[i])) return i;
        return -1;
    }

    static BidiClass DirectionOf(int level) => (level & 1) == 0 ? L : R;

    /// <summary>
    /// Gives the paragraph's own level to tabs, line feeds, the blanks before them, and the blanks at the end of the paragraph.
    /// </summary>
    static void ResetBlanks(Span<byte> levels, byte paragraph)
    {
        bool isEnd = true;
        for (int i = levels.Length - 1; i >= 0; i--)
        {
            BidiClass c = s_original[i];
            if (c is B or S) isEnd = true;
            else if (!(c is WS or LRI or RLI or FSI or PDI || IsRemoved(c))) isEnd = false;
            if (isEnd) levels[i] = paragraph;
        }
    }
}

using System;
using System.Runtime.InteropServices;
using Engine;

namespace Text;

sealed partial class TextLayout
{
    /// <summary>
    /// Whether a word was broken because it is longer than a line. Only known for languages with blanks between words.
    /// </summary>
    public bool hasBrokenWords { get; private set; }

    /// <summary>Breaks the text into lines for a maximum width, and measures them.</summary>
    /// <param name="spacing">Distance between lines as a multiple of the font's normal distance.</param>
    public void Break(float maxWidth, float spacing)
    {
        _lines.Clear();
        hasBrokenWords = false;
        ReadOnlySpan<char> text = markup.plain;
        Span<float> widths = _widths.AsSpan(0, length), lefts = _lefts.AsSpan(0, length);
        int start = 0;
        float x = 0;
        // Rounding must not break a line that was measured to fit.
        maxWidth += 1e-3f;
        for (int i = 0; i < text.Length; i++)
        {
            // Blanks at the end of a line may extend beyond the maximum width.
            if (x + widths[i] > maxWidth && i > start && !IsBlank(text[i]) && widths[i] > 0)
            {
                int cut = LastBreak(start, i);
                AddLine(start, cut);
                start = cut;
                i = cut;
                x = 0;
            }
            lefts[i] = x;
            x += widths[i];
            if (text[i] != '\n') continue;
            AddLine(start, i + 1);
            start = i + 1;
            x = 0;
        }
        if (start < text.Length || text.Length > 0 && text[^1] == '\n') AddLine(start, text.Length);
        MeasureLines(spacing);
    }

    /// <summary>
    /// Returns the index at which to break a line that is too long: the last possible line break or, if there is none, the end index.
    /// </summary>
    /// <param name="end">Index of the first character that no longer fits on the line.</param>
    int LastBreak(int start, int end)
    {
        if (!_knowsBreaks) LineBreaks.Find(markup.plain, _breaks.AsSpan(0, length)); // not needed for texts that fit on their lines
        _knowsBreaks = true;
        int last = end;
        while (last > start && !_breaks[last]) last--;
        if (last > start) return last;
        hasBrokenWords |= !IsInSentenceWithoutBlanks(markup.characters[end]);
        return end;
    }

    /// <summary>
    /// Whether a character is Thai, Lao, Burmese or Khmer.
    /// Without blanks between words, only a dictionary could tell whether a line break splits a word.
    /// </summary>
    static bool IsInSentenceWithoutBlanks(char c) =>
        c is >= '\u0E00' and <= '\u0EFF' or >= '\u1000' and <= '\u109F' or >= '\u1780' and <= '\u17FF';

    static bool IsBlank(char c) => c is ' ' or '\t' or '\n' or '\r' or '\u3000' || c is >= '\u2000' and <= '\u200B' and not '\u2007';

    void AddLine(int start, int end)
    {
        int shown = end;
        while (shown > start && IsBlank(markup.characters[shown - 1])) shown--;
        float width = shown > start ? _lefts[shown - 1] + _widths[shown - 1] : 0;
        _lines.Add(new TextLine { start = start, end = end, shown = shown, width = width });
    }

    void MeasureLines(float spacing)
    {
        FontFile file = _font!;
        float y = 0;
        width = 0;
        int run = 0, paragraph = 0;
        Span<TextLine> lines = CollectionsMarshal.AsSpan(_lines);
        ReadOnlySpan<TextRun> runs = this.runs;
        for (int i = 0; i < lines.Length; i++)
        {
            ref TextLine line = ref lines[i];
            float size = 0;
            while (run > 0 && runs[run].start > line.start) run--;
            while (run + 1 < runs.Length && runs[run].end <= line.start) run++;
            while (paragraph + 1 < _paragraphs.Count && _paragraphs[paragraph].end <= line.start) paragraph++;
            line.level = _paragraphs[paragraph].level;
            line.firstRun = run;
            for (int r = run; r < runs.Length && runs[r].start < line.end; r++) size = Math.Max(size, runs[r].size);
            if (size == 0) size = 1;
            line.ascent = file.ascent * size;
            line.descent = file.descent * size;
            // Extra space is added between the lines, not around the text.
            if (i > 0) y += (line.ascent + line.descent + file.lineGap * size) * (spacing - 1) + file.lineGap * size;
            line.baseline = y + line.ascent;
            y = line.baseline + line.descent;
            width = Math.Max(width, line.width);
        }
        height = y;
    }

    /// <summary>Positions the lines and their pieces.</summary>
    /// <param name="space">The width in which lines are aligned.</param>
    /// <param name="side">0 left, 0.5 centred, 1 right.</param>
    public void Place(float space, float side)
    {
        _pieces.Clear();
        foreach (ref TextLine line in CollectionsMarshal.AsSpan(_lines))
        {
            line.left = (space - line.width) * side;
            int first = _pieces.Count;
            CollectPieces(line);
            PlacePieces(line, CollectionsMarshal.AsSpan(_pieces)[first..]);
        }
    }

    void CollectPieces(in TextLine line)
    {
        byte highest = 0, lowestOdd = 255;
        int first = _pieces.Count, shown = line.shown;
        ReadOnlySpan<TextRun> runs = this.runs;
        for (int r = line.firstRun; r < runs.Length && runs[r].start < line.end; r++)
        {
            ref readonly TextRun run = ref runs[r];
            int start = Math.Max(run.start, line.start), end = Math.Min(run.end, line.end);
            if (end <= start) continue;
            if (start < shown) _pieces.Add(new TextPiece { run = r, start = start, end = Math.Min(end, shown), level = run.level });
            // The blanks at the end of a line have the direction of the paragraph.
            if (end > shown)
                _pieces.Add(new TextPiece { run = r, start = Math.Max(start, shown), end = end, level = line.level, isBlank = true });
            highest = Math.Max(highest, run.level);
            if ((run.level & 1) != 0) lowestOdd = Math.Min(lowestOdd, run.level);
        }
        if ((line.level & 1) != 0) lowestOdd = Math.Min(lowestOdd, line.level);
        Span<TextPiece> pieces = CollectionsMarshal.AsSpan(_pieces)[first..];
        for (int level = highest; level >= lowestOdd; level--)
            for (int i = 0; i < pieces.Length; i++)
            {
                int from = i;
                while (i < pieces.Length && pieces[i].level >= level) i++;
                if (i > from + 1) pieces[from..i].Reverse();
            }
    }

    void PlacePieces(in TextLine line, Span<TextPiece> pieces)
    {
        float x = line.left;
        if ((line.level & 1) != 0) // in text that runs to the left, blanks at the line's end are beyond its left edge
            for (int i = line.shown; i < line.end; i++) x -= _widths[i];
        foreach (ref TextPiece piece in pieces)
        {
            piece.x = x;
            piece.y = line.baseline;
            bool isBackwards = (piece.level & 1) != 0;
            for (int i = piece.start; i < piece.end; i++)
            {
                int character = isBackwards ? piece.end - 1 - (i - piece.start) : i;
                _lefts[character] = x;
                x += _widths[character];
            }
        }
    }

    /// <summary>
    /// Finds the glyphs of a piece among the glyphs of its run, which are in the order of the characters or in reverse order.
    /// </summary>
    public ReadOnlySpan<ShapedGlyph> GlyphsOf(in TextPiece piece)
    {
        ref readonly TextRun run = ref runs[piece.run];
        ReadOnlySpan<ShapedGlyph> glyphs = CollectionsMarshal.AsSpan(_glyphs)[run.firstGlyph..run.endGlyph];
        if (glyphs.Length == 0 || piece.start == run.start && piece.end == run.end) return glyphs;
        bool isBackwards = glyphs[0].character > glyphs[^1].character;
        (int from, int to) = isBackwards ? (piece.end, piece.start) : (piece.start, piece.end);
        return glyphs[CountBefore(glyphs, from, isBackwards)..CountBefore(glyphs, to, isBackwards)];
    }

    static int CountBefore(ReadOnlySpan<ShapedGlyph> glyphs, int character, bool isBackwards)
    {
        int count = Math.Min(Math.Abs(character - glyphs[0].character), glyphs.Length); // a first guess: most characters have one glyph
        while (count > 0 && glyphs[count - 1].character < character == isBackwards) count--;
        while (count < glyphs.Length && glyphs[count].character < character != isBackwards) count++;
        return count;
    }
}

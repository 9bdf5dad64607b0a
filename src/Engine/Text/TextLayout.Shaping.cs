using System;
using System.Globalization;
using System.Runtime.InteropServices;
using Engine;

namespace Text;

sealed partial class TextLayout
{
    const int NOTHING = -1;
    /// <summary>Width of a tab as a multiple of the font size: about that of four digits.</summary>
    const float TAB = 2.3f;

    /// <summary>Splits the text into runs.</summary>
    public void Split(FontAsset font)
    {
        _paragraphs.Clear();
        _runs.Clear();
        ReadOnlySpan<char> text = markup.plain;
        length = text.Length;
        if (_widths.Length < length)
        {
            int capacity = Math.Max(16, length * 3 / 2);
            _widths = new float[capacity];
            _lefts = new float[capacity];
            _levels = new byte[capacity];
            _breaks = new bool[capacity];
        }
        _isShaped = _knowsBreaks = false;
        _font = font.file;
        for (int start = 0; start < length;)
        {
            int end = text[start..].IndexOf('\n');
            end = end < 0 ? length : start + end + 1;
            _paragraphs.Add((end, Bidi.Resolve(text[start..end], _levels.AsSpan(start, end - start))));
            SplitParagraph(text, start, end, font);
            start = end;
        }
    }

    /// <summary>Splits a paragraph into runs. Colours, underlines and links can change within a run.</summary>
    void SplitParagraph(ReadOnlySpan<char> text, int start, int end, FontAsset font)
    {
        ReadOnlySpan<ushort> styles = markup.styleNumbers;
        int runStart = start, script = 0;
        FontAsset? current = null;
        for (int i = start; i < end;)
        {
            char c = text[i];
            int size = char.IsHighSurrogate(c) && i + 1 < end && char.IsLowSurrogate(text[i + 1]) ? 2 : 1;
            int codepoint = size == 2 ? char.ConvertToUtf32(c, text[i + 1]) : c;
            int newScript = FontFile.ScriptOf(codepoint);
            FontAsset wanted = newScript == 0 && current is not null && CanKeepFont(current, c) ? current : font.FontOf(codepoint);
            bool isCut = !ReferenceEquals(wanted, current) || newScript != 0 && script != 0 && newScript != script;
            if (i > runStart && (isCut || _levels[i] != _levels[i - 1]
                || styles[i] != styles[i - 1] && !LooksLike(StyleOf(i - 1), StyleOf(i))))
            {
                AddRun(runStart, i, current!);
                runStart = i;
                script = 0;
            }
            if (newScript != 0) script = newScript;
            current = wanted;
            i += size;
        }
        if (end > runStart) AddRun(runStart, end, current!);
    }

    static bool LooksLike(in TextStyle a, in TextStyle b) => a.look == b.look && a.size == b.size && a.sprite == b.sprite;

    /// <summary>
    /// Whether a character can use the font of the character before it. This applies to ASCII control characters, and to spaces and
    /// combining marks if the font contains them.
    /// </summary>
    static bool CanKeepFont(FontAsset font, char c) =>
        c < 0x80 ? c == ' ' && font.hasBlank || char.IsControl(c) : IsMark(c) && font.file.GlyphOf(c) != 0;

    /// <summary>Whether a character belongs to the one before it: accents, and invisible characters such as joiners.</summary>
    static bool IsMark(char c) =>
        c >= 0x300
        && char.GetUnicodeCategory(c) is UnicodeCategory.NonSpacingMark or UnicodeCategory.EnclosingMark or UnicodeCategory.Format;

    void AddRun(int start, int end, FontAsset font)
    {
        ref readonly TextStyle style = ref StyleOf(start);
        var run = new TextRun { start = start, end = end, level = _levels[start], size = style.size, look = style.look };
        if (style.sprite < 0) run.font = font.FileFor(ref run.look, markup.plain[start..end]);
        _runs.Add(run);
    }

    /// <summary>Converts the runs to glyphs, unless this has been done already.</summary>
    public void Shape(SpriteAsset? sprites)
    {
        if (_isShaped) return;
        _glyphs.Clear();
        _widths.AsSpan(0, length).Clear();
        ReadOnlySpan<char> text = markup.plain;
        foreach (ref TextRun run in CollectionsMarshal.AsSpan(_runs))
        {
            run.firstGlyph = _glyphs.Count;
            int shown = text[run.end - 1] == '\n' ? run.end - 1 : run.end;
            if (run.font is null) AddSprites(run, sprites);
            else if (shown > run.start) run.font.Shape(text, run.start, shown - run.start, (run.level & 1) != 0, _glyphs);
            run.endGlyph = _glyphs.Count;
            MeasureCharacters(text, run);
        }
        _isShaped = true;
    }

    void AddSprites(in TextRun run, SpriteAsset? sprites)
    {
        int number = StyleOf(run.start).sprite;
        float advance = sprites?.Get(number) is { } sprite ? sprite.rect.width / Math.Max(sprite.rect.height, 1) : 0;
        for (int i = run.start; i < run.end; i++) _glyphs.Add(new ShapedGlyph { character = i, glyph = number, advance = advance });
    }

    /// <summary>Calculates the width of each character. If several letters share a glyph, each gets an equal part of its width.</summary>
    void MeasureCharacters(ReadOnlySpan<char> text, in TextRun run)
    {
        Span<ShapedGlyph> glyphs = CollectionsMarshal.AsSpan(_glyphs)[run.firstGlyph..run.endGlyph];
        foreach (ref ShapedGlyph glyph in glyphs)
        {
            // Most fonts have no glyphs for control characters such as tabs, and the box for missing glyphs shouldn't be shown for them.
            if (glyph.glyph == 0 && char.IsControl(text[glyph.character]))
            {
                glyph.glyph = NOTHING;
                glyph.advance = text[glyph.character] == '\t' ? TAB : 0;
            }
            _widths[glyph.character] += glyph.advance * run.size;
        }
        if (glyphs.Length >= run.end - run.start) return;
        bool isBackwards = (run.level & 1) != 0;
        for (int i = 0; i < glyphs.Length; i++)
        {
            int first = glyphs[i].character, last = isBackwards ? i - 1 : i + 1;
            if ((uint)last < (uint)glyphs.Length && glyphs[last].character == first) continue;
            int end = (uint)last < (uint)glyphs.Length ? glyphs[last].character : run.end, letters = 1;
            for (int j = first + 1; j < end; j++)
                if (IsLetter(text[j])) letters++;
            if (letters == 1) continue;
            float letterWidth = _widths[first] / letters;
            _widths[first] = letterWidth;
            for (int j = first + 1; j < end; j++)
                if (IsLetter(text[j])) _widths[j] = letterWidth;
        }
    }

    static bool IsLetter(char c) => c != '\n' && !char.IsLowSurrogate(c) && !IsMark(c);
}

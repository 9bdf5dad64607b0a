using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Text;

/// <summary>A stretch of text that was shaped at once.</summary>
struct TextRun
{
    /// <summary>Null where a picture stands.</summary>
    public FontFile? font;
    public GlyphStyle look;
    public byte level;
    public int start, end, firstGlyph, endGlyph;
    /// <summary>Times the text's size.</summary>
    public float size;
}

/// <summary>
/// A line from its first character to behind its last one.
/// Lengths are parts of the text's size; y goes down from the top of the text.
/// </summary>
struct TextLine
{
    public int start, end, firstRun;
    /// <summary>Where the blanks at its end begin.</summary>
    public int shown;
    public byte level;
    /// <summary>Without those blanks.</summary>
    public float width;
    public float ascent, descent, baseline;
    /// <summary>From the left edge of the text.</summary>
    public float left;
}

/// <summary>
/// The part of a run that stands in one line, in its place: x from the left edge, y down from the top to the line that letters stand on.
/// </summary>
struct TextPiece
{
    public int run, start, end;
    public byte level;
    /// <summary>The end of a line, where there is nothing to see.</summary>
    public bool isBlank;
    public float x, y;
}

/// <summary>
/// A text with its tags taken out, made into glyphs, broken into lines and put in order.
/// Shaping doesn't depend on size or width, so both may change without it. All lengths are parts of the text's size.
/// </summary>
sealed partial class TextLayout
{
    public readonly Markup markup = new();

    /// <summary>Where each paragraph ends, and its level.</summary>
    readonly List<(int end, byte level)> _paragraphs = [];
    readonly List<TextRun> _runs = [];
    readonly List<ShapedGlyph> _glyphs = [];
    readonly List<TextLine> _lines = [];
    /// <summary>In the order in which they are seen, from the first line on.</summary>
    readonly List<TextPiece> _pieces = [];
    /// <summary>
    /// A place for each character: how wide it is, where it stands in its line, how deep it lies in text of the other direction.
    /// </summary>
    float[] _widths = [], _lefts = [];
    byte[] _levels = [];
    /// <summary>Whether a line may begin there.</summary>
    bool[] _breaks = [];
    bool _isShaped, _knowsBreaks;
    /// <summary>Says how high lines are.</summary>
    FontFile? _font;

    /// <summary>Of characters without tags.</summary>
    public int length { get; private set; }
    public ReadOnlySpan<TextRun> runs => CollectionsMarshal.AsSpan(_runs);
    public ReadOnlySpan<TextLine> lines => CollectionsMarshal.AsSpan(_lines);
    public ReadOnlySpan<TextPiece> pieces => CollectionsMarshal.AsSpan(_pieces);
    public ReadOnlySpan<float> widths => _widths.AsSpan(0, length);
    /// <summary>Of each character from the left edge of the text.</summary>
    public ReadOnlySpan<float> lefts => _lefts.AsSpan(0, length);
    public ReadOnlySpan<byte> levels => _levels.AsSpan(0, length);

    /// <summary>Of the broken text.</summary>
    public float width { get; private set; }
    public float height { get; private set; }

    public ref readonly TextStyle StyleOf(int character) => ref CollectionsMarshal.AsSpan(markup.styles)[markup.styleOf[character]];

    /// <summary>The line that holds a character, or the last one.</summary>
    public int LineOf(int character)
    {
        int line = 0;
        while (line + 1 < _lines.Count && _lines[line + 1].start <= character) line++;
        return line;
    }
}

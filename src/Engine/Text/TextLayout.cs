using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Text;

/// <summary>A part of the text that can be shaped in one go, because its font, script, direction and size are the same.</summary>
struct TextRun
{
    /// <summary>Null for sprites.</summary>
    public FontFile? font;
    public GlyphStyle look;
    public byte level;
    public int start, end, firstGlyph, endGlyph;
    /// <summary>Relative to the text's font size.</summary>
    public float size;
}

/// <summary>
/// A line of text; the end is the index after its last character.
/// Lengths are relative to the text's font size, and y points down from the top of the text.
/// </summary>
struct TextLine
{
    public int start, end, firstRun;
    /// <summary>Index at which the blanks at the end of the line begin.</summary>
    public int shown;
    public byte level;
    /// <summary>Doesn't include the blanks at the end.</summary>
    public float width;
    public float ascent, descent, baseline;
    /// <summary>Distance from the left edge of the text's area to the left edge of the line.</summary>
    public float left;
}

/// <summary>A part of a text run that is on one line.</summary>
struct TextPiece
{
    public int run, start, end;
    public byte level;
    /// <summary>Whether the piece contains only the blanks at the end of a line, for which no glyphs are drawn.</summary>
    public bool isBlank;
    /// <summary>Distances from the left edge of the text's area to the piece, and from the top of the text down to the baseline.</summary>
    public float x, y;
}

/// <summary>
/// A text without its tags, converted to glyphs, broken into lines and positioned.
/// All lengths are relative to the text's font size, so an automatic font size can be found without shaping the text again.
/// </summary>
sealed partial class TextLayout
{
    public readonly Markup markup = new();

    /// <summary>End and embedding level of each paragraph.</summary>
    readonly List<(int end, byte level)> _paragraphs = [];
    readonly List<TextRun> _runs = [];
    readonly List<ShapedGlyph> _glyphs = [];
    readonly List<TextLine> _lines = [];
    /// <summary>The pieces in the order in which they are seen: line by line, from left to right.</summary>
    readonly List<TextPiece> _pieces = [];
    /// <summary>The width, the left edge and the embedding level (see <see cref="Bidi"/>) of each character.</summary>
    float[] _widths = [], _lefts = [];
    byte[] _levels = [];
    /// <summary>For each character whether a line may start with it.</summary>
    bool[] _breaks = [];
    bool _isShaped, _knowsBreaks;
    /// <summary>The text's main font. All lines use its ascent and descent, even if they contain other fonts.</summary>
    FontFile? _font;

    /// <summary>Number of characters, not counting tags.</summary>
    public int length { get; private set; }
    public ReadOnlySpan<TextRun> runs => CollectionsMarshal.AsSpan(_runs);
    public ReadOnlySpan<TextLine> lines => CollectionsMarshal.AsSpan(_lines);
    public ReadOnlySpan<TextPiece> pieces => CollectionsMarshal.AsSpan(_pieces);
    public ReadOnlySpan<float> widths => _widths.AsSpan(0, length);
    /// <summary>The left edge of each character, measured from the left edge of the text's area.</summary>
    public ReadOnlySpan<float> lefts => _lefts.AsSpan(0, length);
    public ReadOnlySpan<byte> levels => _levels.AsSpan(0, length);

    /// <summary>Size of the text with its current line breaks.</summary>
    public float width { get; private set; }
    public float height { get; private set; }

    public ref readonly TextStyle StyleOf(int character) => ref CollectionsMarshal.AsSpan(markup.styles)[markup.styleOf[character]];

    /// <summary>
    /// Returns the index of the line that contains a character, or of the last line if the character is after the end of the text.
    /// </summary>
    public int LineOf(int character)
    {
        int line = 0;
        while (line + 1 < _lines.Count && _lines[line + 1].start <= character) line++;
        return line;
    }
}

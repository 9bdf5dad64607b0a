using System;
using System.Collections.Generic;
using System.IO;
using System.Runtime.InteropServices;
using HarfBuzzSharp;
using SkiaSharp;
using Buffer = HarfBuzzSharp.Buffer;

namespace Engine;

/// <summary>A glyph and its offset from the pen position. Lengths are fractions of the font size, and y points up.</summary>
public struct ShapedGlyph
{
    public int glyph;
    /// <summary>The first character that the glyph represents, as an index into the text.</summary>
    public int character;
    public float advance, x, y;
}

/// <summary>Finds the glyphs of characters, and shapes runs of text. Lengths are fractions of the font size.</summary>
public sealed class FontFile
{
    const int EM = 1 << 14;

    static readonly UnicodeFunctions s_unicode = UnicodeFunctions.Default;
    /// <summary>The scripts (writing systems) found so far.</summary>
    static readonly List<Script> s_scripts = [Script.Common];
    /// <summary>For each 16-bit character, the index of its script in <see cref="s_scripts"/> plus 1; 0 if not known yet.</summary>
    static readonly byte[] s_scriptOf = new byte[0x10000];
    static readonly Language s_language = new("en");
    /// <summary>Shared by all fonts, because text is shaped only on the main thread.</summary>
    static readonly Buffer s_buffer = new();
    static int s_lastNumber;

    // Freed by the garbage collector, because nothing else knows when the last text with this font is gone.
    readonly SKData _data;
    readonly Blob _blob;
    readonly Font _font;

    internal readonly SKTypeface typeface;
    /// <summary>Unique for each opened file.</summary>
    public readonly int number = ++s_lastNumber;

    public float ascent { get; }
    /// <summary>How far letters reach below the baseline; positive.</summary>
    public float descent { get; }
    public float lineGap { get; }
    public float underlineOffset { get; }
    public float underlineWidth { get; }

    public FontFile(byte[] file)
    {
        _data = SKData.CreateCopy(file);
        typeface = SKTypeface.FromData(_data) ?? throw new InvalidDataException("The file isn't a readable font");
        _blob = new Blob(_data.Data, (int)_data.Size, MemoryMode.ReadOnly);
        using var face = new Face(_blob, 0);
        _font = new Font(face);
        _font.SetFunctionsOpenType();
        _font.SetScale(EM, EM);
        using var plain = new SKFont(typeface, 1000);
        SKFontMetrics metrics = plain.Metrics;
        ascent = -metrics.Ascent / 1000;
        descent = metrics.Descent / 1000;
        lineGap = metrics.Leading / 1000;
        underlineOffset = -(metrics.UnderlinePosition ?? 100) / 1000;
        underlineWidth = (metrics.UnderlineThickness ?? 50) / 1000;
    }

    /// <summary>Returns the glyph of a character; 0 if the font doesn't have it.</summary>
    public int GlyphOf(int codepoint) => _font.TryGetNominalGlyph((uint)codepoint, out uint glyph) ? (int)glyph : 0;

    /// <summary>Returns the number of a character's script (writing system); 0 for characters that several scripts use.</summary>
    public static int ScriptOf(int codepoint)
    {
        if (codepoint >= s_scriptOf.Length) return FindScript(codepoint);
        ref byte known = ref s_scriptOf[codepoint];
        if (known == 0) known = (byte)(FindScript(codepoint) + 1);
        return known - 1;
    }

    static int FindScript(int codepoint)
    {
        Script script = s_unicode.GetScript((uint)codepoint);
        if (script == Script.Inherited) return 0;
        int number = s_scripts.IndexOf(script);
        if (number >= 0) return number;
        s_scripts.Add(script); // script indices fit into a byte, because Unicode has fewer than 200 scripts
        return s_scripts.Count - 1;
    }

    /// <summary>
    /// Adds the glyphs of a part of the text to the target, from left to right. The part must have a single script and direction.
    /// </summary>
    /// <param name="text">The whole text, because letters can join across the ends of the part.</param>
    public void Shape(ReadOnlySpan<char> text, int start, int length, bool isRightToLeft, List<ShapedGlyph> target)
    {
        Buffer buffer = s_buffer;
        buffer.ClearContents();
        buffer.AddUtf16(text, start, length);
        buffer.Direction = isRightToLeft ? Direction.RightToLeft : Direction.LeftToRight;
        buffer.Language = s_language; // otherwise the result would depend on the machine's language
        buffer.GuessSegmentProperties();
        _font.Shape(buffer);
        ReadOnlySpan<GlyphInfo> glyphs = buffer.GetGlyphInfoSpan();
        ReadOnlySpan<GlyphPosition> positions = buffer.GetGlyphPositionSpan();
        int first = target.Count;
        CollectionsMarshal.SetCount(target, first + glyphs.Length);
        Span<ShapedGlyph> shaped = CollectionsMarshal.AsSpan(target)[first..];
        for (int i = 0; i < glyphs.Length; i++)
            shaped[i] = new ShapedGlyph
            {
                glyph = (int)glyphs[i].Codepoint, character = (int)glyphs[i].Cluster,
                advance = positions[i].XAdvance * (1f / EM), x = positions[i].XOffset * (1f / EM), y = positions[i].YOffset * (1f / EM),
            };
    }
}

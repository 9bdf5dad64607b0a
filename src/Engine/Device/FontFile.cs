using System;
using System.Collections.Generic;
using System.IO;
using System.Runtime.InteropServices;
using HarfBuzzSharp;
using SkiaSharp;
using Buffer = HarfBuzzSharp.Buffer;

namespace Engine;

/// <summary>A glyph in its place behind the one before. Lengths are parts of the font's size, y goes up.</summary>
public struct ShapedGlyph
{
    public int glyph;
    /// <summary>The first character that it stands for, counted from the start of the text.</summary>
    public int character;
    public float advance, x, y;
}

/// <summary>
/// An open font file: finds the glyphs of characters and puts those of a run of text together. Lengths are parts of the font's size.
/// Its memory is free when no text shows the font any more, which only the collector knows.
/// </summary>
public sealed class FontFile
{
    const int EM = 1 << 14;

    static readonly UnicodeFunctions s_unicode = UnicodeFunctions.Default;
    /// <summary>Scripts that were met, and for each character of the first plane the number of its script there plus 1.</summary>
    static readonly List<Script> s_scripts = [Script.Common];
    static readonly byte[] s_scriptOf = new byte[0x10000];
    static readonly Language s_language = new("en");
    /// <summary>One for all: text is shaped on the main thread.</summary>
    static readonly Buffer s_buffer = new();
    static int s_lastNumber;

    readonly SKData _data;
    readonly Blob _blob;
    readonly Font _font;

    internal readonly SKTypeface typeface;
    /// <summary>Another one for each file that was opened.</summary>
    public readonly int number = ++s_lastNumber;

    public float ascent { get; }
    /// <summary>How far letters reach below the line; positive.</summary>
    public float descent { get; }
    public float lineGap { get; }
    public float underlineOffset { get; }
    public float underlineWidth { get; }

    public FontFile(byte[] file)
    {
        _data = SKData.CreateCopy(file);
        typeface = SKTypeface.FromData(_data) ?? throw new InvalidDataException("The file is no font that can be read");
        _blob = new Blob(_data.Data, (int)_data.Size, MemoryMode.ReadOnly);
        using var face = new Face(_blob, 0);
        _font = new Font(face);
        _font.SetFunctionsOpenType();
        _font.SetScale(EM, EM);
        using var plain = new SKFont(typeface, 1000);
        SKFontMetrics metrics = plain.Metrics;
        (ascent, descent, lineGap) = (-metrics.Ascent / 1000, metrics.Descent / 1000, metrics.Leading / 1000);
        (underlineOffset, underlineWidth) = (-(metrics.UnderlinePosition ?? 100) / 1000, (metrics.UnderlineThickness ?? 50) / 1000);
    }

    /// <summary>0 when the font doesn't know the character.</summary>
    public int GlyphOf(int codepoint) => _font.TryGetNominalGlyph((uint)codepoint, out uint glyph) ? (int)glyph : 0;

    /// <summary>The number of a character's script; 0 for characters that go with any.</summary>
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
        s_scripts.Add(script); // Unicode has fewer than 200
        return s_scripts.Count - 1;
    }

    /// <summary>
    /// Adds the glyphs of a stretch of one script and direction, from left to right.
    /// What stands around it decides how letters join.
    /// </summary>
    public void Shape(ReadOnlySpan<char> text, int start, int length, bool isRightToLeft, List<ShapedGlyph> target)
    {
        Buffer buffer = s_buffer;
        buffer.ClearContents();
        buffer.AddUtf16(text, start, length);
        buffer.Direction = isRightToLeft ? Direction.RightToLeft : Direction.LeftToRight;
        buffer.Language = s_language; // else the machine's own
        buffer.GuessSegmentProperties();
        _font.Shape(buffer);
        ReadOnlySpan<GlyphInfo> glyphs = buffer.GetGlyphInfoSpan();
        ReadOnlySpan<GlyphPosition> places = buffer.GetGlyphPositionSpan();
        int first = target.Count;
        CollectionsMarshal.SetCount(target, first + glyphs.Length);
        Span<ShapedGlyph> shaped = CollectionsMarshal.AsSpan(target)[first..];
        for (int i = 0; i < glyphs.Length; i++)
            shaped[i] = new ShapedGlyph
            {
                glyph = (int)glyphs[i].Codepoint, character = (int)glyphs[i].Cluster,
                advance = places[i].XAdvance * (1f / EM), x = places[i].XOffset * (1f / EM), y = places[i].YOffset * (1f / EM),
            };
    }
}

using System;
using Engine;

namespace Text;

[Flags]
public enum FontStyle : byte { Normal = 0, Bold = 1, Italic = 2, Underline = 4, Strikethrough = 8 }

/// <summary>What tags make of a stretch of text.</summary>
struct TextStyle
{
    public FontStyle font;
    /// <summary>Whether its red, green and blue stand for the text's own; the alphas always multiply.</summary>
    public bool hasColor;
    public Color32 color;
    /// <summary>Times the text's size.</summary>
    public float size;
    /// <summary>Number of the link, or -1.</summary>
    public short link;
    /// <summary>Number of the picture that stands here, or -1.</summary>
    public short sprite;

    public const FontStyle LINES = FontStyle.Underline | FontStyle.Strikethrough;
    public static readonly TextStyle PLAIN = new() { size = 1, link = -1, sprite = -1, color = new Color32(255, 255, 255, 255) };

    public readonly GlyphStyle look => (GlyphStyle)((int)font & 3);
}

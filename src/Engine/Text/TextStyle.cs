using System;
using Engine;

namespace Text;

[Flags]
public enum FontStyle : byte { Normal = 0, Bold = 1, Italic = 2, Underline = 4, Strikethrough = 8 }

/// <summary>The style of a part of the text. Tags can change it.</summary>
struct TextStyle
{
    public FontStyle font;
    /// <summary>Whether a colour tag has set red, green and blue. If not, only the alpha of <see cref="color"/> is valid.</summary>
    public bool hasColor;
    public Color32 color;
    /// <summary>Relative to the text's font size.</summary>
    public float size;
    /// <summary>Index of the link, or -1.</summary>
    public short link;
    /// <summary>Index of the sprite that is shown here, or -1.</summary>
    public short sprite;

    public const FontStyle LINES = FontStyle.Underline | FontStyle.Strikethrough;
    public static readonly TextStyle PLAIN = new() { size = 1, link = -1, sprite = -1, color = new Color32(255, 255, 255, 255) };

    public readonly GlyphStyle look => (GlyphStyle)((int)font & 3);
}

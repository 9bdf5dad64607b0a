using System;
using System.Collections.Generic;
using System.Globalization;
using System.Runtime.InteropServices;
using Engine;

namespace Text;

/// <summary>
/// Separates the tags from a text. Without an end tag, a tag applies to the rest of the text. Invalid tags are shown as text.
/// <code>
/// b, i, u, s                             bold, italic, underlined, struck through
/// color=#RRGGBB, #RRGGBB, color=red      colour
/// alpha=#AA                              opacity
/// size=30, size=+4, size=-4, size=80%    font size
/// link="id"                              link
/// sprite=3, sprite="name"                sprite, by its index or name
/// br                                     line break
/// noparse                                shows tags as text, up to its end tag
/// </code>
/// </summary>
sealed class Markup
{
    enum Tag { None, Bold, Italic, Underline, Strikethrough, Color, Alpha, Size, Link }

    /// <summary>Maximum length of a tag. Links need this much, because they can contain whole web addresses.</summary>
    const int LONGEST_TAG = 2048;
    /// <summary>Stands for a sprite in the text without tags.</summary>
    public const char SPRITE = '\uFFFC';

    static readonly (string name, Color32 color)[] s_colors =
    [
        ("black", new(0, 0, 0, 255)), ("white", new(255, 255, 255, 255)),
        ("red", new(255, 0, 0, 255)), ("green", new(0, 128, 0, 255)), ("blue", new(0, 0, 255, 255)),
        ("yellow", new(255, 235, 4, 255)), ("orange", new(255, 128, 0, 255)),
        ("purple", new(160, 32, 240, 255)), ("grey", new(128, 128, 128, 255)),
    ];

    readonly List<(Tag tag, TextStyle before)> _open = [];

    public readonly List<char> characters = [];
    /// <summary>For each character the index of its style in <see cref="styles"/>.</summary>
    public readonly List<ushort> styleOf = [];
    public readonly List<TextStyle> styles = [];
    public readonly List<string> links = [];

    public ReadOnlySpan<char> plain => CollectionsMarshal.AsSpan(characters);
    public ReadOnlySpan<ushort> styleNumbers => CollectionsMarshal.AsSpan(styleOf);

    /// <summary>Whether any of the styles underlines its text or strikes it through.</summary>
    public bool hasLines
    {
        get
        {
            foreach (ref readonly TextStyle style in CollectionsMarshal.AsSpan(styles))
                if ((style.font & TextStyle.LINES) != 0) return true;
            return false;
        }
    }

    /// <param name="fontSize">Font size of text outside of size tags. The sizes in <see cref="styles"/> are multiples of it.</param>
    public void Read(ReadOnlySpan<char> text, bool hasTags, float fontSize, FontStyle style, SpriteAsset? sprites)
    {
        characters.Clear();
        styleOf.Clear();
        styles.Clear();
        links.Clear();
        _open.Clear();
        styles.Add(TextStyle.PLAIN with { font = style });
        while (text.Length > 0)
        {
            int next = hasTags ? text.IndexOf('<') : -1;
            if (next < 0) next = text.Length;
            Add(text[..next]);
            text = text[next..];
            if (text.Length == 0) return;
            int end = text[..Math.Min(text.Length, LONGEST_TAG)].IndexOf('>');
            ReadOnlySpan<char> tag = end < 0 ? default : text[1..end];
            if (tag.SequenceEqual("noparse"))
            {
                text = text[(end + 1)..];
                int stop = text.IndexOf("</noparse>");
                Add(stop < 0 ? text : text[..stop]);
                text = stop < 0 ? default : text[(stop + "</noparse>".Length)..];
            }
            else if (end > 0 && Apply(tag, fontSize, sprites)) text = text[(end + 1)..];
            else
            {
                Add(text[..1]);
                text = text[1..];
            }
        }
    }

    void Add(ReadOnlySpan<char> text)
    {
        if (text.Length == 0) return;
        int first = characters.Count;
        CollectionsMarshal.SetCount(characters, first + text.Length);
        text.CopyTo(CollectionsMarshal.AsSpan(characters)[first..]);
        CollectionsMarshal.SetCount(styleOf, first + text.Length);
        CollectionsMarshal.AsSpan(styleOf)[first..].Fill((ushort)(styles.Count - 1));
    }

    /// <summary>Applies a tag. Returns false if it isn't valid.</summary>
    bool Apply(ReadOnlySpan<char> tag, float fontSize, SpriteAsset? sprites)
    {
        if (tag.Length == 0) return false;
        if (tag[0] == '/') return Close(KindOf(tag[1..]));
        if (tag[0] == '#') return TryReadColor(tag, out Color32 own) && Open(Tag.Color, styles[^1] with { hasColor = true, color = own });
        int equals = tag.IndexOf('=');
        ReadOnlySpan<char> name = equals < 0 ? tag : tag[..equals], value = equals < 0 ? default : tag[(equals + 1)..].Trim('"');
        if (name.SequenceEqual("br"))
        {
            Add("\n");
            return true;
        }
        TextStyle style = styles[^1];
        if (name.StartsWith("sprite")) return AddSprite(name, value, style, sprites);
        Tag kind = KindOf(name);
        switch (kind)
        {
            case Tag.Bold or Tag.Italic or Tag.Underline or Tag.Strikethrough: style.font |= FontStyleOf(kind); break;
            case Tag.Color when TryReadColor(value, out Color32 color):
                style.hasColor = true;
                style.color = color;
                break;
            case Tag.Alpha when value is ['#', _, _] && byte.TryParse(value[1..], NumberStyles.HexNumber, null, out byte alpha):
                style.color.a = alpha;
                break;
            case Tag.Size when TryReadSize(value, fontSize, out float size): style.size = size; break;
            case Tag.Link:
                style.link = (short)Math.Min(links.Count, short.MaxValue);
                links.Add(value.ToString());
                break;
            default: return false;
        }
        return Open(kind, style);
    }

    bool Open(Tag tag, TextStyle style)
    {
        _open.Add((tag, styles[^1]));
        return Use(style);
    }

    /// <summary>
    /// Applies an end tag: restores the property that the last open tag of this kind has changed, and keeps the others.
    /// Colour and alpha are one property.
    /// </summary>
    bool Close(Tag tag)
    {
        if (tag == Tag.None) return false;
        for (int i = _open.Count - 1; i >= 0; i--)
        {
            if (_open[i].tag != tag) continue;
            TextStyle before = _open[i].before, style = styles[^1];
            _open.RemoveAt(i);
            FontStyle changed = FontStyleOf(tag);
            style.font = style.font & ~changed | before.font & changed;
            if (tag is Tag.Color or Tag.Alpha)
            {
                style.hasColor = before.hasColor;
                style.color = before.color;
            }
            if (tag == Tag.Size) style.size = before.size;
            if (tag == Tag.Link) style.link = before.link;
            return Use(style);
        }
        return true; // an end tag without a start tag isn't shown either
    }

    bool Use(in TextStyle style)
    {
        if (styles.Count < ushort.MaxValue) styles.Add(style);
        return true;
    }

    bool AddSprite(ReadOnlySpan<char> name, ReadOnlySpan<char> value, TextStyle style, SpriteAsset? sprites)
    {
        if (sprites == null) return false;
        // Valid forms: sprite=3, sprite="name", sprite name="name", sprite index=3.
        if (!name.SequenceEqual("sprite") && !name.SequenceEqual("sprite name") && !name.SequenceEqual("sprite index")) return false;
        int number = int.TryParse(value, out int index) ? index : sprites.IndexOf(value);
        if (sprites.Get(number) is null) return false;
        Use(style with { sprite = (short)number });
        Add([SPRITE]);
        return Use(style);
    }

    static FontStyle FontStyleOf(Tag tag) => tag switch
    {
        Tag.Bold => FontStyle.Bold, Tag.Italic => FontStyle.Italic,
        Tag.Underline => FontStyle.Underline, Tag.Strikethrough => FontStyle.Strikethrough, _ => FontStyle.Normal,
    };

    static Tag KindOf(ReadOnlySpan<char> name) => name switch
    {
        "b" => Tag.Bold, "i" => Tag.Italic, "u" => Tag.Underline, "s" => Tag.Strikethrough,
        "color" => Tag.Color, "alpha" => Tag.Alpha, "size" => Tag.Size, "link" => Tag.Link,
        _ => Tag.None,
    };

    static bool TryReadColor(ReadOnlySpan<char> value, out Color32 color)
    {
        color = new Color32(255, 255, 255, 255);
        if (value.Length == 0) return false;
        if (value[0] != '#')
        {
            foreach ((string name, Color32 known) in s_colors)
                if (value.Equals(name, StringComparison.OrdinalIgnoreCase))
                {
                    color = known;
                    return true;
                }
            return false;
        }
        value = value[1..];
        if (!uint.TryParse(value, NumberStyles.AllowHexSpecifier, null, out uint number)) return false;
        static byte Twice(uint digit) => (byte)((digit & 15) * 17);
        switch (value.Length)
        {
            case 3: color = new Color32(Twice(number >> 8), Twice(number >> 4), Twice(number), 255); return true;
            case 4: color = new Color32(Twice(number >> 12), Twice(number >> 8), Twice(number >> 4), Twice(number)); return true;
            case 6: color = new Color32((byte)(number >> 16), (byte)(number >> 8), (byte)number, 255); return true;
            case 8: color = new Color32((byte)(number >> 24), (byte)(number >> 16), (byte)(number >> 8), (byte)number); return true;
            default: return false;
        }
    }

    static bool TryReadSize(ReadOnlySpan<char> value, float fontSize, out float size)
    {
        size = 1;
        if (value.Length == 0) return false;
        bool isPart = value[^1] == '%', isMore = value[0] is '+' or '-';
        if (!float.TryParse(isPart ? value[..^1] : value, NumberStyles.Float, CultureInfo.InvariantCulture, out float number)) return false;
        size = Math.Clamp(isPart ? number / 100 : isMore ? 1 + number / fontSize : number / fontSize, 0.01f, 100);
        return float.IsFinite(size);
    }
}

using System;
using Engine;

namespace Text;

// Positions of characters, carets and links. Unless noted otherwise, coordinates are in the text's local space.
// Character indices don't count tags.
public abstract partial class RichText
{
    /// <summary>Doesn't include tags; a sprite counts as one character.</summary>
    public int characterCount => Shape() ? layout.length : 0;
    public int lineCount => LayOut() ? layout.lines.Length : 0;

    /// <summary>How far the text is moved within its rectangle. Used to scroll text that is larger than the rectangle.</summary>
    internal Vector2 offset
    {
        get => _offset;
        set
        {
            if (_offset == value) return;
            _offset = value;
            MarkVerticesDirty();
        }
    }

    Vector2 _offset;

    /// <summary>The point that all positions in the layout are relative to. The layout's y points down from here.</summary>
    internal Vector2 origin
    {
        get
        {
            Rect space = area;
            float height = layout.height * fontSize;
            float top = ((int)alignment / 3) switch { 0 => space.yMax, 1 => space.center.y + height / 2, _ => space.y + height };
            return new Vector2(space.x, top) + _offset;
        }
    }

    /// <summary>
    /// Finds the rectangle of a character, which is as high as the whole line. Returns false if there is no such character or no font.
    /// </summary>
    public bool TryGetCharacterRect(int character, out Rect rect)
    {
        rect = default;
        if (!LayOut() || (uint)character >= (uint)layout.length) return false;
        TextLine line = layout.lines[layout.LineOf(character)];
        Vector2 corner = origin;
        float size = fontSize, bottom = corner.y - (line.baseline + line.descent) * size;
        rect = new Rect(corner.x + layout.lefts[character] * size, bottom,
            layout.widths[character] * size, (line.ascent + line.descent) * size);
        return true;
    }

    /// <summary>
    /// Returns the rectangle of the caret before a character, or at the end of the text if the index is the text's length.
    /// Its width is 0.
    /// </summary>
    internal Rect CaretAt(int character)
    {
        if (font is null || !LayOut()) return new Rect(area.x, area.yMax - givenSize, 0, givenSize);
        if (layout.length == 0) return EmptyCaret();
        bool isBehind = character >= layout.length, isBelow = isBehind && layout.markup.plain[^1] == '\n';
        int beside = Math.Clamp(isBehind ? layout.length - 1 : character, 0, layout.length - 1);
        if (isBelow)
        {
            TextLine last = layout.lines[^1];
            return CaretIn(last, last.left);
        }
        TryGetCharacterRect(beside, out Rect rect);
        bool isBackwards = (layout.levels[beside] & 1) != 0;
        return new Rect(isBehind != isBackwards ? rect.xMax : rect.x, rect.y, 0, rect.height);
    }

    /// <summary>
    /// Returns the caret position nearest to a point: the index of the character after the caret, or the text's length if there is none.
    /// </summary>
    internal int CaretNear(Vector2 point)
    {
        if (!LayOut() || layout.length == 0) return 0;
        Vector2 relative = (point - origin) / fontSize;
        int number = 0;
        while (number + 1 < layout.lines.Length && -relative.y > layout.lines[number].baseline + layout.lines[number].descent) number++;
        TextLine line = layout.lines[number];
        int best = line.start;
        float nearest = float.MaxValue;
        for (int i = line.start; i < line.end; i++)
        {
            if (layout.widths[i] == 0 && layout.markup.plain[i] != '\n') continue;
            bool isBackwards = (layout.levels[i] & 1) != 0;
            float before = isBackwards ? layout.lefts[i] + layout.widths[i] : layout.lefts[i];
            float behind = isBackwards ? layout.lefts[i] : layout.lefts[i] + layout.widths[i];
            if (MathF.Abs(relative.x - before) < nearest)
            {
                nearest = MathF.Abs(relative.x - before);
                best = i;
            }
            // The position after the last character of a line belongs to the next line, unless the text ends here.
            if ((i + 1 < line.end || i + 1 == layout.length && layout.markup.plain[i] != '\n') && MathF.Abs(relative.x - behind) < nearest)
            {
                nearest = MathF.Abs(relative.x - behind);
                best = NextCaret(i);
            }
        }
        return best;
    }

    /// <summary>Returns the position of a caret after it has moved down by a number of lines, or up if the number is negative.</summary>
    internal int CaretLinesBelow(int character, int lines)
    {
        Rect caret = CaretAt(character);
        return CaretNear(new Vector2(caret.x, caret.center.y - lines * caret.height));
    }

    /// <summary>Size of the laid out text.</summary>
    internal Vector2 contentSize => LayOut() ? new Vector2(layout.width, layout.height) * fontSize : Vector2.zero;

    /// <summary>Returns the index of the link at a point on the screen, or -1.</summary>
    /// <param name="camera">Null for a canvas that is drawn directly on the screen.</param>
    public int FindLink(Vector2 screenPoint, Camera? camera)
    {
        if (!LayOut() || layout.markup.links.Count == 0) return -1;
        if (!RectTransformUtility.ScreenPointToLocalPointInRectangle(rectTransform, screenPoint, camera, out Vector2 point)) return -1;
        for (int i = 0; i < Math.Min(layout.length, _maxVisibleCharacters); i++)
            if (layout.StyleOf(i).link is >= 0 and var link && TryGetCharacterRect(i, out Rect rect) && rect.Contains(point)) return link;
        return -1;
    }

    /// <summary>Returns the id in a link's tag: "x" for link="x".</summary>
    public string GetLinkId(int link) => Shape() && (uint)link < (uint)layout.markup.links.Count
        ? layout.markup.links[link]
        : throw new ArgumentOutOfRangeException(nameof(link), $"The text has no link {link}");

    int NextCaret(int character)
    {
        for (character++; character < layout.length && layout.widths[character] == 0 && layout.markup.plain[character] != '\n';)
            character++;
        return character;
    }

    Rect EmptyCaret()
    {
        FontFile file = font!.file;
        float height = (file.ascent + file.descent) * givenSize, side = (int)alignment % 3 * 0.5f;
        Rect space = area;
        float y = ((int)alignment / 3) switch { 0 => space.yMax - height, 1 => space.center.y - height / 2, _ => space.y };
        return new Rect(space.x + space.width * side, y, 0, height);
    }

    Rect CaretIn(in TextLine line, float left)
    {
        Vector2 corner = origin;
        return new Rect(corner.x + left * fontSize, corner.y - (line.baseline + line.descent) * fontSize,
            0, (line.ascent + line.descent) * fontSize);
    }
}

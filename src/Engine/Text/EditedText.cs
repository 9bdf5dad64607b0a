using System;
using System.Globalization;

namespace Text;

/// <summary>
/// A text with a selection between an anchor and the caret.
/// Both are string indices, normally at the start of a grapheme cluster (what readers see as one character).
/// </summary>
sealed class EditedText
{
    string _text = "";
    int _anchor, _caret;

    public string text
    {
        get => _text;
        set
        {
            _text = value;
            anchor = _anchor;
            caret = _caret;
        }
    }

    public int anchor { get => _anchor; set => _anchor = ClusterStart(value); }
    public int caret { get => _caret; set => _caret = ClusterStart(value); }

    public int start => Math.Min(_anchor, _caret);
    public int end => Math.Max(_anchor, _caret);
    public string selected => _text[start..end];

    public void Select(int from, int to)
    {
        anchor = from;
        caret = to;
    }

    /// <summary>Replaces the selection by a text, or by as much of it as fits.</summary>
    /// <param name="limit">Maximum length of the whole text in grapheme clusters; 0 for no limit.</param>
    public void Insert(ReadOnlySpan<char> added, int limit)
    {
        int begin = start;
        string rest = string.Concat(_text.AsSpan(0, begin), _text.AsSpan(end));
        if (limit > 0) added = added[..OffsetOf(Math.Max(limit - CountOf(rest), 0), added)];
        _text = string.Concat(rest.AsSpan(0, begin), added, rest.AsSpan(begin));
        _anchor = _caret = ClusterStart(begin + added.Length);
    }

    /// <summary>Deletes the selection or, if there is none, the character or word beside the caret.</summary>
    public void Delete(bool forward, bool word)
    {
        if (_anchor == _caret) _caret = StepFrom(_caret, forward, word);
        Insert("", 0);
    }

    /// <param name="extends">Whether the anchor stays where it is, which extends the selection.</param>
    public void Move(bool forward, bool word, bool extends)
    {
        if (!extends && _anchor != _caret) _caret = forward ? end : start;
        else _caret = StepFrom(_caret, forward, word);
        if (!extends) _anchor = _caret;
    }

    public void MoveTo(int index, bool extends)
    {
        caret = index;
        if (!extends) _anchor = _caret;
    }

    public void SelectWord(int index)
    {
        index = Math.Clamp(index, 0, _text.Length);
        int from = index, to = index;
        while (from > 0 && IsWord(_text[from - 1])) from--;
        while (to < _text.Length && IsWord(_text[to])) to++;
        Select(from, to);
    }

    /// <summary>Returns the number of grapheme clusters in a text.</summary>
    public static int CountOf(ReadOnlySpan<char> text)
    {
        int count = 0;
        for (; text.Length > 0; count++) text = text[StringInfo.GetNextTextElementLength(text)..];
        return count;
    }

    /// <summary>Returns the index at which the given number of grapheme clusters ends.</summary>
    public static int OffsetOf(int count, ReadOnlySpan<char> text)
    {
        int index = 0;
        for (; count > 0 && index < text.Length; count--) index += StringInfo.GetNextTextElementLength(text[index..]);
        return index;
    }

    int StepFrom(int index, bool forward, bool word)
    {
        if (!word)
            return forward
                ? Math.Min(index + StringInfo.GetNextTextElementLength(_text.AsSpan(index)), _text.Length)
                : ClusterStart(index - 1);
        if (forward)
        {
            while (index < _text.Length && IsWord(_text[index])) index++;
            while (index < _text.Length && !IsWord(_text[index])) index++;
            return index;
        }
        while (index > 0 && !IsWord(_text[index - 1])) index--;
        while (index > 0 && IsWord(_text[index - 1])) index--;
        return index;
    }

    /// <summary>Returns the start of the grapheme cluster that contains an index.</summary>
    int ClusterStart(int index)
    {
        if (index <= 0) return 0;
        if (index >= _text.Length) return _text.Length;
        int known = _text.LastIndexOf('\n', index - 1) + 1;
        while (known < index)
        {
            int next = known + StringInfo.GetNextTextElementLength(_text.AsSpan(known));
            if (next > index) break;
            known = next;
        }
        return known;
    }

    static bool IsWord(char c) =>
        char.IsLetterOrDigit(c) || c == '_'
        || char.GetUnicodeCategory(c) is UnicodeCategory.NonSpacingMark or UnicodeCategory.Surrogate;
}

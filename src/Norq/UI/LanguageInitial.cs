using System;
using System.IO;

namespace Norq;

/// <summary>
/// The letter under which a name stands in an alphabetical list; that of a Chinese name is the first of its Mandarin reading.
/// </summary>
public static class LanguageInitial
{
    public const char DEFAULT_LETTER = '*';
    const char FIRST = '\u4E00';

    /// <summary>A letter for each character from <see cref="FIRST"/> on, or a blank. tools/unicode-tables.cs makes it.</summary>
    static readonly string s_initials = Read();

    public static char GetInitialFirstChar(string text)
    {
        ArgumentNullException.ThrowIfNull(text);
        if (text.Length == 0) return DEFAULT_LETTER;
        char first = text[0];
        if (char.IsAsciiLetter(first)) return char.ToUpperInvariant(first);
        bool isKnown = first >= FIRST && first - FIRST < s_initials.Length;
        return isKnown && s_initials[first - FIRST] is not ' ' and var initial ? initial : DEFAULT_LETTER;
    }

    static string Read()
    {
        using var file = new StreamReader(typeof(LanguageInitial).Assembly.GetManifestResourceStream("Pinyin.txt")!);
        return file.ReadToEnd();
    }
}

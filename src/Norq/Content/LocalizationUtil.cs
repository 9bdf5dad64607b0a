using System;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using System.IO;
using System.Text.RegularExpressions;

namespace Norq.Localization;

/// <summary>
/// Reads text tables, and converts placeholders in texts to .NET format items. A table has an index file ("nqi") with the keys, and one
/// file per language ("nqt") with the texts in the same order.
/// </summary>
public static partial class LocalizationUtil
{
    public const string PREFIX = "LC_";
    public const string Pattern = "%[1-9]+[$][cdeEfgGiouxXsdqs]", SimplePattern = "%[cdeEfgGiouxXsdqs]";
    public const string PatternIndex = "[1-9]+", PatternValue = "[cdeEfgGiouxXsdqs]";
    const char ENTRY = '\u0001', TEXT = '\u0002';

    /// <summary>
    /// Returns the texts by key, with <see cref="PREFIX"/> before each key. If a key occurs twice, its first text is used.
    /// </summary>
    /// <param name="indexName">The name that error messages use for the index file, which has the keys.</param>
    /// <param name="textName">The name that error messages use for the file with the texts.</param>
    public static Dictionary<string, string> GenerateLocalizationTable(
        byte[] index, byte[] text, string indexName = "The index", string textName = "The text table")
    {
        string[] keys = Read(index, null, indexName), texts = Read(text, keys.Length, textName);
        var table = new Dictionary<string, string>(keys.Length);
        for (int n = 0; n < keys.Length; n++) table.TryAdd(PREFIX + keys[n].Trim(), texts[n]);
        return table;
    }

    /// <summary>Reads a file of a text table: a 2-byte count, then the entries, each after its length in UTF-8 bytes.</summary>
    /// <param name="count">Number of entries to read; null to use the number stored in the file.</param>
    static string[] Read(byte[] table, int? count, string name)
    {
        var reader = new BinaryReader(new MemoryStream(table));
        var texts = new List<string>();
        try
        {
            int own = reader.ReadUInt16();
            while (texts.Count < (count ?? own)) texts.Add(reader.ReadString());
            return [.. texts];
        }
        catch (Exception error) when (error is IOException or FormatException)
        {
            throw new InvalidDataException($"{name} is damaged: only {texts.Count} texts can be read.", error);
        }
    }

    /// <summary>Returns the texts by key. If a key occurs twice, the last text is used.</summary>
    public static Dictionary<string, string> GenerateLocalizationCsvPatchTable(string text)
    {
        Dictionary<string, string> table = [];
        foreach (string entry in text.Split(ENTRY))
            if (entry.Split(TEXT) is [string key, string value, ..]) table[key] = value;
        return table;
    }

    /// <summary>Whether a text has placeholders: "%d", or "%2$s" for the second argument.</summary>
    public static bool HasPattern(string text) => Numbered().IsMatch(text) || Simple().IsMatch(text);

    /// <summary>
    /// Converts "%d of %s" to "{0:d} of {1:s}", and "%2$s" to "{1:s}". If there are unnumbered placeholders, numbered ones stay unchanged.
    /// </summary>
    public static bool TryGetFormatFromPattern(string text, [NotNullWhen(true)] out string? format)
    {
        format = null;
        if (Simple().IsMatch(text))
        {
            int count = 0;
            format = Simple().Replace(text, match => Item(count++, match.Value[1]));
        }
        else if (Numbered().IsMatch(text))
            format = Numbered().Replace(text, static match => Item(int.Parse(match.Value[1..^2]) - 1, match.Value[^1]));
        return format is not null;
    }

    static string Item(int index, char conversion) => $"{{{index}:{conversion}}}";

    [GeneratedRegex(Pattern)] private static partial Regex Numbered();
    [GeneratedRegex(SimplePattern)] private static partial Regex Simple();
}

using System;
using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.Localization;

namespace Norq.Pack;

/// <summary>
/// Packs text tables: texts/common.tsv has a column of keys and one for each language, named by its code, such as "en" or "pt-BR".
/// </summary>
static class Texts
{
    public const string TABLE = ".nqt.bytes";

    /// <summary>Returns the name of the index that belongs to a table: "common_text.nqi.bytes" for "common_text.en.nqt.bytes".</summary>
    public static string IndexOf(string table) => table[..(table.IndexOf('.') + 1)] + "nqi.bytes";

    public static void Add(Release release, string folder)
    {
        foreach (string path in Release.FilesIn(folder, "*"))
        {
            if (Path.GetExtension(path) != ".tsv") throw new InvalidDataException($"{path} isn't a table (.tsv).");
            foreach ((string kind, byte[] bytes) in Pack(path))
                release.Add($"{Path.GetFileNameWithoutExtension(path)}_text.{kind}.bytes", path, Release.Stamp(bytes));
        }
    }

    /// <summary>Returns a file with the table's keys ("nqi"), and for each language a file with its texts, such as "en.nqt".</summary>
    public static IEnumerable<(string kind, byte[] bytes)> Pack(string path)
    {
        var source = new SourceTable(path);
        yield return ("nqi", Pack(source, 0));
        for (int column = 1; column < source.Columns.Length; column++)
        {
            ReportMissing(source, column);
            ReportPlaceholders(source, column);
            // The language is in lower case, because the game requests the file by this name.
            yield return ($"{source.Columns[column].ToLowerInvariant()}.nqt", Pack(source, column));
        }
    }

    /// <summary>Reports missing translations, but doesn't fail. Players see nothing instead of these texts.</summary>
    static void ReportMissing(SourceTable source, int column)
    {
        List<SourceTable.Row> missing =
            source.Rows.FindAll(row => row.Cells[column] == "" && Array.Exists(row.Cells[1..], static text => text != ""));
        if (missing.Count == 0) return;
        string more = missing.Count > 1 ? $" and {missing.Count - 1} more" : "";
        Log.Error("Pack", source.Error(missing[0].Line, $"\"{source.Columns[column]}\" has no text for \"{missing[0].Cells[0]}\"{more}.").Message);
    }

    /// <summary>
    /// Reports texts that have a placeholder, such as %s, only in this language or only in the first one.
    /// The game might not display such a text.
    /// </summary>
    static void ReportPlaceholders(SourceTable source, int column)
    {
        foreach ((int line, string[] cells) in source.Rows)
            if (cells[1] != "" && cells[column] != "" && LocalizationUtil.HasPattern(cells[1]) != LocalizationUtil.HasPattern(cells[column]))
                Log.Error("Pack", source.Error(line,
                    $"only one of \"{source.Columns[1]}\" and \"{source.Columns[column]}\" has a placeholder, such as %s or the %o in 50%off.").Message);
    }

    static byte[] Pack(SourceTable source, int column)
    {
        if (source.Rows.Count > ushort.MaxValue)
            throw new InvalidDataException($"{source.Path}: {source.Rows.Count} texts are too many: a table holds {ushort.MaxValue}.");
        var stream = new MemoryStream();
        var writer = new BinaryWriter(stream);
        writer.Write((ushort)source.Rows.Count);
        var keys = new HashSet<string>();
        foreach ((int line, string[] cells) in source.Rows)
        {
            if (!keys.Add(cells[0].Trim())) throw source.Error(line, $"\"{cells[0]}\" already has a text.");
            writer.Write(cells[column]);
        }
        return stream.ToArray();
    }
}

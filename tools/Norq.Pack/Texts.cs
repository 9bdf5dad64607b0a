using System.Collections.Generic;
using System.IO;

namespace Norq.Pack;

/// <summary>Text tables: texts/common.tsv has a column of keys and one for each language, named by its code, as in "en" or "pt-BR".</summary>
static class Texts
{
    public const string TABLE = ".nqt.bytes";

    /// <summary>"common_text.en.nqt.bytes" goes with "common_text.nqi.bytes".</summary>
    public static string IndexOf(string table) => table[..(table.IndexOf('.') + 1)] + "nqi.bytes";

    public static void Add(Release release, string folder)
    {
        foreach (string path in Release.FilesIn(folder, "*"))
        {
            if (Path.GetExtension(path) != ".tsv") throw new InvalidDataException($"{path} is no table (.tsv).");
            foreach ((string kind, byte[] bytes) in Pack(path))
                release.Add($"{Path.GetFileNameWithoutExtension(path)}_text.{kind}.bytes", path, Release.Stamp(bytes));
        }
    }

    /// <summary>The index, "nqi", and a table for each language, as "en.nqt". The game asks for it in lower case.</summary>
    public static IEnumerable<(string kind, byte[] bytes)> Pack(string path)
    {
        var source = new SourceTable(path);
        yield return ("nqi", Pack(source, 0));
        for (int column = 1; column < source.Columns.Length; column++)
            yield return ($"{source.Columns[column].ToLowerInvariant()}.nqt", Pack(source, column));
    }

    static byte[] Pack(SourceTable source, int column)
    {
        if (source.Rows.Count > ushort.MaxValue)
            throw new InvalidDataException($"{source.Path}: {source.Rows.Count} texts are more than a table holds.");
        var stream = new MemoryStream();
        var writer = new BinaryWriter(stream);
        writer.Write((ushort)source.Rows.Count);
        var keys = new HashSet<string>();
        foreach ((int line, string[] cells) in source.Rows)
        {
            if (!keys.Add(cells[0].Trim())) throw source.Error(line, $"\"{cells[0]}\" has a text already.");
            writer.Write(cells[column]);
        }
        return stream.ToArray();
    }
}

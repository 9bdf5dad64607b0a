using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Text;

namespace Norq.Pack;

/// <summary>
/// A table in a text file. The first line has the columns' names, the others have the rows, and tabs separate the cells.
/// In a cell, \n is a line feed, \t a tab and \\ a backslash. The last columns may hold notes if they have no names.
/// </summary>
sealed class SourceTable
{
    public string Path { get; }
    public string[] Columns { get; }
    public List<Row> Rows { get; } = [];

    public readonly record struct Row(int Line, string[] Cells);

    public SourceTable(string path)
    {
        Path = path;
        string[] lines = ReadLines(path);
        Columns = lines.Length > 0 ? Array.ConvertAll(lines[0].TrimEnd('\t').Split('\t'), static name => Unquote(name).Trim())
            : throw new InvalidDataException($"{path}: the columns' names are missing.");
        foreach (string column in Columns)
            if (Columns.Count(other => NameOf(other) == NameOf(column)) > 1) throw Error(1, $"there are two columns \"{NameOf(column)}\".");
        int width = lines[0].Split('\t').Length;
        for (int n = 1; n < lines.Length; n++)
        {
            if (lines[n].Trim('\t').Length == 0) continue;
            string[] cells = Array.ConvertAll(lines[n].Split('\t'), static cell => Unescape(Unquote(cell)));
            // Removes notes in columns without names, and empty cells that spreadsheets add.
            while (cells.Length > Columns.Length && (cells.Length <= width || cells[^1] == "")) cells = cells[..^1];
            if (cells.Length != Columns.Length) throw Error(n + 1, $"{cells.Length} cells for {Columns.Length} columns.");
            Rows.Add(new Row(n + 1, cells));
        }
    }

    public InvalidDataException Error(int line, string message) => new($"{Path}:{line}: {message}");

    /// <summary>Returns a column's name without the type that may follow after a colon.</summary>
    static string NameOf(string column) => column.Split(':')[0];

    /// <summary>Throws if the file isn't UTF-8, because letters in another encoding would be lost without an error.</summary>
    static string[] ReadLines(string path)
    {
        try
        {
            return File.ReadAllLines(path, new UTF8Encoding(false, throwOnInvalidBytes: true));
        }
        catch (DecoderFallbackException)
        {
            throw new InvalidDataException($"{path} isn't stored as UTF-8.");
        }
    }

    /// <summary>
    /// Removes the quotes that spreadsheets add: <c>"the ""old"" map"</c> becomes <c>the "old" map</c>. Other cells stay unchanged.
    /// </summary>
    static string Unquote(string cell)
    {
        if (cell is not ['"', .. string inner, '"']) return cell;
        string[] parts = inner.Split("\"\"");
        return Array.Exists(parts, static part => part.Contains('"')) ? cell : string.Join('"', parts);
    }

    static string Unescape(string cell)
    {
        if (!cell.Contains('\\')) return cell;
        var text = new StringBuilder();
        for (int n = 0; n < cell.Length; n++)
            text.Append(cell[n] != '\\' || n + 1 == cell.Length ? cell[n] : cell[++n] switch { 'n' => '\n', 't' => '\t', char other => other });
        return text.ToString();
    }
}

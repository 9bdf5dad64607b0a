using System;
using System.Collections.Generic;
using System.Globalization;
using System.IO;
using System.Text.Unicode;
using Engine;
using Norq.Lua;

namespace Norq.Pack;

/// <summary>
/// Packs the Lua modules (.lua) and tables (.tsv) below scripts/. Scripts request both by path without extension, and both are encrypted.
/// </summary>
static class Scripts
{
    public const string FOLDER = "Scripts/";

    public static void Add(Release release, string folder)
    {
        foreach (string path in Release.FilesIn(folder, "*"))
        {
            byte[] bytes = Release.Stamp(Path.GetExtension(path) switch
            {
                ".lua" => ReadModule(path),
                ".tsv" => Pack(new SourceTable(path)),
                _ => throw new InvalidDataException($"{path} is neither a module (.lua) nor a table (.tsv)."),
            });
            string name = FOLDER + Release.NameOf(folder, path);
            Framework.CipherScript(name, bytes);
            release.Add(name, path, bytes);
        }
    }

    static byte[] ReadModule(string path)
    {
        byte[] script = SourceFile.ReadText(path);
        bool isPrecompiled = script.AsSpan().StartsWith("\eLua"u8);
        // This isn't fatal, because Lua accepts any bytes: perhaps only comments are affected, or strings with binary data.
        if (!isPrecompiled && !Utf8.IsValid(script))
            Log.Error("Pack", $"{path} isn't stored as UTF-8: players see wrong letters, for example in place of ö.");
        try
        {
            Context.CheckSyntax(script, "=");
        }
        catch (LuaException error)
        {
            throw new InvalidDataException(path + error.Message); // the message begins with the line, such as ":12: "
        }
        return script;
    }

    /// <summary>Packs a table. Its column names include a type: "name:str", "name:int" or "name:float".</summary>
    static byte[] Pack(SourceTable source)
    {
        var writer = new BinaryLuaTableWriter(Array.ConvertAll(source.Columns, column => Column(source, column)));
        var keys = new HashSet<object>();
        foreach ((int line, string[] cells) in source.Rows)
        {
            foreach (string cell in cells)
            {
                BinaryLuaTable.Token kind = writer.Kind;
                try
                {
                    Add(writer, cell);
                }
                catch (Exception error) when (error is FormatException or OverflowException or ArgumentException)
                {
                    throw source.Error(line, $"\"{cell}\" isn't a valid {kind} cell: {error.Message}");
                }
            }
            // Numbers are compared by value, not as text: 01 and 1 are the same key.
            object key = writer.Kind == BinaryLuaTable.Token.STR ? cells[0] : decimal.Parse(cells[0], CultureInfo.InvariantCulture);
            if (!keys.Add(key)) throw source.Error(line, $"\"{cells[0]}\" already has a row.");
        }
        return writer.ToArray();
    }

    static (string, BinaryLuaTable.Token) Column(SourceTable source, string column)
    {
        string[] parts = column.Split(':');
        if (parts.Length != 2 || !Enum.TryParse(parts[1], ignoreCase: true, out BinaryLuaTable.Token kind) || !Enum.IsDefined(kind))
            throw source.Error(1, $"\"{column}\" isn't a valid column: use a name, a colon and str, int or float.");
        return (parts[0], kind);
    }

    static void Add(BinaryLuaTableWriter writer, string cell)
    {
        // Signs are read because the writer explains what is wrong with a negative number.
        switch (writer.Kind)
        {
            case BinaryLuaTable.Token.STR:
                writer.AddStr(cell);
                break;
            case BinaryLuaTable.Token.INT:
                writer.AddInt(long.Parse(cell, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture));
                break;
            default:
                writer.AddFloat(decimal.Parse(cell, NumberStyles.AllowLeadingSign | NumberStyles.AllowDecimalPoint, CultureInfo.InvariantCulture));
                break;
        }
    }
}

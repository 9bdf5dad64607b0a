using System;
using System.Collections.Generic;
using System.IO;
using System.Runtime.InteropServices;
using System.Text;
using System.Text.Json;
using System.Text.Unicode;
using Norq.Utils;

namespace Norq.Pack;

/// <summary>
/// A JSON file, such as an asset. Assets with a "$type" are objects, assets with "roots" are scenes, and all others are templates:
/// <code>
/// { "$type": "Norq.UnitData", "maxSpeed": 3 }
/// { "roots": [{ "name": "Eye", "Engine.Camera": {} }] }
/// { "name": "Gate", "at": [0, 1, 0], "children": [{ "template": "@props/lamp" }] }
/// </code>
/// An object with a "template" starts as a copy of that template.
/// </summary>
sealed class SourceFile
{
    // Fields can refer to objects and files:
    // "@ui/panel" is another asset.
    // "#mid/text:Engine.UI.Image" is a component of an object below the file's root object.
    // "$spot" is the object that has "$id": "spot" among its fields.
    // { "$type": "Norq.UnitData", "maxSpeed": 3 } is a new object.
    // { "$file": "map.bytes" } is the content of a file in the same folder.
    // { "$font": ... } is an installed font; see InstalledFonts.

    /// <summary>Maximum nesting depth of braces and brackets. Each level of children takes two.</summary>
    public const int MAX_DEPTH = 1000;

    static readonly JsonDocumentOptions s_options =
        new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true, MaxDepth = MAX_DEPTH };

    readonly byte[] _text;

    public SourceFile(string path)
    {
        Path = path;
        _text = ReadText(path);
        if (!Utf8.IsValid(_text)) throw new InvalidDataException($"{path} isn't stored as UTF-8.");
        try
        {
            Root = JsonDocument.Parse(_text, s_options).RootElement;
        }
        catch (JsonException error)
        {
            throw new InvalidDataException($"{path}:{Json.Describe(error)}");
        }
    }

    public string Path { get; }
    public JsonElement Root { get; }

    /// <summary>Reads a file without the byte order mark that some editors write at its start.</summary>
    public static byte[] ReadText(string path)
    {
        byte[] file = File.ReadAllBytes(path);
        return file.AsSpan().StartsWith(Encoding.UTF8.Preamble) ? file[Encoding.UTF8.Preamble.Length..] : file;
    }

    /// <summary>
    /// Runs a step. If it fails, the error names the file and this element's line, unless the step has already named a line.
    /// </summary>
    public void At(JsonElement element, Action step)
    {
        try
        {
            step();
        }
        catch (Exception error) when (error is FormatException or InvalidOperationException or ArgumentException or KeyNotFoundException)
        {
            throw Error(element, 0, error.Message);
        }
    }

    /// <param name="offset">Position of the error in the element's text, in bytes.</param>
    public InvalidDataException Error(JsonElement element, long offset, string message)
    {
        _text.AsSpan().Overlaps(JsonMarshal.GetRawUtf8Value(element), out int start);
        int line = _text.AsSpan(0, start + (int)offset).Count((byte)'\n') + 1;
        return new InvalidDataException($"{Path}:{line}: {message.TrimEnd('.')}.");
    }
}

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
/// An asset that is written as JSON, in one of three forms:
/// <code>
/// { "$type": "Norq.UnitData", "speed": 3 }                           a data asset with its fields
/// { "roots": [ object, ... ] }                                       a scene
/// { "template": "@props/gate",                                       a template; all of these properties are optional
///   "name": "Gate", "layer": "Terrain", "tag": "Road", "active": false,
///   "at": [0, 1, 0], "angles": [0, 90, 0], "scale": [1, 1, 1],
///   "Engine.UI.Image": { "color": [1, 1, 1, 1] }, ...                a component with its fields, by the full name of its type
///   "children": [ object, ... ] }
/// </code>
/// An object with a "template" starts as a copy of it. Its other properties change the copy or add to it; children are matched by name.
/// Fields can refer to objects and files:
/// <code>
/// "@ui/panel"                                                        another asset
/// "#mid/text:Engine.UI.Image"                                        a component of an object below the root
/// { "$type": "Norq.UnitData", "name": "Tank", "speed": 3 }           a new object with its fields
/// "$spot"                                                            the new object that has "$id": "spot" among its fields
/// { "$file": "map.bytes" }                                           the bytes of a file in the same folder
/// { "$font": ... }                                                   an installed font, see <see cref="InstalledFonts"/>
/// </code>
/// </summary>
sealed class SourceFile
{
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

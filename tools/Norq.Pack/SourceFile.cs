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
/// An asset written by hand, in one of three shapes:
/// <code>
/// { "$type": "Norq.UnitData", "speed": 3 }                           a data asset with its fields
/// { "roots": [ object, ... ] }                                       a scene
/// { "template": "@props/gate",                                       a template: all of this may be left out
///   "name": "Gate", "layer": "Terrain", "tag": "Road", "active": false,
///   "at": [0, 1, 0], "angles": [0, 90, 0], "scale": [1, 1, 1],
///   "Engine.UI.Image": { "color": [1, 1, 1, 1] }, ...                a component with its fields, by the full name of its type
///   "children": [ object, ... ] }
/// </code>
/// An object that names a template begins as that one; what follows changes it or adds to it, children by their names.
/// References are texts, or assets written in their place with "$type" and "name": "@ui/panel" is another asset,
/// "#mid/text:Engine.UI.Image" a component below the root, "$spot" the shared object that has "$id": "spot" among its fields
/// and "$type" to say what it is. {"$file": "map.bytes"} stands for the bytes of a file beside this one,
/// and {"$font": ...} for an installed font, see <see cref="InstalledFonts"/>.
/// </summary>
sealed class SourceFile
{
    /// <summary>Of braces and brackets: an object among the children of another takes two.</summary>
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

    /// <summary>Some editors begin a file with a mark that says how it is stored, which is no part of the text.</summary>
    public static byte[] ReadText(string path)
    {
        byte[] file = File.ReadAllBytes(path);
        return file.AsSpan().StartsWith(Encoding.UTF8.Preamble) ? file[Encoding.UTF8.Preamble.Length..] : file;
    }

    /// <summary>What fails in the step is wrong at this place, unless the step has named another one.</summary>
    public void At(JsonElement place, Action step)
    {
        try
        {
            step();
        }
        catch (Exception error) when (error is FormatException or InvalidOperationException or ArgumentException or KeyNotFoundException)
        {
            throw Error(place, 0, error.Message);
        }
    }

    /// <param name="offset">In the text of the element.</param>
    public InvalidDataException Error(JsonElement element, long offset, string message)
    {
        _text.AsSpan().Overlaps(JsonMarshal.GetRawUtf8Value(element), out int start);
        int line = _text.AsSpan(0, start + (int)offset).Count((byte)'\n') + 1;
        return new InvalidDataException($"{Path}:{line}: {message.TrimEnd('.')}.");
    }
}

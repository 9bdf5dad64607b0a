using System.IO;
using System.Text.Json;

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
/// References are texts, or assets written in their place with "$type" and "name": "@ui/panel" is another asset, "#mid/text:Engine.UI.Image" a component below the root, "$spot" the shared object that has
/// "$id": "spot" among its fields and "$type" to say what it is. {"$file": "map.bytes"} stands for the bytes of a file beside this one, and
/// {"$font": ...} for an installed font, see <see cref="InstalledFonts"/>.
/// </summary>
sealed class SourceFile(string path)
{
    static readonly JsonDocumentOptions s_options = new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };

    public string Path => path;
    public JsonElement Root { get; } = JsonDocument.Parse(File.ReadAllBytes(path), s_options).RootElement;
}

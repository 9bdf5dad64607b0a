using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Runtime.InteropServices;
using System.Text.Json;
using Engine;

namespace Norq.Pack;

/// <summary>
/// An asset written by hand, in one of three shapes:
/// <code>
/// { "$type": "Norq.UnitData", "speed": 3 }                           a data asset with its fields
/// { "roots": [ object, ... ] }                                       a scene
/// { "name": "Gate", "layer": 5, "tag": "Road", "active": false,      a template: all of these may be left out
///   "at": [0, 1, 0], "angles": [0, 90, 0], "scale": [1, 1, 1],
///   "Engine.UI.Image": { "color": [1, 1, 1, 1] }, ...                a component with its fields, by the full name of its type
///   "children": [ object, ... ] }
/// </code>
/// References are texts: "@ui/panel" is another asset, "#mid/text:Engine.UI.Image" a component below the root, "$spot" the shared object that has
/// "$id": "spot" among its fields and "$type" to say what it is. {"$file": "wood.png"} stands for the bytes of a file beside this one.
/// </summary>
sealed class SourceFile : StoredReader
{
    static readonly JsonDocumentOptions s_options = new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };
    static readonly JsonReaderOptions s_readerOptions = new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };

    readonly string _path;
    readonly SourceSet _set;
    /// <summary>What waits for its fields.</summary>
    readonly List<(object target, JsonElement fields)> _unfilled = [];
    readonly Dictionary<string, object> _shared = [];
    /// <summary>Where paths start.</summary>
    SceneObject? _root;

    public readonly Object Asset;

    public SourceFile(string path, SourceSet set)
    {
        _path = path;
        _set = set;
        JsonElement source = JsonDocument.Parse(File.ReadAllBytes(path), s_options).RootElement;
        string name = Path.GetFileNameWithoutExtension(path);
        if (source.ValueKind != JsonValueKind.Object) throw Error("an object is expected");
        if (source.TryGetProperty("$type", out JsonElement type))
        {
            Asset = Create(type.GetString()!) as Object ?? throw Error($"{type} is no asset");
            Asset.name = name;
            _unfilled.Add((Asset, source));
            FindShared(source);
        }
        else if (source.TryGetProperty("roots", out JsonElement roots))
        {
            // Paths in a scene begin with the name of a root.
            _root = SceneObject.CreateTemplate(name);
            BuildChildren(roots, _root);
            Asset = new StoredScene { name = name, roots = Array.ConvertAll(_root.transform.Cast<Transform>().ToArray(), static place => place.sceneObject) };
        }
        else Asset = Build(source, name);
    }

    public void Fill()
    {
        foreach ((object target, JsonElement fields) in _unfilled)
        {
            try
            {
                var json = new Utf8JsonReader(JsonMarshal.GetRawUtf8Value(fields), s_readerOptions);
                json.Read();
                TypeTable.Get(target.GetType()).Read(target, ref json, this);
            }
            catch (Exception error) when (error is FormatException or InvalidDataException or InvalidOperationException)
            {
                throw Error(target is Component component ? $"{PathOf(component.transform)}: {error.Message}" : error.Message);
            }
        }
    }

    SceneObject Build(JsonElement source, string name)
    {
        SceneObject built = SceneObject.CreateTemplate(name);
        _root ??= built;
        List<Component> written = [];
        foreach (JsonProperty property in source.EnumerateObject())
        {
            JsonElement value = property.Value;
            switch (property.Name)
            {
                case "name": built.name = value.GetString()!; break;
                case "layer": built.layer = value.GetInt32(); break;
                case "tag": built.tag = value.GetString()!; break;
                case "active": built.SetActive(value.GetBoolean()); break;
                case "at": built.transform.localPosition = Vector(value); break;
                case "angles": built.transform.localEulerAngles = Vector(value); break;
                case "scale": built.transform.localScale = Vector(value); break;
                case "children": BuildChildren(value, built); break;
                default:
                    Component component = AddComponent(built, property.Name, written);
                    _unfilled.Add((component, value));
                    FindShared(value);
                    break;
            }
        }
        return built;
    }

    void BuildChildren(JsonElement sources, SceneObject parent)
    {
        foreach (JsonElement source in sources.EnumerateArray()) Build(source, "SceneObject").transform.SetParent(parent.transform, false);
    }

    /// <summary>A component may have come already, because one before it requires it.</summary>
    Component AddComponent(SceneObject owner, string typeName, List<Component> written)
    {
        StoredType type = TypeTable.Find(typeName) ?? throw Error($"{owner.name}: there is no component \"{typeName}\"");
        if (!typeof(Component).IsAssignableFrom(type.Type)) throw Error($"{owner.name}: {typeName} is no component");
        Component? component = null;
        foreach (Component present in owner.GetComponents<Component>())
            if (present.GetType() == type.Type && !written.Contains(present)) component ??= present;
        component ??= owner.AddComponent(type.Type);
        written.Add(component);
        return component;
    }

    /// <summary>Shared objects exist before the first field is read, so that a name may stand before its object.</summary>
    void FindShared(JsonElement source)
    {
        if (source.ValueKind == JsonValueKind.Array)
            foreach (JsonElement item in source.EnumerateArray()) FindShared(item);
        if (source.ValueKind != JsonValueKind.Object) return;
        if (source.TryGetProperty("$id", out JsonElement id) && !_shared.TryAdd(id.GetString()!, Create(source.GetProperty("$type").GetString()!)))
            throw Error($"two objects have the $id \"{id}\"");
        foreach (JsonProperty property in source.EnumerateObject()) FindShared(property.Value);
    }

    public override object? ReadReference(ref Utf8JsonReader json, Type type)
    {
        if (json.TokenType == JsonTokenType.Null) return null;
        object found = json.TokenType == JsonTokenType.StartObject ? ReadInline(ref json) : Find(json.GetString()!, type);
        if (found is SceneObject template && typeof(Component).IsAssignableFrom(type))
            found = template.GetComponent(type) ?? throw new FormatException($"{template.name} has no {type.Name}");
        return type.IsInstanceOfType(found) ? found : throw new FormatException($"a {type.Name} is expected, not a {found.GetType().Name}");
    }

    /// <summary>An object that stands where it is needed. Its type comes before its fields are read.</summary>
    object ReadInline(ref Utf8JsonReader json)
    {
        Utf8JsonReader ahead = json;
        string? typeName = null, id = null;
        while (ahead.Read() && ahead.TokenType == JsonTokenType.PropertyName)
        {
            string property = ahead.GetString()!;
            ahead.Read();
            if (property == "$type") typeName = ahead.GetString();
            else if (property == "$id") id = ahead.GetString();
            else ahead.Skip();
        }
        object inline = id != null ? _shared[id] : Create(typeName ?? throw new FormatException("an object that stands in place of a reference needs a $type"));
        TypeTable.Get(inline.GetType()).Read(inline, ref json, this);
        return inline;
    }

    object Find(string reference, Type type)
    {
        string name = reference.Length > 0 ? reference[1..] : "";
        switch (reference.Length > 0 ? reference[0] : ' ')
        {
            case '@': return _set.Find(name);
            case '$': return _shared.TryGetValue(name, out object? shared) ? shared : throw new FormatException($"no object has the $id \"{name}\"");
            case '#':
                string[] parts = name.Split(':');
                SceneObject place = _root?.transform.Find(parts[0])?.sceneObject ?? throw new FormatException($"there is nothing at \"{reference}\"");
                if (parts.Length == 1) return place;
                StoredType wanted = TypeTable.Find(parts[1]) ?? throw new FormatException($"there is no type \"{parts[1]}\"");
                return place.GetComponent(wanted.Type) ?? throw new FormatException($"there is no {parts[1]} at \"{parts[0]}\"");
            default: throw new FormatException($"\"{reference}\" is no reference to a {type.Name}: it begins with @, # or $");
        }
    }

    public override ReadOnlySpan<byte> ReadBlob(ref Utf8JsonReader json, int stride)
    {
        if (!json.Read() || !json.ValueTextEquals("$file") || !json.Read()) throw new FormatException("a list or {\"$file\": name} is expected");
        byte[] bytes = File.ReadAllBytes(Path.Combine(Path.GetDirectoryName(_path)!, json.GetString()!));
        json.Read();
        return bytes.Length % stride == 0 ? bytes : throw new FormatException($"a file of {bytes.Length} bytes doesn't hold whole values of {stride}");
    }

    public override void UnknownField(StoredType type, string name) => throw new FormatException($"{type.FullName} has no field \"{name}\"");

    object Create(string typeName)
    {
        StoredType type = TypeTable.Find(typeName) ?? throw Error($"there is no type \"{typeName}\"");
        return type.IsAbstract || typeof(Component).IsAssignableFrom(type.Type) ? throw Error($"a {typeName} can't stand alone") : type.Create();
    }

    Vector3 Vector(JsonElement value) => value.ValueKind == JsonValueKind.Array && value.GetArrayLength() == 3
        ? new Vector3(value[0].GetSingle(), value[1].GetSingle(), value[2].GetSingle())
        : throw Error($"three numbers are expected, not {value}");

    static string PathOf(Transform place) => place.parent == null ? place.name : $"{PathOf(place.parent!)}/{place.name}";

    InvalidDataException Error(string fault) => new($"{_path}: {fault}.");
}

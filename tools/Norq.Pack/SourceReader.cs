using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Text.Json;
using Engine;

namespace Norq.Pack;

/// <summary>Reads the fields of JSON assets. <see cref="SourceFile"/> explains how these refer to objects and files.</summary>
sealed class SourceReader(SourceSet set, SourceFile file) : StoredReader
{
    readonly Dictionary<string, object> _shared = [];
    /// <summary>Textures that the current field refers to.</summary>
    readonly List<Texture2D> _fieldTextures = [];
    /// <summary>Nesting depth of the inline objects that are being read.</summary>
    int _depth;

    public SourceFile File => file;

    /// <summary>References such as "#panel/title" are paths that start at this object.</summary>
    public SceneObject? Root { get; init; }

    public static object Create(string typeName)
    {
        StoredType type = FindType(typeName);
        bool isPlainObject = !type.IsAbstract && !typeof(Component).IsAssignableFrom(type.Type);
        object made = isPlainObject ? type.Create() : throw new FormatException($"a {typeName} can't be an object of its own");
        (made as IStoredHooks)?.BeforeSource();
        return made;
    }

    /// <summary>
    /// Creates the shared objects before the fields are read, so that a reference may come before the object to which it refers.
    /// </summary>
    public void FindShared(JsonElement source)
    {
        if (source.ValueKind == JsonValueKind.Array)
            foreach (JsonElement item in source.EnumerateArray()) FindShared(item);
        if (source.ValueKind != JsonValueKind.Object) return;
        if (source.TryGetProperty("$id", out JsonElement id)
            && !_shared.TryAdd(id.GetString()!, Create(source.GetProperty("$type").GetString()!)))
            throw new FormatException($"two objects have the $id \"{id}\"");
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

    public override ReadOnlySpan<byte> ReadBlob(ref Utf8JsonReader json, int stride)
    {
        json.Read();
        if (IsBefore(ref json, "$font")) return ReadFont(ref json);
        if (!IsBefore(ref json, "$file")) throw new FormatException("a list or {\"$file\": name} is expected");
        byte[] bytes = System.IO.File.ReadAllBytes(set.AddPart(Path.Combine(Path.GetDirectoryName(file.Path)!, json.GetString()!)));
        json.Read();
        if (bytes.Length % stride == 0) return bytes;
        throw new FormatException($"the file's size of {bytes.Length} bytes isn't a multiple of {stride}, the size of a value");
    }

    /// <summary>Returns whether the current property has that name. If so, moves the reader to its value.</summary>
    static bool IsBefore(ref Utf8JsonReader json, string name) =>
        json.TokenType == JsonTokenType.PropertyName && json.ValueTextEquals(name) && json.Read();

    static byte[] ReadFont(ref Utf8JsonReader json)
    {
        string font = json.GetString()!;
        json.Read();
        if (!IsBefore(ref json, "characters")) throw new FormatException($"the font \"{font}\" needs \"characters\" after it");
        string characters = json.GetString()!;
        json.Read();
        return InstalledFonts.Read(font, characters);
    }

    /// <summary>Runs the object's hooks, because they may change its fields, and the changed values must be stored.</summary>
    public override void OwnedRead(object value)
    {
        if (value is not IStoredHooks hooks) return;
        hooks.Prepare();
        hooks.AfterLoad();
    }

    public override void FieldRead(object owner, StoredField field, long start, long end)
    {
        foreach (Texture2D texture in _fieldTextures) set.AddUser(texture, owner);
        _fieldTextures.Clear();
    }

    public override void UnknownField(StoredType type, string name)
    {
        if (name == "name" && _depth != 0 && typeof(Object).IsAssignableFrom(type.Type)) return;
        string near = Spelling.Nearest(name, type.Fields.Select(static field => field.Name));
        throw new FormatException($"{type.FullName} has no field \"{name}\"{near}");
    }

    static StoredType FindType(string name) => TypeTable.Find(name)
        ?? throw new FormatException($"there is no type \"{name}\"{Spelling.Nearest(name, TypeTable.Names)}");

    /// <summary>
    /// Reads an object that is written in place of a reference. Looks ahead for its type, which must be known before its fields are read.
    /// </summary>
    object ReadInline(ref Utf8JsonReader json)
    {
        Utf8JsonReader ahead = json;
        string? typeName = null, id = null, name = null;
        while (ahead.Read() && ahead.TokenType == JsonTokenType.PropertyName)
        {
            string property = ahead.GetString()!;
            ahead.Read();
            if (property == "$type") typeName = ahead.GetString();
            else if (property == "$id") id = ahead.GetString();
            else if (property == "name") name = ahead.GetString();
            else ahead.Skip();
        }
        object inline = id != null ? _shared[id]
            : Create(typeName ?? throw new FormatException("an object in place of a reference needs a $type"));
        if (inline is Object asset && name != null) asset.name = name;
        _depth++;
        TypeTable.Get(inline.GetType()).Read(inline, ref json, this);
        _depth--;
        (inline as IStoredHooks)?.Prepare();
        return inline;
    }

    object Find(string reference, Type type)
    {
        string name = reference.Length > 0 ? reference[1..] : "";
        switch (reference.Length > 0 ? reference[0] : ' ')
        {
            case '@':
                Object asset = set[name];
                if (asset is Texture2D texture) _fieldTextures.Add(texture);
                return asset;
            case '$':
                return _shared.TryGetValue(name, out object? shared) ? shared
                    : throw new FormatException($"no object has the $id \"{name}\"");
            case '#':
                // Tries the whole path before splitting off a component's name at the last colon: names of bones may contain colons.
                if (Root?.transform.Find(name) is { } exact) return exact.sceneObject;
                int end = name.LastIndexOf(':');
                if (end < 0 || Root?.transform.Find(name[..end]) is not { } owner)
                    throw new FormatException($"there is nothing at \"{reference}\"");
                return owner.GetComponent(FindType(name[(end + 1)..]).Type)
                    ?? throw new FormatException($"there is no {name[(end + 1)..]} at \"{name[..end]}\"");
            default: throw new FormatException($"\"{reference}\" isn't a reference to a {type.Name}: references begin with @, # or $");
        }
    }
}

using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Runtime.InteropServices;
using System.Text.Json;
using Engine;
using Engine.UI;

namespace Norq.Pack;

/// <summary>Creates the objects of one JSON asset. Most of their fields are read later, when the objects of all assets exist.</summary>
sealed class SourceBuilder(SourceSet set)
{
    static readonly JsonReaderOptions s_options =
        new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true, MaxDepth = SourceFile.MAX_DEPTH };

    /// <summary>Properties of a scene object that aren't components.</summary>
    static readonly string[] s_ownNames = ["template", "name", "layer", "tag", "active", "at", "angles", "scale", "children"];

    readonly List<(object target, JsonElement fields, SourceReader reader)> _unfilled = [];
    /// <summary>The file itself and the nested templates that are being copied. Detects templates that contain themselves.</summary>
    readonly Stack<SourceFile> _open = [];

    public Object Build(SourceFile file)
    {
        JsonElement source = file.Root;
        string name = Path.GetFileNameWithoutExtension(file.Path);
        if (source.TryGetProperty("$type", out JsonElement type))
        {
            Object asset = SourceReader.Create(type.GetString()!) as Object ?? throw new FormatException($"{type} isn't an asset type");
            asset.name = name;
            FillLater(asset, source, new SourceReader(set, file));
            return asset;
        }
        _open.Push(file);
        SceneObject root = SceneObject.CreateTemplate(name);
        var reader = new SourceReader(set, file) { Root = root };
        if (!source.TryGetProperty("roots", out JsonElement roots))
        {
            Change(root, source, reader, name);
            return root;
        }
        // The roots are children of one object, so that paths in the scene begin with the name of a root.
        AddChildren(root, roots, reader);
        return new StoredScene { name = name, roots = [.. root.transform.Cast<Transform>().Select(static child => child.sceneObject)] };
    }

    public void Fill()
    {
        foreach ((object target, JsonElement fields, SourceReader reader) in _unfilled) Fill(target, fields, reader);
    }

    /// <summary>
    /// Registers sprite renderers and images that have their own material as users of their sprite's texture. The texture's settings depend
    /// on its users.
    /// </summary>
    public void AddSpriteUsers()
    {
        foreach ((object target, JsonElement fields, _) in _unfilled)
        {
            (Sprite? sprite, Material? material) = target switch
            {
                SpriteRenderer user when fields.TryGetProperty("materials", out JsonElement own) && own.GetArrayLength() > 0
                    => (user.sprite, user.sharedMaterial),
                Image user when fields.TryGetProperty("material", out _) => (user.sprite, user.material),
                _ => default,
            };
            if (material != null && sprite?.texture is Texture2D texture) set.AddUser(texture, target);
        }
    }

    static void Fill(object target, JsonElement fields, SourceReader reader)
    {
        var json = new Utf8JsonReader(JsonMarshal.GetRawUtf8Value(fields), s_options);
        try
        {
            json.Read();
            TypeTable.Get(target.GetType()).Read(target, ref json, reader);
            (target as IStoredHooks)?.Prepare(); // finds damaged data here, because in the game it would make the whole bundle fail
        }
        catch (Exception error)
        {
            string owner = target is Component component ? component.name + ": " : "";
            throw reader.File.Error(fields, json.TokenStartIndex, owner + error.Message);
        }
    }

    /// <param name="name">Name of the object if the source has none. If null, an object with a template gets the template's name.</param>
    void Change(SceneObject built, JsonElement source, SourceReader reader, string? name = null)
    {
        if (source.TryGetProperty("template", out JsonElement template)) reader.File.At(template, () => Copy(template.GetString() ?? "", built));
        if (name != null) built.name = name;
        List<Component> written = [];
        foreach (JsonProperty property in source.EnumerateObject())
            reader.File.At(property.Value, () => Change(built, property, reader, written));
    }

    void Copy(string template, SceneObject built)
    {
        SourceFile file = set.FileOf(template.TrimStart('@'));
        string name = Path.GetFileNameWithoutExtension(file.Path);
        if (_open.Contains(file)) throw new FormatException($"{name} contains itself");
        _open.Push(file);
        Change(built, file.Root, new SourceReader(set, file) { Root = built }, name);
        _open.Pop();
    }

    void Change(SceneObject built, JsonProperty property, SourceReader reader, List<Component> written)
    {
        JsonElement value = property.Value;
        switch (property.Name)
        {
            case "template": break;
            case "name": built.name = value.GetString()!; break;
            case "layer": built.layer = value.ValueKind == JsonValueKind.Number ? value.GetInt32() : FindLayer(value.GetString()!); break;
            case "tag": built.tag = value.GetString()!; break;
            case "active": built.SetActive(value.GetBoolean()); break;
            case "at": built.transform.localPosition = Vector(value); break;
            case "angles": built.transform.localEulerAngles = Vector(value); break;
            case "scale": built.transform.localScale = Vector(value); break;
            case "Engine.Transform": SetPose(built, value, reader); break;
            case "children": AddChildren(built, value, reader); break;
            default: FillLater(AddComponent(built, property.Name, written), value, reader); break;
        }
    }

    /// <summary>
    /// Sets an object's position, rotation and scale immediately, because a RectTransform that is added later copies them.
    /// </summary>
    static void SetPose(SceneObject built, JsonElement fields, SourceReader reader)
    {
        // Reads the fields into a temporary transform, and then sets the target's properties. A RectTransform would lose a position that is
        // written directly into its fields.
        Transform target = built.transform, pose = SceneObject.CreateTemplate(built.name).transform;
        pose.localPosition = target.localPosition;
        pose.localRotation = target.localRotation;
        pose.localScale = target.localScale;
        Fill(pose, fields, reader);
        target.localPosition = pose.localPosition;
        target.localRotation = pose.localRotation;
        target.localScale = pose.localScale;
    }

    /// <summary>Adds the children. A child that already exists, because the template has it, is changed instead.</summary>
    void AddChildren(SceneObject parent, JsonElement sources, SourceReader reader)
    {
        List<SceneObject> known = [.. parent.transform.Cast<Transform>().Select(static child => child.sceneObject)];
        foreach (JsonElement source in sources.EnumerateArray())
        {
            SceneObject? child = source.TryGetProperty("name", out JsonElement name) ? known.Find(one => name.ValueEquals(one.name)) : null;
            if (child == null)
            {
                child = SceneObject.CreateTemplate("SceneObject");
                child.transform.SetParent(parent.transform, false);
            }
            // Several children can have the same name. This child moves to the end of the list, so that the next JSON element with this
            // name changes the next child.
            else if (known.Remove(child)) known.Add(child);
            Change(child, source, reader);
        }
    }

    void FillLater(object target, JsonElement fields, SourceReader reader)
    {
        _unfilled.Add((target, fields, reader));
        reader.FindShared(fields);
    }

    static int FindLayer(string name)
    {
        if (Layers.Find(name) is >= 0 and var layer) return layer;
        IEnumerable<string> layers = Enumerable.Range(0, Layers.COUNT).Select(Layers.NameOf).Where(static known => known != "");
        throw new FormatException($"there is no layer \"{name}\"{Spelling.Nearest(name, layers)}");
    }

    /// <summary>
    /// Returns a component of that type that isn't in "written" yet: one that the template or another component has added, or else a new
    /// one.
    /// </summary>
    static Component AddComponent(SceneObject owner, string typeName, List<Component> written)
    {
        Type? type = TypeTable.Find(typeName)?.Type;
        if (!typeof(Component).IsAssignableFrom(type))
        {
            string near = Spelling.Nearest(typeName, [.. s_ownNames, .. TypeTable.Names]);
            throw new FormatException($"{owner.name}: there is no component \"{typeName}\"{near}");
        }
        Component component = owner.GetComponents<Component>()
            .FirstOrDefault(present => present.GetType() == type && !written.Contains(present)) ?? owner.AddComponent(type);
        written.Add(component);
        return component;
    }

    static Vector3 Vector(JsonElement value) => value.ValueKind == JsonValueKind.Array && value.GetArrayLength() == 3
        ? new Vector3(value[0].GetSingle(), value[1].GetSingle(), value[2].GetSingle())
        : throw new FormatException($"three numbers are expected, not {value}");
}

/*
 * Collects the assets of one bundle and turns them into the bytes of its file. Add assigns ids
 * through the BundleSet, which the writers of all bundles share. Write then walks the objects
 * depth-first: writing an object's JSON leads to WriteReference, which stores the target first if
 * it belongs to this bundle. Store therefore runs nested, each call with its own Json writer,
 * while finished texts and binary arrays go to one data area. Assets must be added to all bundles
 * before any is written, because a target without an id is taken into the bundle that is being
 * written.
 */
using System;
using System.Buffers.Binary;
using System.Collections.Generic;
using System.IO;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Writes the objects of one bundle. Each object is written after those that it refers to, unless they refer to each other.
/// </summary>
sealed class BundleWriter(ulong name, BundleSet set) : StoredWriter
{
    const int BLOB_ALIGNMENT = 16;
    static readonly StoredForm<StoredSceneObject> s_sceneObject = StoredForms.Struct<StoredSceneObject>();

    readonly List<Object> _assets = [];
    readonly Dictionary<object, string> _addresses = new(ReferenceEqualityComparer.Instance);
    readonly HashSet<object> _written = new(ReferenceEqualityComparer.Instance);
    readonly List<BundleFile.Entry> _entries = [];
    readonly List<ulong> _refs = [];
    readonly MemoryStream _area = new();
    long _decodedSize;
    string _address = "";
    /// <summary>
    /// Numbers the objects that get their ids while the asset at _address is being stored, so their
    /// paths are "#0", "#1" and so on.
    /// </summary>
    int _inner;

    /// <summary>Adds an asset to write. Its objects get their ids immediately, so that other bundles can refer to them.</summary>
    public void Add(string address, Object asset)
    {
        _assets.Add(asset);
        _addresses.Add(asset, address);
        if (asset is SceneObject root) AssignIds(address, root);
        else if (asset is StoredScene scene)
        {
            // The scene itself has the empty path and its roots have "0", "1" and so on, so the
            // ids differ although the address is the same.
            AssignId(asset, address, "");
            for (int i = 0; i < scene.roots.Length; i++) AssignIds(address, scene.roots[i], $"{i}");
        }
        else AssignId(asset, address, asset.GetType().FullName!); // the type is included, as assets of different types may share an address
    }

    public StoredBundle Write()
    {
        foreach (Object asset in _assets)
        {
            _address = _addresses[asset];
            _inner = 0;
            Store(asset);
        }
        // Comes last, as storing the objects fills _refs, _entries and _area. The stream's buffer
        // can be longer than its content, so it is cut to Length.
        byte[] file = BundleFile.Write(name, _refs, _entries, _area.GetBuffer().AsSpan(0, (int)_area.Length));
        return new StoredBundle(name, file, _refs, _decodedSize);
    }

    public override void WriteReference(object? target)
    {
        if (Object.IsNone(target))
        {
            Json.WriteNullValue();
            return;
        }
        if (!set.TryFind(target!, out (ulong bundle, ulong id) location))
        {
            // Scene objects and components get ids only in AssignIds, with their whole hierarchy,
            // so they can't be taken in alone like other objects.
            if (target is Component or SceneObject)
                throw new InvalidDataException($"{_address} refers to {target}, which isn't part of any stored template.");
            AssignId(target!, _address, $"#{_inner++}");
            set.TryFind(target!, out location);
        }
        if (location.bundle == name) Store(target!);
        Json.WriteStartObject();
        Json.WriteStartArray("$ref");
        // 0 means this bundle, and n means entry n - 1 of the header's refs: the first other
        // bundle is written as 1.
        Json.WriteNumberValue(location.bundle == name ? 0 : 1 + IndexOf(location.bundle));
        Json.WriteNumberValue(location.id);
        Json.WriteEndArray();
        Json.WriteEndObject();
    }

    /// <summary>
    /// Pads the data area and appends the bytes, leaving offset, length and stride in the JSON. At
    /// an area length of 20, 12 zeros are added and the offset is 32. The offset counts from the
    /// start of the data area, and is read before the bytes are appended.
    /// </summary>
    public override void WriteBlob(ReadOnlySpan<byte> bytes, int stride)
    {
        while (_area.Length % BLOB_ALIGNMENT != 0) _area.WriteByte(0);
        Json.WriteStartObject();
        Json.WriteStartArray("$blob");
        Json.WriteNumberValue(_area.Length);
        Json.WriteNumberValue(bytes.Length);
        Json.WriteNumberValue(stride);
        Json.WriteEndArray();
        Json.WriteEndObject();
        _area.Write(bytes);
    }

    void Store(object target)
    {
        // The object is marked before its text is written. If A and B refer to each other, the
        // second visit to A ends here and B only gets A's id.
        if (!_written.Add(target)) return;
        try
        {
            (target as IStoredHooks)?.BeforeStore();
        }
        catch (InvalidDataException error)
        {
            throw new InvalidDataException($"{_addresses.GetValueOrDefault(target, _address)}: {error.Message}");
        }

        // The caller may be in the middle of its own text, so its writer is kept and put back
        // afterwards.
        Utf8JsonWriter outer = Json;
        using MemoryStream text = new();
        using (Json = new Utf8JsonWriter(text))
        {
            if (target is SceneObject source) s_sceneObject.Write(StoredSceneObject.Of(source), this);
            else
            {
                Json.WriteStartObject();
                TypeTable.Get(target.GetType()).Write(target, this);
                Json.WriteEndObject();
            }
        }
        Json = outer;
        // decodedSize must be read after the object was written to the bundle. Reading it may decode a texture, and the decoded pixels
        // would otherwise be written, too.
        if (target is IDecodedSize sized) _decodedSize += sized.decodedSize;

        set.TryFind(target, out (ulong, ulong id) location);
        string ownName = target is Object asset and not (SceneObject or Component) ? asset.name : "";
        if (!_addresses.TryGetValue(target, out string? address)) address = ownName.Length > 0 ? "#" + ownName : "";
        // The offset is taken only now, because nested objects and binary arrays were appended
        // while the text was being written.
        var entry = new BundleFile.Entry(location.id, target.GetType().FullName!, address, (int)_area.Length, (int)text.Length);
        // Whether the object's name contains a dot that would be mistaken for the start of an extension, as in "Version 1.5".
        bool hasDot = ownName != entry.OwnName && ownName == Path.GetFileName(address);
        _entries.Add(hasDot ? entry with { Called = ownName } : entry);
        text.WriteTo(_area);
        if (target is not SceneObject parent) return;
        // The parent's stored form lists its children by their transforms, so the child scene
        // objects themselves are stored here.
        for (int i = 0; i < parent.rawTransform.childCount; i++)
            if (parent.rawTransform.ChildAt(i).owner.isSaved) Store(parent.rawTransform.ChildAt(i).owner);
    }

    /// <summary>
    /// Gives ids to a hierarchy by position: with an empty root path, the root's first component is
    /// ":0", its third child "/2" and that child's second component "/2:1". Children that aren't
    /// saved get no id but still count in the index.
    /// </summary>
    void AssignIds(string address, SceneObject root, string path = "")
    {
        AssignId(root, address, path);
        ReadOnlySpan<Component> components = root.Components;
        for (int i = 0; i < components.Length; i++) AssignId(components[i], address, $"{path}:{i}");
        for (int i = 0; i < root.rawTransform.childCount; i++)
            if (root.rawTransform.ChildAt(i).owner.isSaved) AssignIds(address, root.rawTransform.ChildAt(i).owner, $"{path}/{i}");
    }

    /// <summary>
    /// The id is the first 8 bytes of a hash of address and path, so it stays the same as long as
    /// these two do. The set throws if the bundle already has that id.
    /// </summary>
    void AssignId(object target, string address, string path) =>
        set.AssignId(target, name, BinaryPrimitives.ReadUInt64LittleEndian(SHA256.HashData(Encoding.UTF8.GetBytes($"{address}|{path}"))));

    /// <summary>
    /// Bundles are only ever appended, since references already written contain their positions.
    /// </summary>
    int IndexOf(ulong bundle)
    {
        if (!_refs.Contains(bundle)) _refs.Add(bundle);
        return _refs.IndexOf(bundle);
    }
}

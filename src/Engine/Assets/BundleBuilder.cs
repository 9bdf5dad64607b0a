using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Creates the objects of a bundle. <see cref="Build"/> can run on any thread. <see cref="Link"/> then adds the references to other
/// bundles.
/// </summary>
sealed class BundleBuilder(BundleFile file) : StoredReader
{
    const string SCENE_OBJECT = "Engine.SceneObject";
    static readonly StoredForm<StoredSceneObject> s_sceneObject = StoredForms.Struct<StoredSceneObject>();

    /// <summary>
    /// A field whose references to other bundles are still missing, because those bundles may not be loaded yet. <see cref="Link"/> fills
    /// them in by reading the field's JSON text again.
    /// </summary>
    readonly record struct Gap(object Owner, StoredField Field, int Offset, int Length);

    readonly Dictionary<ulong, object> _byId = new(file.objects.Count);
    readonly List<IStoredHooks> _hooked = [];
    readonly List<Gap> _gaps = [];
    readonly HashSet<(StoredType, string)> _unknown = [];
    /// <summary>Offset of the JSON text that is being read.</summary>
    int _textStart;
    bool _sawOtherBundle;
    Func<ulong, ulong, object?>? _findElsewhere;
    int _linked;

    /// <summary>The bundle's objects, in the order of the file.</summary>
    public readonly object[] objects = new object[file.objects.Count];

    public object? Find(ulong id) => _byId.GetValueOrDefault(id);

    public void Build()
    {
        for (int i = 0; i < objects.Length; i++)
            if (file.objects[i].Type != SCENE_OBJECT) Add(i, Create(file.objects[i]));
        BuildSceneObjects();

        for (int i = 0; i < objects.Length; i++)
        {
            BundleFile.Entry entry = file.objects[i];
            if (objects[i] is SceneObject) continue;
            try
            {
                Utf8JsonReader json = Open(entry.Offset, entry.Length);
                TypeTable.Get(objects[i].GetType()).Read(objects[i], ref json, this);
                Complete(objects[i]);
            }
            catch (Exception exception) when (IsDamage(exception))
            {
                throw Error(entry, exception);
            }
        }
    }

    /// <summary>
    /// Main thread only. Fills in references to other bundles, then calls <see cref="IStoredHooks.AfterLoad"/>. Returns false if the time
    /// ran out; call it again then.
    /// </summary>
    /// <param name="findElsewhere">Finds an object of another bundle. Takes the hash of the bundle's name, then the object's id.</param>
    /// <param name="end">When to stop, as a timestamp of the <see cref="Stopwatch"/>.</param>
    public bool Link(Func<ulong, ulong, object?> findElsewhere, long end)
    {
        _findElsewhere = findElsewhere;
        for (; _linked < _gaps.Count + _hooked.Count; _linked++)
        {
            if (Stopwatch.GetTimestamp() > end) return false;
            try
            {
                if (_linked < _gaps.Count) Fill(_gaps[_linked]);
                else _hooked[_linked - _gaps.Count].AfterLoad();
            }
            catch (Exception exception)
            {
                Log.Exception(file.path, exception);
            }
        }
        return true;
    }

    object Create(BundleFile.Entry entry)
    {
        StoredType? type = TypeTable.Find(entry.Type);
        if (type == null || type.IsAbstract || type.Type.IsValueType) throw file.Error($"there is no type \"{entry.Type}\"");
        object made = type.Create();
        if (made is Object asset and not Component) asset.name = entry.OwnName;
        return made;
    }

    void Add(int index, object made)
    {
        objects[index] = made;
        if (!_byId.TryAdd(file.objects[index].Id, made)) throw file.Error($"two objects have the id {file.objects[index].Id}");
    }

    void BuildSceneObjects()
    {
        List<StoredSceneObject> stored = [];
        for (int i = 0; i < objects.Length; i++)
        {
            BundleFile.Entry entry = file.objects[i];
            if (entry.Type != SCENE_OBJECT) continue;
            try
            {
                Utf8JsonReader json = Open(entry.Offset, entry.Length);
                stored.Add(s_sceneObject.Read(ref json, this));
                Add(i, stored[^1].Build());
            }
            catch (Exception exception) when (IsDamage(exception))
            {
                throw Error(entry, exception);
            }
        }
        try
        {
            foreach (StoredSceneObject one in stored) one.Join();
            foreach (StoredSceneObject one in stored) one.CheckDepth();
        }
        catch (ArgumentException exception)
        {
            throw file.Error(exception.Message);
        }
        foreach (object made in objects)
            if (made is Component { owner: null }) throw file.Error($"a {made.GetType().Name} belongs to no scene object");
    }

    void Complete(object made)
    {
        if (made is not IStoredHooks hooks) return;
        try
        {
            hooks.Prepare();
        }
        catch (Exception exception) // whatever failed, the file counts as damaged
        {
            throw new InvalidDataException(exception.Message, exception);
        }
        _hooked.Add(hooks);
    }

    public override void OwnedRead(object value) => Complete(value);

    /// <summary>References are {"$ref": [bundle, id]}. Bundle 0 is this one, 1 the first of the file's refs, and so on.</summary>
    public override object? ReadReference(ref Utf8JsonReader json, Type type)
    {
        if (json.TokenType == JsonTokenType.Null) return null;
        Span<long> numbers = stackalloc long[2];
        ReadRow(ref json, "$ref", numbers);
        ulong id = (ulong)numbers[1];
        if (numbers[0] == 0)
        {
            if (!_byId.TryGetValue(id, out object? found)) throw new FormatException($"there is no object {id}");
            return type.IsInstanceOfType(found)
                ? found
                : throw new FormatException($"a {type.Name} is expected, not a {found.GetType().Name}");
        }
        if (numbers[0] < 0 || numbers[0] > file.refs.Count) throw new FormatException($"there is no bundle {numbers[0]}");
        _sawOtherBundle = true;
        if (_findElsewhere == null) return null;

        ulong bundle = file.refs[(int)numbers[0] - 1];
        object? elsewhere = _findElsewhere(bundle, id);
        if (type.IsInstanceOfType(elsewhere)) return elsewhere;
        Log.Error("Assets",
            $"{file.path}: a {type.Name} is missing: the bundle {bundle:X16} isn't loaded or has none with the id {id}.");
        return null;
    }

    public override ReadOnlySpan<byte> ReadBlob(ref Utf8JsonReader json, int stride)
    {
        Span<long> numbers = stackalloc long[3];
        ReadRow(ref json, "$blob", numbers);
        if (numbers[2] != stride) throw new FormatException($"values of {stride} bytes are expected, not of {numbers[2]}");
        if (numbers[1] % stride != 0) throw new FormatException($"{numbers[1]} bytes don't hold whole values of {stride}");
        return file.Range(numbers[0], numbers[1]);
    }

    public override void UnknownField(StoredType type, string name)
    {
        if (_unknown.Add((type, name))) Log.Warning("Assets", $"{file.path}: {type.FullName} has no field \"{name}\".");
    }

    public override void FieldRead(object owner, StoredField field, long start, long end)
    {
        if (!_sawOtherBundle) return;
        _sawOtherBundle = false;
        if (_findElsewhere == null) _gaps.Add(new Gap(owner, field, _textStart + (int)start, (int)(end - start)));
    }

    void Fill(Gap gap)
    {
        Utf8JsonReader json = Open(gap.Offset, gap.Length);
        gap.Field.Read(gap.Owner, ref json, this);
    }

    Utf8JsonReader Open(int offset, int length)
    {
        _textStart = offset;
        var json = new Utf8JsonReader(file.Range(offset, length));
        json.Read();
        return json;
    }

    /// <summary>Reads {"name": [number, ...]}.</summary>
    static void ReadRow(ref Utf8JsonReader json, string name, scoped Span<long> numbers)
    {
        bool isRow = json.TokenType == JsonTokenType.StartObject && json.Read() && json.ValueTextEquals(name)
            && json.Read() && json.TokenType == JsonTokenType.StartArray;
        for (int i = 0; isRow && i < numbers.Length; i++)
        {
            isRow = json.Read() && json.TokenType == JsonTokenType.Number;
            // Ids use all 64 bits, so they may be too large for a long.
            if (isRow && !json.TryGetInt64(out numbers[i])) numbers[i] = (long)json.GetUInt64();
        }
        if (!isRow || !json.Read() || json.TokenType != JsonTokenType.EndArray || !json.Read() || json.TokenType != JsonTokenType.EndObject)
            throw new FormatException($"{{\"{name}\": [{numbers.Length} numbers]}} is expected");
    }

    static bool IsDamage(Exception exception) => exception
        is InvalidDataException or JsonException or InvalidOperationException or FormatException or ArgumentException or OverflowException;

    InvalidDataException Error(BundleFile.Entry entry, Exception cause) =>
        new($"{file.path}: {entry.Type} {(entry.Name.Length > 0 ? $"\"{entry.Name}\"" : entry.Id)}: {cause.Message}", cause);
}

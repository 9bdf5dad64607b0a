using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

enum PropertyKind : byte { Float, Int, Vector, Color, Matrix, Texture, Buffer, FloatArray, VectorArray, ColorArray, MatrixArray }

struct PropertyValue
{
    public PropertyKind kind;
    /// <summary>For a single number, its value as an integer; for arrays, the number of values in use.</summary>
    public int whole;
    /// <summary>The value as it was set, and as shaders get it, with colours converted to linear light.</summary>
    public Vector4 value, sent;
    /// <summary>A texture, a buffer or an array of values. A single matrix is an array, too.</summary>
    public object? content;
}

/// <summary>Values of shader properties by their IDs, such as those of a material or a renderer.</summary>
sealed class ShaderProperties
{
    static readonly Dictionary<string, int> s_ids = [];
    static readonly List<string> s_names = [];
    /// <summary>Cached results of <see cref="PlacementOf"/>, by texture ID; -1 if not cached yet.</summary>
    static readonly List<int> s_placements = [];

    int[] _ids = new int[8];
    PropertyValue[] _values = new PropertyValue[8];
    int _count;

    /// <summary>Changes whenever a value changes.</summary>
    public int version { get; private set; }

    public int count => _count;
    public int IdAt(int index) => _ids[index];
    public ref readonly PropertyValue At(int index) => ref _values[index];

    public static int IdOf(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        lock (s_ids)
        {
            if (s_ids.TryGetValue(name, out int id)) return id;
            s_ids.Add(name, id = s_names.Count);
            s_names.Add(name);
            s_placements.Add(-1);
            return id;
        }
    }

    /// <summary>Returns an empty name for unknown IDs.</summary>
    public static string NameOf(int id)
    {
        lock (s_ids) return (uint)id < (uint)s_names.Count ? s_names[id] : "";
    }

    /// <summary>Returns the ID of the vector with a texture's scale (x, y) and offset (z, w); -1 if the texture's ID is unknown.</summary>
    public static int PlacementOf(int textureId)
    {
        lock (s_ids)
        {
            if ((uint)textureId >= (uint)s_names.Count) return -1;
            if (s_placements[textureId] < 0) s_placements[textureId] = IdOf(s_names[textureId] + "_ST");
            return s_placements[textureId];
        }
    }

    public int Find(int id) => _ids.AsSpan(0, _count).IndexOf(id);

    public bool TryGet(int id, out PropertyValue value)
    {
        int index = Find(id);
        value = index < 0 ? default : _values[index];
        return index >= 0;
    }

    public void Set(int id, float value) => Set(id, PropertyKind.Float, new Vector4(value, 0, 0, 0), Numbers.ToInt32(value));
    public void Set(int id, int value) => Set(id, PropertyKind.Int, new Vector4(value, 0, 0, 0), value);
    public void Set(int id, Vector4 value) => Set(id, PropertyKind.Vector, value, 0);
    public void Set(int id, Color value) => Set(id, PropertyKind.Color, value, 0);

    /// <summary>With null, shaders read their default texture.</summary>
    public void Set(int id, Texture? value)
    {
        ref PropertyValue slot = ref GetOrAdd(id, PropertyKind.Texture);
        slot = new PropertyValue { kind = PropertyKind.Texture, content = value };
    }
    /// <summary>Returns a caller's list or array as a span; throws if it is null.</summary>
    public static ReadOnlySpan<T> NotNull<T>(List<T>? values) =>
        CollectionsMarshal.AsSpan(values ?? throw new ArgumentNullException(nameof(values)));
    public static ReadOnlySpan<T> NotNull<T>(T[]? values) => values ?? throw new ArgumentNullException(nameof(values));

    public void SetBuffer(int id, ShaderBuffer? buffer, int offset, int size) =>
        Set(id, buffer == null ? null : new BufferRange(buffer, offset, size));

    void Set(int id, BufferRange? value)
    {
        ref PropertyValue slot = ref GetOrAdd(id, PropertyKind.Buffer);
        slot = new PropertyValue { kind = PropertyKind.Buffer, content = value };
    }

    public void Set(int id, in Matrix4x4 value) => SetArray(id, PropertyKind.Matrix, new ReadOnlySpan<Matrix4x4>(in value));

    /// <summary>Copies the values, into the old array if it is large enough.</summary>
    public void SetArray<T>(int id, PropertyKind kind, ReadOnlySpan<T> values) where T : unmanaged
    {
        if (values.Length == 0) throw new ArgumentException($"The array for '{NameOf(id)}' is empty");
        ref PropertyValue slot = ref GetOrAdd(id, kind);
        T[] content = slot.content is T[] old && old.Length >= values.Length ? old : new T[values.Length];
        values.CopyTo(content);
        slot = new PropertyValue { kind = kind, content = content, whole = values.Length };
    }

    public void CopyFrom(ShaderProperties other)
    {
        Reserve(other._count);
        for (int i = 0; i < other._count; i++)
        {
            PropertyValue value = other._values[i];
            if (value.content is Array array) value.content = Copy(array, _values[i].content);
            _ids[i] = other._ids[i];
            _values[i] = value;
        }
        Truncate(other._count);
    }

    public void Clear() => Truncate(0);

    /// <summary>Removes a number, vector or colour. Textures and arrays stay.</summary>
    public void RemoveNumbers(int id)
    {
        int index = Find(id), last = _count - 1;
        if (index < 0 || _values[index].kind > PropertyKind.Color) return;
        // Swaps the removed entry with the last one. If the last entry were copied instead, two slots could share an array.
        _ids[index] = _ids[last];
        _ids[last] = id;
        (_values[index], _values[last]) = (_values[last], _values[index]);
        Truncate(last);
    }

    /// <summary>Sets the length of the list. Arrays past the end are kept for reuse.</summary>
    void Truncate(int count)
    {
        for (int i = count; i < _count; i++)
            if (_values[i].content is not Array) _values[i].content = null;
        _count = count;
        version++;
    }

    static Array Copy(Array array, object? old)
    {
        if (old is not Array target || target.GetType() != array.GetType() || target.Length < array.Length) return (Array)array.Clone();
        Array.Copy(array, target, array.Length);
        return target;
    }

    void Reserve(int count)
    {
        if (count <= _ids.Length) return;
        int size = Math.Max(count, _ids.Length * 2);
        Array.Resize(ref _ids, size);
        Array.Resize(ref _values, size);
    }

    void Set(int id, PropertyKind kind, Vector4 value, int whole)
    {
        ref PropertyValue slot = ref GetOrAdd(id, kind);
        Vector4 sent = kind == PropertyKind.Color ? LinearLight.From(value) : value;
        slot = new PropertyValue { kind = kind, value = value, sent = sent, whole = whole };
    }

    ref PropertyValue GetOrAdd(int id, PropertyKind kind)
    {
        version++;
        int index = Find(id);
        if (index >= 0) return ref _values[index];
        Reserve(_count + 1);
        _ids[_count] = id;
        _values[_count].kind = kind;
        return ref _values[_count++];
    }
}

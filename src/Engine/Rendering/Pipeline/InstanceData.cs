using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Data of each instance in one draw call, as the graphics card reads it: three matrix rows, then the shader's "#instance" values.
/// </summary>
sealed class InstanceData
{
    const int STREAM = 1 << 20;

    static readonly List<InstanceData> s_pool = [];
    static int s_taken;
    static GpuBuffer? s_stream;

    readonly List<Vector4> _rows = [];
    GpuLayout _layout = null!;
    /// <summary>
    /// Offset of the last upload in the shared buffer, and the buffer's <see cref="GpuBuffer.generation"/> at that time.
    /// All passes and cameras reuse this upload until the generation changes.
    /// </summary>
    int _offset, _generation;

    public int count { get; private set; }

    /// <summary>Takes an object from the pool. It returns there automatically at the end of the frame.</summary>
    public static InstanceData Rent()
    {
        if (s_taken == s_pool.Count) s_pool.Add(new InstanceData());
        s_pool[s_taken]._generation = -1;
        return s_pool[s_taken++];
    }

    public static void ReturnAll() => s_taken = 0;

    /// <param name="own">Values that override the material's. Arrays have a value for each instance; other values apply to all.</param>
    public void Fill(Shader shader, ReadOnlySpan<Matrix4x4> transforms, ShaderProperties? own, Material material)
    {
        Span<Vector4> target = Begin(shader, transforms.Length, out int step);
        for (int i = 0; i < count; i++) WriteRows(transforms[i], target[(i * step)..]);
        int column = 3;
        foreach (ShaderSource.Instanced one in shader.source.instanced)
        {
            WriteValue(one, own, material, target[column..], step);
            column += one.locations.Length;
        }
    }

    /// <param name="records">For each instance, three rows of its matrix, followed by the values of its shader properties.</param>
    /// <param name="values">
    /// IDs of the properties in each record, where each property takes one vector. Other properties get the material's values.
    /// If no IDs are given, each record must contain all "#instance" properties, in the order of their declarations.
    /// </param>
    public void Fill(Shader shader, ReadOnlySpan<Vector4> records, ReadOnlySpan<int> values, Material material)
    {
        int length = values.IsEmpty ? shader.instanceLayout.stride / 16 : 3 + values.Length;
        if (records.Length % length != 0)
            throw new ArgumentException($"Shader '{shader.source.name}' reads {length} vectors for each instance: "
                + $"{records.Length} vectors aren't a multiple of that");
        Span<Vector4> target = Begin(shader, records.Length / length, out int step);
        if (values.IsEmpty || IsList(shader, values))
        {
            records.CopyTo(target);
            return;
        }
        for (int i = 0; i < count; i++) records.Slice(i * length, 3).CopyTo(target[(i * step)..]);
        int column = 3;
        foreach (ShaderSource.Instanced one in shader.source.instanced)
        {
            int given = values.IndexOf(one.id);
            if (given < 0) WriteValue(one, null, material, target[column..], step);
            else
                for (int i = 0; i < count; i++) target[i * step + column] = records[i * length + 3 + given];
            column += one.locations.Length;
        }
    }

    /// <summary>
    /// Moves the instances that mirror the mesh into a draw call of their own, because their winding order is reversed.
    /// Returns null if there are none.
    /// </summary>
    public InstanceData? TakeMirrored()
    {
        int step = _layout.stride / 16, kept = 0;
        Span<Vector4> rows = CollectionsMarshal.AsSpan(_rows);
        InstanceData? taken = null;
        for (int i = 0; i < count; i++)
        {
            Span<Vector4> one = rows.Slice(i * step, step);
            if (IsMirrored(one))
            {
                if (taken is null)
                {
                    taken = Rent();
                    taken._layout = _layout;
                    taken._rows.Clear();
                }
                taken._rows.AddRange(one);
            }
            else if (kept++ != i) one.CopyTo(rows[((kept - 1) * step)..]);
        }
        if (taken is null) return null;
        CollectionsMarshal.SetCount(_rows, kept * step);
        taken.count = count - kept;
        count = kept;
        return taken;
    }

    public static bool IsMirrored(ReadOnlySpan<Vector4> rows) => Vector3.Dot(new(rows[0].x, rows[0].y, rows[0].z),
        Vector3.Cross(new(rows[1].x, rows[1].y, rows[1].z), new(rows[2].x, rows[2].y, rows[2].z))) < 0;

    Span<Vector4> Begin(Shader shader, int instances, out int step)
    {
        _layout = shader.instanceLayout;
        count = instances;
        step = _layout.stride / 16;
        _rows.Clear();
        CollectionsMarshal.SetCount(_rows, count * step);
        return CollectionsMarshal.AsSpan(_rows);
    }

    void WriteValue(ShaderSource.Instanced one, ShaderProperties? own, Material material, Span<Vector4> target, int step)
    {
        PropertyValue value = default;
        if (own?.TryGet(one.id, out value) != true && !material.values.TryGet(one.id, out value)) value = FindDefault(one, material);
        for (int i = 0; i < count; i++)
        {
            Span<Vector4> slot = target[(i * step)..];
            switch (value.content)
            {
                case Matrix4x4[] matrices: WriteRows(matrices[Math.Min(i, value.whole - 1)], slot); break;
                case Vector4[] vectors: slot[0] = vectors[Math.Min(i, value.whole - 1)]; break;
                case float[] floats: slot[0] = new Vector4(floats[Math.Min(i, value.whole - 1)], 0, 0, 0); break;
                default: slot[0] = value.sent; break;
            }
        }
    }

    /// <summary>Returns the value of a property that neither the draw call nor the material sets: a global value or the default.</summary>
    static PropertyValue FindDefault(ShaderSource.Instanced one, Material material)
    {
        if (!material.HasProperty(one.id) && Shader.s_globals.TryGet(one.id, out PropertyValue value)) return value;
        value = material.GetValue(one.id);
        value.sent = value.kind == PropertyKind.Color ? LinearLight.From(value.value) : value.value;
        return value;
    }

    static bool IsList(Shader shader, ReadOnlySpan<int> values)
    {
        List<ShaderSource.Instanced> listed = shader.source.instanced;
        for (int i = 0; i < listed.Count; i++)
            if (i >= values.Length || values[i] != listed[i].id) return false;
        return values.Length == listed.Count;
    }

    /// <summary>Binds the instance data to a mesh's vertices for the next draw.</summary>
    public void Connect(GpuVertices vertices)
    {
        s_stream ??= new GpuBuffer("instances", STREAM, streamed: true);
        if (_generation != s_stream.generation)
        {
            _offset = s_stream.Append<Vector4>(CollectionsMarshal.AsSpan(_rows));
            _generation = s_stream.generation;
        }
        vertices.Connect(_layout, s_stream, _offset);
    }

    /// <summary>
    /// Disconnects the instance data after the draw call. Otherwise, shaders that draw the mesh alone would read some of it as attributes.
    /// </summary>
    public void Disconnect(Mesh mesh)
    {
        mesh.gpu.Disconnect(_layout);
        // If a shader has more than five "#instance" vectors, the additional ones replace attributes of the mesh.
        if (_layout.stride > 8 * 16) mesh.RebindAttributes();
    }

    public static void Release()
    {
        s_stream?.Dispose();
        s_stream = null;
        s_taken = 0;
    }

    /// <summary>Writes the first three rows of a matrix. The last row is always the same, so shaders don't need it.</summary>
    public static void WriteRows(in Matrix4x4 m, Span<Vector4> target)
    {
        Matrix4x4 rows = m.transpose;
        target[0] = rows.GetColumn(0);
        target[1] = rows.GetColumn(1);
        target[2] = rows.GetColumn(2);
    }
}

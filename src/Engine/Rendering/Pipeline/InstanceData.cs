using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// What each instance of one draw has for itself, as the graphics card reads it: three rows of its matrix, then what its shader lists.
/// </summary>
sealed class InstanceData
{
    const int STREAM = 1 << 20;

    static readonly List<InstanceData> s_pool = [];
    static int s_taken;
    static GpuBuffer? s_stream;

    readonly List<Vector4> _rows = [];
    GpuLayout _layout = null!;
    /// <summary>Where they lie in the stream, and in which of its turns: each pass and camera draws them.</summary>
    int _offset, _turn;

    public int count { get; private set; }

    /// <summary>One that lasts until the end of the frame.</summary>
    public static InstanceData Rent()
    {
        if (s_taken == s_pool.Count) s_pool.Add(new InstanceData());
        s_pool[s_taken]._turn = -1;
        return s_pool[s_taken++];
    }

    public static void ReturnAll() => s_taken = 0;

    /// <param name="own">Arrays in it hold a value for each instance, others one for all.</param>
    public void Fill(Shader shader, ReadOnlySpan<Matrix4x4> places, ShaderProperties? own, Material material)
    {
        Span<Vector4> target = Begin(shader, places.Length, out int step);
        for (int i = 0; i < count; i++) WriteRows(places[i], target[(i * step)..]);
        int column = 3;
        foreach (ShaderSource.Instanced one in shader.source.instanced)
        {
            WriteValue(one, own, material, target[column..], step);
            column += one.locations.Length;
        }
    }

    /// <param name="records">Each instance's place and its values, a vector each.</param>
    /// <param name="values">Which they are; others come from the material. None stands for what the shader lists.</param>
    public void Fill(Shader shader, ReadOnlySpan<Vector4> records, ReadOnlySpan<int> values, Material material)
    {
        int length = values.IsEmpty ? shader.instanceLayout.stride / 16 : 3 + values.Length;
        if (records.Length % length != 0)
            throw new ArgumentException($"Shader '{shader.source.name}' reads {length} vectors for each instance: "
                + $"{records.Length} are no whole number of records");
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
    /// Those that show the mesh as in a mirror become a draw of their own, for their front sides run the other way round.
    /// Null when there are none.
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
        (count, taken.count) = (kept, count - kept);
        return taken;
    }

    public static bool IsMirrored(ReadOnlySpan<Vector4> rows) => Vector3.Dot(new(rows[0].x, rows[0].y, rows[0].z),
        Vector3.Cross(new(rows[1].x, rows[1].y, rows[1].z), new(rows[2].x, rows[2].y, rows[2].z))) < 0;

    Span<Vector4> Begin(Shader shader, int instances, out int step)
    {
        (_layout, count) = (shader.instanceLayout, instances);
        step = _layout.stride / 16;
        _rows.Clear();
        CollectionsMarshal.SetCount(_rows, count * step);
        return CollectionsMarshal.AsSpan(_rows);
    }

    void WriteValue(ShaderSource.Instanced one, ShaderProperties? own, Material material, Span<Vector4> target, int step)
    {
        PropertyValue value = default;
        if (own?.TryGet(one.id, out value) != true && !material.values.TryGet(one.id, out value)) value = FindStandard(one, material);
        for (int i = 0; i < count; i++)
        {
            Span<Vector4> place = target[(i * step)..];
            switch (value.content)
            {
                case Matrix4x4[] matrices: WriteRows(matrices[Math.Min(i, value.whole - 1)], place); break;
                case Vector4[] vectors: place[0] = vectors[Math.Min(i, value.whole - 1)]; break;
                case float[] floats: place[0] = new Vector4(floats[Math.Min(i, value.whole - 1)], 0, 0, 0); break;
                default: place[0] = value.sent; break;
            }
        }
    }

    /// <summary>What neither says is the same as for a thing that is drawn alone.</summary>
    static PropertyValue FindStandard(ShaderSource.Instanced one, Material material)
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

    /// <summary>Connects the instances to a mesh for the next draw.</summary>
    public void Connect(GpuVertices vertices)
    {
        s_stream ??= new GpuBuffer("instances", STREAM, streamed: true);
        if (_turn != s_stream.turn) (_offset, _turn) = (s_stream.Append<Vector4>(CollectionsMarshal.AsSpan(_rows)), s_stream.turn);
        vertices.Connect(_layout, s_stream, _offset);
    }

    /// <summary>A shader with much for each instance takes places that other shaders look for the mesh's own channels in.</summary>
    public void Disconnect(Mesh mesh)
    {
        if (_layout.stride <= 8 * 16) return;
        mesh.gpu.Disconnect(_layout);
        mesh.ConnectAnew();
    }

    public static void Release()
    {
        s_stream?.Dispose();
        s_stream = null;
        s_taken = 0;
    }

    /// <summary>A matrix travels without its last row, which is always the same.</summary>
    public static void WriteRows(in Matrix4x4 m, Span<Vector4> target)
    {
        Matrix4x4 rows = m.transpose;
        target[0] = rows.GetColumn(0);
        target[1] = rows.GetColumn(1);
        target[2] = rows.GetColumn(2);
    }
}

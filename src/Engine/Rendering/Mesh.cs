using System;
using System.IO;

namespace Engine;

public enum MeshTopology { Triangles = 0, Quads = 2, Lines = 3, LineStrip = 4, Points = 5 }

/// <summary>A range of a mesh's indices that can have its own material.</summary>
[Stored]
public partial struct SubMesh
{
    public int start, count;
    public MeshTopology topology;
}

/// <summary>Up to four bones that a vertex follows, and their weights.</summary>
[Stored(asBytes = true)]
public partial struct BoneWeight
{
    public byte bone0, bone1, bone2, bone3;
    public float weight0, weight1, weight2, weight3;
}

/// <summary>
/// Vertices, and the triangles, lines or points that they form. Front faces are clockwise.
/// Each vertex attribute is either empty or has a value for each vertex.
/// To change a mesh in each frame, call the methods that take spans: they reuse its memory.
/// </summary>
[Stored]
public sealed partial class Mesh : GpuAsset, IStoredHooks, IDecodedSize
{
    public const int UV_CHANNELS = 4;

    // The arrays may be longer than their content.
    [Stored] Vector3[] _vertices = [], _normals = [];
    [Stored] Vector4[] _tangents = [];
    [Stored] Color32[] _colors = [];
    [Stored] Vector4[] _uv0 = [], _uv1 = [], _uv2 = [], _uv3 = [];
    [Stored] BoneWeight[] _boneWeights = [];
    [Stored] int[] _indices = [];
    [Stored] SubMesh[] _subMeshes = [default];
    [Stored] Bounds _bounds;
    [Stored] int _vertexCount, _indexCount;
    /// <summary>For sprites: the area of the texture that may be shown, stored for each vertex.</summary>
    Vector4[] _parts = [];

    /// <summary>Matrices from mesh space to the space of each bone, for the pose in which the mesh was bound to the bones.</summary>
    public Matrix4x4[] toBones = [];

    public int vertexCount => _vertexCount;
    public bool hasBones => _boneWeights.Length > 0;
    public int subMeshCount
    {
        get => _subMeshes.Length;
        set
        {
            if (value < 1) throw new ArgumentOutOfRangeException(nameof(value), value, "A mesh has at least one submesh");
            if (value < _subMeshes.Length) _indexCount = _subMeshes[value].start;
            int old = _subMeshes.Length;
            Array.Resize(ref _subMeshes, value);
            for (int i = old; i < value; i++) _subMeshes[i] = new SubMesh { start = _indexCount };
            _isStale = true;
            shapeVersion++;
        }
    }

    public long decodedSize => _vertexCount * 48L + _indexCount * 4L;

    /// <summary>In mesh space. Usually calculated when an empty mesh gets vertices; later changes don't update it.</summary>
    public Bounds bounds
    {
        get => _bounds;
        set
        {
            _bounds = value;
            boundsVersion++;
        }
    }

    /// <summary>Whether a <see cref="MeshFilter"/> created this mesh for itself, and it hasn't been assigned to any filter since.</summary>
    internal bool hasOneFilter { get; set; }

    internal int boundsVersion { get; private set; }

    /// <summary>Changes whenever vertex positions or indices change.</summary>
    internal int shapeVersion { get; private set; }

    // These properties copy the data, both when read and when set.
    public Vector3[] vertices { get => _vertices.AsSpan(0, _vertexCount).ToArray(); set => SetVertices(value); }
    public Vector3[] normals { get => Taken(_normals).ToArray(); set => SetNormals(value); }
    public Vector4[] tangents { get => Taken(_tangents).ToArray(); set => SetTangents(value); }
    public Color32[] colors32 { get => Taken(_colors).ToArray(); set => SetColors(value); }
    public BoneWeight[] boneWeights { get => Taken(_boneWeights).ToArray(); set => SetBoneWeights(value); }
    public Vector2[] uv
    {
        get => Array.ConvertAll(Taken(_uv0).ToArray(), static v => new Vector2(v.x, v.y));
        set => SetCoordinates(0, value);
    }
    public int[] triangles { get => GetIndices(0).ToArray(); set => SetIndices(value); }

    public ReadOnlySpan<Vector3> GetVertices() => _vertices.AsSpan(0, _vertexCount);
    /// <summary>Texture coordinates.</summary>
    public ReadOnlySpan<Vector4> GetCoordinates(int channel) => Taken(UV(channel));
    public ReadOnlySpan<int> GetIndices(int subMesh = 0) => _indices.AsSpan(_subMeshes[subMesh].start, _subMeshes[subMesh].count);
    public SubMesh GetSubMesh(int subMesh) => _subMeshes[subMesh];

    /// <summary>
    /// If the number of vertices changes, all other attributes are removed; if it decreases, the indices are removed, too.
    /// </summary>
    public void SetVertices(ReadOnlySpan<Vector3> values)
    {
        bool isFirst = _vertexCount == 0;
        if (values.Length != _vertexCount)
        {
            _normals = [];
            _tangents = [];
            _colors = [];
            _uv0 = _uv1 = _uv2 = _uv3 = _parts = [];
            _boneWeights = [];
        }
        Resize(values.Length);
        Set(ref _vertices, values);
        _boneParts = null;
        shapeVersion++;
        if (isFirst) RecalculateBounds();
    }

    /// <summary>
    /// Changes the number of vertices but keeps the memory of all attributes.
    /// After this call, all attributes and indices must be set again.
    /// </summary>
    public void Resize(int vertexCount)
    {
        if (vertexCount < _vertexCount)
        {
            _indexCount = 0;
            Array.Clear(_subMeshes);
        }
        _vertexCount = vertexCount;
        if (_hasFoundTangents)
        {
            _oldTangents = _tangents;
            _tangents = [];
        }
        _hasFoundTangents = false;
    }

    public void SetNormals(ReadOnlySpan<Vector3> values) => Set(ref _normals, values);
    public void SetTangents(ReadOnlySpan<Vector4> values) => Set(ref _tangents, values);
    public void SetColors(ReadOnlySpan<Color32> values) => Set(ref _colors, values);
    public void SetBoneWeights(ReadOnlySpan<BoneWeight> values)
    {
        Set(ref _boneWeights, values);
        NormalizeWeights(_boneWeights);
        _boneParts = null;
    }

    public void SetCoordinates(int channel, ReadOnlySpan<Vector4> values) => Set(ref UV(channel), values);
    internal void SetParts(ReadOnlySpan<Vector4> values) => Set(ref _parts, values);

    /// <summary>Sets the alpha of all vertices. Vertices without colours become white, which is how they were drawn before.</summary>
    public void SetAlpha(float alpha)
    {
        if (_colors.Length == 0)
        {
            Reserve(ref _colors, _vertexCount);
            Array.Fill(_colors, Color.white);
        }
        byte value = ((Color32)new Color(0, 0, 0, alpha)).a;
        foreach (ref Color32 color in Taken(_colors)) color.a = value;
        _isStale = true;
    }

    public void SetCoordinates(int channel, ReadOnlySpan<Vector2> values)
    {
        ref Vector4[] target = ref UV(channel);
        Reserve(ref target, values.Length);
        for (int i = 0; i < values.Length; i++) target[i] = new Vector4(values[i].x, values[i].y, 0, 0);
    }

    /// <summary>Quads are stored as two triangles each.</summary>
    public void SetIndices(ReadOnlySpan<int> values, MeshTopology topology = MeshTopology.Triangles, int subMesh = 0)
    {
        int count = topology == MeshTopology.Quads ? values.Length / 4 * 6 : values.Length;
        foreach (int index in values)
            if ((uint)index >= (uint)_vertexCount)
                throw new ArgumentException($"Mesh '{name}' has {_vertexCount} vertices, so there is no index {index}");
        ref SubMesh part = ref _subMeshes[subMesh];
        // Moves the indices of all later submeshes.
        int end = part.start + part.count, moved = count - part.count, total = _indexCount + moved;
        if (total > _indices.Length) Array.Resize(ref _indices, Math.Max(total, _indexCount == 0 ? total : total * 3 / 2));
        if (moved != 0)
        {
            Array.Copy(_indices, end, _indices, end + moved, _indexCount - end);
            for (int i = subMesh + 1; i < _subMeshes.Length; i++) _subMeshes[i].start += moved;
        }
        _indexCount = total;
        part.count = count;
        part.topology = topology == MeshTopology.Quads ? MeshTopology.Triangles : topology;
        Span<int> target = _indices.AsSpan(part.start, count);
        if (topology != MeshTopology.Quads) values.CopyTo(target);
        else
            for (int q = 0; q < count / 6; q++)
            {
                ReadOnlySpan<int> c = values.Slice(q * 4, 4);
                Span<int> t = target.Slice(q * 6, 6);
                t[0] = c[0];
                t[1] = c[1];
                t[2] = c[2];
                t[3] = c[0];
                t[4] = c[2];
                t[5] = c[3];
            }
        _isStale = true;
        shapeVersion++;
    }

    public void Clear()
    {
        SetVertices([]);
        subMeshCount = 1;
        bounds = default;
    }

    /// <summary>Validates the loaded mesh, because the graphics card doesn't, and calculates missing data such as its bounds.</summary>
    void IStoredHooks.Prepare()
    {
        // Handwritten files don't contain the numbers of vertices and indices. They may also lack normals, which are then calculated below:
        // without normals, all faces would be lit like horizontal ground.
        bool isByHand = _vertexCount == 0;
        if (isByHand) _vertexCount = _vertices.Length;
        if (_indexCount == 0) _indexCount = _indices.Length;
        if (_subMeshes.Length == 1 && _subMeshes[0].count == 0) _subMeshes[0].count = _indexCount;
        Check(_vertexCount >= 0 && _vertexCount <= _vertices.Length && _indexCount >= 0 && _indexCount <= _indices.Length,
            "wrong number of vertices or indices");
        Check(Fits(_normals) && Fits(_tangents) && Fits(_colors)
            && Fits(_uv0) && Fits(_uv1) && Fits(_uv2) && Fits(_uv3) && Fits(_boneWeights), "wrong length of a vertex attribute");
        int end = 0;
        foreach (SubMesh part in _subMeshes)
        {
            Check(part.start == end && part.count >= 0 && part.count <= _indexCount - end, "wrong range of a submesh");
            end += part.count;
        }
        Check(_subMeshes.Length > 0 && end == _indexCount, "wrong range of a submesh");
        foreach (int index in _indices.AsSpan(0, _indexCount)) Check((uint)index < (uint)_vertexCount, "an index without a vertex");
        for (int i = 0; i < _subMeshes.Length; i++)
            if (_subMeshes[i].topology == MeshTopology.Quads) SetIndices(GetIndices(i).ToArray(), MeshTopology.Quads, i);
        if (_bounds == default) RecalculateBounds();
        if (isByHand && _normals.Length == 0) RecalculateNormals();
        NormalizeWeights(_boneWeights);
        _boneParts = hasBones ? FindBoneParts() : null;

        bool Fits<T>(T[] channel) => channel.Length == 0 || channel.Length >= _vertexCount;
        static void Check(bool isRight, string what)
        {
            if (!isRight) throw new InvalidDataException($"The mesh is damaged: {what}");
        }
    }

    /// <summary>
    /// Scales the weights of each vertex to a sum of 1. With a smaller sum, the vertex would be pulled towards the world's origin.
    /// </summary>
    static void NormalizeWeights(Span<BoneWeight> weights)
    {
        foreach (ref BoneWeight one in weights)
        {
            float sum = one.weight0 + one.weight1 + one.weight2 + one.weight3;
            if (sum == 1) continue;
            if (sum == 0) one.weight0 = sum = 1; // without weights, the vertex follows its first bone
            one.weight0 /= sum;
            one.weight1 /= sum;
            one.weight2 /= sum;
            one.weight3 /= sum;
        }
    }

    ref Vector4[] UV(int channel)
    {
        switch (channel)
        {
            case 0: return ref _uv0;
            case 1: return ref _uv1;
            case 2: return ref _uv2;
            case 3: return ref _uv3;
            default: throw new ArgumentOutOfRangeException(nameof(channel), channel, $"A mesh has {UV_CHANNELS} sets of texture coordinates");
        }
    }

    Span<T> Taken<T>(T[] channel) => channel.Length == 0 ? default : channel.AsSpan(0, _vertexCount);

    void Set<T>(ref T[] channel, ReadOnlySpan<T> values)
    {
        Reserve(ref channel, values.Length);
        values.CopyTo(channel);
    }

    void Reserve<T>(ref T[] channel, int count)
    {
        if (count != _vertexCount && count != 0)
            throw new ArgumentException($"Mesh '{name}' has {_vertexCount} vertices, so it needs as many values, not {count}");
        if (count == 0) channel = [];
        else if (channel.Length < count) channel = new T[channel.Length == 0 ? count : count * 3 / 2];
        _isStale = true;
    }
}

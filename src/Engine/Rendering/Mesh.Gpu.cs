using System;

namespace Engine;

// The vertex buffer contains one attribute after the other: all positions, then all normals and so on.
// Shaders read the attributes at these locations:
// 0 position, 1 normal, 2 tangent, 3 colour, 4 and 5 texture coordinates,
// 6 bone indices, 7 bone weights, 9 the area of the texture that a sprite may show.
// Shaders can't read a mesh's third and fourth texture coordinates, because the bones use locations 6 and 7.
public sealed partial class Mesh
{
    static readonly GpuLayout s_position = Layout(0, GpuAttributeType.Float3, 12), s_normal = Layout(1, GpuAttributeType.Float3, 12);
    static readonly GpuLayout s_tangent = Layout(2, GpuAttributeType.Float4, 16), s_color = Layout(3, GpuAttributeType.UNorm8x4, 4);
    static readonly GpuLayout s_uv0 = Layout(4, GpuAttributeType.Float4, 16), s_uv1 = Layout(5, GpuAttributeType.Float4, 16);
    static readonly GpuLayout s_part = Layout(9, GpuAttributeType.Float4, 16);
    static readonly GpuLayout s_bones = new(20, false,
        new GpuAttribute(6, GpuAttributeType.UInt8x4, 0), new GpuAttribute(7, GpuAttributeType.Float4, 4));

    static ushort[] s_shortIndices = new ushort[1024];

    GpuBuffer? _vertexBuffer, _indexBuffer;
    GpuVertices? _gpu;
    bool _isStale = true, _hasWideIndices;

    /// <summary>The mesh on the graphics card. Uploads changes first.</summary>
    internal GpuVertices gpu
    {
        get
        {
            if (_isStale || _gpu == null) Upload();
            return _gpu!;
        }
    }

    /// <summary>
    /// Called when a draw call has replaced some of the mesh's vertex attributes with instance data.
    /// They are bound again before the next draw.
    /// </summary>
    internal void RebindAttributes() => _isStale = true;

    internal static GpuTopology TopologyOf(in SubMesh part) => part.topology switch
    {
        MeshTopology.Lines => GpuTopology.Lines,
        MeshTopology.LineStrip => GpuTopology.LineStrip,
        MeshTopology.Points => GpuTopology.Points,
        _ => GpuTopology.Triangles,
    };

    internal ref readonly SubMesh Part(int subMesh) => ref _subMeshes[subMesh];

    void Upload()
    {
        CheckAlive();
        int vertexBytes = Math.Max(SizeOfChannels(), 4), indexBytes = Math.Max(_indexCount, 1) * (_vertexCount > ushort.MaxValue ? 4 : 2);
        // New buffers that replace smaller ones are larger than necessary, because the mesh may grow further.
        if (_vertexBuffer != null
            && (_vertexBuffer.size < vertexBytes || _indexBuffer!.size < indexBytes || _hasWideIndices != _vertexCount > ushort.MaxValue))
        {
            FreeResources();
            vertexBytes += vertexBytes / 2;
            indexBytes += indexBytes / 2;
        }
        if (_vertexBuffer == null)
        {
            _hasWideIndices = _vertexCount > ushort.MaxValue;
            _vertexBuffer = Track(new GpuBuffer(name, vertexBytes));
            _indexBuffer = Track(new GpuBuffer(name, indexBytes));
            _gpu = Track(new GpuVertices(name, _indexBuffer, _hasWideIndices));
        }
        WriteChannels();
        WriteIndices();
        _isStale = false;
    }

    int SizeOfChannels() => _vertexCount * (12
        + (_normals.Length > 0 ? 12 : 0) + (_tangents.Length > 0 ? 16 : 0) + (_colors.Length > 0 ? 4 : 0)
        + (_uv0.Length > 0 ? 16 : 0) + (_uv1.Length > 0 ? 16 : 0)
        + (_boneWeights.Length > 0 ? 20 : 0) + (_parts.Length > 0 ? 16 : 0));

    void WriteChannels()
    {
        int offset = 0;
        Write(s_position, _vertices, ref offset);
        Write(s_normal, _normals, ref offset);
        Write(s_tangent, _tangents, ref offset);
        Write(s_color, _colors, ref offset);
        Write(s_uv0, _uv0, ref offset);
        Write(s_uv1, _uv1, ref offset);
        Write(s_bones, _boneWeights, ref offset);
        Write(s_part, _parts, ref offset);
    }

    void Write<T>(GpuLayout layout, T[] channel, ref int offset) where T : unmanaged
    {
        if (channel.Length == 0 || _vertexCount == 0)
        {
            _gpu!.Disconnect(layout);
            return;
        }
        _vertexBuffer!.Write<T>(channel.AsSpan(0, _vertexCount), offset);
        _gpu!.Connect(layout, _vertexBuffer, offset);
        offset += _vertexCount * layout.stride;
    }

    void WriteIndices()
    {
        if (_hasWideIndices)
        {
            _indexBuffer!.Write<int>(_indices.AsSpan(0, _indexCount));
            return;
        }
        if (s_shortIndices.Length < _indexCount) s_shortIndices = new ushort[_indexCount * 2];
        for (int i = 0; i < _indexCount; i++) s_shortIndices[i] = (ushort)_indices[i];
        _indexBuffer!.Write<ushort>(s_shortIndices.AsSpan(0, _indexCount));
    }

    private protected override void OnFreed()
    {
        _gpu = null;
        _vertexBuffer = _indexBuffer = null;
        _isStale = true;
    }

    static GpuLayout Layout(int location, GpuAttributeType type, int stride) => new(stride, false, new GpuAttribute(location, type, 0));
}

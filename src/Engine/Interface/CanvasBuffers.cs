using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>A canvas's corners and triangles, here and on the graphics card. Only the stretch that was written goes there.</summary>
sealed unsafe class CanvasBuffers : IDisposable
{
    static readonly Dictionary<AdditionalCanvasShaderChannels, GpuLayout> s_layouts = [];

    CanvasVertex[] _vertices = [];
    int[] _indices = [];
    int _taken, _staleFrom = int.MaxValue, _staleTo;
    bool _hasStaleIndices;

    GpuBuffer? _vertexBuffer, _indexBuffer;
    GpuVertices? _gpu;
    AdditionalCanvasShaderChannels _channels;

    public GpuVertices? gpu => _gpu;
    public int indexCount { get; private set; }

    public bool TryTake(int count, out int first)
    {
        first = _taken;
        if (count > _vertices.Length - _taken) return false;
        _taken += count;
        return true;
    }

    /// <summary>All places are free again.</summary>
    public void Forget() => _taken = 0;

    public void Grow(int count)
    {
        if (count + count / 4 > _vertices.Length) _vertices = new CanvasVertex[count + count / 2];
        _taken = 0;
    }

    /// <summary>Puts a graphic's corners into the canvas's space.</summary>
    public void Write(int first, VertexList mesh, in Matrix4x4 toCanvas, float alpha, Color32 effect)
    {
        Span<CanvasVertex> source = mesh.vertices, target = _vertices.AsSpan(first, source.Length);
        bool isTurned = toCanvas.m01 != 0 || toCanvas.m10 != 0 || toCanvas.m02 != 0 || toCanvas.m20 != 0;
        for (int i = 0; i < source.Length; i++)
        {
            ref CanvasVertex vertex = ref target[i];
            vertex = source[i];
            vertex.position = toCanvas.MultiplyPoint3x4(vertex.position);
            if (alpha < 1) vertex.color.a = (byte)(vertex.color.a * Math.Max(alpha, 0) + 0.5f);
            vertex.effect = effect;
            if (isTurned) vertex.normal = toCanvas.MultiplyVector(vertex.normal);
        }
        _staleFrom = Math.Min(_staleFrom, first);
        _staleTo = Math.Max(_staleTo, first + source.Length);
    }

    /// <summary>Room for the triangles of a new order.</summary>
    public Span<int> TakeIndices(int count)
    {
        if (count > _indices.Length) _indices = new int[count + count / 2];
        indexCount = count;
        _hasStaleIndices = true;
        return _indices.AsSpan(0, count);
    }

    public void Upload(AdditionalCanvasShaderChannels channels)
    {
        if (indexCount == 0) return;
        if (_vertexBuffer is null || _vertexBuffer.size < _vertices.Length * sizeof(CanvasVertex) || _indexBuffer!.size < indexCount * sizeof(int) || channels != _channels)
        {
            Dispose();
            _channels = channels;
            _vertexBuffer = new GpuBuffer("canvas", _vertices.Length * sizeof(CanvasVertex));
            _indexBuffer = new GpuBuffer("canvas", _indices.Length * sizeof(int));
            _gpu = new GpuVertices("canvas", _indexBuffer, wideIndices: true);
            _gpu.Connect(LayoutOf(channels), _vertexBuffer);
            (_staleFrom, _staleTo, _hasStaleIndices) = (0, _taken, true);
        }
        if (_staleFrom < _staleTo) _vertexBuffer.Write<CanvasVertex>(_vertices.AsSpan(_staleFrom, _staleTo - _staleFrom), _staleFrom * sizeof(CanvasVertex));
        if (_hasStaleIndices) _indexBuffer!.Write<int>(_indices.AsSpan(0, indexCount));
        (_staleFrom, _staleTo, _hasStaleIndices) = (int.MaxValue, 0, false);
    }

    public void Dispose()
    {
        _gpu?.Dispose();
        _vertexBuffer?.Dispose();
        _indexBuffer?.Dispose();
        _gpu = null;
        _vertexBuffer = _indexBuffer = null;
    }

    /// <summary>Channels that no shader wants cost nothing but their place in memory.</summary>
    static GpuLayout LayoutOf(AdditionalCanvasShaderChannels channels)
    {
        if (s_layouts.TryGetValue(channels, out GpuLayout? known)) return known;
        static int Offset(string field) => (int)Marshal.OffsetOf<CanvasVertex>(field);
        List<GpuAttribute> attributes =
        [
            new(0, GpuAttributeType.Float3, Offset(nameof(CanvasVertex.position))), new(3, GpuAttributeType.UNorm8x4, Offset(nameof(CanvasVertex.color))),
            new(4, GpuAttributeType.Float4, Offset(nameof(CanvasVertex.uv0))), new(8, GpuAttributeType.UNorm8x4, Offset(nameof(CanvasVertex.effect))),
        ];
        if (channels.HasFlag(AdditionalCanvasShaderChannels.TexCoord1)) attributes.Add(new GpuAttribute(5, GpuAttributeType.Float4, Offset(nameof(CanvasVertex.uv1))));
        if (channels.HasFlag(AdditionalCanvasShaderChannels.TexCoord2)) attributes.Add(new GpuAttribute(6, GpuAttributeType.Float4, Offset(nameof(CanvasVertex.uv2))));
        if (channels.HasFlag(AdditionalCanvasShaderChannels.TexCoord3)) attributes.Add(new GpuAttribute(7, GpuAttributeType.Float4, Offset(nameof(CanvasVertex.uv3))));
        if (channels.HasFlag(AdditionalCanvasShaderChannels.Normal)) attributes.Add(new GpuAttribute(1, GpuAttributeType.Float3, Offset(nameof(CanvasVertex.normal))));
        if (channels.HasFlag(AdditionalCanvasShaderChannels.Tangent)) attributes.Add(new GpuAttribute(2, GpuAttributeType.Float4, Offset(nameof(CanvasVertex.tangent))));
        return s_layouts[channels] = new GpuLayout(sizeof(CanvasVertex), false, [.. attributes]);
    }
}

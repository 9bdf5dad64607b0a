/*
 * Collects a canvas's geometry in arrays and mirrors it in GPU buffers. CanvasContent calls Begin
 * when its list of graphics or its channels change, then reserves space with TryAllocate and fills
 * it with Write. If space runs out, it calls FreeAndGrow and reserves and writes all visible
 * graphics again. AllocateIndices follows when the draw order has changed, and Upload ends the
 * update by sending what became stale since the last upload.
 */
using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using static Engine.AdditionalCanvasShaderChannels;
using Native = System.Numerics.Vector4;

namespace Engine.UI;

/// <summary>A canvas's vertices and triangles, in memory and on the GPU. Usually uploads only the range of changed vertices.</summary>
sealed unsafe class CanvasBuffers : IDisposable
{
    /// <summary>
    /// Uses locations 0, 3, 4, 8 and 9. LayoutOf uses 1, 2, 5, 6 and 7, so that both layouts can be
    /// connected to the same GpuVertices.
    /// </summary>
    static readonly GpuLayout s_layout = new(sizeof(CanvasVertex), false,
        new GpuAttribute(0, GpuAttributeType.Float3, OffsetOf<CanvasVertex>(nameof(CanvasVertex.position))),
        new GpuAttribute(3, GpuAttributeType.UNorm8x4, OffsetOf<CanvasVertex>(nameof(CanvasVertex.color))),
        new GpuAttribute(4, GpuAttributeType.Float4, OffsetOf<CanvasVertex>(nameof(CanvasVertex.uv0))),
        new GpuAttribute(8, GpuAttributeType.UNorm8x4, OffsetOf<CanvasVertex>(nameof(CanvasVertex.effect))),
        new GpuAttribute(9, GpuAttributeType.Float4, OffsetOf<CanvasVertex>(nameof(CanvasVertex.part))));

    CanvasVertex[] _vertices = [];
    /// <summary>One per vertex; empty if the canvas has no additional channels.</summary>
    CanvasChannels[] _channels = [];
    int[] _indices = [];
    /// <summary>
    /// The stale vertices are one range, empty while _staleFrom &gt;= _staleTo. Writing vertices 10
    /// to 20 and 100 to 110 makes everything from 10 to 110 stale.
    /// </summary>
    int _allocatedCount, _staleFrom = int.MaxValue, _staleTo;
    bool _hasStaleIndices;

    GpuBuffer? _vertexBuffer, _channelBuffer, _indexBuffer;
    GpuVertices? _gpu;

    /// <summary>
    /// Null until the first Upload that has indices, and after Dispose. Upload can replace it, so
    /// fetch it again afterwards.
    /// </summary>
    public GpuVertices? gpu => _gpu;
    public int indexCount { get; private set; }
    /// <summary>The additional vertex channels that the canvas passes to shaders.</summary>
    public AdditionalCanvasShaderChannels channels { get; private set; }

    /// <summary>
    /// Space is handed out from front to back and only freed all at once. With 150 vertices, 140 of
    /// them taken, a request for 20 fails and reserves nothing.
    /// </summary>
    public bool TryAllocate(int count, out int first)
    {
        first = _allocatedCount;
        if (count > _vertices.Length - _allocatedCount) return false;
        _allocatedCount += count;
        return true;
    }

    /// <summary>Frees the space of all graphics, and sets the additional channels for the vertices that are written next.</summary>
    public void Begin(AdditionalCanvasShaderChannels newChannels)
    {
        _allocatedCount = 0;
        if (newChannels == channels) return;
        // The channel buffer's layout depends on the channels, so the next Upload must create the
        // GPU objects anew.
        Dispose();
        channels = newChannels;
        AllocateChannels();
    }

    public void FreeAndGrow(int count)
    {
        _allocatedCount = 0;
        // Keeps the array only if a quarter of the count remains spare: 100 vertices need a length
        // of 125, otherwise the new length is 150. Old vertices aren't copied, so the caller must
        // write them all again.
        if (count + count / 4 <= _vertices.Length) return;
        _vertices = new CanvasVertex[count + count / 2];
        AllocateChannels();
    }

    void AllocateChannels() => _channels = channels == None ? [] : new CanvasChannels[_vertices.Length];

    /// <summary>Writes a graphic's vertices, transformed into the canvas's space.</summary>
    public void Write(int first, VertexList mesh, in Matrix4x4 toCanvas, float alpha, Color32 effect)
    {
        Span<CanvasVertex> source = mesh.vertices, target = _vertices.AsSpan(first, source.Length);
        Native x = toCanvas.native.X, y = toCanvas.native.Y, z = toCanvas.native.Z, w = toCanvas.native.W;
        for (int i = 0; i < source.Length; i++)
        {
            ref CanvasVertex from = ref source[i], to = ref target[i];
            Native head = from.head.native;
            Native position = Native.MultiplyAddEstimate(x, new(head.X),
                Native.MultiplyAddEstimate(y, new(head.Y), Native.MultiplyAddEstimate(z, new(head.Z), w)));
            // W isn't a coordinate here, so it is carried over untransformed.
            to.head = new Vector4(position with { W = head.W });
            to.uv0 = from.uv0;
            to.effect = effect;
            to.part = from.part;
        }
        // Reads the alpha from the source, so that repeated fades don't add up. Adding 0.5 rounds:
        // 201 at alpha 0.5 becomes 101.
        if (alpha < 1)
            for (int i = 0; i < source.Length; i++) target[i].color.a = (byte)(source[i].color.a * Math.Max(alpha, 0) + 0.5f);
        if (channels != None) WriteChannels(first, mesh, toCanvas);
        _staleFrom = Math.Min(_staleFrom, first);
        _staleTo = Math.Max(_staleTo, first + source.Length);
    }

    void WriteChannels(int first, VertexList mesh, in Matrix4x4 toCanvas)
    {
        Span<CanvasChannels> target = _channels.AsSpan(first, mesh.vertexCount);
        mesh.channels.CopyTo(target);
        if (toCanvas.m01 == 0 && toCanvas.m10 == 0 && toCanvas.m02 == 0 && toCanvas.m20 == 0) return;
        foreach (ref CanvasChannels vertex in target) vertex.normal = toCanvas.MultiplyVector(vertex.normal);
    }

    /// <summary>Returns space for the indices of all triangles, which must be written again after each change of the draw order.</summary>
    public Span<int> AllocateIndices(int count)
    {
        // The old indices are lost when the array grows, so the caller must fill the whole span.
        if (count > _indices.Length) _indices = new int[count + count / 2];
        indexCount = count;
        _hasStaleIndices = true;
        return _indices.AsSpan(0, count);
    }

    public void Upload()
    {
        // The stale range stays as it is, so that these vertices are uploaded once there are
        // indices.
        if (indexCount == 0) return;
        if (_vertexBuffer is null || _vertexBuffer.size < _vertices.Length * sizeof(CanvasVertex)
            || _indexBuffer!.size < indexCount * sizeof(int))
        {
            Dispose();
            _vertexBuffer = new GpuBuffer("canvas", _vertices.Length * sizeof(CanvasVertex));
            _indexBuffer = new GpuBuffer("canvas", _indices.Length * sizeof(int));
            _gpu = new GpuVertices("canvas", _indexBuffer, wideIndices: true);
            _gpu.Connect(s_layout, _vertexBuffer);
            if (channels != None)
                _gpu.Connect(LayoutOf(channels), _channelBuffer = new GpuBuffer("canvas", _channels.Length * sizeof(CanvasChannels)));
            // New buffers hold no data yet, so all allocated vertices and all indices must be
            // sent, not just the changed ones.
            _staleFrom = 0;
            _staleTo = _allocatedCount;
            _hasStaleIndices = true;
        }
        if (_staleFrom < _staleTo)
        {
            _vertexBuffer.Write<CanvasVertex>(_vertices.AsSpan(_staleFrom, _staleTo - _staleFrom), _staleFrom * sizeof(CanvasVertex));
            _channelBuffer?.Write<CanvasChannels>(_channels.AsSpan(_staleFrom, _staleTo - _staleFrom), _staleFrom * sizeof(CanvasChannels));
        }
        if (_hasStaleIndices) _indexBuffer!.Write<int>(_indices.AsSpan(0, indexCount));
        _staleFrom = int.MaxValue;
        _staleTo = 0;
        _hasStaleIndices = false;
    }

    /// <summary>
    /// Frees only the GPU objects. The arrays remain, and the next Upload with indices creates the
    /// buffers again, which Begin and Upload rely on.
    /// </summary>
    public void Dispose()
    {
        _gpu?.Dispose();
        _vertexBuffer?.Dispose();
        _channelBuffer?.Dispose();
        _indexBuffer?.Dispose();
        _gpu = null;
        _vertexBuffer = _channelBuffer = _indexBuffer = null;
    }

    static GpuLayout LayoutOf(AdditionalCanvasShaderChannels channels)
    {
        List<GpuAttribute> attributes = [];
        void Add(AdditionalCanvasShaderChannels channel, int location, GpuAttributeType type, string field)
        {
            // A channel that isn't selected gets no attribute but still takes up space, because
            // the stride is that of the whole struct.
            if (channels.HasFlag(channel)) attributes.Add(new GpuAttribute(location, type, OffsetOf<CanvasChannels>(field)));
        }
        Add(TexCoord1, 5, GpuAttributeType.Float4, nameof(CanvasChannels.uv1));
        Add(TexCoord2, 6, GpuAttributeType.Float4, nameof(CanvasChannels.uv2));
        Add(TexCoord3, 7, GpuAttributeType.Float4, nameof(CanvasChannels.uv3));
        Add(Normal, 1, GpuAttributeType.Float3, nameof(CanvasChannels.normal));
        Add(Tangent, 2, GpuAttributeType.Float4, nameof(CanvasChannels.tangent));
        return new GpuLayout(sizeof(CanvasChannels), false, [.. attributes]);
    }

    static int OffsetOf<T>(string field) => (int)Marshal.OffsetOf<T>(field);
}

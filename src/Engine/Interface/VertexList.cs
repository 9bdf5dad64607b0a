using System;
using System.Runtime.Intrinsics;

namespace Engine.UI;

/// <summary>The mesh of a graphic: vertices and triangles. Clearing it keeps the memory for the next rebuild.</summary>
public sealed class VertexList
{
    CanvasVertex[] _vertices = [];
    CanvasChannels[] _channels = [];
    int[] _indices = [];
    int _channelCount;

    public int vertexCount { get; private set; }
    public int indexCount { get; private set; }

    public ref CanvasVertex this[int index] => ref vertices[index];
    public Span<CanvasVertex> vertices => _vertices.AsSpan(0, vertexCount);
    public ReadOnlySpan<int> indices => _indices.AsSpan(0, indexCount);

    /// <summary>Additional attributes of each vertex. They have default values until they are set.</summary>
    public Span<CanvasChannels> channels
    {
        get
        {
            if (vertexCount > _channels.Length) Array.Resize(ref _channels, _vertices.Length);
            for (; _channelCount < vertexCount; _channelCount++) _channels[_channelCount] = CanvasChannels.PLAIN;
            return _channels.AsSpan(0, vertexCount);
        }
    }

    /// <summary>Bounds of all vertices, as of the last <see cref="UpdateBounds"/>.</summary>
    internal Rect bounds { get; private set; }
    /// <summary>The highest alpha of all vertices, as of the last <see cref="UpdateBounds"/>.</summary>
    internal byte maxAlpha { get; private set; }

    /// <summary>Updates the bounds and the highest alpha. Must be called when the mesh is complete.</summary>
    internal void UpdateBounds()
    {
        Vector128<float> low = Vector128.Create(float.MaxValue), high = Vector128.Create(float.MinValue);
        Vector128<byte> colors = default;
        foreach (ref CanvasVertex vertex in vertices)
        {
            Vector128<float> head = vertex.head.native.AsVector128();
            low = Vector128.MinNative(head, low);
            high = Vector128.MaxNative(head, high);
            colors = Vector128.Max(colors, head.AsByte());
        }
        maxAlpha = colors[15];
        bounds = vertexCount == 0 ? default : Rect.MinMaxRect(low[0], low[1], high[0], high[1]);
    }

    public void Clear() => vertexCount = indexCount = _channelCount = 0;

    /// <summary>Returns the vertex's index.</summary>
    public int Add(in CanvasVertex vertex)
    {
        if (vertexCount == _vertices.Length) Array.Resize(ref _vertices, Math.Max(4, vertexCount * 2));
        _vertices[vertexCount] = vertex;
        return vertexCount++;
    }

    /// <summary>Adds a triangle, given by the indices of its vertices.</summary>
    public void AddTriangle(int a, int b, int c)
    {
        if (indexCount + 3 > _indices.Length) Array.Resize(ref _indices, Math.Max(6, indexCount * 2));
        _indices[indexCount] = a;
        _indices[indexCount + 1] = b;
        _indices[indexCount + 2] = c;
        indexCount += 3;
    }

    /// <summary>Adds an axis-aligned rectangle that shows a part of the texture.</summary>
    public void AddQuad(Vector2 low, Vector2 high, Vector2 uvLow, Vector2 uvHigh, Color32 color)
    {
        AddQuad(
            new CanvasVertex(new Vector3(low.x, low.y, 0), color, uvLow),
            new CanvasVertex(new Vector3(low.x, high.y, 0), color, new Vector2(uvLow.x, uvHigh.y)),
            new CanvasVertex(new Vector3(high.x, high.y, 0), color, uvHigh),
            new CanvasVertex(new Vector3(high.x, low.y, 0), color, new Vector2(uvHigh.x, uvLow.y)));
    }

    /// <summary>Adds a quad. Its vertices must be given in order around it.</summary>
    public void AddQuad(in CanvasVertex a, in CanvasVertex b, in CanvasVertex c, in CanvasVertex d)
    {
        Span<CanvasVertex> quad = AddQuad();
        quad[0] = a;
        quad[1] = b;
        quad[2] = c;
        quad[3] = d;
    }

    /// <summary>Adds a quad and returns its four vertices. The caller must set them, in order around the quad.</summary>
    public Span<CanvasVertex> AddQuad()
    {
        int first = vertexCount, next = indexCount;
        if (first + 4 > _vertices.Length) Array.Resize(ref _vertices, first * 2 + 4);
        if (next + 6 > _indices.Length) Array.Resize(ref _indices, next * 2 + 6);
        vertexCount = first + 4;
        indexCount = next + 6;
        Span<int> triangles = _indices.AsSpan(next, 6);
        triangles[0] = first;
        triangles[1] = first + 1;
        triangles[2] = first + 2;
        triangles[3] = first + 2;
        triangles[4] = first + 3;
        triangles[5] = first;
        return _vertices.AsSpan(first, 4);
    }

    /// <summary>Replaces the mesh with separate triangles of three vertices each.</summary>
    public void SetTriangles(ReadOnlySpan<CanvasVertex> newVertices)
    {
        Clear();
        for (int i = 0; i + 2 < newVertices.Length; i += 3)
            AddTriangle(Add(newVertices[i]), Add(newVertices[i + 1]), Add(newVertices[i + 2]));
    }
}

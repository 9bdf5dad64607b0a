using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;

namespace Norq.Client;

/// <summary>One piece on the table: a place with its turn in radians, a size and a colour. The surface picks a pattern in the shader.</summary>
[StructLayout(LayoutKind.Sequential)]
struct TablePiece
{
    public Vector3 place;
    public float turn;
    public Vector3 size;
    public float surface;
    public Color32 colour;
}

/// <summary>A simple body of flat facets, and where the table holds it in this frame.</summary>
sealed class TableShape : IDisposable
{
    static readonly GpuLayout s_corners = new(24, false, new GpuAttribute(0, GpuAttributeType.Float3, 0), new GpuAttribute(1, GpuAttributeType.Float3, 12));
    static readonly GpuLayout s_pieces = new(36, true, new GpuAttribute(2, GpuAttributeType.Float4, 0), new GpuAttribute(3, GpuAttributeType.Float4, 16), new GpuAttribute(4, GpuAttributeType.UNorm8x4, 32));

    readonly List<Vector3> _corners = [];
    readonly List<TablePiece> _pieces = [];
    GpuBuffer _buffer = null!;
    GpuVertices _vertices = null!;

    /// <summary>Turns a line of points (distance from the axis, height) around the axis. The radius may change with the angle.</summary>
    public static TableShape Turned(int sides, Func<float, float>? radius, params ReadOnlySpan<Vector2> line)
    {
        var shape = new TableShape();
        for (int side = 0; side < sides; side++)
        {
            float a = (side + 0.5f) * MathF.Tau / sides, b = (side - 0.5f) * MathF.Tau / sides;
            for (int i = 0; i + 1 < line.Length; i++)
                shape.AddFacet(Around(line[i], a, radius), Around(line[i + 1], a, radius), Around(line[i + 1], b, radius), Around(line[i], b, radius));
        }
        return shape.Finish();
    }

    /// <summary>A body of four sides from y = 0 to 1, whose upper rectangle may be smaller: a box, a roof or a hull.</summary>
    public static TableShape Box(float topX, float topZ)
    {
        var shape = new TableShape();
        Vector3 Low(float x, float z) => new(x * 0.5f, 0, z * 0.5f);
        Vector3 High(float x, float z) => new(x * 0.5f * topX, 1, z * 0.5f * topZ);
        shape.AddFacet(Low(-1, -1), High(-1, -1), High(1, -1), Low(1, -1));
        shape.AddFacet(Low(1, -1), High(1, -1), High(1, 1), Low(1, 1));
        shape.AddFacet(Low(1, 1), High(1, 1), High(-1, 1), Low(-1, 1));
        shape.AddFacet(Low(-1, 1), High(-1, 1), High(-1, -1), Low(-1, -1));
        shape.AddFacet(High(-1, -1), High(-1, 1), High(1, 1), High(1, -1));
        return shape.Finish();
    }

    public void Clear() => _pieces.Clear();
    public void Add(Vector3 place, float turn, Vector3 size, Color32 colour, float surface = 0)
        => _pieces.Add(new TablePiece { place = place, turn = turn, size = size, surface = surface, colour = colour });

    /// <summary>Hands the pieces of this frame to the graphics card.</summary>
    public void Upload(GpuBuffer stream)
        => _vertices.Connect(s_pieces, stream, stream.Append<TablePiece>(CollectionsMarshal.AsSpan(_pieces)));

    public void Draw()
    {
        if (_pieces.Count > 0) GraphicsDevice.Draw(_vertices, GpuTopology.Triangles, 0, _corners.Count / 2, _pieces.Count);
    }

    public void Dispose()
    {
        _vertices.Dispose();
        _buffer.Dispose();
    }

    static Vector3 Around(Vector2 point, float angle, Func<float, float>? radius)
    {
        float r = point.x * (radius?.Invoke(angle) ?? 1);
        return new Vector3(r * MathF.Sin(angle), point.y, r * MathF.Cos(angle));
    }

    /// <summary>Corners go clockwise as seen from outside.</summary>
    void AddFacet(Vector3 a, Vector3 b, Vector3 c, Vector3 d)
    {
        Vector3 normal = Vector3.Cross(c - a, d - b).normalized;
        foreach (Vector3 corner in (ReadOnlySpan<Vector3>)[a, b, c, a, c, d])
        {
            _corners.Add(corner);
            _corners.Add(normal);
        }
    }

    TableShape Finish()
    {
        _buffer = GpuBuffer.Of<Vector3>("table shape", CollectionsMarshal.AsSpan(_corners));
        _vertices = new GpuVertices("table shape");
        _vertices.Connect(s_corners, _buffer);
        return this;
    }
}

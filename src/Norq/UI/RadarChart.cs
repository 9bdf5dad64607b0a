/*
 * Builds the mesh of a radar chart from stored settings and values. Property setters go through
 * Draw, which marks the vertices dirty on a change, and Fill later rebuilds the mesh. Fill first
 * makes the counts and the list agree, then adds grid, axes, area and border in this order, so
 * that later parts cover earlier ones. Rings and border share AddOutline, which takes its corner
 * distances from _distances.
 */
using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Engine.UI;
using Norq.Utils;

namespace Norq;

/// <summary>A radar chart: draws values from 0 to 1 around a centre. The first one points up, and the others follow clockwise.</summary>
[Stored]
public sealed partial class RadarChart : Graphic
{
    [Stored]
    public partial class RadarData
    {
        /// <summary>
        /// Fraction of the radius. Code that writes it through DataList has to clamp it and mark
        /// the vertices dirty itself.
        /// </summary>
        public float value = 0.5f;
    }

    /// <summary>The largest number of lines in the grid. Each ring of the grid has one line for each corner.</summary>
    const int MAX_LINES = 10 * AuthoredCount.MAX;

    [Stored] int _vertexCount = 6;
    [Stored] float _radius = 100;
    [Stored] List<RadarData> _dataList = [];
    [Stored] bool _showFill = true;
    [Stored] Color _fillColor = new(0.8f, 0.8f, 0.2f, 0.6f);
    [Stored] bool _showBorder = true;
    [Stored] float _borderWidth = 2;
    [Stored] Color _borderColor = new(0.8f, 0.8f, 0.2f, 1);
    [Stored] bool _showGrid = true;
    [Stored] int _gridCount = 3;
    [Stored] float _gridLineWidth = 1;
    [Stored] Color _gridColor = new(0.5f, 0.5f, 0.5f, 0.5f);
    [Stored] bool _showAxis;
    [Stored] float _axisLineWidth = 1;
    [Stored] Color _axisColor = new(0.5f, 0.5f, 0.5f, 0.5f);

    /// <summary>
    /// Scratch space with one distance from the centre per corner. Fill overwrites it before each
    /// outline.
    /// </summary>
    float[] _distances = [];
    float _pixel;

    public int VertexCount { get => _vertexCount; set => Draw(ref _vertexCount, Math.Max(3, value)); }
    public float Radius { get => _radius; set => Draw(ref _radius, value); }
    public Color FillColor { get => _fillColor; set => Draw(ref _fillColor, value); }
    public Color BorderColor { get => _borderColor; set => Draw(ref _borderColor, value); }
    public List<RadarData> DataList => _dataList;

    /// <summary>Does nothing if there is no value with this index yet.</summary>
    public void SetValue(int index, float value)
    {
        if (index < 0 || index >= _dataList.Count) return;
        _dataList[index].value = Maths.Clamp01(value);
        MarkVerticesDirty();
    }

    /// <summary>
    /// The cast selects the private overload; without it, this method would call itself forever.
    /// Null has to be rejected first, because it would convert to an empty span.
    /// </summary>
    public void SetValues(float[] values) => SetValues((ReadOnlySpan<float>)(values ?? throw new ArgumentNullException(nameof(values))));
    public void SetValues(List<float> values) => SetValues(CollectionsMarshal.AsSpan(values));

    void SetValues(ReadOnlySpan<float> values)
    {
        // Surplus values are ignored, and entries without a new value keep theirs: 4 values for 6
        // entries change only the first 4.
        for (int i = 0; i < Math.Min(values.Length, _dataList.Count); i++) _dataList[i].value = Maths.Clamp01(values[i]);
        MarkVerticesDirty();
    }

    protected override void OnSeenAnew(in Matrix4x4 toCanvas, float pixels) => Draw(ref _pixel, PixelFor(toCanvas, pixels));

    protected override void Fill(VertexList vertices)
    {
        // Stored data can hold a count that never went through the property's minimum. Zero would
        // also cause a division by zero below.
        if (_vertexCount < 3) return;
        _vertexCount = AuthoredCount.Limit(_vertexCount, this);
        // More corners leave room for fewer rings, so that rings times corners stays within
        // MAX_LINES.
        _gridCount = Math.Min(AuthoredCount.Limit(_gridCount, this), MAX_LINES / _vertexCount);
        while (_dataList.Count < _vertexCount) _dataList.Add(new RadarData());
        if (_distances.Length != _vertexCount) _distances = new float[_vertexCount];
        for (int ring = 1; _showGrid && ring <= _gridCount; ring++)
        {
            // With radius 100 and 3 rings, the distances are about 33, 67 and 100.
            Array.Fill(_distances, _radius * ring / _gridCount);
            AddOutline(vertices, _gridLineWidth, _gridColor);
        }
        for (int i = 0; _showAxis && i < _vertexCount; i++)
            AddLine(vertices, default, RadarShape.GetCorner(i, _vertexCount) * _radius, _axisLineWidth, _axisColor);
        // Has to follow the grid, whose rings use the same array. Entries beyond the corner count
        // stay in the list but aren't drawn.
        for (int i = 0; i < _vertexCount; i++) _distances[i] = _dataList[i].value * _radius;
        if (_showFill) RadarShape.AddArea(vertices, _distances, _fillColor);
        if (_showBorder) AddOutline(vertices, _borderWidth, _borderColor);
    }

    void AddOutline(VertexList vertices, float width, Color32 color)
    {
        Vector2 from = RadarShape.GetCorner(0, _vertexCount) * _distances[0];
        for (int i = 1; i <= _vertexCount; i++)
        {
            // The last step wraps round to the first distance, and its corner lies a full turn
            // after the first, which closes the outline.
            Vector2 to = RadarShape.GetCorner(i, _vertexCount) * _distances[i % _vertexCount];
            AddLine(vertices, from, to, width, color);
            from = to;
        }
    }

    /// <summary>Widens thin lines to about one pixel, because they would have gaps otherwise.</summary>
    void AddLine(VertexList vertices, Vector2 from, Vector2 to, float width, Color32 color)
    {
        // The offset is perpendicular to the line and half its width long, so the quad extends
        // equally to both sides.
        Vector2 direction = (to - from).normalized, offset = new Vector2(direction.y, -direction.x) * (Math.Max(width, _pixel) / 2);
        vertices.AddQuad(Vertex(from + offset), Vertex(from - offset), Vertex(to - offset), Vertex(to + offset));

        CanvasVertex Vertex(Vector2 position) => new(position.xy(), color, default);
    }

    void Draw<T>(ref T setting, T value)
    {
        if (Change(ref setting, value)) MarkVerticesDirty();
    }
}

/// <summary>Geometry that both radar charts use.</summary>
static class RadarShape
{
    /// <summary>The corner's position relative to the centre, at distance 1.</summary>
    public static Vector2 GetCorner(int index, int count)
    {
        (float sine, float cosine) = MathF.SinCos((90 - index * (360f / count)) * Maths.DEG_TO_RAD);
        // With 4 corners, index 0 is at 90 degrees, which gives (0, 1), and index 1 at 0 degrees,
        // which gives (1, 0).
        return new Vector2(cosine, sine);
    }

    public static void AddArea(VertexList vertices, ReadOnlySpan<float> distances, Color32 color)
    {
        int center = vertices.Add(new CanvasVertex(default, color, default)), count = distances.Length;
        for (int i = 0; i < count; i++) vertices.Add(new CanvasVertex((GetCorner(i, count) * distances[i]).xy(), color, default));
        // Corner vertices directly follow the centre, so corner i is at center + i. With 6
        // corners, the last triangle uses corners 6 and 6 % 6 + 1 = 1, which closes the fan.
        for (int i = 1; i <= count; i++) vertices.AddTriangle(center, center + i, center + i % count + 1);
    }
}

using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

public enum SpriteDrawMode { Simple, Sliced, Tiled }

/// <summary>Draws a sprite in the object's own x and y: as it is, or at any size with its borders kept and its middle stretched or repeated.</summary>
[Stored]
public sealed partial class SpriteRenderer : Renderer
{
    /// <summary>A middle that is smaller than this part of the whole would need too many tiles.</summary>
    const int MAX_TILES = 128;

    static readonly List<Vector3> s_vertices = [];
    static readonly List<Vector2> s_uv = [];
    static readonly List<int> s_indices = [];

    [Stored] Sprite? _sprite;
    [Stored] Color _color = Color.white;
    [Stored] Vector2 _size = Vector2.one;
    [Stored] SpriteDrawMode _drawMode;
    [Stored] bool _flipX, _flipY;

    readonly Mesh _mesh = new() { name = "sprite" };
    bool _isStale = true;

    /// <summary>What is drawn; null is nothing.</summary>
    public Sprite? sprite { get => _sprite == null ? null : _sprite; set => Change(ref _sprite, value); }
    public Color color { get => _color; set => Change(ref _color, value); }
    /// <summary>In units, for the modes that can change it.</summary>
    public Vector2 size { get => _size; set => Change(ref _size, value); }
    public SpriteDrawMode drawMode { get => _drawMode; set => Change(ref _drawMode, value); }
    public bool flipX { get => _flipX; set => Change(ref _flipX, value); }
    public bool flipY { get => _flipY; set => Change(ref _flipY, value); }

    protected override Material? standardMaterial => StandardMaterials.tinted;

    protected override Bounds GetLocalBounds()
    {
        Build();
        return _mesh.bounds;
    }

    protected internal override Mesh? GetMesh(Camera camera)
    {
        Build();
        return _mesh;
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        Destroy(_mesh);
    }

    void Change<T>(ref T setting, T value)
    {
        setting = value;
        _isStale = true;
        MarkBoundsChanged();
    }

    void Build()
    {
        if (!_isStale) return;
        _isStale = false;
        s_vertices.Clear();
        s_uv.Clear();
        s_indices.Clear();
        if (sprite is { texture: { } texture } shown)
        {
            SetMainTexture(texture);
            AddQuads(shown, new Vector2(1f / texture.width, 1f / texture.height));
        }
        _mesh.SetVertices(CollectionsMarshal.AsSpan(s_vertices));
        _mesh.SetUVs(0, (ReadOnlySpan<Vector2>)CollectionsMarshal.AsSpan(s_uv));
        var colors = new Color32[s_vertices.Count];
        Array.Fill(colors, (Color32)_color);
        _mesh.SetColors(colors);
        _mesh.SetIndices(CollectionsMarshal.AsSpan(s_indices), MeshTopology.Quads);
        _mesh.RecalculateBounds();
    }

    void AddQuads(Sprite shown, Vector2 texel)
    {
        float unit = 1 / shown.pixelsPerUnit;
        Rect rect = shown.rect, source = shown.textureRect;
        Vector2 pivot = shown.pivot * unit, full = new Vector2(rect.width, rect.height) * unit;
        if (_drawMode == SpriteDrawMode.Simple)
        {
            Vector2 low = shown.textureRectOffset * unit - pivot;
            AddQuad(low, low + new Vector2(source.width, source.height) * unit, source.min, source.max, texel);
            return;
        }
        // Borders keep their size unless both together are larger than the whole.
        Vector4 border = shown.border * unit;
        Vector2 origin = new(-pivot.x / full.x * _size.x, -pivot.y / full.y * _size.y);
        float shrinkX = Math.Min(1, _size.x / Math.Max(border.x + border.z, 1e-6f)), shrinkY = Math.Min(1, _size.y / Math.Max(border.y + border.w, 1e-6f));
        ReadOnlySpan<float> x = [0, border.x * shrinkX, _size.x - border.z * shrinkX, _size.x], y = [0, border.y * shrinkY, _size.y - border.w * shrinkY, _size.y];
        ReadOnlySpan<float> u = [source.x, source.x + shown.border.x, source.xMax - shown.border.z, source.xMax];
        ReadOnlySpan<float> v = [source.y, source.y + shown.border.y, source.yMax - shown.border.w, source.yMax];
        for (int row = 0; row < 3; row++)
            for (int column = 0; column < 3; column++)
            {
                Vector2 low = new(x[column], y[row]), high = new(x[column + 1], y[row + 1]), from = new(u[column], v[row]), to = new(u[column + 1], v[row + 1]);
                if (high.x - low.x <= 1e-6f || high.y - low.y <= 1e-6f) continue;
                Vector2 tile = _drawMode == SpriteDrawMode.Tiled ? new Vector2(column == 1 ? (to.x - from.x) * unit : high.x - low.x, row == 1 ? (to.y - from.y) * unit : high.y - low.y) : high - low;
                AddTiles(origin + low, origin + high, from, to, tile, texel);
            }
    }

    void AddTiles(Vector2 low, Vector2 high, Vector2 from, Vector2 to, Vector2 tile, Vector2 texel)
    {
        tile = Vector2.Max(tile, (high - low) / MAX_TILES);
        for (float y = low.y; y < high.y - 1e-5f; y += tile.y)
            for (float x = low.x; x < high.x - 1e-5f; x += tile.x)
            {
                Vector2 start = new(x, y), end = Vector2.Min(start + tile, high), part = end - start;
                AddQuad(start, end, from, new Vector2(from.x + (to.x - from.x) * part.x / tile.x, from.y + (to.y - from.y) * part.y / tile.y), texel);
            }
    }

    void AddQuad(Vector2 low, Vector2 high, Vector2 from, Vector2 to, Vector2 texel)
    {
        int first = s_vertices.Count;
        if (_flipX) (low.x, high.x) = (-low.x, -high.x);
        if (_flipY) (low.y, high.y) = (-low.y, -high.y);
        s_vertices.AddRange([new(low.x, low.y, 0), new(low.x, high.y, 0), new(high.x, high.y, 0), new(high.x, low.y, 0)]);
        s_uv.AddRange([new(from.x * texel.x, from.y * texel.y), new(from.x * texel.x, to.y * texel.y), new(to.x * texel.x, to.y * texel.y), new(to.x * texel.x, from.y * texel.y)]);
        s_indices.AddRange([first, first + 1, first + 2, first + 3]);
    }
}

using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

public enum SpriteDrawMode { Simple, Sliced, Tiled }

/// <summary>Draws a sprite in the object's own x and y: as it is, or at any size with its borders kept and its middle stretched or repeated.</summary>
[Stored]
public sealed partial class SpriteRenderer : Renderer
{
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
            AddQuads(shown, texture);
        }
        _mesh.SetVertices(CollectionsMarshal.AsSpan(s_vertices));
        _mesh.SetUVs(0, (ReadOnlySpan<Vector2>)CollectionsMarshal.AsSpan(s_uv));
        var colors = new Color32[s_vertices.Count];
        Array.Fill(colors, (Color32)_color);
        _mesh.SetColors(colors);
        _mesh.SetIndices(CollectionsMarshal.AsSpan(s_indices), MeshTopology.Quads);
        _mesh.RecalculateBounds();
    }

    void AddQuads(Sprite shown, Texture texture)
    {
        float unit = 1 / shown.pixelsPerUnit;
        Vector2 size = _drawMode == SpriteDrawMode.Simple ? shown.rect.size * unit : _size;
        var area = new Rect(size * -(shown.pivot / shown.rect.size), size);
        if (_drawMode == SpriteDrawMode.Simple) AddQuad(SpriteShape.Stretch(shown, texture, area));
        else
            foreach (SpriteQuad quad in SpriteShape.Slice(shown, texture, area, unit, _drawMode == SpriteDrawMode.Tiled)) AddQuad(quad);
    }

    void AddQuad(SpriteQuad quad)
    {
        int first = s_vertices.Count;
        (Vector2 low, Vector2 high, Vector2 from, Vector2 to) = quad;
        if (_flipX) (low.x, high.x) = (-low.x, -high.x);
        if (_flipY) (low.y, high.y) = (-low.y, -high.y);
        s_vertices.AddRange([new(low.x, low.y, 0), new(low.x, high.y, 0), new(high.x, high.y, 0), new(high.x, low.y, 0)]);
        s_uv.AddRange([from, new(from.x, to.y), to, new(to.x, from.y)]);
        s_indices.AddRange([first, first + 1, first + 2, first + 3]);
    }
}

using System.Collections.Generic;
using System.Runtime.InteropServices;

namespace Engine;

public enum SpriteDrawMode { Simple, Sliced, Tiled }

/// <summary>
/// Draws a sprite in the object's x-y plane: in its own size, or in any size with fixed borders and a stretched or repeated centre.
/// </summary>
[Stored]
public sealed partial class SpriteRenderer : Renderer
{
    /// <summary>The same mip bias as for images in the interface; see Common.glsl.</summary>
    const float SHARP = -0.45f;

    [Stored] Sprite? _sprite;
    [Stored] Color _color = Color.white;
    [Stored] Vector2 _size = Vector2.one;
    [Stored] SpriteDrawMode _drawMode;
    [Stored] bool _flipX, _flipY;

    /// <summary>
    /// For each vertex, the part of the texture that its quad may read. Shared, because only one sprite is built at a time.
    /// </summary>
    static readonly List<Vector4> s_parts = [];

    readonly QuadMesh _quads = new("sprite");
    Mesh? _mesh;
    Bounds _bounds;
    bool _isStale = true;

    /// <summary>Null draws nothing.</summary>
    public Sprite? sprite { get => _sprite == null ? null : _sprite; set => Change(ref _sprite, value); }
    public Color color { get => _color; set => Change(ref _color, value); }
    /// <summary>In units. Not used in the simple draw mode.</summary>
    public Vector2 size { get => _size; set => Change(ref _size, value); }
    public SpriteDrawMode drawMode { get => _drawMode; set => Change(ref _drawMode, value); }
    public bool flipX { get => _flipX; set => Change(ref _flipX, value); }
    public bool flipY { get => _flipY; set => Change(ref _flipY, value); }

    protected override Material? standardMaterial => StandardMaterials.tinted;

    protected override Bounds GetLocalBounds()
    {
        Build();
        return _bounds;
    }

    protected internal override Mesh? GetMesh(Camera camera)
    {
        Build();
        return _mesh;
    }

    protected override void OnDestroy() => _quads.Destroy();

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
        _quads.Begin();
        s_parts.Clear();
        if (sprite is { texture: { } texture } shown)
        {
            SetMainTexture(texture);
            AddQuads(shown, texture);
        }
        _bounds = _quads.bounds;
        _mesh = _quads.End();
        _mesh?.SetParts(CollectionsMarshal.AsSpan(s_parts));
    }

    void AddQuads(Sprite shown, Texture texture)
    {
        float unit = 1 / shown.pixelsPerUnit;
        Vector2 size = _drawMode == SpriteDrawMode.Simple ? shown.rect.size * unit : _size;
        var area = new Rect(size * -(shown.pivot / shown.rect.size), size);
        if (_drawMode == SpriteDrawMode.Simple) AddQuad(SpriteShape.Stretch(shown, texture, area, unit));
        else
            foreach (SpriteQuad quad in SpriteShape.Slice(shown, texture, area, unit, _drawMode == SpriteDrawMode.Tiled)) AddQuad(quad);
    }

    void AddQuad(SpriteQuad quad)
    {
        (Vector2 low, Vector2 high, Vector2 from, Vector2 to, float bias, Vector4 part) = quad;
        // The vertices stay clockwise, so that one-sided materials show flipped sprites, too.
        if (_flipX) (low.x, high.x, from.x, to.x) = (-high.x, -low.x, to.x, from.x);
        if (_flipY) (low.y, high.y, from.y, to.y) = (-high.y, -low.y, to.y, from.y);
        _quads.AddQuad(low.xy(), new Vector3(low.x, high.y), high.xy(), new Vector3(high.x, low.y), from, to, _color, bias + SHARP);
        for (int i = 0; i < 4; i++) s_parts.Add(part);
    }
}

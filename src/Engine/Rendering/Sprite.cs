namespace Engine;

/// <summary>A part of a texture that is shown as a flat picture.</summary>
[Stored]
public sealed partial class Sprite : Object, IStoredHooks
{
    [Stored] Texture2D? _texture;
    [Stored] Rect _rect, _textureRect;
    [Stored] Vector2 _pivot = new(0.5f, 0.5f), _textureRectOffset;
    [Stored] float _pixelsPerUnit = 100;

    /// <summary>How far the parts that keep their size reach in from the left, bottom, right and top, in pixels.</summary>
    public Vector4 border;
    /// <summary>Corners of the shape in units, around the pivot; where there are none the rectangle is the shape.</summary>
    public Vector2[] physicsShape = [];

    /// <param name="rect">In pixels from the lower left corner.</param>
    /// <param name="pivot">0 to 1 across the rectangle: the point that stands on the transform.</param>
    public static Sprite Create(Texture2D texture, Rect rect, Vector2 pivot, float pixelsPerUnit = 100, Vector4 border = default) =>
        new() { name = texture.name, _texture = texture, _rect = rect, _textureRect = rect, _pivot = pivot, _pixelsPerUnit = pixelsPerUnit, border = border };

    public Texture2D? texture => _texture == null ? null : _texture;
    /// <summary>In pixels of the picture that it was made from.</summary>
    public Rect rect => _rect;
    /// <summary>Where it stands in <see cref="texture"/>. Authors needn't say it again.</summary>
    public Rect textureRect => _textureRect == default ? _rect : _textureRect;
    public Vector2 textureRectOffset => _textureRectOffset;
    public float pixelsPerUnit => _pixelsPerUnit;
    /// <summary>In pixels.</summary>
    public Vector2 pivot => new(_pivot.x * _rect.width, _pivot.y * _rect.height);

    /// <summary>Whoever writes one by hand and names no part means the whole picture.</summary>
    void IStoredHooks.BeforeStore()
    {
        if (_rect == default && texture is { } whole) _rect = new Rect(0, 0, whole.width, whole.height);
    }

    /// <summary>In units, around the pivot.</summary>
    public Bounds bounds
    {
        get
        {
            var size = new Vector3(_rect.width, _rect.height, 0) / _pixelsPerUnit;
            return new Bounds(new Vector3((0.5f - _pivot.x) * size.x, (0.5f - _pivot.y) * size.y, 0), size);
        }
    }
}

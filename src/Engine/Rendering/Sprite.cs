namespace Engine;

/// <summary>A part of a texture that is drawn as a flat image.</summary>
[Stored]
public sealed partial class Sprite : Object, IStoredHooks
{
    [Stored] Texture2D? _texture;
    [Stored] Rect _rect, _textureRect;
    [Stored] Vector2 _pivot = new(0.5f, 0.5f), _textureRectOffset;
    [Stored] float _pixelsPerUnit = 100;

    /// <summary>Widths of the left, bottom, right and top border, in pixels. Sliced and tiled sprites usually keep them.</summary>
    public Vector4 border;
    /// <summary>
    /// Corners of the outline, relative to the texture's centre, in units of 100 pixels.
    /// For images that receive pointer events only inside their outline.
    /// </summary>
    public Vector2[] physicsShape = [];

    /// <param name="rect">In pixels from the texture's lower left corner.</param>
    /// <param name="pivot">The point that is at the transform's position, from 0 to 1 within the rectangle.</param>
    public static Sprite Create(Texture2D texture, Rect rect, Vector2 pivot, float pixelsPerUnit = 100, Vector4 border = default) =>
        new() { name = texture.name, _texture = texture, _rect = rect, _textureRect = rect, _pivot = pivot, _pixelsPerUnit = pixelsPerUnit, border = border };

    public Texture2D? texture => _texture == null ? null : _texture;
    /// <summary>The sprite's area in the image from which it was made, in pixels.</summary>
    public Rect rect => _rect;
    /// <summary>The sprite's area in <see cref="texture"/>, in pixels. Equals <see cref="rect"/> if it isn't set.</summary>
    public Rect textureRect => _textureRect == default ? _rect : _textureRect;
    public Vector2 textureRectOffset => _textureRectOffset;
    public float pixelsPerUnit => _pixelsPerUnit;
    /// <summary>In pixels.</summary>
    public Vector2 pivot => new(_pivot.x * _rect.width, _pivot.y * _rect.height);

    /// <summary>If no rectangle is set, uses the whole texture, so that authors of sprite files can omit the rectangle.</summary>
    void IStoredHooks.BeforeStore()
    {
        if (_rect == default && texture is { } whole) _rect = new Rect(0, 0, whole.width, whole.height);
    }

    /// <summary>In units, relative to the pivot.</summary>
    public Bounds bounds
    {
        get
        {
            var size = new Vector3(_rect.width, _rect.height, 0) / _pixelsPerUnit;
            return new Bounds(new Vector3((0.5f - _pivot.x) * size.x, (0.5f - _pivot.y) * size.y, 0), size);
        }
    }
}

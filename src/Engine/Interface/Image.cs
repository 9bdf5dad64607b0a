using System;

namespace Engine.UI;

public enum ImageDrawMode
{
    /// <summary>Scales the whole sprite to the rectangle.</summary>
    Simple,
    /// <summary>Stretches the sprite between its borders, which normally keep their width.</summary>
    Sliced,
    /// <summary>Like <see cref="Sliced"/>, but repeats the parts between the borders instead of stretching them.</summary>
    Tiled,
    /// <summary>Draws only a part of the sprite, given by <see cref="Image.fillAmount"/>.</summary>
    Filled,
}

public enum ImageFill { Horizontal, Vertical, Quarter, Half, Circle }

/// <summary>Shows a sprite, or a plain rectangle if it has none.</summary>
[Stored]
public partial class Image : Graphic, ILayoutElement, IRaycastFilter
{
    /// <summary>The <see cref="Sprite.pixelsPerUnit"/> of sprites whose natural size is one canvas unit per pixel.</summary>
    const float PIXELS_PER_UNIT = 100;

    [Stored] Sprite? _sprite;
    [Stored] ImageDrawMode _drawMode;
    [Stored] bool _keepsProportions, _fillCenter = true, _fillsClockwise = true;
    [Stored] ImageFill _fillMethod = ImageFill.Circle;
    [Stored] float _fillAmount = 1, _pixelDensity = 1;
    /// <summary>
    /// The side or corner from which the fill grows, as a number whose meaning depends on the <see cref="fillMethod"/>:
    /// <code>
    ///               0             1             2              3
    /// Horizontal    left          right
    /// Vertical      bottom        top
    /// Quarter       lower left    upper left    upper right    lower right
    /// Half          bottom        left          top            right
    /// Circle        bottom        right         top            left
    /// </code>
    /// </summary>
    [Stored] int _fillStart;

    Sprite? _shownSprite;
    float _pixelSize;

    public Sprite? sprite
    {
        get => _sprite == null ? null : _sprite;
        set
        {
            if (ReferenceEquals(_sprite, value)) return;
            _sprite = value;
            MarkAllDirty();
        }
    }

    /// <summary>The sprite that is drawn. Setting it overrides <see cref="sprite"/>, until it is set to null.</summary>
    public Sprite? shownSprite
    {
        get => _shownSprite == null ? sprite : _shownSprite;
        set
        {
            if (ReferenceEquals(_shownSprite, value)) return;
            _shownSprite = value;
            MarkAllDirty();
        }
    }

    public ImageDrawMode drawMode { get => _drawMode; set => Set(ref _drawMode, value); }
    /// <summary>Whether the sprite keeps its aspect ratio in the modes Simple and Filled.</summary>
    public bool keepsProportions { get => _keepsProportions; set => Set(ref _keepsProportions, value); }
    public bool fillCenter { get => _fillCenter; set => Set(ref _fillCenter, value); }
    public ImageFill fillMethod { get => _fillMethod; set => Set(ref _fillMethod, value); }
    public bool fillsClockwise { get => _fillsClockwise; set => Set(ref _fillsClockwise, value); }
    public int fillStart { get => _fillStart; set => Set(ref _fillStart, value); }
    /// <summary>How much of the image is drawn in the mode <see cref="ImageDrawMode.Filled"/>, from 0 (nothing) to 1.</summary>
    public float fillAmount { get => _fillAmount; set => Set(ref _fillAmount, Maths.Clamp01(value)); }
    /// <summary>Divides the size of borders and tiles: a higher value makes them smaller.</summary>
    public float pixelDensity { get => _pixelDensity; set => Set(ref _pixelDensity, Math.Max(value, 0.01f)); }

    public override Texture? mainTexture => shownSprite?.texture;

    /// <summary>The natural size of one of the sprite's pixels in canvas units.</summary>
    float unit => shownSprite is { } shown ? PIXELS_PER_UNIT / shown.pixelsPerUnit : 1;

    public float minWidth => 0;
    public float minHeight => 0;
    public float preferredWidth => GetPreferred(0);
    public float preferredHeight => GetPreferred(1);
    public float flexibleWidth => -1;
    public float flexibleHeight => -1;
    public int layoutRank => 0;
    public virtual void MeasureHorizontal() { }
    public virtual void MeasureVertical() { }

    public virtual bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) => true;

    public override void SetNativeSize()
    {
        if (shownSprite is not { } shown) return;
        rectTransform.anchorMax = rectTransform.anchorMin;
        rectTransform.sizeDelta = shown.rect.size * unit;
    }

    protected internal override void OnSeenAnew(in Matrix4x4 toCanvas, float pixels)
    {
        float pixelSize = PixelFor(toCanvas, pixels);
        if (pixelSize == _pixelSize) return;
        _pixelSize = pixelSize;
        MarkVerticesDirty();
    }

    /// <summary>
    /// Returns the rectangle, with sides of at least one screen pixel unless it is empty.
    /// Without this, thin lines would be missing at some positions.
    /// </summary>
    Rect GetVisibleArea()
    {
        Rect area = rectTransform.rect;
        float smallerSide = Math.Min(area.width, area.height);
        if (smallerSide <= 0 || smallerSide >= _pixelSize) return area;
        Vector2 size = Vector2.Max(area.size, new Vector2(_pixelSize, _pixelSize));
        return new Rect(area.center - size / 2, size);
    }

    protected override void Fill(VertexList vertices)
    {
        Rect area = GetVisibleArea();
        Color32 vertexColor = color;
        if (shownSprite is not { texture: { } texture } shown)
        {
            if (_drawMode == ImageDrawMode.Filled) FillPart(vertices, area, new Rect(0, 0, 1, 1), vertexColor);
            else vertices.AddQuad(area.min, area.max, Vector2.zero, Vector2.one, vertexColor);
            return;
        }
        if (_drawMode is ImageDrawMode.Sliced or ImageDrawMode.Tiled)
        {
            bool isTiled = _drawMode == ImageDrawMode.Tiled;
            foreach (SpriteQuad piece in SpriteShape.Slice(shown, texture, area, unit / _pixelDensity, isTiled, _fillCenter, _pixelSize))
            {
                vertices.AddQuad(piece.low, piece.high, piece.uvLow, piece.uvHigh, vertexColor);
                foreach (ref CanvasVertex vertex in vertices.vertices[^4..])
                {
                    vertex.part = piece.part;
                    vertex.uv0.z = piece.bias;
                }
            }
            return;
        }
        if (_keepsProportions) area = Fitted(area, shown.rect.size);
        SpriteQuad quad = SpriteShape.Stretch(shown, texture, area, unit, _pixelSize);
        if (_drawMode == ImageDrawMode.Filled)
            FillPart(vertices, new Rect(quad.low, quad.high - quad.low), new Rect(quad.uvLow, quad.uvHigh - quad.uvLow), vertexColor);
        else
            vertices.AddQuad(quad.low, quad.high, quad.uvLow, quad.uvHigh, vertexColor);
        foreach (ref CanvasVertex vertex in vertices.vertices)
        {
            vertex.part = quad.part;
            vertex.uv0.z = quad.bias;
        }
    }

    void FillPart(VertexList vertices, Rect area, Rect uv, Color32 vertexColor)
    {
        if (_fillAmount <= 0) return;
        if (_fillMethod <= ImageFill.Vertical)
        {
            int axis = (int)_fillMethod;
            float from = _fillStart == 1 ? 1 - _fillAmount : 0;
            Vector2 low = Vector2.zero.With(axis, from), high = Vector2.one.With(axis, from + _fillAmount);
            vertices.AddQuad(area.position + area.size * low, area.position + area.size * high,
                uv.position + uv.size * low, uv.position + uv.size * high, vertexColor);
            return;
        }
        int start = _fillStart & 3;
        // The centre of rotation, the angle in the middle of the full sweep, and half of the sweep.
        (Vector2 center, float middleAngle, float halfSweep) = _fillMethod switch
        {
            ImageFill.Quarter => (new Vector2(start >> 1, start is 1 or 2 ? 1 : 0), 45 - start * 90, 45),
            ImageFill.Half => (CenterOfSide(start), 90 - start * 90, 90),
            _ => (new Vector2(0.5f, 0.5f), 90 + start * 90, 180f),
        };
        float direction = _fillsClockwise ? -1 : 1;
        float startAngle = middleAngle - halfSweep * direction, sweep = halfSweep * 2 * direction * _fillAmount;
        RadialFill.Add(vertices, area, uv, center, startAngle, sweep, vertexColor);
    }

    /// <summary>Returns the centre of a side, in coordinates from 0 to 1. Sides are numbered clockwise from the bottom.</summary>
    static Vector2 CenterOfSide(int side) => side switch
    {
        0 => new Vector2(0.5f, 0), 1 => new Vector2(0, 0.5f), 2 => new Vector2(0.5f, 1), _ => new Vector2(1, 0.5f),
    };

    float GetPreferred(int axis)
    {
        if (shownSprite is not { } shown) return 0;
        // Only the borders need space, because the parts between them can shrink to nothing.
        if (_drawMode is ImageDrawMode.Sliced or ImageDrawMode.Tiled)
            return (axis == 0 ? shown.border.x + shown.border.z : shown.border.y + shown.border.w) * unit;
        return shown.rect.size.At(axis) * unit;
    }

    static Rect Fitted(Rect area, Vector2 size)
    {
        float scale = Math.Min(area.width / size.x, area.height / size.y);
        Vector2 fitted = size * scale;
        return new Rect(area.center - fitted * 0.5f, fitted);
    }

    void Set<T>(ref T setting, T value)
    {
        if (Change(ref setting, value)) MarkVerticesDirty();
    }
}

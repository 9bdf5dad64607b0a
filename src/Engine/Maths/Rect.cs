/*
 * Keeps a float rectangle as one corner and a size, and works out the other edges from these four
 * fields whenever they are read. The position and size setters write the fields directly, while
 * the edge setters recalculate the size so that the opposite edge stays where it is. The
 * containment and overlap tests expect sizes that aren't negative, unless the caller passes
 * allowInverse, which makes them handle flipped rectangles too.
 */
using System;
using System.Globalization;

namespace Engine;

/// <summary>A rectangle. x and y are its lower left corner, or another corner if its width or height is negative.</summary>
public struct Rect : IEquatable<Rect>
{
    float _x, _y, _width, _height;

    public Rect(float x, float y, float width, float height)
    {
        _x = x;
        _y = y;
        _width = width;
        _height = height;
    }

    public Rect(Vector2 position, Vector2 size) : this(position.x, position.y, size.x, size.y) { }
    public Rect(Rect source) => this = source;

    public static Rect zero => default;
    /// <summary>
    /// The edges aren't sorted: an xmax below xmin gives a negative width.
    /// </summary>
    public static Rect MinMaxRect(float xmin, float ymin, float xmax, float ymax) => new(xmin, ymin, xmax - xmin, ymax - ymin);

    /// <summary>Setting x moves the whole rectangle, while xMin moves only one edge.</summary>
    public float x { readonly get => _x; set => _x = value; }
    public float y { readonly get => _y; set => _y = value; }
    public float width { readonly get => _width; set => _width = value; }
    public float height { readonly get => _height; set => _height = value; }

    public float xMin
    {
        readonly get => _x;
        set
        {
            // The width must change first, while _x still holds the old edge. With x 2 and width
            // 5, setting xMin to 4 gives width 3, so xMax is still 7.
            _width = _x + _width - value;
            _x = value;
        }
    }

    public float yMin
    {
        readonly get => _y;
        set
        {
            _height = _y + _height - value;
            _y = value;
        }
    }

    /// <summary>
    /// The setter keeps _x, so a value to the left of it makes the width negative.
    /// </summary>
    public float xMax { readonly get => _x + _width; set => _width = value - _x; }
    public float yMax { readonly get => _y + _height; set => _height = value - _y; }

    public Vector2 position
    {
        readonly get => new(_x, _y);
        set
        {
            _x = value.x;
            _y = value.y;
        }
    }

    public Vector2 size
    {
        readonly get => new(_width, _height);
        set
        {
            _width = value.x;
            _height = value.y;
        }
    }

    public Vector2 center
    {
        readonly get => new(_x + _width * 0.5f, _y + _height * 0.5f);
        set
        {
            _x = value.x - _width * 0.5f;
            _y = value.y - _height * 0.5f;
        }
    }

    public Vector2 min
    {
        readonly get => new(_x, _y);
        set
        {
            // Goes through the edge setters, so the max corner stays and the size changes, unlike
            // position, which moves the rectangle.
            xMin = value.x;
            yMin = value.y;
        }
    }

    public Vector2 max
    {
        readonly get => new(xMax, yMax);
        set
        {
            xMax = value.x;
            yMax = value.y;
        }
    }

    public void Set(float x, float y, float width, float height) => this = new Rect(x, y, width, height);

    /// <summary>Points on the left and lower edges are inside, those on the right and upper edges aren't.</summary>
    public readonly bool Contains(Vector2 point) => point.x >= _x && point.x < xMax && point.y >= _y && point.y < yMax;
    public readonly bool Contains(Vector3 point) => Contains(point.xy());
    public readonly bool Contains(Vector3 point, bool allowInverse) =>
        allowInverse ? IsWithin(_x, _width, point.x) && IsWithin(_y, _height, point.y) : Contains(point);

    /// <summary>
    /// A negative size extends downwards from start. The start stays inside and the far end
    /// outside: start 5 and size -3 accept 2 &lt; at &lt;= 5. A size of 0 accepts nothing.
    /// </summary>
    static bool IsWithin(float start, float size, float at) =>
        size < 0 ? at > start + size && at <= start : at >= start && at < start + size;

    /// <summary>
    /// The comparisons are strict, so rectangles that merely share an edge don't overlap.
    /// </summary>
    public readonly bool Overlaps(Rect other) => other.xMax > _x && other._x < xMax && other.yMax > _y && other._y < yMax;
    public readonly bool Overlaps(Rect other, bool allowInverse) =>
        allowInverse ? Normalized().Overlaps(other.Normalized()) : Overlaps(other);

    readonly Rect Normalized()
    {
        Rect r = this;
        if (r.xMax < r._x)
        {
            // The corner moves while the width is still negative: x 5 and width -3 become x 2 and
            // width 3.
            r._x += r._width;
            r._width = -r._width;
        }
        if (r.yMax < r._y)
        {
            r._y += r._height;
            r._height = -r._height;
        }
        return r;
    }

    public static bool operator ==(Rect lhs, Rect rhs) =>
        lhs._x == rhs._x && lhs._y == rhs._y && lhs._width == rhs._width && lhs._height == rhs._height;
    public static bool operator !=(Rect lhs, Rect rhs) => !(lhs == rhs);

    /// <summary>
    /// Unlike ==, float.Equals treats NaN as equal to NaN, so a rectangle containing NaN still
    /// equals itself, as hash lookups need.
    /// </summary>
    public readonly bool Equals(Rect other) =>
        _x.Equals(other._x) && _y.Equals(other._y) && _width.Equals(other._width) && _height.Equals(other._height);
    public override readonly bool Equals(object? other) => other is Rect r && Equals(r);
    public override readonly int GetHashCode() => HashCode.Combine(_x, _y, _width, _height);
    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"(x:{_x:F2}, y:{_y:F2}, width:{_width:F2}, height:{_height:F2})");
}

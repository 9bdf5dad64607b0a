/*
 * Keeps a rectangle of whole cells as a corner and a size, and puts the edges in order when they
 * are read. The containment and overlap tests and the enumerator use these ordered edges, so they
 * need no special case for negative sizes. The enumerator copies the min and max corners when it
 * is created, so later changes to the rectangle don't affect a running loop.
 */
using System;

namespace Engine;

/// <summary>A rectangle of cells. Its minimum and maximum are in order even if the size is negative.</summary>
public struct RectInt : IEquatable<RectInt>
{
    int _x, _y, _width, _height;

    public RectInt(int xMin, int yMin, int width, int height)
    {
        _x = xMin;
        _y = yMin;
        _width = width;
        _height = height;
    }

    public RectInt(Vector2Int position, Vector2Int size) : this(position.x, position.y, size.x, size.y) { }

    public int x { readonly get => _x; set => _x = value; }
    public int y { readonly get => _y; set => _y = value; }
    public int width { readonly get => _width; set => _width = value; }
    public int height { readonly get => _height; set => _height = value; }

    public int xMin
    {
        // With x 5 and width -3, xMin is 2 and xMax is 5.
        readonly get => Math.Min(_x, _x + _width);
        set
        {
            // xMax depends on both fields, so it is read before either changes. From x 5 and width
            // -3, setting xMin to 1 gives x 1 and width 4, and xMax is still 5.
            _width = xMax - value;
            _x = value;
        }
    }

    public int yMin
    {
        readonly get => Math.Min(_y, _y + _height);
        set
        {
            _height = yMax - value;
            _y = value;
        }
    }

    public int xMax { readonly get => Math.Max(_x, _x + _width); set => _width = value - _x; }
    public int yMax { readonly get => Math.Max(_y, _y + _height); set => _height = value - _y; }

    public Vector2Int position
    {
        readonly get => new(_x, _y);
        set
        {
            _x = value.x;
            _y = value.y;
        }
    }

    public Vector2Int size
    {
        readonly get => new(_width, _height);
        set
        {
            _width = value.x;
            _height = value.y;
        }
    }

    public Vector2Int min
    {
        readonly get => new(xMin, yMin);
        set
        {
            xMin = value.x;
            yMin = value.y;
        }
    }

    public Vector2Int max
    {
        readonly get => new(xMax, yMax);
        set
        {
            xMax = value.x;
            yMax = value.y;
        }
    }

    /// <summary>
    /// Not rounded to a cell: x 0 and width 3 give 1.5.
    /// </summary>
    public readonly Vector2 center => new(_x + _width * 0.5f, _y + _height * 0.5f);

    /// <summary>
    /// maxPosition is exclusive: from (0, 0) to (2, 2) there are four cells.
    /// </summary>
    public void SetMinMax(Vector2Int minPosition, Vector2Int maxPosition) => this = new RectInt(minPosition, maxPosition - minPosition);

    /// <summary>Cells at xMin and yMin are inside, those at xMax and yMax aren't.</summary>
    public readonly bool Contains(Vector2Int position) =>
        position.x >= xMin && position.y >= yMin && position.x < xMax && position.y < yMax;
    public readonly bool Overlaps(RectInt other) => other.xMin < xMax && other.xMax > xMin && other.yMin < yMax && other.yMax > yMin;

    /// <summary>All cells, row by row, the lowest row first.</summary>
    public readonly PositionEnumerator allPositionsWithin => new(this);

    public struct PositionEnumerator
    {
        readonly Vector2Int _min, _max;
        Vector2Int _current;

        internal PositionEnumerator(RectInt rect)
        {
            _min = rect.min;
            _max = rect.max;
            _current = default;
            Reset();
        }

        /// <summary>
        /// Lets foreach run on a copy, which continues from this enumerator's position and leaves
        /// this one unchanged.
        /// </summary>
        public readonly PositionEnumerator GetEnumerator() => this;
        public readonly Vector2Int Current => _current;
        /// <summary>
        /// Starts one cell to the left of the first, because MoveNext advances before Current is
        /// read.
        /// </summary>
        public void Reset() => _current = new Vector2Int(_min.x - 1, _min.y);

        public bool MoveNext()
        {
            // At the end of a row, goes on to the start of the next: for max (2, 2), (1, 0) is
            // followed by (0, 1).
            if (++_current.x >= _max.x)
            {
                _current.x = _min.x;
                _current.y++;
            }
            // The x test ends the loop at once if the width is 0; the y test ends it after the
            // last row.
            return _current.x < _max.x && _current.y < _max.y;
        }
    }

    /// <summary>
    /// Compares the stored fields, not the cells covered: (0, 0, 2, 2) and (2, 2, -2, -2) have the
    /// same edges but aren't equal.
    /// </summary>
    public readonly bool Equals(RectInt other) => _x == other._x && _y == other._y && _width == other._width && _height == other._height;
    public override readonly bool Equals(object? other) => other is RectInt r && Equals(r);
    public override readonly int GetHashCode() => HashCode.Combine(_x, _y, _width, _height);
    public override readonly string ToString() => $"(x:{_x}, y:{_y}, width:{_width}, height:{_height})";
}

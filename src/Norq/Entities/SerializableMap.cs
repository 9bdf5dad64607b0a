using System;
using System.Collections;
using System.Collections.Generic;
using Engine;

namespace Norq.Utils;

[Stored]
public partial struct SerializableMapSize
{
    public int x, y;
}

/// <summary>
/// A grid of values that can be stored, row by row. Each subclass determines the type of the values and the initial value of new cells.
/// </summary>
public abstract class SerializableMap<T> : IEnumerable<(int x, int y, T value)> where T : unmanaged
{
    protected readonly T defaultValue;
    [Stored] protected T[] dataArray = [];
    [Stored] protected SerializableMapSize _size;

    protected SerializableMap(int w, int h, T v)
    {
        defaultValue = v;
        SetSize(w, h);
    }

    /// <summary>If the size changes, cells that exist in both sizes keep their values.</summary>
    public SerializableMapSize DimensionSize
    {
        get => _size;
        set
        {
            if (value.x == _size.x && value.y == _size.y) return;
            var cells = new T[value.x * value.y];
            _CopyData(_size, dataArray, value, cells);
            dataArray = cells;
            _size = value;
        }
    }

    public void SetSize(int w, int h) => DimensionSize = new SerializableMapSize { x = w, y = h };
    public (int w, int h) GetSize() => (_size.x, _size.y);
    public bool Empty => _size.x * _size.y < 1;

    /// <summary>
    /// The value of a cell. Outside the grid, reading returns zero (not the value of new cells), and writing has no effect.
    /// </summary>
    public T this[int x, int y]
    {
        get => IsVaild(x, y) ? dataArray[_GetIndex(x, y)] : default;
        set
        {
            if (IsVaild(x, y)) dataArray[_GetIndex(x, y)] = value;
        }
    }

    public bool IsVaild(int x, int y) => (uint)x < (uint)_size.x && (uint)y < (uint)_size.y;
    public bool IsVaild(int index) => (uint)index < (uint)dataArray.Length;

    public void Clear() => Array.Fill(dataArray, defaultValue);

    /// <summary>Copies the values of another grid. This grid keeps its size.</summary>
    public void Copy(SerializableMap<T> sourceData) => _CopyData(sourceData._size, sourceData.dataArray, _size, dataArray);

    /// <param name="angle">In degrees: 0, 90, 180 or 270.</param>
    public virtual void Rotate(int angle) => Rotate(angle, null);

    /// <param name="rotateFunc">Rotates the value of a cell. Null if the values don't depend on the direction.</param>
    public void Rotate(int angle, Func<T, T>? rotateFunc)
    {
        var cells = new T[dataArray.Length];
        SerializableMapSize size = angle % 180 == 90 ? new() { x = _size.y, y = _size.x } : _size;
        foreach ((int x, int y) in EnumerateCoords(0))
        {
            (int nx, int ny) = RotateCoord((x, y), angle);
            T value = this[x, y];
            cells[nx + ny * size.x] = rotateFunc is null ? value : rotateFunc(value);
        }
        dataArray = cells;
        _size = size;
    }

    public IEnumerator<(int x, int y, T value)> GetEnumerator()
    {
        for (int i = 0; i < dataArray.Length; i++) yield return (i % _size.x, i / _size.x, dataArray[i]);
    }

    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    protected int _GetIndex(int x, int y) => x + y * _size.x;

    void _CopyData(SerializableMapSize oldSize, T[] oldData, SerializableMapSize newSize, T[] newData)
    {
        for (int y = 0; y < newSize.y; y++)
            for (int x = 0; x < newSize.x; x++)
                newData[x + y * newSize.x] = x < oldSize.x && y < oldSize.y ? oldData[x + y * oldSize.x] : defaultValue;
    }

    (int x, int y) RotateCoord((int x, int y) at, int angle) => angle switch
    {
        90 => (_size.y - 1 - at.y, at.x),
        180 => (_size.x - 1 - at.x, _size.y - 1 - at.y),
        270 => (at.y, _size.x - 1 - at.x),
        _ => at,
    };

    IEnumerable<(int x, int y)> EnumerateCoords(int angle)
    {
        (int w, int h) = GetSize();
        for (int y = 0; y < h; y++)
            for (int x = 0; x < w; x++) yield return RotateCoord((x, y), angle);
    }
}

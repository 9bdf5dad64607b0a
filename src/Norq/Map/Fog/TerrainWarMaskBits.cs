using System;
using System.Collections;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>
/// Stores in which cells of the map the player has lifted the fog. Cells are numbered column by column, so z changes fastest.
/// </summary>
public sealed partial class TerrainWarMaskBits : TerrainWarMaskInitializer
{
    const int HEAD = 8;
    /// <summary>Number of cells of the largest possible map.</summary>
    const int MAX_CELLS = 2048 * 2048;

    readonly BitArray _bits;
    readonly Vector2Int _world, _size;
    /// <summary>Side length of a cell in units.</summary>
    readonly int _scalar;
    int _unlockBlocks;

    /// <param name="data">In the game server's format: a header of 8 bytes, then a bit per cell, beginning with the lowest bit.</param>
    public TerrainWarMaskBits(byte[] data, Vector2Int world, int scalar)
    {
        if (data.Length < HEAD)
            throw new ArgumentException($"The fog's data has {data.Length} bytes, but its header alone needs {HEAD}", nameof(data));
        if (scalar < 1) throw new ArgumentOutOfRangeException(nameof(scalar), scalar, "A cell of the fog must be at least one unit wide");
        (_world, _scalar) = (world, scalar);
        _size = new Vector2Int(world.x / scalar, world.y / scalar);
        _bits = new BitArray(data[HEAD..]);
    }

    /// <summary>Size of the map in cells.</summary>
    public Vector2Int Size => _size;
    /// <summary>
    /// The revealed fraction of the map, from 0 to 1. Only correct after <see cref="Init"/> or <see cref="RefreshUnlockPercents"/>.
    /// </summary>
    public float UnlockPercents => _unlockBlocks / (float)(_size.x * _size.y);

    public void Init()
    {
        TerrainWarMaskProducer.Init(new Vector2(_world.x, _world.y), this);
        RefreshUnlockPercents();
    }

    public void Clear() => TerrainWarMaskProducer.Clear();

    public void RefreshUnlockPercents()
    {
        _unlockBlocks = 0;
        for (int i = 0; i < _bits.Length; i++)
            if (_bits[i]) _unlockBlocks++;
    }

    /// <summary>Marks a cell as revealed by the player.</summary>
    /// <param name="reveal">Whether to lift the fog on the screen, too.</param>
    public void Update(int index, bool reveal = true)
    {
        if ((uint)index >= MAX_CELLS) throw new ArgumentOutOfRangeException(nameof(index), index, $"The fog has at most {MAX_CELLS} cells");
        if (reveal)
        {
            Vector2 corner = IndexToPos(index);
            TerrainWarMaskProducer.Reveal(new Vector3(corner.x + _scalar / 2f, 0, corner.y + _scalar / 2f), 0.75f * _scalar);
        }
        if (index >= _bits.Length) _bits.Length = index + 1;
        if (!_bits[index]) _unlockBlocks++;
        _bits[index] = true;
    }

    /// <summary>Returns the fog as one byte per cell. The result is only correct for square maps.</summary>
    public NativeArray<byte> ToBuffer(Allocator allocator)
    {
        var buffer = new NativeArray<byte>(_size.x * _size.y, allocator);
        for (int i = 0; i < Math.Min(_bits.Length, buffer.Length); i++)
        {
            int at = i / _size.x + _size.x * (i % _size.x);
            if (_bits[i] && at < buffer.Length) buffer[at] = 255;
        }
        return buffer;
    }

    /// <summary>Returns the cell's lower left corner: x and z.</summary>
    public Vector2 IndexToPos(int index) => new(index / _size.x * _scalar, index % _size.x * _scalar);

    public bool IsVisible(float x, float z) =>
        IsLifted(Numbers.ToInt32(MathF.Floor(z / _scalar)) + _size.x * Numbers.ToInt32(MathF.Floor(x / _scalar)));
    public bool IsVisible(Vector2 position) => IsVisible(position.x, position.y);

    /// <summary>Returns the map objects whose positions aren't under fog, without duplicates and in the order of the map's data.</summary>
    public AOIKey[] GetVisibleMapObjects(AreaOfInterestSystem aoi)
    {
        HashSet<AOIKey> keys = []; // keeps the order in which elements were added, as long as none is removed
        foreach (ref readonly TerrainAreaOfInterests.MapObject thing in aoi.MapObjects.AsSpan())
            if (IsVisible(thing.position.x, thing.position.z)) keys.Add(new AOIKey(thing.id, thing.type));
        return [.. keys];
    }

    /// <summary>Returns map objects whose areas overlap a cell.</summary>
    public AOIKey[] GetVisibleMapObjects(AreaOfInterestSystem aoi, int maskIndex)
    {
        HashSet<AOIKey> keys = [];
        Vector2 corner = IndexToPos(maskIndex);
        for (int i = 0; i < _scalar; i++)
            for (int j = 0; j < _scalar; j++)
                if (aoi.TryGetMapObject(new Vector2(corner.x + i, corner.y + j), out AOIKey key)) keys.Add(key);
        return [.. keys];
    }

    bool IsLifted(int index) => (uint)index < (uint)_bits.Length && _bits[index];
}

using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.TerrainEditor;

/// <summary>What a template covers of the map, cell by cell, for whoever makes maps.</summary>
[Stored]
public partial class TerrainPolygon : DataAsset
{
    public int width = 6, height = 6;
    /// <summary>From the object's place to the grid's lowest cell.</summary>
    public int offsetX, offsetY;
    /// <summary>Not 0 where the object is.</summary>
    public SerializableMapByte terrainMask = new();
    /// <summary>The part of each cell where nobody walks.</summary>
    public SerializableMapShapeDescribe notWalkableArea = new(0, 0, ShapeDescribe.triangle_none);
    public SerializableMapBool flyableArea = new(true);
    /// <summary>Of the cells' corners.</summary>
    public SerializableMapFloat altitudeMap = new();

    public TerrainPolygon() => ResetSize();

    /// <summary>Brings the grids to the size that the fields say. Cells that are in both sizes keep their values.</summary>
    public void ResetSize()
    {
        altitudeMap.SetSize(width + 1, height + 1);
        terrainMask.SetSize(width, height);
        notWalkableArea.SetSize(width, height);
        flyableArea.SetSize(width, height);
    }

    public void Resize(int width, int height)
    {
        (this.width, this.height) = (Math.Max(width, 1), Math.Max(height, 1));
        ResetSize();
    }

    public void Clear()
    {
        altitudeMap.Clear();
        terrainMask.Clear();
        notWalkableArea.Clear();
        flyableArea.Clear();
    }

    /// <summary>Turns it around the object's place.</summary>
    /// <param name="angle">Counter-clockwise from above, in degrees; the grids follow quarter turns.</param>
    public void Rotate(int angle)
    {
        angle = (angle % 360 + 360) % 360;
        Vector2 offset = TerrainEditorUtils.Rotate(new Vector2(offsetX, offsetY), angle);
        (offsetX, offsetY) = (TerrainEditorUtils.Nearest(offset.x), TerrainEditorUtils.Nearest(offset.y));
        // The grid's lowest cell is another one now.
        if (angle is 90) offsetX -= height;
        if (angle is 180) (offsetX, offsetY) = (offsetX - width, offsetY - height);
        if (angle is 270) offsetY -= width;
        if (angle is 90 or 270) (width, height) = (height, width);
        altitudeMap.Rotate(angle);
        terrainMask.Rotate(angle);
        notWalkableArea.Rotate(angle);
        flyableArea.Rotate(angle);
    }

    public T Copy<T>() where T : TerrainPolygon, new()
    {
        var copy = new T { width = width, height = height, offsetX = offsetX, offsetY = offsetY };
        copy.ResetSize();
        copy.altitudeMap.Copy(altitudeMap);
        copy.terrainMask.Copy(terrainMask);
        copy.notWalkableArea.Copy(notWalkableArea);
        copy.flyableArea.Copy(flyableArea);
        return copy;
    }

    public (int x, int y) GetOffset() => (offsetX, offsetY);

    /// <summary>The cells that the object covers.</summary>
    public IEnumerable<(int x, int y)> EnumerateMaskedCoords()
    {
        foreach ((int x, int y, byte value) in terrainMask)
            if (value != 0) yield return (x, y);
    }
}

[Stored]
public sealed partial class SerializableMapByte() : SerializableMap<byte>(0, 0, 0);

[Stored]
public sealed partial class SerializableMapFloat() : SerializableMap<float>(0, 0, 0);

[Stored]
public sealed partial class SerializableMapBool(bool v) : SerializableMap<bool>(0, 0, v)
{
    /// <summary>For grids out of files, which go on as those of a <see cref="TerrainPolygon"/>.</summary>
    SerializableMapBool() : this(true) { }
}

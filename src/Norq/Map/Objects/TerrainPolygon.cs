using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.TerrainEditor;

/// <summary>
/// Describes the cells of the map that an object covers: their heights, and where units can walk and fly. Used by map tools.
/// </summary>
[Stored]
public partial class TerrainPolygon : DataAsset
{
    public int width = 6, height = 6;
    /// <summary>Offset from the object's position to the cell with the lowest coordinates.</summary>
    public int offsetX, offsetY;
    /// <summary>Not 0 in cells that the object covers.</summary>
    public SerializableMapByte terrainMask = new();
    /// <summary>The part of each cell that can't be walked on.</summary>
    public SerializableMapShapeDescribe notWalkableArea = new(0, 0, ShapeDescribe.triangle_none);
    public SerializableMapBool flyableArea = new(true);
    /// <summary>Heights at the corners of the cells.</summary>
    public SerializableMapFloat altitudeMap = new();

    public TerrainPolygon() => ResetSize();

    /// <summary>Resizes the grids to <see cref="width"/> and <see cref="height"/>. Cells that still exist keep their values.</summary>
    public void ResetSize()
    {
        altitudeMap.SetSize(width + 1, height + 1);
        terrainMask.SetSize(width, height);
        notWalkableArea.SetSize(width, height);
        flyableArea.SetSize(width, height);
    }

    public void Resize(int width, int height)
    {
        this.width = Math.Max(width, 1);
        this.height = Math.Max(height, 1);
        ResetSize();
    }

    public void Clear()
    {
        altitudeMap.Clear();
        terrainMask.Clear();
        notWalkableArea.Clear();
        flyableArea.Clear();
    }

    /// <summary>Rotates the cells around the object's position.</summary>
    /// <param name="angle">
    /// In degrees, counter-clockwise from above. Has to be a multiple of 90: other values don't rotate the grids correctly.
    /// </param>
    public void Rotate(int angle)
    {
        angle = (angle % 360 + 360) % 360;
        Vector2 offset = TerrainEditorUtils.Rotate(new Vector2(offsetX, offsetY), angle);
        offsetX = TerrainEditorUtils.Nearest(offset.x);
        offsetY = TerrainEditorUtils.Nearest(offset.y);
        // The rotation has moved another corner of the grid to the lowest coordinates. The offset must lead to that corner.
        if (angle is 90) offsetX -= height;
        if (angle is 180)
        {
            offsetX -= width;
            offsetY -= height;
        }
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

    /// <summary>Returns the cells that the object covers, relative to the cell with the lowest coordinates.</summary>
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
    /// <summary>Used when a grid is loaded from a file. If the grid is enlarged later, the new cells are true.</summary>
    SerializableMapBool() : this(true) { }
}

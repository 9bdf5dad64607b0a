using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.TerrainEditor;

/// <summary>
/// The covered part of a square cell: the triangular half at one of its corners, the whole cell, or nothing.
/// The corners are numbered in order around the cell.
/// </summary>
public enum ShapeDescribe : byte { triangle_0, triangle_1, triangle_2, triangle_3, triangle_full, triangle_none }

/// <summary>The part of a grid cell that a terrace covers.</summary>
[Stored]
public sealed partial class TerraceShapeDescribe
{
    public ShapeDescribe mode = ShapeDescribe.triangle_none;

    /// <summary>Returns the triangles of the cell that the terrace covers, each as the numbers of its corners.</summary>
    public List<Vector3Int> GetTriangles() => GetTriangles(mode);

    public static List<Vector3Int> GetTriangles(ShapeDescribe shape) => shape switch
    {
        ShapeDescribe.triangle_0 => [new(3, 0, 1)],
        ShapeDescribe.triangle_1 => [new(0, 1, 2)],
        ShapeDescribe.triangle_2 => [new(1, 2, 3)],
        ShapeDescribe.triangle_3 => [new(2, 3, 0)],
        ShapeDescribe.triangle_full => [new(0, 1, 2), new(2, 3, 0)],
        _ => [],
    };

    /// <summary>Returns a number for each corner of the cell: 1 if the shape includes the triangle at this corner, otherwise 0.</summary>
    public static int[] ToData(ShapeDescribe shape)
    {
        var data = new int[4];
        for (int i = 0; i < 4; i++) data[i] = shape == ShapeDescribe.triangle_full || (int)shape == i ? 1 : 0;
        return data;
    }

    /// <summary>
    /// Converts the result of <see cref="ToData"/> back to a shape. If the data includes several triangles, the shape is the whole cell.
    /// </summary>
    public static ShapeDescribe FromData(int[] data)
    {
        ShapeDescribe shape = ShapeDescribe.triangle_none;
        for (int i = 0; i < 4; i++)
            if (data[i] >= 1) shape = shape == ShapeDescribe.triangle_none ? (ShapeDescribe)i : ShapeDescribe.triangle_full;
        return shape;
    }

    /// <summary>Returns the part of a grid cell that the given shape doesn't cover.</summary>
    public static ShapeDescribe InvertShape(ShapeDescribe shape) => shape switch
    {
        <= ShapeDescribe.triangle_3 => (ShapeDescribe)((int)shape + 2 & 3),
        ShapeDescribe.triangle_none => ShapeDescribe.triangle_full,
        _ => ShapeDescribe.triangle_none,
    };

    /// <summary>
    /// Adds the triangle at a corner of the cell to a shape. If the shape already has another triangle, returns the whole cell.
    /// </summary>
    /// <param name="triangle">Number of the corner.</param>
    public static ShapeDescribe MergeShape(ShapeDescribe shape, int triangle)
    {
        int[] data = ToData(shape);
        data[triangle] = 1;
        return FromData(data);
    }

    /// <summary>
    /// Removes the triangle at a corner of the cell from a shape, and all triangles that overlap it.
    /// Only the triangle at the opposite corner can remain.
    /// </summary>
    public static ShapeDescribe SubShape(ShapeDescribe shape, int triangle)
    {
        int[] data = ToData(shape);
        data[(triangle + 3) % 4] = data[triangle] = data[(triangle + 1) % 4] = 0;
        return FromData(data);
    }
}

/// <summary>A grid that stores which part of each cell is covered. Rotating the grid also rotates the covered parts.</summary>
[Stored]
public sealed partial class SerializableMapShapeDescribe : SerializableMap<ShapeDescribe>
{
    SerializableMapShapeDescribe() : this(0, 0, ShapeDescribe.triangle_none) { }
    public SerializableMapShapeDescribe(int w, int h, ShapeDescribe v) : base(w, h, v) { }

    public override void Rotate(int angle) =>
        Rotate(angle, shape => shape <= ShapeDescribe.triangle_3 ? (ShapeDescribe)((int)shape + angle / 90 & 3) : shape);
}

using System;
using System.Linq;
using Engine;
using Norq.TerrainEditor;
using Xunit;
using static Norq.TerrainEditor.ShapeDescribe;

namespace Norq.Tests.Terrain;

/// <summary>The areas that objects cover on a map.</summary>
public class FootprintTests
{
    static TerrainPolygon Area()
    {
        var area = new TerrainPolygon { name = "area", offsetX = 2 };
        area.Resize(6, 4);
        area.terrainMask[5, 0] = 1;
        area.notWalkableArea[5, 0] = triangle_1;
        area.flyableArea[5, 0] = false;
        area.altitudeMap[6, 0] = 3;
        return area;
    }

    static string Describe(TerrainPolygon area)
    {
        (int x, int y) = area.EnumerateMaskedCoords().Single();
        (int column, int row, _) = area.altitudeMap.Single(static corner => corner.value == 3);
        return $"{area.width}x{area.height} at {area.GetOffset()}: {x} {y} {area.notWalkableArea[x, y]} {area.flyableArea[x, y]}, {column} {row}";
    }

    [Theory]
    [InlineData(0, "6x4 at (2, 0): 5 0 triangle_1 False, 6 0")]
    [InlineData(90, "4x6 at (-4, 2): 3 5 triangle_2 False, 4 6")]
    [InlineData(180, "6x4 at (-8, -4): 0 3 triangle_3 False, 0 4")]
    [InlineData(-90, "4x6 at (0, -8): 0 0 triangle_0 False, 0 0")]
    public void An_area_rotates_around_its_object(int angle, string expected)
    {
        TerrainPolygon area = Area();
        area.Rotate(angle);
        Assert.Equal(expected, Describe(area));
        for (int total = angle; total % 360 != 0; total += angle) area.Rotate(angle);
        Assert.Equal(Describe(Area()), Describe(area));
    }

    [Fact]
    public void An_area_can_be_copied_stored_and_resized() => TestEngine.Run(() =>
    {
        foreach (TerrainPolygon area in (TerrainPolygon[])[Area().Copy<TerrainPolygon>(), StoredCopy.Of(Area())])
        {
            Assert.Equal(Describe(Area()), Describe(area));
            area.Resize(0, 5);
            Assert.Equal(((1, 5), (2, 6)), (area.terrainMask.GetSize(), area.altitudeMap.GetSize()));
            Assert.Equal((true, triangle_none), (area.flyableArea[0, 4], area.notWalkableArea[0, 4])); // defaults of new cells
            area.terrainMask[0, 4] = 7;
            area.Clear();
            Assert.Empty(area.EnumerateMaskedCoords());
        }
    });

    [Fact]
    public void Triangle_shapes_can_be_combined_and_split()
    {
        Assert.Equal(
            [triangle_2, triangle_3, triangle_0, triangle_1, triangle_none, triangle_full, triangle_none],
            Enumerable.Range(0, 7).Select(static shape => TerraceShapeDescribe.InvertShape((ShapeDescribe)shape)));
        foreach (ShapeDescribe shape in Enum.GetValues<ShapeDescribe>())
            Assert.Equal(shape, TerraceShapeDescribe.FromData(TerraceShapeDescribe.ToData(shape)));
        Assert.Equal((triangle_full, triangle_0),
            (TerraceShapeDescribe.MergeShape(triangle_0, 2), TerraceShapeDescribe.MergeShape(triangle_none, 0)));
        Assert.Equal(triangle_2, TerraceShapeDescribe.SubShape(triangle_full, 0));
        Assert.Equal(triangle_none, TerraceShapeDescribe.SubShape(triangle_1, 0));
        Assert.Equal(triangle_3, TerraceShapeDescribe.SubShape(triangle_3, 1));
        // A cell's triangle number i consists of the cell's corner i and the two corners next to it.
        for (int i = 0; i < 4; i++)
            Assert.Equal([new Vector3Int((i + 3) % 4, i, (i + 1) % 4)], TerraceShapeDescribe.GetTriangles((ShapeDescribe)i));
        Assert.Equal([new Vector3Int(0, 1, 2), new Vector3Int(2, 3, 0)], new TerraceShapeDescribe { mode = triangle_full }.GetTriangles());
    }

    [Fact]
    public void Outlines_are_transformed_with_their_object() => TestEngine.Run(() =>
    {
        var outline = new WalkablePolygon { name = "outline" };
        outline.paths.Add(new Polygon([new(2, 5, 0)]) { isRestricted = true });
        WalkablePolygon copy = outline.Copy();
        copy.Rotate(90);
        Assert.True((copy.paths[1].vertices[0] - new Vector3(0, 5, 2)).magnitude < 1e-5f);
        Assert.True(copy.paths[1].isRestricted && outline.paths[1].vertices[0] == new Vector3(2, 5, 0));
        Assert.Equal([[new(9, 19), new(11, 19), new(11, 21), new(9, 21)], [new(12, 20)]],
            StoredCopy.Of(outline).GetOuterLine(new Vector3(10, 3, 20)));
        Assert.Equal([new Vector2(14, 20)],
            outline.paths[1].GetLine(Matrix4x4.TRS(new Vector3(10, 3, 20), Quaternion.identity, Vector3.one * 2)));
    });

    [Fact]
    public void Points_and_edges_of_a_grid_have_indices()
    {
        Assert.Equal(new Vector2Int(9, 5), TerrainEditorUtils.CenterToMinCoords(new Vector2(10.5f, 7.2f), new Vector2Int(3, 4)));
        Assert.Equal(new Vector2Int(2, 4), TerrainEditorUtils.CenterToMinCoords(new Vector2(3.5f, 4.5f), new Vector2Int(2, 2)));
        Assert.Equal(new Vector2Int(4, 6), TerrainEditorUtils.MinToCenterCoords(new Vector2Int(3, 5), new Vector2Int(3, 2)));
        uint edge = TileGridUtil.GetEdgeIndex(new Vector2Int(4, 2), new Vector2Int(4, 1), 5);
        Assert.Equal((edge, (9, 14)), (TileGridUtil.GetEdgeIndex(9, 14), TileGridUtil.GetEdgePointIndex(edge)));
        Assert.Equal((new Vector2Int(4, 1), new Vector2Int(4, 2)), TileGridUtil.GetEdgePoints(edge, 5));
        Assert.Equal(40000, TileGridUtil.GetEdgePointIndex(TileGridUtil.GetEdgeIndex(40000, 3)).max);
        bool IsInside(int ax, int ay, int bx, int by) =>
            TileGridUtil.IsInsideEdge(new Vector2Int(ax, ay), new Vector2Int(bx, by), new Vector2Int(5, 5));
        Assert.True(IsInside(1, 2, 1, 3));
        Assert.False(IsInside(0, 2, 0, 3) || IsInside(2, 0, 3, 0) || IsInside(4, 1, 4, 2) || IsInside(1, 4, 2, 4));
    }

    [Fact]
    public void Instance_handles_keep_their_identity()
    {
        var first = new TerrainInstanceHandle(new Vector2Int(1, 2));
        TerrainInstanceHandle moved = first;
        moved.key.x = -1;
        Assert.True(first.Equals(moved) && first != moved && first.IsValid && !moved.IsValid && !TerrainInstanceHandle.EMPTY.IsValid);
        Assert.NotEqual(first, new TerrainInstanceHandle(first.Key));
        Assert.Equal($"{first.OriginalGuid} Key:(1, 2)", first.ToString());
        SerializableGuid read = first.ToString()[..36];
        Assert.Equal(first.guid, read);
        Array.Resize(ref read.serializedGuid, 15);
        Assert.Equal((Guid.Empty, false), ((Guid)read, read.IsValid));
    }
}

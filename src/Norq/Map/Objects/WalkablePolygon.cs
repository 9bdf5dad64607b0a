using System.Collections.Generic;
using Engine;

namespace Norq.TerrainEditor;

/// <summary>An area of the ground under or around an object, and whether the area is walkable or restricted.</summary>
[Stored]
public sealed partial class Polygon
{
    /// <summary>The polygon's corners, relative to the object.</summary>
    public List<Vector3> vertices;
    public bool isWalkable, isRestricted;

    public Polygon() : this([]) { }
    public Polygon(List<Vector3> vertices) => this.vertices = vertices;

    /// <param name="theta">Counter-clockwise from above, in degrees.</param>
    public void Rotate(float theta)
    {
        for (int i = 0; i < vertices.Count; i++) vertices[i] = TerrainEditorUtils.Rotate(vertices[i], theta);
    }

    public Polygon Copy() => new([.. vertices]) { isWalkable = isWalkable, isRestricted = isRestricted };

    /// <summary>Returns the polygon's corners in map coordinates (x and z) for an object at the given position.</summary>
    public List<Vector2> GetLine(Vector3 position) => vertices.ConvertAll(vertex => (position + vertex).xz());
    public List<Vector2> GetLine(Matrix4x4 matrix) => vertices.ConvertAll(vertex => matrix.MultiplyPoint3x4(vertex).xz());
}

/// <summary>The walkable and restricted areas of the ground under and around an object. Used by map tools.</summary>
[Stored]
public sealed partial class WalkablePolygon : DataAsset
{
    public List<Polygon> paths = [new([new(-1, 0, -1), new(1, 0, -1), new(1, 0, 1), new(-1, 0, 1)])];
    public SceneObject? template;

    public WalkablePolygon Copy() => new() { paths = paths.ConvertAll(static path => path.Copy()), template = template };

    /// <param name="theta">Counter-clockwise from above, in degrees.</param>
    public void Rotate(float theta)
    {
        foreach (Polygon path in paths) path.Rotate(theta);
    }

    /// <summary>Returns the corners of each polygon in map coordinates (x and z) for an object at the given position.</summary>
    public List<List<Vector2>> GetOuterLine(Vector3 center) => paths.ConvertAll(path => path.GetLine(center));
}

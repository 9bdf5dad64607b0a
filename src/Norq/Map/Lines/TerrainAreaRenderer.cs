using System;
using Engine;

namespace Norq;

/// <summary>Draws a filled area on the map.</summary>
[Stored]
public sealed partial class TerrainAreaRenderer : FlatMeshRenderer
{
    /// <param name="indices">Three per triangle, clockwise from above.</param>
    public void SetTriangles(ReadOnlySpan<Vector3> vertices, ReadOnlySpan<int> indices)
    {
        Mesh.Clear();
        Mesh.SetVertices(vertices);
        Mesh.SetIndices(indices);
    }

    public void Clear() => Mesh.Clear();
}

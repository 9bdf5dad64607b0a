using System;
using Engine;

namespace Norq;

/// <summary>A filled piece of the map.</summary>
[Stored]
public sealed partial class TerrainAreaRenderer : FlatMeshRenderer
{
    /// <param name="indices">Three a triangle, clockwise from above.</param>
    public void SetTriangles(ReadOnlySpan<Vector3> vertices, ReadOnlySpan<int> indices)
    {
        Mesh.Clear();
        Mesh.SetVertices(vertices);
        Mesh.SetIndices(indices);
    }

    public void Clear() => Mesh.Clear();
}

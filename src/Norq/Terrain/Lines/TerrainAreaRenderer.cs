/*
 * Keeps the material that a caller gives it, null until then, on an object that needs a
 * MeshRenderer beside it.
 */
using System;
using Engine;

namespace Norq;

/// <summary>A filled piece of the map.</summary>
[Stored, Requires(typeof(MeshRenderer))]
public sealed partial class TerrainAreaRenderer : Engine.Behaviour
{
    public Material? SharedMaterial { get; set; }

    public void SetColor(Color color) { }
    public void SetTriangles(ReadOnlySpan<Vector3> vertices, ReadOnlySpan<int> indices) { }
    public void Clear() { }
}

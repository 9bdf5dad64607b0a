using System;
using Engine;

namespace Norq;

/// <summary>A closed ribbon that lies flat on the map.</summary>
[Stored, Requires(typeof(MeshRenderer))]
public sealed partial class TerrainLineRenderer : Engine.Behaviour
{
    [Stored] bool useWorldSpace;
    [Stored] float width = 1;
    [Stored] Material? material;

    /// <summary>Whether its points are places in the world.</summary>
    public bool UseWorldSpace { get => useWorldSpace; set => useWorldSpace = value; }
    public float Width { get => width; set => width = value; }
    public Material? SharedMaterial { get => material; set => material = value; }

    public void SetDirty() { }
    public void SetPoints(ReadOnlySpan<Vector3> points) { }
    public void AddPoints(ReadOnlySpan<Vector3> points) { }
    public void RemoveAt(int index) { }
    public void Clear() { }
    public void SetColor(Color color) { }
    /// <summary>Draws its last changes in this frame already.</summary>
    public void Flush() { }
}

namespace Engine;

/// <summary>Holds the mesh that the renderer beside it draws.</summary>
[Stored]
public sealed partial class MeshFilter : Component
{
    [Stored] Mesh? _mesh;

    public Mesh? mesh
    {
        get => _mesh == null ? null : _mesh;
        set => _mesh = value;
    }

    /// <summary>The same: a mesh is copied only by whoever wants a copy.</summary>
    public Mesh? sharedMesh { get => mesh; set => mesh = value; }
}

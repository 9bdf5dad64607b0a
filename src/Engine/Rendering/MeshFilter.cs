namespace Engine;

/// <summary>Holds the mesh that the renderer beside it draws.</summary>
[Stored]
public sealed partial class MeshFilter : Component, IStoredHooks
{
    [Stored] Mesh? _mesh;

    public Mesh? mesh
    {
        get => _mesh == null ? null : _mesh;
        set
        {
            _mesh = value;
            ShareMesh();
        }
    }

    /// <summary>The same: a mesh is copied only by whoever wants a copy.</summary>
    public Mesh? sharedMesh { get => mesh; set => mesh = value; }

    /// <summary>An empty mesh to fill that no other filter shows. It is the same each time, until a copy of this filter shows it too.</summary>
    public Mesh ClearOwnMesh()
    {
        if (mesh is { hasOneFilter: true } own) own.Clear();
        else _mesh = own = new Mesh { name = name, hasOneFilter = true };
        return own;
    }

    /// <summary>The mesh, to be changed for this filter alone: where others may show it, too, it becomes a copy.</summary>
    public Mesh? TakeOwnMesh()
    {
        if (mesh is not { hasOneFilter: false } shared) return mesh;
        _mesh = Instantiate(shared)!;
        _mesh.hasOneFilter = true;
        return _mesh;
    }

    /// <summary>Of a copy, too.</summary>
    void IStoredHooks.AfterLoad() => ShareMesh();

    void ShareMesh()
    {
        if (_mesh is not null) _mesh.hasOneFilter = false;
    }
}

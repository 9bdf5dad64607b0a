namespace Engine;

/// <summary>Holds the mesh that the renderer on the same object draws.</summary>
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

    /// <summary>The same as <see cref="mesh"/>: neither makes a copy.</summary>
    public Mesh? sharedMesh { get => mesh; set => mesh = value; }

    /// <summary>
    /// Returns an empty mesh that only this filter shows. This is the filter's current mesh, after clearing it, or a new mesh if other
    /// filters may show the current one, too.
    /// </summary>
    public Mesh ClearOwnMesh()
    {
        if (mesh is { hasOneFilter: true } own) own.Clear();
        else _mesh = own = new Mesh { name = name, hasOneFilter = true };
        return own;
    }

    /// <summary>Returns the mesh for changes to this filter alone. If others may show the mesh, too, it is copied first.</summary>
    public Mesh? TakeOwnMesh()
    {
        if (mesh is not { hasOneFilter: false } shared) return mesh;
        _mesh = Instantiate(shared)!;
        _mesh.hasOneFilter = true;
        return _mesh;
    }

    /// <summary>Also called for copies of a filter, which show the same mesh.</summary>
    void IStoredHooks.AfterLoad() => ShareMesh();

    void ShareMesh()
    {
        if (_mesh is not null) _mesh.hasOneFilter = false;
    }
}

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
    /// Clears the filter's mesh and returns it.
    /// If there is none, or other filters may show the same mesh, this filter gets a new one instead.
    /// </summary>
    public Mesh ClearOwnMesh()
    {
        if (mesh is { hasOneFilter: true } own) own.Clear();
        else _mesh = own = new Mesh { name = name, hasOneFilter = true };
        return own;
    }

    /// <summary>
    /// Returns the filter's mesh, to change it without affecting other filters; null if there is none.
    /// If other filters may show the mesh, this one first gets a copy.
    /// </summary>
    public Mesh? TakeOwnMesh()
    {
        if (mesh is not { hasOneFilter: false } shared) return mesh;
        _mesh = Instantiate(shared)!;
        _mesh.hasOneFilter = true;
        return _mesh;
    }

    /// <summary>
    /// Also called for copies of a filter. A copy shows the same mesh as the original, so the mesh no longer belongs to one filter alone.
    /// </summary>
    void IStoredHooks.AfterLoad() => ShareMesh();

    void ShareMesh()
    {
        if (_mesh is not null) _mesh.hasOneFilter = false;
    }
}

/*
 * Supplies the filter's current mesh for drawing, and detects new bounds by comparing that mesh
 * with what GetLocalBounds last recorded.
 */
namespace Engine;

/// <summary>Draws the mesh of the filter on the same object.</summary>
[Stored, Requires(typeof(MeshFilter))]
public sealed partial class MeshRenderer : Renderer
{
    MeshFilter? _filter;
    Mesh? _boundedMesh;
    int _boundsVersion;

    internal Mesh? mesh
    {
        get
        {
            if (_filter == null) _filter = GetComponent<MeshFilter>();
            return _filter?.mesh;
        }
    }

    protected internal override Mesh? GetMesh(Camera camera) => mesh;

    /// <summary>
    /// The var pattern also matches null, so removing the mesh counts as new bounds.
    /// </summary>
    protected override bool hasNewBounds =>
        mesh is var current && (!ReferenceEquals(current, _boundedMesh) || current != null && current.boundsVersion != _boundsVersion);

    protected override Bounds GetLocalBounds()
    {
        _boundedMesh = mesh;
        // The recorded version can stay old here, because hasNewBounds doesn't compare it when the
        // mesh is null.
        if (_boundedMesh == null) return default;
        _boundsVersion = _boundedMesh.boundsVersion;
        return _boundedMesh.bounds;
    }
}

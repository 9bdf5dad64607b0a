using Engine;

namespace Norq;

/// <summary>Draws a line or an area on the map. Each component has a mesh of its own.</summary>
[Stored, Requires(typeof(MeshFilter)), Requires(typeof(MeshRenderer))]
public abstract partial class FlatMeshRenderer : Engine.Behaviour
{
    static readonly PropertyBlock s_properties = new();

    MeshRenderer _renderer = null!;
    Color _color = Color.white;

    protected Mesh Mesh { get; private set; } = null!;

    public virtual Material? SharedMaterial { get => _renderer.sharedMaterial; set => _renderer.sharedMaterial = value; }

    /// <summary>Replaces the material's colour. Does nothing if the colour hardly differs from the last one (white at first).</summary>
    public void SetColor(Color color)
    {
        Vector4 change = (Vector4)color - (Vector4)_color;
        if (Vector4.Dot(change, change) < 1e-10f) return;
        _color = color;
        s_properties.SetColor("_Color", color);
        _renderer.SetPropertyBlock(s_properties);
    }

    protected override void OnCreate()
    {
        _renderer = GetComponent<MeshRenderer>()!;
        GetComponent<MeshFilter>()!.sharedMesh = Mesh = new Mesh { name = GetType().Name };
    }

    protected override void OnDestroy() => Destroy(Mesh);
}

namespace Engine;

/// <summary>A vertex of a mesh with all its attributes.</summary>
public sealed record Vertex
{
    public Vector3 position, normal;
    /// <summary>w is the side to which the second texture coordinate grows: 1 or -1.</summary>
    public Vector4 tangent;
    public Color color = Color.white;
    public Vector4 uv0, uv1, uv2, uv3;
}

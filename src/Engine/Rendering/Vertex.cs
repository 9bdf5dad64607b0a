namespace Engine;

/// <summary>A corner of a mesh with all that belongs to it.</summary>
public sealed record Vertex
{
    public Vector3 position, normal;
    /// <summary>w says to which side the texture runs.</summary>
    public Vector4 tangent;
    public Color color = Color.white;
    public Vector4 uv0, uv1, uv2, uv3;
}

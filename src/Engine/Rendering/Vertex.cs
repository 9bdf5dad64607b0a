namespace Engine;

/// <summary>A single vertex of a mesh.</summary>
public sealed record Vertex
{
    public Vector3 position, normal;
    /// <summary>
    /// The direction in which the texture coordinate u grows. w is 1 or -1: v grows in the direction of Cross(normal, tangent) * w.
    /// </summary>
    public Vector4 tangent;
    public Color color = Color.white;
    public Vector4 uv0, uv1, uv2, uv3;
}

namespace Engine;

/// <summary>A single vertex of a mesh.</summary>
public sealed record Vertex
{
    public Vector3 position, normal;
    /// <summary>
    /// The direction in which the texture coordinate u grows. w is 1 if v grows in the direction of the cross product of normal and
    /// tangent, and -1 if it grows in the opposite direction.
    /// </summary>
    public Vector4 tangent;
    public Color color = Color.white;
    public Vector4 uv0, uv1, uv2, uv3;
}

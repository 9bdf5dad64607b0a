namespace Engine;

/// <summary>The point where a ray hit a surface.</summary>
public partial struct RaycastHit
{
    internal Vector3 m_Point, m_Normal;
    internal uint m_FaceID;
    internal float m_Distance;
    /// <summary>Barycentric weights of the triangle's second and third vertices.</summary>
    internal Vector2 m_UV;
    internal int m_Collider;

    public Vector3 point { readonly get => m_Point; set => m_Point = value; }
    public Vector3 normal { readonly get => m_Normal; set => m_Normal = value; }
    public float distance { readonly get => m_Distance; set => m_Distance = value; }

    public Vector3 barycentricCoordinate
    {
        readonly get => new(1 - (m_UV.x + m_UV.y), m_UV.x, m_UV.y);
        set => m_UV = value.xy();
    }

    public readonly int triangleIndex => (int)m_FaceID;
    public readonly int colliderInstanceID => m_Collider;
}

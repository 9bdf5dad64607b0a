namespace Engine;

// Data of the collider that was hit. The hit stores only the collider's id, so that it doesn't keep the object alive.
public partial struct RaycastHit
{
    /// <summary>Stored instead of a triangle index if the shape has no triangles.</summary>
    internal const uint NO_FACE = uint.MaxValue;

    /// <summary>Null if nothing was hit, or if the collider is destroyed.</summary>
    public readonly Collider? collider => ColliderList.Find(m_Collider);
    public readonly Rigidbody? rigidbody => collider?.body;
    public readonly ArticulationBody? articulationBody => collider?.GetComponentInParent<ArticulationBody>(includeInactive: true);

    /// <summary>The body's transform if there is a body, otherwise the collider's.</summary>
    public readonly Transform? transform => rigidbody?.transform ?? collider?.transform;

    /// <summary>Texture coordinates of the hit point on a mesh; zero for other shapes.</summary>
    public readonly Vector2 textureCoord => GetTextureCoord(0);
    public readonly Vector2 textureCoord2 => GetTextureCoord(1);
    public readonly Vector2 lightmapCoord => GetTextureCoord(1);

    readonly Vector2 GetTextureCoord(int channel) =>
        collider is MeshCollider mesh ? mesh.GetTextureCoord(triangleIndex, barycentricCoordinate, channel) : default;
}

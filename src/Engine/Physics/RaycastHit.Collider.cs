namespace Engine;

// What belongs to the collider that was hit. It is found by its number, so that a kept hit keeps no object alive.
public partial struct RaycastHit
{
    /// <summary>Of shapes without triangles.</summary>
    internal const uint NO_FACE = uint.MaxValue;

    /// <summary>Null when there was no hit, or the collider is gone.</summary>
    public readonly Collider? collider => ColliderList.Find(m_Collider);
    public readonly Rigidbody? rigidbody => collider?.body;
    public readonly ArticulationBody? articulationBody => collider?.GetComponentInParent<ArticulationBody>(includeInactive: true);

    /// <summary>The body's when there is one, else the collider's.</summary>
    public readonly Transform? transform => rigidbody?.transform ?? collider?.transform;

    /// <summary>Of the hit point on a mesh; zero on other shapes.</summary>
    public readonly Vector2 textureCoord => GetTextureCoord(0);
    public readonly Vector2 textureCoord2 => GetTextureCoord(1);
    public readonly Vector2 lightmapCoord => GetTextureCoord(1);

    readonly Vector2 GetTextureCoord(int channel) =>
        collider is MeshCollider mesh ? mesh.GetTextureCoord(triangleIndex, barycentricCoordinate, channel) : default;
}

using System;

namespace Engine;

public enum ParticleLook { Billboard, Stretch }

/// <summary>Draws the particles of the system on the same object, facing each camera.</summary>
[Stored]
public sealed partial class ParticleRenderer : Renderer
{
    public ParticleLook look;
    /// <summary>Length of a stretched particle's tail, as a multiple of the particle's size.</summary>
    public float lengthScale = 2;
    /// <summary>The particle's speed is multiplied by this value and added to the length of its tail.</summary>
    public float velocityScale;

    readonly QuadMesh _mesh = new("particles");
    /// <summary>The particle system sets itself here when it is enabled.</summary>
    internal ParticleSystem? system;

    public ParticleRenderer() => shadowCastingMode = ShadowCastingMode.Off;

    protected override Material? standardMaterial => StandardMaterials.particle;
    protected internal override bool isInWorldSpace => true;
    private protected override bool drawsExtraMaterials => false;

    /// <summary>
    /// Returns an estimate of the particles' mean position.
    /// With their real centre, which changes randomly, two systems in the same place would keep changing their order.
    /// </summary>
    internal override Vector3 GetSortingPoint(in Bounds bounds) => system == null ? bounds.center : system.meanPosition;

    internal void MarkMoved() => MarkBoundsChanged();

    protected override Bounds GetLocalBounds()
    {
        var result = new Bounds(transform.position, default);
        if (system == null || system.particleCount == 0) return result;
        ParticleSystem.Placement placement = system.placement;
        Vector3 min = placement.PlacePoint(system.particles[0].position), max = min, common = system.commonVelocity;
        float reach = 0;
        foreach (ref readonly Particle particle in system.particles)
        {
            Vector3 position = placement.PlacePoint(particle.position);
            min = Vector3.Min(min, position);
            max = Vector3.Max(max, position);
            float size = GetSize(particle, placement);
            float length = size;
            if (look == ParticleLook.Stretch) length += GetTail(size, placement.PlaceVector(particle.velocity + common)).magnitude;
            reach = MathF.Max(reach, length);
        }
        result.SetMinMax(min - new Vector3(reach, reach, reach), max + new Vector3(reach, reach, reach));
        return result;
    }

    protected internal override Mesh? GetMesh(Camera camera)
    {
        if (system == null || system.particleCount == 0) return null;
        Transform view = camera.transform;
        Quaternion rotation = view.rotation;
        Vector3 right = rotation * Vector3.right, up = rotation * Vector3.up, forward = rotation * Vector3.forward, from = view.position;
        ParticleSystem.Placement placement = system.placement;
        Vector3 common = system.commonVelocity;
        _mesh.Begin();
        foreach (ref readonly Particle particle in system.particles)
        {
            Vector3 position = placement.PlacePoint(particle.position);
            float size = GetSize(particle, placement);
            Color color = particle.color;
            if (system.colorOverLifetime is { } colors) color *= colors.Evaluate(particle.age / particle.lifetime);
            if (look == ParticleLook.Billboard)
            {
                Vector3 x = right * (size * 0.5f), y = up * (size * 0.5f);
                _mesh.AddQuad(position - x - y, position - x + y, position + x + y, position + x - y, Vector2.zero, Vector2.one, color);
                continue;
            }
            Vector3 tail = GetTail(size, placement.PlaceVector(particle.velocity + common));
            Vector3 side = Vector3.Cross(tail, camera.orthographic ? forward : position - from).normalized * (size * 0.5f);
            _mesh.AddQuad(position + tail - side, position + tail + side, position + side, position - side,
                Vector2.zero, Vector2.one, color);
        }
        return _mesh.End();
    }

    protected override void OnDestroy() => _mesh.Destroy();

    float GetSize(in Particle particle, in ParticleSystem.Placement placement) =>
        particle.size * placement.size * (system!.sizeOverLifetime?.Evaluate(particle.age / particle.lifetime) ?? 1);

    /// <summary>
    /// Returns the vector from a particle to the end of its tail.
    /// If the particle doesn't move, the tail points backwards along the object's z axis.
    /// </summary>
    Vector3 GetTail(float size, Vector3 velocity)
    {
        float speed = velocity.magnitude;
        Vector3 direction = speed > 0 ? velocity / speed : transform.forward;
        return -direction * (size * lengthScale + speed * velocityScale);
    }
}

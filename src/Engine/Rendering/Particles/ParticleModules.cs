using System;

namespace Engine;

[Stored]
public partial struct ParticleBurst
{
    /// <summary>In seconds after the start of each cycle.</summary>
    public float time;
    public int count;
}

/// <summary>How many particles come.</summary>
[Stored]
public sealed partial class ParticleEmission
{
    public bool enabled = true;
    public float perSecond = 10;
    public ParticleBurst[] bursts = [];
}

public enum ParticleShapeType { Sphere, Cone, ConeVolume }

/// <summary>
/// Where particles start and which way they go.
/// Cones open along the object's z axis. Without a shape they all start at the object.
/// </summary>
[Stored]
public sealed partial class ParticleShape
{
    public bool enabled = true;
    public ParticleShapeType shapeType = ParticleShapeType.Cone;
    /// <summary>Between a cone's side and its axis, in degrees.</summary>
    public float angle = 25;
    /// <summary>Of the sphere or of the cone's base.</summary>
    public float radius = 1;
    /// <summary>Of a cone that is filled all along.</summary>
    public float length = 5;

    internal void Draw(ref RandomState random, out Vector3 position, out Vector3 direction)
    {
        (position, direction) = (default, Vector3.forward);
        if (!enabled) return;
        if (shapeType == ParticleShapeType.Sphere)
        {
            float z = random.NextFloat(-1, 1);
            (float sine, float cosine) = MathF.SinCos(random.NextFloat() * MathF.Tau);
            direction = new Vector3(cosine, sine, 0) * MathF.Sqrt(1 - z * z) + new Vector3(0, 0, z);
            position = direction * (radius * MathF.Cbrt(random.NextFloat()));
            return;
        }
        Vector2 place = random.NextInDisc(), slant = place * MathF.Tan(Maths.Clamp(angle, 0, 89) * Maths.DEG_TO_RAD);
        direction = new Vector3(slant.x, slant.y, 1);
        position = new Vector3(place.x, place.y, 0) * radius;
        if (shapeType == ParticleShapeType.ConeVolume) position += direction * (length * random.NextFloat());
        direction = direction.normalized;
    }

    /// <summary>What <see cref="Draw"/> gives on average.</summary>
    internal void GetMean(out Vector3 position, out Vector3 direction)
    {
        (position, direction) = (default, Vector3.forward);
        if (!enabled) return;
        float cosine = MathF.Cos(Maths.Clamp(angle, 0, 89) * Maths.DEG_TO_RAD);
        direction *= shapeType == ParticleShapeType.Sphere ? 0 : 2 * cosine / (1 + cosine);
        if (shapeType == ParticleShapeType.ConeVolume) position.z = length / 2;
    }
}

/// <summary>A speed that all particles have on top of their own, along the object's axes.</summary>
[Stored]
public sealed partial class ParticleVelocity
{
    public bool enabled;
    public float x, y, z;

    internal Vector3 current => enabled ? new Vector3(x, y, z) : default;
}

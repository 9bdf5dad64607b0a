using System;

namespace Engine;

[Stored]
public partial struct ParticleBurst
{
    /// <summary>Seconds after the start of each cycle.</summary>
    public float time;
    public int count;
}

/// <summary>How many particles are emitted.</summary>
[Stored]
public sealed partial class ParticleEmission
{
    public bool enabled = true;
    public float perSecond = 10;
    public ParticleBurst[] bursts = [];
}

public enum ParticleShapeType { Sphere, Cone, ConeVolume }

/// <summary>
/// Where particles start, and in which direction they move.
/// Cones open along the object's z axis. If disabled, all particles start at the object and move along that axis.
/// </summary>
[Stored]
public sealed partial class ParticleShape
{
    public bool enabled = true;
    public ParticleShapeType shapeType = ParticleShapeType.Cone;
    /// <summary>Angle between a cone's side and its axis, in degrees.</summary>
    public float angle = 25;
    /// <summary>Radius of the sphere or of the cone's base.</summary>
    public float radius = 1;
    /// <summary>Length of a cone whose whole volume emits particles.</summary>
    public float length = 5;

    internal void Draw(ref RandomState random, out Vector3 position, out Vector3 direction)
    {
        position = default;
        direction = Vector3.forward;
        if (!enabled) return;
        if (shapeType == ParticleShapeType.Sphere)
        {
            float z = random.NextFloat(-1, 1);
            (float sine, float cosine) = MathF.SinCos(random.NextFloat() * MathF.Tau);
            direction = new Vector3(cosine, sine, 0) * MathF.Sqrt(1 - z * z) + new Vector3(0, 0, z);
            position = direction * (radius * MathF.Cbrt(random.NextFloat()));
            return;
        }
        Vector2 point = random.NextInDisc(), slant = point * MathF.Tan(Maths.Clamp(angle, 0, 89) * Maths.DEG_TO_RAD);
        direction = new Vector3(slant.x, slant.y, 1);
        position = new Vector3(point.x, point.y, 0) * radius;
        if (shapeType == ParticleShapeType.ConeVolume) position += direction * (length * random.NextFloat());
        direction = direction.normalized;
    }

    /// <summary>Returns the mean start position and direction of all particles.</summary>
    internal void GetMean(out Vector3 position, out Vector3 direction)
    {
        position = default;
        direction = Vector3.forward;
        if (!enabled) return;
        float cosine = MathF.Cos(Maths.Clamp(angle, 0, 89) * Maths.DEG_TO_RAD);
        direction *= shapeType == ParticleShapeType.Sphere ? 0 : 2 * cosine / (1 + cosine);
        if (shapeType == ParticleShapeType.ConeVolume) position.z = length / 2;
    }
}

/// <summary>A velocity that is added to that of all particles, along the object's axes.</summary>
[Stored]
public sealed partial class ParticleVelocity
{
    public bool enabled;
    public float x, y, z;

    internal Vector3 current => enabled ? new Vector3(x, y, z) : default;
}

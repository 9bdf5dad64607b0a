using Engine;

namespace Norq;

/// <summary>Adjusts a particle system to the distance that a bullet has to fly.</summary>
[Stored, Shared]
public abstract partial class UnitEffectAtkBulletNode
{
    public ParticleSystem? particle;

    /// <summary>Makes the particles reach the destination. Returns their start delay plus their lifetime, in seconds.</summary>
    public abstract float Modify(Vector3 destination);

    protected float DistanceTo(Vector3 destination) => Vector3.Distance(particle!.transform.position, destination);
    protected float seconds => particle!.main.startLifetime + particle.main.startDelay;

    /// <summary>Emits the particles again, because some settings only apply to new particles.</summary>
    protected void Restart()
    {
        particle!.Stop(true, ParticleSystemStopBehavior.StopEmittingAndClear);
        particle.Play();
    }
}

/// <summary>Adjusts the lifetime of a bullet's particles to the distance that they have to fly.</summary>
[Stored]
public sealed partial class UnitEffectAtkBulletNodeLifeTime : UnitEffectAtkBulletNode
{
    public UnitEffectAtkBulletNodeLifeTime() { }
    public UnitEffectAtkBulletNodeLifeTime(UnitEffectAtkBulletNodeLifeTime other) => particle = other.particle;

    public override float Modify(Vector3 destination)
    {
        ParticleSystem.MainModule main = particle!.main;
        float distance = DistanceTo(destination);
        if (main.scalingMode == ParticleSystemScalingMode.Local) distance /= particle.transform.localScale.x;
        else if (main.scalingMode == ParticleSystemScalingMode.Hierarchy) distance /= particle.transform.lossyScale.x;
        float lifetime = distance / main.startSpeed;
        if (!float.IsFinite(lifetime))
        {
            ParticleVelocity velocity = particle.velocityOverLifetime;
            float speed = velocity.enabled ? new Vector3(velocity.x, velocity.y, velocity.z).magnitude : 0;
            lifetime = speed > float.Epsilon ? distance / speed : distance;
        }
        main.startLifetime = lifetime;
        Restart();
        return seconds;
    }
}

/// <summary>Stretches a bullet's particles to the distance between the particle system and the bullet's destination.</summary>
[Stored]
public sealed partial class UnitEffectAtkBulletNodeLengthScale : UnitEffectAtkBulletNode
{
    /// <summary>Whether the particles extend ahead of their position instead of behind it.</summary>
    public bool inverseLengthScale = true;

    public UnitEffectAtkBulletNodeLengthScale() { }

    public UnitEffectAtkBulletNodeLengthScale(UnitEffectAtkBulletNodeLengthScale other)
    {
        particle = other.particle;
        inverseLengthScale = other.inverseLengthScale;
    }

    public override float Modify(Vector3 destination)
    {
        ParticleSystem.MainModule main = particle!.main;
        bool isHierarchy = main.scalingMode == ParticleSystemScalingMode.Hierarchy;
        float scale = isHierarchy ? particle.transform.lossyScale.x : particle.transform.localScale.x;
        float distance = DistanceTo(destination);
        if (particle.GetComponent<ParticleRenderer>() is { } renderer)
            renderer.lengthScale = (inverseLengthScale ? -distance : distance) / (scale * main.startSize);
        Restart();
        return seconds;
    }
}

/// <summary>
/// Emits a bullet's particles along the whole distance from the particle system to the bullet's destination. The particle system must emit
/// from the volume of a cone.
/// </summary>
[Stored]
public sealed partial class UnitEffectAtkBulletNodeVolumeCone : UnitEffectAtkBulletNode
{
    public UnitEffectAtkBulletNodeVolumeCone() { }
    public UnitEffectAtkBulletNodeVolumeCone(UnitEffectAtkBulletNodeVolumeCone other) => particle = other.particle;

    public override float Modify(Vector3 destination)
    {
        if (particle!.shape.shapeType != ParticleShapeType.ConeVolume) return seconds;
        particle.shape.length = DistanceTo(destination) / particle.transform.localScale.z;
        Restart();
        return seconds;
    }
}

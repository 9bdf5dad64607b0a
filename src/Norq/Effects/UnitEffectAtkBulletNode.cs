using Engine;

namespace Norq;

/// <summary>Shapes particles for the way that a bullet has to fly.</summary>
[Stored, Shared]
public abstract partial class UnitEffectAtkBulletNode
{
    public ParticleSystem? particle;

    /// <summary>Gives the seconds that it takes.</summary>
    public abstract float Modify(Vector3 destination);
}

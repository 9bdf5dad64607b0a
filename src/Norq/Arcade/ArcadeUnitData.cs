using Engine;

namespace Norq;

/// <summary>The health, speed and attack values of an <see cref="ArcadeUnit"/>.</summary>
[Stored]
public partial struct ArcadeUnitData
{
    public float health, minHealth, speed, deathResidenceTime;
    public float attackMin, attackMax, attackRadius, attackInterval, autonomousMoveDistance, hitRange;
    /// <summary>The unit's team. Units that an <see cref="ArcadeUnitGroup"/> creates get the group's team instead.</summary>
    public ArcadeTeam team;

    public readonly ArcadeUnitData Copy() => this;
}

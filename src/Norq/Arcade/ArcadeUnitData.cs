using Engine;

namespace Norq;

/// <summary>What a unit of authored battles stands and strikes.</summary>
[Stored]
public partial struct ArcadeUnitData
{
    public float health, minHealth, speed, deathResidenceTime;
    public float attackMin, attackMax, attackRadius, attackInterval, autonomousMoveDistance, hitRange;
    /// <summary>Whoever makes the unit fills it in.</summary>
    public ArcadeTeam team;

    public readonly ArcadeUnitData Copy() => this;
}

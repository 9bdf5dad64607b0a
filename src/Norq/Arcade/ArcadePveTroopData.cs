using Engine;

namespace Norq;

/// <summary>What each unit of a troop is worth in an authored battle.</summary>
[Stored]
public sealed partial class ArcadePveTroopData : DataAsset
{
    public string? annotation, nameKey;
    public ArcadeUnitData data;
    /// <summary>Each gets a speed from this range, if it has one.</summary>
    public Vector2 speedMinMax;
    public int skillID, pveBuffMonster;
    public float searchDistance, chaseDistance, patrolDistance;
    public int mainHeroType, level;
}

/// <summary>A model and its troop.</summary>
[Stored]
public sealed partial class ArcadeUnitDataTemplate : DataAsset
{
    public UnitData? unit;
    public ArcadePveTroopData? unitArcade;
}

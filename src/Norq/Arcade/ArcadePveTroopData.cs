using Engine;

namespace Norq;

/// <summary>Health, speed and other values for the units of an <see cref="ArcadeUnitGroup"/>.</summary>
[Stored]
public sealed partial class ArcadePveTroopData : DataAsset
{
    public string? annotation, nameKey;
    public ArcadeUnitData data;
    /// <summary>Each unit gets a random speed from this range. Not used if it is zero.</summary>
    public Vector2 speedMinMax;
    public int skillID, pveBuffMonster;
    public float searchDistance, chaseDistance, patrolDistance;
    public int mainHeroType, level;
}

/// <summary>The data of a unit and of its troop.</summary>
[Stored]
public sealed partial class ArcadeUnitDataTemplate : DataAsset
{
    public UnitData? unit;
    public ArcadePveTroopData? unitArcade;
}

using Engine;

namespace Norq.CityTutorials;

/// <summary>A group of enemies that stands in the tutorial city.</summary>
[Stored]
public sealed partial class CityEnemyData : Engine.Behaviour
{
    public int ID;
    public UnitData? unit;
    public ArcadePveTroopData? arcade;
    public int count;
    public bool isMinion = true;

    /// <summary>Returns all enemy groups on the root and below it, even inactive ones.</summary>
    public static CityEnemyData[] GetAllEnemyData(Transform root) => root.GetComponentsInChildren<CityEnemyData>(includeInactive: true);
}

/// <summary>A den that sends out enemies.</summary>
[Stored]
public sealed partial class CityEnemyDenData : Engine.Behaviour
{
    public int ID;
    /// <summary>Unit data of the den itself.</summary>
    public UnitData? denData;
    public ArcadePveTroopData? denArcade;
    /// <summary>Unit data of the enemies that the den sends out.</summary>
    public UnitData? unit;
    public ArcadePveTroopData? unitArcade;
    public int perNumber, cd;

    /// <summary>Returns all dens on the root and below it, even inactive ones.</summary>
    public static CityEnemyDenData[] GetAllEnemyDenData(Transform root) =>
        root.GetComponentsInChildren<CityEnemyDenData>(includeInactive: true);
}

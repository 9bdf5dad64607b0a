using Engine;

namespace Norq.CityTutorials;

/// <summary>Enemies who stand in the first city.</summary>
[Stored]
public sealed partial class CityEnemyData : Engine.Behaviour
{
    public int ID;
    public UnitData? unit;
    public ArcadePveTroopData? arcade;
    public int count;
    public bool isMinion = true;

    /// <summary>Also those that are off.</summary>
    public static CityEnemyData[] GetAllEnemyData(Transform root) => root.GetComponentsInChildren<CityEnemyData>(includeInactive: true);
}

/// <summary>Enemies come from here.</summary>
[Stored]
public sealed partial class CityEnemyDenData : Engine.Behaviour
{
    public int ID;
    /// <summary>The den itself.</summary>
    public UnitData? denData;
    public ArcadePveTroopData? denArcade;
    /// <summary>Whom it sends.</summary>
    public UnitData? unit;
    public ArcadePveTroopData? unitArcade;
    public int perNumber, cd;

    /// <summary>Also those that are off.</summary>
    public static CityEnemyDenData[] GetAllEnemyDenData(Transform root) =>
        root.GetComponentsInChildren<CityEnemyDenData>(includeInactive: true);
}

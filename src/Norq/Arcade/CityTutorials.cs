/*
 * Holds the values that a city scene stores on its objects: building sites, enemies, dens and
 * things to work on. The components carry data and static lookups that start from a root
 * transform, and none of them does work per frame. An interactor keeps its numbers in a separate
 * config object, while the other components hold theirs in their own fields.
 */
using System;
using Engine;

namespace Norq.CityTutorials;

// What the authors of the first city set down in its scene.

/// <summary>A place for a building.</summary>
[Stored]
public sealed partial class CityBuildingData : Engine.Behaviour
{
    public int BuildingType, Width, Height, Order;

    public static CityBuildingData? GetBuildingData(Transform root, int buildingType, int order) => null;
}

[Stored]
public sealed partial class CityEnemyData : Engine.Behaviour
{
    public int ID;
    /// <summary>
    /// This reference and the next can be null independently of each other, so readers must check
    /// both.
    /// </summary>
    public UnitData? unit;
    public ArcadePveTroopData? arcade;
    public int count;
    public bool isMinion = true;

    public static CityEnemyData[] GetAllEnemyData(Transform root) => [];
}

/// <summary>Enemies come from here.</summary>
[Stored]
public sealed partial class CityEnemyDenData : Engine.Behaviour
{
    public int ID;
    public UnitData? denData;
    public ArcadePveTroopData? denArcade;
    public UnitData? unit;
    public ArcadePveTroopData? unitArcade;
    public int perNumber, cd;

    public static CityEnemyDenData[] GetAllEnemyDenData(Transform root) => [];
}

/// <summary>Something that a player can work on.</summary>
[Stored]
public sealed partial class CityInteractData : Engine.Behaviour
{
    public CityInteractConfig Config = new();

    public static Transform? GetInteractor(Transform root, int id, bool includeInactive = false) => null;
}

[Stored]
public sealed partial class CityInteractConfig
{
    /// <summary>
    /// A number that was never set is 0 and can't be told from a 0 that was entered.
    /// </summary>
    public int ID, TYPE, RES_TYPE, CAPACITY, EVENT, PVE, UNLOCK_BUILDING, PER_COLLECT, WIDTH, HEIGHT, DEP_INTERACTOR, DEP_INTERACTOR_2, DEP_INTERACTOR_3;
    public int DEP_BUILDING, DEP_LEVEL, DEP_QUEST, DEP_CHAPTER, DEP_HERO_LEVEL, WORKERS, ORDER;
}

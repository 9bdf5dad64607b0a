using System;
using Engine;

namespace Norq;

/// <summary>Says in a scene what a group consists of.</summary>
[Stored]
public sealed partial class ArcadeUnitGroupAuthoring : Component
{
    public ArcadeUnitPlatoon[] platoons = [];
    public float angle;
    public Transform? lookAt;
    public int priority;
    public bool mainCharacter;

    public void ReplacePlatoonTroopData(int troopDataKey, ArcadePveTroopData? troopData)
    {
        foreach (ref ArcadeUnitPlatoon platoon in platoons.AsSpan())
            if (platoon.troopDataKey == troopDataKey) platoon.troop = troopData;
    }
}

[Stored]
public partial struct ArcadeUnitPlatoon
{
    public ArcadePveTroopData? troop;
    public UnitData? data;
    public int count, troopDataKey;
    public string? troopDataPathPrefix;
}

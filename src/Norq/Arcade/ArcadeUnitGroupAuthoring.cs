/*
 * Holds the scene settings that ArcadeUnitGroup.Bake turns into a group, one CreateUnits call for
 * each platoon that has unit data.
 */
using Engine;

namespace Norq;

/// <summary>Defines the units of a group in a scene.</summary>
[Stored, Requires(typeof(ArcadeActor))]
public sealed partial class ArcadeUnitGroupAuthoring : Engine.Behaviour
{
    public ArcadeUnitPlatoon[]? platoons = [];
    public float angle;
    public Transform? lookAt;
    /// <summary>
    /// Bake subtracts the platoon's index, so 5 gives the platoons 5, 4, 3.
    /// </summary>
    public int priority;
    public bool mainCharacter;

    /// <summary>
    /// Must run before Bake, which copies the troop's values into the units.
    /// </summary>
    public void ReplacePlatoonTroopData(int troopDataKey, ArcadePveTroopData? troopData)
    {
        for (int i = 0; i < platoons!.Length; i++)
            if (platoons[i].troopDataKey == troopDataKey) platoons[i].troop = troopData;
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

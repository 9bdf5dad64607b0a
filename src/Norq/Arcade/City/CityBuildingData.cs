using Engine;

namespace Norq.CityTutorials;

// Components that describe objects of the tutorial city.

/// <summary>The site of a building in the tutorial city.</summary>
[Stored]
public sealed partial class CityBuildingData : Engine.Behaviour
{
    public int BuildingType, Width, Height, Order;

    /// <summary>
    /// Finds a building in the root's hierarchy by its type and its <see cref="Order"/> number. Skips deactivated buildings with an
    /// <see cref="UnlockConditionBehaviour"/>.
    /// </summary>
    public static CityBuildingData? GetBuildingData(Transform root, int buildingType, int order)
    {
        foreach (CityBuildingData data in root.GetComponentsInChildren<CityBuildingData>(includeInactive: true))
        {
            if (data.BuildingType != buildingType || data.Order != order) continue;
            if (data.sceneObject.activeSelf || !data.TryGetComponent(out UnlockConditionBehaviour? _)) return data;
        }
        return null;
    }
}

/// <summary>Makes authoring tools show the size of the object's site. Has no effect in the game.</summary>
[Stored]
public sealed partial class CitySizeEditor : Component;

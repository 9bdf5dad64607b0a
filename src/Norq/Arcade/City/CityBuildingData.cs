using Engine;

namespace Norq.CityTutorials;

// Authored data of the tutorial city. Scripts find it below a root object.

/// <summary>The site of a building in the tutorial city.</summary>
[Stored]
public sealed partial class CityBuildingData : Engine.Behaviour
{
    public int BuildingType, Width, Height, Order;

    /// <summary>
    /// Returns the first site with this type and order below the root. Skips inactive sites that the player must still unlock.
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

/// <summary>Shows authors the size of the object's site. It does nothing at runtime.</summary>
[Stored]
public sealed partial class CitySizeEditor : Component;

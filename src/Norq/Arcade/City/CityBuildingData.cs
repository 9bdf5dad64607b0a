using Engine;

namespace Norq.CityTutorials;

// Components that describe objects of the tutorial city.

/// <summary>The site of a building in the tutorial city.</summary>
[Stored]
public sealed partial class CityBuildingData : Engine.Behaviour
{
    public int BuildingType, Width, Height, Order;

    /// <summary>
    /// Returns the first site with this type and order on the root or below it. Skips a site if it has an
    /// <see cref="UnlockConditionBehaviour"/> and its <see cref="SceneObject.activeSelf"/> is false.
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

using Engine;

namespace Norq.CityTutorials;

// What the authors of the first city set down in its scene. Scripts find it below a root.

/// <summary>A place for a building.</summary>
[Stored]
public sealed partial class CityBuildingData : Engine.Behaviour
{
    public int BuildingType, Width, Height, Order;

    /// <summary>The first from the top, also one that is off, unless the player has yet to unlock it.</summary>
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

/// <summary>For authors: the size of the object's place. Nothing here.</summary>
[Stored]
public sealed partial class CitySizeEditor : Component;

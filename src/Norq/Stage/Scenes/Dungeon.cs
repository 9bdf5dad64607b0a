using Engine;

namespace Norq;

[Stored]
public sealed partial class DungeonChapter : Behaviour
{
    public int id;
}

/// <summary>A room of a dungeon, and the limits of its camera.</summary>
[Stored]
public sealed partial class DungeonLevel : Behaviour
{
    public int pointGroupID;
    public SphereCollider? circularBounds;
    public Transform? cameraDefaultTrans;
    public float minCameraHeight = 3, maxCameraHeight = 5;
}

/// <summary>The entrance to a room of a dungeon.</summary>
[Stored]
public sealed partial class DungeonLevelEntrance : Behaviour
{
    /// <summary>Radius of an entrance for which no <see cref="TerrainWarMaskRevealer"/> was found.</summary>
    const float USUAL_RADIUS = 8;

    public int id;
    public SceneObject? scvArcadeEvent;
    public LineRenderer? road;
    /// <summary>The materials for an open and a closed road.</summary>
    public Material?[] roadMaterials = new Material?[2];

    TerrainWarMaskRevealer? _warMaskRevealer;
    TerrainWarMaskRevealer? revealer =>
        _warMaskRevealer != null ? _warMaskRevealer : _warMaskRevealer = GetComponentInChildren<TerrainWarMaskRevealer>();

    public float BoundingRadius => revealer?.radius ?? USUAL_RADIUS;

    /// <summary>Activates or deactivates the object that lifts the fog at the entrance. Finds it even if it is inactive.</summary>
    public void SetWarMaskActive(bool active) =>
        (revealer ?? GetComponentInChildren<TerrainWarMaskRevealer>(includeInactive: true))?.sceneObject.SetActive(active);

    public void SetRoadActive(bool active)
    {
        if (road == null) return;
        if (roadMaterials.Length < 2) Log.Error(name, "Road materials not set correctly. Please assign two materials.");
        else if (roadMaterials[active ? 0 : 1] is not { } material || material == null)
            Log.Error(name, "Road material not set. Please assign a valid material.");
        else road!.sharedMaterial = material;
    }
}

/// <summary>The position of a troop in a dungeon.</summary>
[Stored]
public sealed partial class DungeonTroop : Engine.Behaviour
{
    [ArcadeFilter("TEAM")] public ArcadeFilterContainer? filters = new();
    public int troopIndex, id;
}

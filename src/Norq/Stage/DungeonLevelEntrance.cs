using Engine;

namespace Norq;

/// <summary>The way into a room of a dungeon.</summary>
[Stored]
public sealed partial class DungeonLevelEntrance : Component
{
    public int id;
    public SceneObject? scvArcadeEvent;
    public LineRenderer? road;
    /// <summary>Open and closed.</summary>
    public Material?[] roadMaterials = new Material?[2];

    public float BoundingRadius => 8;

    public void SetRoadActive(bool active) { }
    public void SetWarMaskActive(bool active) { }
}

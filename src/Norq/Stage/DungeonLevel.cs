using Engine;

namespace Norq;

/// <summary>One room of a dungeon, with where its camera may be.</summary>
[Stored]
public sealed partial class DungeonLevel : Behaviour
{
    public int pointGroupID;
    public SphereCollider? circularBounds;
    public Transform? cameraDefaultTrans;
    public float minCameraHeight = 3, maxCameraHeight = 5;
}

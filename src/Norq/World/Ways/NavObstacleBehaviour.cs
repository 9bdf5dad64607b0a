using Engine;

namespace Norq;

/// <summary>Blocks the ground around its object for whoever finds a way there. Where it stands counts when it is switched on.</summary>
[Stored]
public sealed partial class NavObstacleBehaviour : Engine.Behaviour, INavObstacleProvider
{
    /// <summary>On the ground, x and z: the middle, seen from the object, and the width and depth.</summary>
    public Vector2 center, size;

    public Vector2 GetCenter() => transform.position.xz() + center;
    public Vector2 GetSize() => size;

    protected override void OnEnable() => NavObstacle.CreateObstacle(this);
    protected override void OnDisable() => NavObstacle.RemoveObstacle(this);
}

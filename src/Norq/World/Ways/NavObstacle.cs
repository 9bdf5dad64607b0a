using Engine;

namespace Norq;

/// <summary>Something that stands in the way, as a rectangle on the ground: x and z.</summary>
public interface INavObstacleProvider
{
    Vector2 GetCenter();
    Vector2 GetSize();
}

/// <summary>Tells handles of obstacles from others, and keeps those that scene objects provide.</summary>
public readonly partial struct NavObstacle
{
    public static void CreateObstacle(INavObstacleProvider provider) { }
    public static void RemoveObstacle(INavObstacleProvider provider) { }
}

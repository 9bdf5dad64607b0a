using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>An object that blocks paths in a rectangle on the ground. Vectors are x and z.</summary>
public interface INavObstacleProvider
{
    Vector2 GetCenter();
    Vector2 GetSize();
}

/// <summary>
/// Manages obstacles of scene objects, and adds them again to each new map.
/// Also the type argument for obstacle handles, whatever created the obstacle.
/// </summary>
public readonly partial struct NavObstacle
{
    static readonly Dictionary<INavObstacleProvider, Handle<NavObstacle>> s_obstacles = [];
    static readonly List<INavObstacleProvider> s_keys = [];

    /// <summary>Adds an obstacle, which replaces the provider's previous one.</summary>
    public static void CreateObstacle(INavObstacleProvider provider)
    {
        RemoveObstacle(provider);
        s_obstacles.Add(provider, Framework.Nav?.CreateObstacle(provider.GetCenter(), provider.GetSize()) ?? default);
    }

    public static void RemoveObstacle(INavObstacleProvider provider)
    {
        if (s_obstacles.Remove(provider, out Handle<NavObstacle> obstacle)) Framework.Nav?.RemoveObstacle(obstacle);
    }

    /// <summary>Adds all obstacles of scene objects to a new map.</summary>
    internal static void UpdateObstacles(NavigationSystem nav)
    {
        if (nav != Framework.Nav) return;
        s_keys.AddRange(s_obstacles.Keys);
        foreach (INavObstacleProvider provider in s_keys)
            if (provider is Object thing && thing == null) s_obstacles.Remove(provider);
            else s_obstacles[provider] = nav.CreateObstacle(provider.GetCenter(), provider.GetSize());
        s_keys.Clear();
    }
}

/// <summary>
/// Blocks the ground around its object for path searches. The object's position is only read when the component is enabled, and when a map
/// is loaded.
/// </summary>
[Stored]
public sealed partial class NavObstacleBehaviour : Engine.Behaviour, INavObstacleProvider
{
    /// <summary>
    /// The blocked rectangle on the ground, in x and z: its centre relative to the object, and its size. The object's rotation and scale
    /// have no effect.
    /// </summary>
    public Vector2 center, size;

    public Vector2 GetCenter() => transform.position.xz() + center;
    public Vector2 GetSize() => size;

    protected override void OnEnable() => NavObstacle.CreateObstacle(this);
    protected override void OnDisable() => NavObstacle.RemoveObstacle(this);
}

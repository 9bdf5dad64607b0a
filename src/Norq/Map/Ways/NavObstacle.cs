using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Something that stands in the way, as a rectangle on the ground: x and z.</summary>
public interface INavObstacleProvider
{
    Vector2 GetCenter();
    Vector2 GetSize();
}

/// <summary>
/// Tells handles of obstacles from others, and keeps those that scene objects provide:
/// they may come before the map does, and outlive it.
/// </summary>
public readonly partial struct NavObstacle
{
    static readonly Dictionary<INavObstacleProvider, Handle<NavObstacle>> s_obstacles = [];
    static readonly List<INavObstacleProvider> s_keys = [];

    /// <summary>Anew for one that has an obstacle already.</summary>
    public static void CreateObstacle(INavObstacleProvider provider)
    {
        RemoveObstacle(provider);
        s_obstacles.Add(provider, Framework.Nav?.CreateObstacle(provider.GetCenter(), provider.GetSize()) ?? default);
    }

    public static void RemoveObstacle(INavObstacleProvider provider)
    {
        if (s_obstacles.Remove(provider, out Handle<NavObstacle> obstacle)) Framework.Nav?.RemoveObstacle(obstacle);
    }

    /// <summary>Brings them all to a new map.</summary>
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

using System;

namespace Engine;

/// <summary>Whether a search meets objects that are not active.</summary>
public enum InactiveObjects { Exclude, Include }

public partial class Object
{
    /// <summary>
    /// A scene object or component of a type in the open scenes, or null.
    /// Scenes are searched in order of opening, kept objects last.
    /// </summary>
    public static Object? FindFirstObjectByType(Type type, InactiveObjects inactive = InactiveObjects.Exclude)
    {
        foreach (SceneData scene in Scene.All())
            for (int i = 0; i < scene.roots.Count; i++)
                if (scene.roots[i].owner.FindOfType(type, inactive == InactiveObjects.Include) is { } found) return found;
        return null;
    }

    public static Object? FindAnyObjectByType(Type type, InactiveObjects inactive = InactiveObjects.Exclude) =>
        FindFirstObjectByType(type, inactive);

    public static T? FindFirstObjectByType<T>(InactiveObjects inactive = InactiveObjects.Exclude) where T : Object =>
        (T?)FindFirstObjectByType(typeof(T), inactive);
}

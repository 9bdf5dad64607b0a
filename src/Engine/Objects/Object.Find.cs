using System;

namespace Engine;

/// <summary>Whether a search includes inactive objects.</summary>
public enum InactiveObjects { Exclude, Include }

public partial class Object
{
    /// <summary>
    /// Finds a scene object or component of a type, or returns null.
    /// Searches the scenes in order of opening, and last the objects that <see cref="DontDestroyOnLoad"/> keeps.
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

using System;

namespace Engine;

/// <summary>Additional functions for scene objects and their descendants.</summary>
public static partial class SceneObjectExtensions
{
    /// <param name="recursive">Whether to include all descendants.</param>
    public static void SetLayer(this SceneObject sceneObject, int layer, bool recursive)
    {
        sceneObject.layer = layer;
        if (!recursive) return;
        for (int i = 0; i < sceneObject.transform.childCount; i++) sceneObject.transform.GetChild(i).sceneObject.SetLayer(layer, true);
    }

    public static void SetTag(this SceneObject sceneObject, string? tag, bool recursive)
    {
        sceneObject.tag = tag ?? "";
        if (!recursive) return;
        for (int i = 0; i < sceneObject.transform.childCount; i++) sceneObject.transform.GetChild(i).sceneObject.SetTag(tag, true);
    }

    public static void RemoveComponent(this SceneObject sceneObject, Type type) => Object.Destroy(sceneObject.GetComponent(type));

    public static void RemoveComponents(this SceneObject sceneObject, Type type)
    {
        foreach (Component component in sceneObject.GetComponents(type)) Object.Destroy(component);
    }

    /// <summary>Removes all components of this type from the object and its descendants. Inactive objects keep theirs.</summary>
    public static void RemoveChildComponents(this SceneObject sceneObject, Type type)
    {
        foreach (Component component in sceneObject.GetComponentsInChildren(type)) Object.Destroy(component);
    }
}

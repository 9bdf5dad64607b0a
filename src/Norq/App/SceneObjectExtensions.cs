/*
 * Sets the layer or tag of a scene object, on request for its whole subtree, and destroys
 * components by type. The setters change the object itself first and then call themselves for each
 * direct child. The removers differ in reach: one component, those of the object, or those of its
 * subtree.
 */
using System;
using Engine;

namespace Norq;

/// <summary>Small operations on whole scene objects.</summary>
public static class SceneObjectExtensions
{
    public static void SetLayer(this SceneObject sceneObject, int layer, bool recursively)
    {
        sceneObject.layer = layer;
        if (!recursively) return;
        Transform transform = sceneObject.transform;
        // Passing true carries the layer down through all levels. The loop doesn't skip inactive
        // children.
        for (int i = 0; i < transform.childCount; i++) transform.GetChild(i).sceneObject.SetLayer(layer, true);
    }

    public static void SetTag(this SceneObject sceneObject, string tag, bool recursively)
    {
        sceneObject.tag = tag;
        if (!recursively) return;
        Transform transform = sceneObject.transform;
        for (int i = 0; i < transform.childCount; i++) transform.GetChild(i).sceneObject.SetTag(tag, true);
    }

    /// <summary>
    /// Destroys just the one component that GetComponent returns, so further ones of this type
    /// stay.
    /// </summary>
    public static void RemoveComponent(this SceneObject sceneObject, Type type) => Object.Destroy(sceneObject.GetComponent(type));

    public static void RemoveComponents(this SceneObject sceneObject, Type type)
    {
        foreach (Component component in sceneObject.GetComponents(type)) Object.Destroy(component);
    }

    /// <summary>Those of the object and all below it that are active.</summary>
    public static void RemoveChildComponents(this SceneObject sceneObject, Type type)
    {
        foreach (Component component in sceneObject.GetComponentsInChildren(type)) Object.Destroy(component);
    }
}

using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A scene object as it is stored in a bundle. Its components and children are objects of their own, to which it refers.</summary>
[Stored]
partial struct StoredSceneObject
{
    public string name;
    public int layer;
    public string tag;
    public bool active;
    public ObjectFlags flags;
    /// <summary>All components; the first one is the transform.</summary>
    public Component[] components;
    public Transform[] children;

    /// <summary>Deeper hierarchies are rejected as damaged, because recursive functions could overflow the stack.</summary>
    const int MAX_DEPTH = 1000;

    public static StoredSceneObject Of(SceneObject source)
    {
        List<Transform> children = [];
        for (int i = 0; i < source.rawTransform.childCount; i++)
            if (source.rawTransform.ChildAt(i).owner.isSaved) children.Add(source.rawTransform.ChildAt(i));
        return new StoredSceneObject
        {
            name = source.name, layer = source.layer, tag = source.tag, active = source.activeSelf, flags = source.flags,
            components = source.Components.ToArray(), children = [.. children],
        };
    }

    /// <summary>Creates the object outside of all scenes, still without its children. Can run on any thread.</summary>
    public readonly SceneObject Build()
    {
        if (components is not [Transform transform, ..]) throw new ArgumentException($"{name} has no transform as its first component");
        foreach (Component component in components)
            if (component is null || component.owner is not null || component is Transform && component != transform)
            {
                string problem = component is null ? "an empty entry" : $"a {component.GetType().Name} too many";
                throw new ArgumentException($"{name} has {problem} among its components");
            }

        SceneObject built = new(name ?? "", transform) { layer = layer, tag = tag ?? "Untagged", flags = flags };
        built.SetActiveSilently(active);
        for (int i = 1; i < components.Length; i++) built.AttachStored(components[i]);
        return built;
    }

    /// <summary>Adds the children. Called when all objects are built.</summary>
    public readonly void Join()
    {
        foreach (Transform child in children ?? [])
        {
            if (child is not { owner: not null, parentOrNull: null })
                throw new ArgumentException($"{name} has a child that isn't there or has another parent");
            child.AddToParent((Transform)components[0]);
        }
    }

    /// <summary>Rejects cycles and hierarchies that are too deep. Called when all objects have their children.</summary>
    public readonly void CheckDepth()
    {
        int depth = 0;
        for (Transform? ancestor = (Transform)components[0]; ancestor is not null; ancestor = ancestor.parentOrNull)
            if (++depth > MAX_DEPTH) throw new ArgumentException($"{name} is its own ancestor, or has more than {MAX_DEPTH}");
    }
}

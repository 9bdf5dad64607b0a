using System;

namespace Engine;

// Moves objects between scenes.
public readonly partial struct Scene
{
    /// <summary>Moves a root with its descendants out of its scene, so that they aren't destroyed when the scene is closed.</summary>
    internal static void Keep(Transform root) => Move(root, s_kept);

    /// <summary>Moves an object into this scene, with the whole hierarchy that it belongs to.</summary>
    public void Take(SceneObject obj) => Move(obj.transform.root,
        _data is { isLoaded: true } ? _data : throw new ArgumentException("Objects can only be moved to a loaded scene"));

    static void Move(Transform root, SceneData scene)
    {
        if (root.sceneData is null || ReferenceEquals(root.sceneData, scene)) return;
        root.RemoveFromParent();
        root.EnterScene(scene);
    }

    /// <summary>All open scenes, and the scene for objects that are kept when their own scene is closed.</summary>
    internal static SceneData[] All() => [.. s_open, s_kept];

    /// <summary>Closes all scenes and destroys their objects, including kept ones.</summary>
    internal static void Reset()
    {
        Close(s_kept);
        while (s_open.Count > 0) Close(s_open[^1]);
        s_active = null;
        s_kept = new SceneData("kept");
    }
}

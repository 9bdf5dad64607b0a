using System;

namespace Engine;

// Objects and their scenes.
public readonly partial struct Scene
{
    /// <summary>Takes a root, with all below it, out of its scene: it lives until it is destroyed.</summary>
    internal static void Keep(Transform root) => Move(root, s_kept);

    /// <summary>Only a root can move alone; an object below another goes with its root.</summary>
    public void Take(SceneObject obj) => Move(obj.transform.root,
        _data is { isLoaded: true } ? _data : throw new ArgumentException("Only a loaded scene takes objects"));

    static void Move(Transform root, SceneData scene)
    {
        if (root.sceneData is null || ReferenceEquals(root.sceneData, scene)) return;
        root.Leave();
        root.EnterScene(scene);
    }

    /// <summary>The open scenes, and what is kept.</summary>
    internal static SceneData[] All() => [.. s_open, s_kept];

    /// <summary>Destroys everything, kept objects too.</summary>
    internal static void Reset()
    {
        Close(s_kept);
        while (s_open.Count > 0) Close(s_open[^1]);
        s_active = null;
        s_kept = new SceneData("kept");
    }
}

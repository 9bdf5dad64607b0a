using System;
using System.Collections.Generic;

namespace Engine;

// Objects and their scenes.
public readonly partial struct Scene
{
    /// <summary>Takes a root, with all below it, out of its scene: it lives until it is destroyed.</summary>
    internal static void Keep(Transform root) => Move(root, s_kept);

    /// <summary>Only a root can move alone; an object below another goes with its root.</summary>
    public void Take(SceneObject obj) => Move(obj.transform.root, _data is { isLoaded: true } ? _data : throw new ArgumentException("Only a loaded scene takes objects"));

    static void Move(Transform root, SceneData scene)
    {
        if (root.sceneData is null || ReferenceEquals(root.sceneData, scene)) return;
        root.Leave();
        root.EnterScene(scene);
    }

    /// <summary>Destroys everything, kept objects too.</summary>
    internal static void Reset()
    {
        // A notice may make new objects, but not for ever.
        for (int round = 0; round < 8; round++)
        {
            foreach (SceneData scene in s_open.ToArray()) Clear(scene);
            Clear(s_kept);
        }
        s_open.Clear();
        s_active = null;
        s_kept = new SceneData("kept");
    }

    static void Clear(SceneData scene)
    {
        for (int left = scene.roots.Count; left > 0 && scene.roots.Count > 0; left--) Object.DestroyNow(scene.roots[^1].owner);
    }
}

using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Labels by which objects can be found, even while they are inactive.</summary>
[Stored]
public sealed partial class SceneObjectLabels : Behaviour
{
    public List<string>? labels = [];

    /// <summary>Returns the first object in the hierarchy that has the label.</summary>
    public static SceneObject? Find(Transform root, string? label)
    {
        List<SceneObjectLabels> all = ListPool<SceneObjectLabels>.Alloc();
        root.GetComponentsInChildren(true, all);
        SceneObject? found = all.Find(one => one.Contains(label))?.sceneObject;
        ListPool<SceneObjectLabels>.Release(all);
        return found;
    }

    /// <summary>Returns all objects that have the label. An object that has it several times is returned several times.</summary>
    public static List<SceneObject> FindAll(Transform root, string? label)
    {
        List<SceneObjectLabels> all = ListPool<SceneObjectLabels>.Alloc();
        List<SceneObject> found = [];
        root.GetComponentsInChildren(true, all);
        foreach (SceneObjectLabels one in all)
            foreach (string own in one.labels ?? [])
                if (own == label) found.Add(one.sceneObject);
        ListPool<SceneObjectLabels>.Release(all);
        return found;
    }

    public bool Contains(string? label) => labels?.Contains(label!) == true;

    /// <summary>Returns false if the label wasn't added, for example because the object already has it.</summary>
    public bool TryAddLabel(string label)
    {
        if (labels is null || labels.Contains(label)) return false;
        labels.Add(label);
        return true;
    }
}

using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Words by which objects are found, also while they are off.</summary>
[Stored]
public sealed partial class SceneObjectLabels : Behaviour
{
    public List<string>? labels = [];

    /// <summary>The first from the top.</summary>
    public static SceneObject? Find(Transform root, string? label)
    {
        List<SceneObjectLabels> all = ListPool<SceneObjectLabels>.Alloc();
        root.GetComponentsInChildren(true, all);
        SceneObject? found = all.Find(one => one.Contains(label))?.sceneObject;
        ListPool<SceneObjectLabels>.Release(all);
        return found;
    }

    /// <summary>An object stands in it as often as it has the label.</summary>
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

    /// <summary>False for one that it has.</summary>
    public bool TryAddLabel(string label)
    {
        if (labels is null || labels.Contains(label)) return false;
        labels.Add(label);
        return true;
    }
}

using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Words by which objects are found.</summary>
[Stored]
public sealed partial class SceneObjectLabels : Component
{
    public List<string> labels = [];

    public static SceneObject? Find(Transform root, string label) => null;
    public static List<SceneObject> FindAll(Transform root, string label) => [];

    public bool Contains(string label) => labels.Contains(label);

    /// <summary>False for one that it has.</summary>
    public bool TryAddLabel(string label)
    {
        if (labels.Contains(label)) return false;
        labels.Add(label);
        return true;
    }
}

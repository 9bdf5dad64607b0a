using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>A label by which scripts find an object, for example to place something at its position.</summary>
[Stored]
public sealed partial class Placeholder : Behaviour
{
    [Stored]
    public partial struct Label()
    {
        public string name = "";
        public int value;
    }

    public Label label = new();

    /// <summary>Returns the first object in the hierarchy that has a placeholder with this label, even if it is inactive.</summary>
    public static SceneObject? Find(Transform root, string? name, int value)
    {
        List<Placeholder> all = ListPool<Placeholder>.Alloc();
        root.GetComponentsInChildren(true, all);
        SceneObject? found = all.Find(one => one.label.name == name && one.label.value == value)?.sceneObject;
        ListPool<Placeholder>.Release(all);
        return found;
    }

    public static void HideAll(Transform root, string? name)
    {
        List<Placeholder> all = ListPool<Placeholder>.Alloc();
        root.GetComponentsInChildren(true, all);
        foreach (Placeholder one in all)
            if (one.label.name == name) one.sceneObject.SetActive(false);
        ListPool<Placeholder>.Release(all);
    }
}

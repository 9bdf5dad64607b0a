using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Materials for the graphic on the same object, selected by name or by number. The first one is number 1.</summary>
[Stored]
public sealed partial class MaterialList : Behaviour
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public Material? material;
    }

    public Pair[] items = [];
    /// <summary>
    /// Whether materials can be selected by name. This field's misleading name can't be changed, because it is part of the stored data.
    /// </summary>
    public bool rename;

    public void Use(int index)
    {
        if (index >= 1 && index <= items.Length && GetComponent<Graphic>() is { } graphic) graphic.material = items[index - 1].material;
    }

    public void Use(string name)
    {
        if (rename) Use(Array.FindIndex(items, pair => pair.name == name) + 1);
    }
}

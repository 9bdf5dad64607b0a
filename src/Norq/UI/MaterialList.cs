using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Materials by name and by number, from 1, for the graphic beside it.</summary>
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
    /// <summary>Whether they are found by name.</summary>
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

using System;
using Engine;
using Engine.UI;

namespace Norq.UI;

/// <summary>Sets many graphics to one colour, which is selected by name or by number. The first colour is number 1.</summary>
[Stored]
public sealed partial class BulkColorEdit : Behaviour
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public Color color;
    }

    public Pair[] items = [];
    /// <summary>Whether colours can be selected by name. The field's misleading name is part of the stored data.</summary>
    public bool rename;
    public Transform[] children = [];

    Graphic[]? _graphics;
    Graphic[] graphics => _graphics ??= Array.ConvertAll(children, child =>
        child.GetComponent<Graphic>() ?? throw new InvalidOperationException($"'{child.name}' has no graphic to colour"));

    public void Use(int index)
    {
        if (index < 1 || index > items.Length) return;
        foreach (Graphic graphic in graphics) graphic.color = items[index - 1].color;
    }

    public void Use(string name)
    {
        if (rename) Use(Array.FindIndex(items, pair => pair.name == name) + 1);
    }

    /// <summary>
    /// Returns the position of the first graphic's colour in <see cref="items"/>, counted from 1. Returns 0 if the colour isn't found.
    /// </summary>
    public int GetIndex() => graphics.Length == 0 ? 0 : Array.FindIndex(items, pair => pair.color == graphics[0].color) + 1;
}

using System;
using Engine;

namespace Norq;

/// <summary>Creates objects from templates, selected by name or by number. The first one is number 1.</summary>
[Stored]
public sealed partial class TemplateList : Behaviour
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public float scale;
        public SceneObject? template;
    }

    public Pair[] items = [];
    /// <summary>Whether templates can be selected by name. The field's misleading name is part of the stored data.</summary>
    public bool rename;

    public SceneObject? Instantiate(int index) => Instantiate(index, null, false);
    public SceneObject? Instantiate(string name) => Instantiate(name, null, false);

    public SceneObject? Instantiate(int index, Transform? parent, bool instantiateInWorldSpace) =>
        index >= 1 && index <= items.Length ? Instantiate(items[index - 1].template!, parent, instantiateInWorldSpace) : null;

    public SceneObject? Instantiate(string name, Transform? parent, bool instantiateInWorldSpace) =>
        rename ? Instantiate(Array.FindIndex(items, pair => pair.name == name) + 1, parent, instantiateInWorldSpace) : null;
}

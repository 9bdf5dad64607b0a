using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Objects by name and by number, from 0.</summary>
[Stored]
public sealed partial class SceneObjectList : Behaviour
{
    [Stored]
    public partial struct Pair
    {
        public string? name;
        public SceneObject? value;
    }

    public List<Pair>? items = [];
    /// <summary>Authored like that of the other lists; here names always count.</summary>
    public bool rename;

    public SceneObject? Get(int index) => index >= 0 && index < items!.Count ? items[index].value : null;

    public SceneObject? Get(string name)
    {
        foreach (Pair pair in items!)
            if (pair.name == name) return pair.value;
        return null;
    }
}

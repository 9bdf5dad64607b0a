using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Gives access to objects, by name or by index.</summary>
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
    /// <summary>
    /// Has no effect, unlike <see cref="MaterialList.rename"/>: objects can always be found by name. The field only exists because it is
    /// part of the stored data.
    /// </summary>
    public bool rename;

    public SceneObject? Get(int index) => index >= 0 && index < items!.Count ? items[index].value : null;

    public SceneObject? Get(string name)
    {
        foreach (Pair pair in items!)
            if (pair.name == name) return pair.value;
        return null;
    }
}

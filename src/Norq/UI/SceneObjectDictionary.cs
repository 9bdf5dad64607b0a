using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Gives access to lists of objects, by name or by index.</summary>
[Stored]
public sealed partial class SceneObjectDictionary : Behaviour
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public List<SceneObject> value = [];
    }

    public List<Pair> items = [];

    public List<SceneObject>? Get(int index) => index >= 0 && index < items.Count ? items[index].value : null;
    public List<SceneObject>? Get(string name) => items.Find(pair => pair.name == name)?.value;
}

using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Objects by name and by number, from 0.</summary>
[Stored]
public sealed partial class SceneObjectList : Component
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public SceneObject? value;
    }

    public List<Pair> items = [];
    public bool rename;

    public SceneObject? Get(int index) => null;
    public SceneObject? Get(string name) => null;
}

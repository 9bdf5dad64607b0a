/*
 * Finds component arrays with a linear search through a stored list of named entries.
 */
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Gives access to components by name.</summary>
[Stored]
public sealed partial class ReferenceTable : Behaviour
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public Component[] components = [];
    }

    public List<Pair> items = [];

    /// <summary>
    /// If names repeat, the first entry wins. Null means no match.
    /// </summary>
    public Component[]? Get(string? name) => items.Find(pair => pair.name == name)?.components;
}

using Engine;

namespace Norq.UI;

/// <summary>Gives many graphics one colour, by name or by number, from 1.</summary>
[Stored]
public sealed partial class BulkColorEdit : Component
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public Color color;
    }

    public Pair[] items = [];
    /// <summary>Whether they are found by name.</summary>
    public bool rename;
    public Transform[] children = [];

    public void Use(int index) { }
    public void Use(string name) { }
}

using Engine;

namespace Norq;

/// <summary>Colours by name and by number, from 1, for the graphic beside it.</summary>
[Stored]
public sealed partial class ColorList : Component
{
    public const string DEFAULT_STRING_RGBA = "00000000";

    [Stored]
    public partial class Pair
    {
        public string name = "";
        public Color color;
    }

    public Pair[] items = [];
    /// <summary>Whether they are found by name.</summary>
    public bool rename;

    public static void UseToChildren(Transform transform, int index) { }

    public void Use(int index) { }
    public void Use(string name) { }
    public int GetIndex() => 0;
    public string ToHtmlStringRGBA(int index) => DEFAULT_STRING_RGBA;
    public string ToHtmlStringRGBA(string name) => DEFAULT_STRING_RGBA;
    public bool Contains(string name) => false;
}

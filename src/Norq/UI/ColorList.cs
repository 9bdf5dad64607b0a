using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Colours by name and by number, from 1, for the graphic beside it.</summary>
[Stored]
public sealed partial class ColorList : Behaviour
{
    public const string DEFAULT_STRING_RGBA = "00000000";

    [Stored]
    public partial class Pair
    {
        public string name = "";
        public Color color;
    }

    public Pair[] items = [];
    /// <summary>Whether they are found by name, but for <see cref="Contains"/>.</summary>
    public bool rename;

    Graphic? _graphic;
    Graphic graphic => _graphic != null ? _graphic : _graphic = GetComponent<Graphic>()
        ?? throw new InvalidOperationException($"'{name}' has colours and no graphic to show them");

    /// <summary>Gives everybody below the colour of his own list.</summary>
    public static void UseToChildren(Transform transform, int index)
    {
        foreach (ColorList list in transform.GetComponentsInChildren<ColorList>()) list.Use(index);
    }

    public void Use(int index)
    {
        if (index >= 1 && index <= items.Length) graphic.color = items[index - 1].color;
    }

    public void Use(string name)
    {
        if (rename) Use(IndexOf(name));
    }

    /// <summary>0 for a colour that is none of them.</summary>
    public int GetIndex() => Array.FindIndex(items, pair => pair.color == graphic.color) + 1;

    /// <summary>Six digits: without the alpha.</summary>
    public string ToHtmlStringRGBA(int index) =>
        index < 1 || index > items.Length ? DEFAULT_STRING_RGBA : ToDigits(items[index - 1].color)[..6];

    /// <summary>Eight digits.</summary>
    public string ToHtmlStringRGBA(string name) =>
        rename && IndexOf(name) is > 0 and int index ? ToDigits(items[index - 1].color) : DEFAULT_STRING_RGBA;

    public bool Contains(string? name) => IndexOf(name) > 0;

    int IndexOf(string? name) => Array.FindIndex(items, pair => pair.name == name) + 1;

    static string ToDigits(Color32 color) => $"{color.r:X2}{color.g:X2}{color.b:X2}{color.a:X2}";
}

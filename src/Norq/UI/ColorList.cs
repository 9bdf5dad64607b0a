using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Colours for the graphic on the same object, selected by name or by number. The first one is number 1.</summary>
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
    /// <summary>Whether colours can be selected by name. <see cref="Contains"/> ignores this setting.</summary>
    public bool rename;

    Graphic? _graphic;
    Graphic graphic => _graphic != null ? _graphic : _graphic = GetComponent<Graphic>()
        ?? throw new InvalidOperationException($"'{name}' has a colour list, but no graphic");

    /// <summary>Selects the colour with this number in the colour lists on the given object and below it. Skips inactive objects.</summary>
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

    /// <summary>Returns the number of the graphic's colour; 0 if that isn't in the list.</summary>
    public int GetIndex() => Array.FindIndex(items, pair => pair.color == graphic.color) + 1;

    /// <summary>Returns six hexadecimal digits, without the alpha value, but eight zeros if there is no colour with this number.</summary>
    public string ToHtmlStringRGBA(int index) =>
        index < 1 || index > items.Length ? DEFAULT_STRING_RGBA : ToDigits(items[index - 1].color)[..6];

    /// <summary>Returns eight hexadecimal digits, including the alpha value; all are zero if the colour isn't found.</summary>
    public string ToHtmlStringRGBA(string name) =>
        rename && IndexOf(name) is > 0 and int index ? ToDigits(items[index - 1].color) : DEFAULT_STRING_RGBA;

    public bool Contains(string? name) => IndexOf(name) > 0;

    int IndexOf(string? name) => Array.FindIndex(items, pair => pair.name == name) + 1;

    static string ToDigits(Color32 color) => $"{color.r:X2}{color.g:X2}{color.b:X2}{color.a:X2}";
}

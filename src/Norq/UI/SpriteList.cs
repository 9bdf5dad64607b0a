using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Sprites for the image on the same object or another one, selected by name or by number. The first one is number 1.</summary>
[Stored]
public partial class SpriteList : Engine.Behaviour
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public Sprite? sprite;
    }

    public Pair[] items = [];
    /// <summary>Whether sprites can be selected by name, and not only by number.</summary>
    public bool rename;

    Image? _image;
    Image? image => _image != null ? _image : _image = GetComponent<Image>();

    public int Count => items.Length;

    protected override void OnCreate() => _ = image;

    public void Use(int index) => Use(index, image);
    public void Use(string name) => Use(name, image);

    public void Use(int index, Image? image)
    {
        if (index >= 1 && index <= items.Length && image != null) image!.sprite = items[index - 1].sprite;
    }

    public void Use(string name, Image? image)
    {
        if (rename) Use(IndexOf(name), image);
    }

    public int GetIndex() => GetIndex(image);

    /// <summary>Returns the number of the image's sprite; 0 if that isn't in the list.</summary>
    public int GetIndex(Image? image) => image == null ? 0 : Array.FindIndex(items, pair => pair.sprite == image.sprite) + 1;

    public void UseNativeSize() => UseNativeSize(image);

    public void UseNativeSize(Image? image)
    {
        if (image != null) image!.SetNativeSize();
    }

    public bool Contains(string? name) => IndexOf(name) > 0;

    int IndexOf(string? name) => Array.FindIndex(items, pair => pair.name == name) + 1;
}

using System.Collections.Generic;
using Engine;
using Engine.UI;
using Text;

/// <summary>Reads and writes the colours of an object's renderers, sprite renderers, interface graphics or texts.</summary>
sealed class Tint
{
    public static readonly Tint Renderers = new(), Sprites = new(), Graphics = new(), Texts = new();

    /// <summary>Returns the colour of the first component that this tint can change, or white if there is none.</summary>
    public Color Read(Transform from)
    {
        foreach (Component component in from.owner.Components)
            if (Has(component)) return Read(component);
        return Color.white;
    }

    /// <summary>Collects the colour of each component that this tint can change, in all objects below the given one.</summary>
    public void ReadBelow(Transform from, Dictionary<Component, Color> colors)
    {
        for (int i = 0; i < from.childCount; i++)
        {
            Transform child = from.ChildAt(i);
            foreach (Component component in child.owner.Components)
                if (Has(component)) colors[component] = Read(component);
            ReadBelow(child, colors);
        }
    }

    public void Write(Transform to, Color color)
    {
        foreach (Component component in to.owner.Components)
            if (Has(component)) Write(component, color);
    }

    /// <summary>Applies a colour tween to an object and, if the tween is recursive, to all objects below it.</summary>
    public void Write(Transform to, TweenDescr tween, float ratio)
    {
        foreach (Component component in to.owner.Components)
        {
            // Colour tweens skip texts in the world: with the colour of its sign, a name could become unreadable.
            if (this == Renderers && component is RichTextWorld) continue;
            if (Has(component)) Write(component, tween.ColorAt(ratio, component));
        }
        if (!tween.useRecursion) return;
        for (int i = 0; i < to.childCount; i++) Write(to.ChildAt(i), tween, ratio);
    }

    public void WriteAlpha(Transform to, TweenDescr tween, float alpha)
    {
        foreach (Component component in to.owner.Components)
            if (Has(component)) WriteAlpha(component, tween.AlphaAt(alpha, component));
        if (!tween.useRecursion) return;
        for (int i = 0; i < to.childCount; i++) WriteAlpha(to.ChildAt(i), tween, alpha);
    }

    static Color Read(Component component) =>
        component is Graphic graphic ? graphic.color : component is SpriteRenderer sprite ? sprite.color : ((Renderer)component).effectiveColor;

    static void Write(Component component, Color color)
    {
        if (component is Graphic graphic) graphic.color = color;
        else if (component is SpriteRenderer sprite) sprite.color = color;
        else if (((Renderer)component).material is { } material) material.color = color;
    }

    static void WriteAlpha(Component component, float alpha)
    {
        if (component is Graphic graphic) graphic.color = graphic.color with { a = alpha };
        else if (component is SpriteRenderer sprite) sprite.color = sprite.color with { a = alpha };
        else ((Renderer)component).SetAlpha(alpha);
    }

    // Texts in the world have a colour of their own. The colour of their renderer's material has no effect.
    bool Has(Component component) =>
        this == Renderers ? component is RichTextWorld or (Renderer and not TextRenderer) :
        this == Sprites ? component is SpriteRenderer :
        this == Texts ? component is RichText :
        component is Graphic;
}

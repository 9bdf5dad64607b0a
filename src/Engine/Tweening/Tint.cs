using Engine;
using Engine.UI;

/// <summary>The colour of what stands on an object: of its renderers or of its interface graphics.</summary>
sealed class Tint
{
    public static readonly Tint Renderers = new(), Sprites = new(), Graphics = new(), Texts = new();

    /// <summary>White without anything that has one.</summary>
    public Color Read(Transform from)
    {
        foreach (Component component in from.owner.Components)
            if (Has(component))
                return component is Graphic graphic ? graphic.color
                    : component is SpriteRenderer sprite ? sprite.color
                    : ((Renderer)component).seenColor;
        return Color.white;
    }

    public void Write(Transform to, Color color, bool withChildren) => Write(to, color, isWhole: true, withChildren);
    public void WriteAlpha(Transform to, float alpha, bool withChildren) =>
        Write(to, new Color(0, 0, 0, alpha), isWhole: false, withChildren);

    void Write(Transform to, Color color, bool isWhole, bool withChildren)
    {
        foreach (Component component in to.owner.Components)
        {
            if (!Has(component)) continue;
            if (component is Graphic graphic) graphic.color = Mix(graphic.color);
            else if (component is SpriteRenderer sprite) sprite.color = Mix(sprite.color);
            else if (!isWhole) ((Renderer)component).SetAlpha(color.a);
            else if (((Renderer)component).material is { } material) material.color = color;
        }
        if (!withChildren) return;
        for (int i = 0; i < to.childCount; i++) Write(to.ChildAt(i), color, isWhole, true);

        Color Mix(Color old) => isWhole ? color : new Color(old.r, old.g, old.b, color.a);
    }

    bool Has(Component component) =>
        this == Renderers ? component is Renderer :
        this == Sprites ? component is SpriteRenderer :
        component is Graphic && (this == Graphics || component is not (Image or RawImage));
}

using System;
using System.Collections.Generic;

namespace Engine.UI;

/// <summary>The base of components on interface objects: they also hear what happens to their rectangle.</summary>
[Stored, Requires(typeof(RectTransform))]
public abstract partial class InterfaceBehaviour : Behaviour
{
    public RectTransform rectTransform => (RectTransform)transform;

    /// <summary>The rectangle has another size or pivot.</summary>
    protected virtual void OnDimensionsChanged() { }
    /// <summary>The object hangs below another one.</summary>
    protected virtual void OnParentChanged() { }
    /// <summary>Objects below this one came, went or changed places.</summary>
    protected virtual void OnChildrenChanged() { }

    /// <summary>
    /// What this object wishes for its size, or does with that of others, has changed: the layout follows before the next picture.
    /// </summary>
    public void MarkLayoutDirty() => LayoutRebuilder.MarkLayoutForRebuild(rectTransform);

    /// <summary>Takes over a setting. False when it was the same already.</summary>
    protected static bool Change<T>(ref T setting, T value)
    {
        if (EqualityComparer<T>.Default.Equals(setting, value)) return false;
        setting = value;
        return true;
    }

    /// <summary>Takes over a setting that the layout follows.</summary>
    protected void ChangeLayout<T>(ref T setting, T value)
    {
        if (Change(ref setting, value)) MarkLayoutDirty();
    }

    internal static void NotifyDimensions(SceneObject owner) => Notify(owner, static behaviour => behaviour.OnDimensionsChanged());
    internal static void NotifyParent(SceneObject owner) => Notify(owner, static behaviour => behaviour.OnParentChanged());
    internal static void NotifyChildren(SceneObject owner) => Notify(owner, static behaviour => behaviour.OnChildrenChanged());

    static void Notify(SceneObject owner, Action<InterfaceBehaviour> notice)
    {
        if (!owner.isActive) return;
        foreach (Component component in owner.Components)
            if (component is InterfaceBehaviour { isActiveAndEnabled: true } behaviour) behaviour.Tell(behaviour, notice);
    }
}

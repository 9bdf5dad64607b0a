using System;
using System.Collections.Generic;

namespace Engine.UI;

/// <summary>A base for interface components. While enabled, they are notified when the rectangle or the hierarchy changes.</summary>
[Stored, Requires(typeof(RectTransform))]
public abstract partial class InterfaceBehaviour : Behaviour
{
    public RectTransform rectTransform => (RectTransform)transform;

    /// <summary>Called when the rectangle's size or pivot has changed.</summary>
    protected virtual void OnDimensionsChanged() { }
    /// <summary>Called when the object's parent has changed.</summary>
    protected virtual void OnParentChanged() { }
    /// <summary>Called when children were added, removed, reordered, activated or deactivated.</summary>
    protected virtual void OnChildrenChanged() { }

    /// <summary>Requests a layout update before the next frame is drawn. Call this after changes that affect the layout.</summary>
    public void MarkLayoutDirty() => LayoutRebuilder.MarkLayoutForRebuild(rectTransform);

    /// <summary>Sets a field. Returns false if it had the same value already.</summary>
    protected static bool Change<T>(ref T setting, T value)
    {
        if (EqualityComparer<T>.Default.Equals(setting, value)) return false;
        setting = value;
        return true;
    }

    /// <summary>Sets a field, and requests a layout update if the value has changed.</summary>
    protected void ChangeLayout<T>(ref T setting, T value)
    {
        if (Change(ref setting, value)) MarkLayoutDirty();
    }

    internal static void NotifyDimensions(SceneObject owner) => Notify(owner, static behaviour => behaviour.OnDimensionsChanged());
    internal static void NotifyParent(SceneObject owner) => Notify(owner, static behaviour => behaviour.OnParentChanged());
    internal static void NotifyChildren(SceneObject owner) => Notify(owner, static behaviour => behaviour.OnChildrenChanged());

    static void Notify(SceneObject owner, Action<InterfaceBehaviour> callback)
    {
        if (!owner.isActive) return;
        foreach (Component component in owner.Components)
            if (component is InterfaceBehaviour { isActiveAndEnabled: true } behaviour) behaviour.CallGuarded(behaviour, callback);
    }
}

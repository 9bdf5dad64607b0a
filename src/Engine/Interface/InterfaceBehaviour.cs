using System;

namespace Engine.UI;

/// <summary>The base of components on interface objects: they also hear what happens to their rectangle.</summary>
[Stored, Requires(typeof(RectTransform))]
public abstract partial class InterfaceBehaviour : Behaviour
{
    enum News { Dimensions, Parent, Children }

    public RectTransform rectTransform => (RectTransform)transform;

    /// <summary>The rectangle has another size or pivot.</summary>
    protected virtual void OnDimensionsChanged() { }
    /// <summary>The object hangs below another one.</summary>
    protected virtual void OnParentChanged() { }
    /// <summary>Objects below this one came, went or changed places.</summary>
    protected virtual void OnChildrenChanged() { }

    internal static void NotifyDimensions(SceneObject owner) => Notify(owner, News.Dimensions);
    internal static void NotifyParent(SceneObject owner) => Notify(owner, News.Parent);
    internal static void NotifyChildren(SceneObject owner) => Notify(owner, News.Children);

    static void Notify(SceneObject owner, News news)
    {
        if (!owner.isActive) return;
        foreach (Component component in owner.Components)
        {
            if (component is not InterfaceBehaviour { isActiveAndEnabled: true } behaviour) continue;
            try
            {
                if (news == News.Dimensions) behaviour.OnDimensionsChanged();
                else if (news == News.Parent) behaviour.OnParentChanged();
                else behaviour.OnChildrenChanged();
            }
            catch (Exception exception)
            {
                behaviour.Report(exception);
            }
        }
    }
}

using System;
using System.Collections.Generic;

namespace Engine.UI;

/// <summary>
/// The base of components that arrange the children of their object.
/// Subclasses compute their own size in the Measure methods, and set the children's rectangles in the SetLayout methods.
/// </summary>
[Stored]
public abstract partial class LayoutGroup : InterfaceBehaviour, ILayoutElement, ILayoutParent, IAnimated
{
    [Stored] RectOffset? _padding = new();
    [Stored] TextAnchor _childAlignment;

    readonly List<RectTransform> _children = [], _driven = [];
    Vector2 _minimum, _preferred, _flexible;

    /// <summary>The free space at the edges. Changes to the returned object take effect at the next layout.</summary>
    public RectOffset? padding
    {
        get => _padding;
        set
        {
            _padding = value;
            MarkLayoutDirty();
        }
    }

    public TextAnchor childAlignment { get => _childAlignment; set => ChangeLayout(ref _childAlignment, value); }

    /// <summary>The children that are arranged. Excludes inactive ones, and those that a <see cref="LayoutElement"/> leaves out.</summary>
    protected IReadOnlyList<RectTransform> layoutChildren => _children;

    public float minWidth => _minimum.x;
    public float preferredWidth => _preferred.x;
    public float flexibleWidth => _flexible.x;
    public float minHeight => _minimum.y;
    public float preferredHeight => _preferred.y;
    public float flexibleHeight => _flexible.y;
    public int layoutRank => 0;

    /// <summary>Called first in each layout. Overrides must call the base method, which collects the children.</summary>
    public virtual void MeasureHorizontal()
    {
        _children.Clear();
        for (int i = 0; i < transform.childCount; i++)
            if (transform.ChildAt(i) is RectTransform { owner: { isActive: true, isDoomed: false } } child && !IsIgnored(child))
                _children.Add(child);
        ReleaseChildren();
    }

    public abstract void MeasureVertical();
    public abstract void SetLayoutHorizontal();
    public abstract void SetLayoutVertical();

    protected void SetLayoutInput(float minimum, float preferred, float flexible, int axis)
    {
        _minimum = _minimum.With(axis, minimum);
        _preferred = _preferred.With(axis, preferred);
        _flexible = _flexible.With(axis, flexible);
    }

    /// <summary>Returns the sum of the padding at both ends of an axis.</summary>
    protected int GetPadding(int axis) =>
        _padding is null ? 0 : axis == 0 ? _padding.left + _padding.right : _padding.top + _padding.bottom;

    /// <summary>Returns the distance from the left or top edge to the first child, if the children need the given size in total.</summary>
    protected float GetStartOffset(int axis, float needed)
    {
        float start = _padding is null ? 0 : axis == 0 ? _padding.left : _padding.top;
        return start + (rectTransform.rect.size.At(axis) - needed - GetPadding(axis)) * GetAlignment(axis);
    }

    /// <summary>Returns 0 for left or top, 0.5 for the centre, 1 for right or bottom.</summary>
    protected float GetAlignment(int axis)
    {
        int anchor = Math.Clamp((int)_childAlignment, 0, 8);
        return (axis == 0 ? anchor % 3 : anchor / 3) * 0.5f;
    }

    /// <param name="position">Distance from the left or top edge of the group.</param>
    protected void SetChildAlongAxis(RectTransform? child, int axis, float position, float scale = 1)
    {
        if (child != null) SetChildAlongAxis(child, axis, position, child.sizeDelta.At(axis), scale);
    }

    protected void SetChildAlongAxis(RectTransform? child, int axis, float position, float size, float scale)
    {
        if (child == null) return;
        Drive(child);
        child.anchorMin = child.anchorMax = Vector2.up;
        child.sizeDelta = child.sizeDelta.With(axis, size);
        float pivot = child.pivot.At(axis);
        float anchoredPosition = axis == 0 ? position + size * pivot * scale : -position - size * (1 - pivot) * scale;
        child.anchoredPosition = child.anchoredPosition.With(axis, anchoredPosition);
    }

    /// <summary>Marks a child's rectangle as controlled by this group.</summary>
    protected void Drive(RectTransform child)
    {
        if (child.drivenByObject == this) return;
        child.drivenByObject = this;
        _driven.Add(child);
    }

    protected override void OnEnable() => MarkLayoutDirty();

    protected override void OnDisable()
    {
        ReleaseChildren();
        MarkLayoutDirty();
    }

    protected override void OnChildrenChanged() => MarkLayoutDirty();
    protected override void OnParentChanged() => MarkLayoutDirty();

    void IAnimated.OnAnimated() => MarkLayoutDirty();

    void ReleaseChildren()
    {
        foreach (RectTransform child in _driven)
            if (child.drivenByObject == this) child.drivenByObject = null;
        _driven.Clear();
    }

    static bool IsIgnored(RectTransform child)
    {
        foreach (Component component in child.owner.Components)
            if (component is LayoutElement { isLeftOut: true, isActiveAndEnabled: true }) return true;
        return false;
    }
}

using System;
using System.Collections.Generic;

namespace Engine.UI;

/// <summary>
/// Places the children of its object.
/// A class says in the two measuring steps what all children need together, and in the two others where each stands.
/// </summary>
[Stored]
public abstract partial class LayoutGroup : InterfaceBehaviour, ILayoutElement, ILayoutParent, IAnimated
{
    [Stored] RectOffset? _padding = new();
    [Stored] TextAnchor _childAlignment;

    readonly List<RectTransform> _children = [], _driven = [];
    Vector2 _minimum, _preferred, _flexible;

    /// <summary>The space left free at the edges: the group's own object, so changing that changes the group at its next layout.</summary>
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

    /// <summary>Children that take part: active, and without a component that says otherwise.</summary>
    protected IReadOnlyList<RectTransform> layoutChildren => _children;

    public float minWidth => _minimum.x;
    public float preferredWidth => _preferred.x;
    public float flexibleWidth => _flexible.x;
    public float minHeight => _minimum.y;
    public float preferredHeight => _preferred.y;
    public float flexibleHeight => _flexible.y;
    public int layoutRank => 0;

    /// <summary>The first step of a layout: the base finds the children.</summary>
    public virtual void MeasureHorizontal()
    {
        _children.Clear();
        for (int i = 0; i < transform.childCount; i++)
            if (transform.ChildAt(i) is RectTransform { owner: { isActive: true, isDoomed: false } } child && !IsIgnored(child))
                _children.Add(child);
        Release();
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

    /// <summary>Both edges of an axis together.</summary>
    protected int GetPadding(int axis) =>
        _padding is null ? 0 : axis == 0 ? _padding.left + _padding.right : _padding.top + _padding.bottom;

    /// <summary>Where children begin, from the left or from the top, when they need so much together.</summary>
    protected float GetStartOffset(int axis, float needed)
    {
        float start = _padding is null ? 0 : axis == 0 ? _padding.left : _padding.top;
        return start + (rectTransform.rect.size.At(axis) - needed - GetPadding(axis)) * GetAlignment(axis);
    }

    /// <summary>0, 0.5 or 1 from the left or from the top.</summary>
    protected float GetAlignment(int axis)
    {
        int anchor = Math.Clamp((int)_childAlignment, 0, 8);
        return (axis == 0 ? anchor % 3 : anchor / 3) * 0.5f;
    }

    /// <param name="position">From the left or from the top of the group.</param>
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
        float place = axis == 0 ? position + size * pivot * scale : -position - size * (1 - pivot) * scale;
        child.anchoredPosition = child.anchoredPosition.With(axis, place);
    }

    /// <summary>Marks a child as decided over by this group, until the next layout.</summary>
    protected void Drive(RectTransform child)
    {
        if (child.drivenByObject == this) return;
        child.drivenByObject = this;
        _driven.Add(child);
    }

    protected override void OnEnable() => MarkLayoutDirty();

    protected override void OnDisable()
    {
        Release();
        MarkLayoutDirty();
    }

    protected override void OnChildrenChanged() => MarkLayoutDirty();
    protected override void OnParentChanged() => MarkLayoutDirty();

    void IAnimated.OnAnimated() => MarkLayoutDirty();

    void Release()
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

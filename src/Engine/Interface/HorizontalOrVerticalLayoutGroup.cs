/*
 * Lays out children along a main axis, given by direction, and aligns each of them separately on
 * the other axis. For each axis, Measure combines the children's sizes into the group's minimum,
 * preferred and flexible size, and PlaceChildren later reads the main axis totals back to divide
 * the actual size. Measuring an axis must therefore come before placing on it. Both phases take
 * their figures from SizesOf, so that they agree on control, scale and spreading. The row and
 * column classes differ only in direction.
 */
using System;

namespace Engine.UI;

/// <summary>Arranges its children in a line, and can distribute the available space among them.</summary>
[Stored]
public abstract partial class HorizontalOrVerticalLayoutGroup : LayoutGroup
{
    [Stored] float _spacing;
    [Stored] bool _childControlWidth = true, _childControlHeight = true, _childScaleWidth, _childScaleHeight;
    [Stored] bool _spreadsWidth = true, _spreadsHeight = true;
    [Stored] bool _isReversed;

    /// <summary>0 for a row, 1 for a column.</summary>
    private protected abstract int direction { get; }

    public float spacing { get => _spacing; set => ChangeLayout(ref _spacing, value); }
    /// <summary>Whether the group sets the children's widths.</summary>
    public bool childControlWidth { get => _childControlWidth; set => ChangeLayout(ref _childControlWidth, value); }
    public bool childControlHeight { get => _childControlHeight; set => ChangeLayout(ref _childControlHeight, value); }
    /// <summary>Whether the space for each child is its width multiplied by its scale. If not, scales are ignored.</summary>
    public bool childScaleWidth { get => _childScaleWidth; set => ChangeLayout(ref _childScaleWidth, value); }
    public bool childScaleHeight { get => _childScaleHeight; set => ChangeLayout(ref _childScaleHeight, value); }
    /// <summary>Whether all children get some of the remaining space, not only the flexible ones.</summary>
    public bool spreadsWidth { get => _spreadsWidth; set => ChangeLayout(ref _spreadsWidth, value); }
    public bool spreadsHeight { get => _spreadsHeight; set => ChangeLayout(ref _spreadsHeight, value); }
    /// <summary>Whether the children are arranged from the last to the first.</summary>
    public bool isReversed { get => _isReversed; set => ChangeLayout(ref _isReversed, value); }

    public override void MeasureHorizontal()
    {
        base.MeasureHorizontal();
        Measure(0);
    }

    public override void MeasureVertical() => Measure(1);
    public override void SetLayoutHorizontal() => PlaceChildren(0);
    public override void SetLayoutVertical() => PlaceChildren(1);

    void Measure(int axis)
    {
        float padding = GetPadding(axis), minimum = 0, preferred = 0, flexible = 0;
        bool isMainAxis = axis == direction;
        for (int i = 0; i < layoutChildren.Count; i++)
        {
            (float childMinimum, float childPreferred, float childFlexible, float scale) = SizesOf(layoutChildren[i], axis);
            // Sizes are in the child's own units until they are multiplied by its scale; the
            // flexible value is a weight and stays unscaled.
            childMinimum *= scale;
            childPreferred *= scale;
            if (isMainAxis)
            {
                // Along the line sizes add up, while across it the largest child decides.
                // Preferred sizes 50 and 70 with spacing 10 give 130 on the main axis, but 70 on
                // the other.
                minimum = minimum + childMinimum + _spacing;
                preferred = preferred + childPreferred + _spacing;
                flexible += childFlexible;
            }
            else
            {
                minimum = Math.Max(minimum, childMinimum);
                preferred = Math.Max(preferred, childPreferred);
                flexible = Math.Max(flexible, childFlexible);
            }
        }
        // Takes back the spacing added after the last child. An empty group has added none, and
        // would otherwise get a negative size.
        if (isMainAxis && layoutChildren.Count > 0)
        {
            minimum -= _spacing;
            preferred -= _spacing;
        }
        // The preferred size is kept from falling below the minimum, even if children report such
        // values. Both totals include the padding, which PlaceOnMainAxis has to subtract again.
        SetLayoutInput(minimum + padding, Math.Max(minimum, preferred) + padding, flexible, axis);
    }

    void PlaceChildren(int axis)
    {
        float size = rectTransform.rect.size.At(axis);
        if (axis == direction) PlaceOnMainAxis(axis, size);
        else PlaceOnCrossAxis(axis, size - GetPadding(axis));
    }

    void PlaceOnCrossAxis(int axis, float innerSize)
    {
        bool controls = axis == 0 ? _childControlWidth : _childControlHeight;
        for (int i = 0; i < layoutChildren.Count; i++)
        {
            RectTransform child = layoutChildren[i];
            (float childMinimum, float childPreferred, float childFlexible, float scale) = SizesOf(child, axis);
            // The space is converted to the child's units: 200 at scale 0.5 allows a size of 400.
            // A flexible child takes all of it, another one at most its preferred size, and the
            // minimum wins even if the child then overflows.
            float childSize = Math.Max(childMinimum, Math.Min(innerSize / scale, childFlexible > 0 ? float.MaxValue : childPreferred));
            float start = GetStartOffset(axis, childSize * scale);
            // A child whose size isn't controlled is aligned by the size it already has.
            if (controls) SetChildAlongAxis(child, axis, start, childSize, scale);
            else SetChildAlongAxis(child, axis, GetStartOffset(axis, child.sizeDelta.At(axis) * scale), scale);
        }
    }

    void PlaceOnMainAxis(int axis, float size)
    {
        float minimum = axis == 0 ? minWidth : minHeight;
        float preferred = axis == 0 ? preferredWidth : preferredHeight;
        float flexible = axis == 0 ? flexibleWidth : flexibleHeight;
        float surplus = size - preferred, surplusPerWeight = 0, position = GetStartOffset(axis, preferred - GetPadding(axis));
        // Surplus is shared by weight: size 300, preferred 200 and weights 1 and 3 give 25 per
        // weight, so the children gain 25 and 75. The line then fills the group, so its start is
        // computed from the full inner size. Without flexible children, the line keeps its
        // preferred length and is aligned as a block.
        if (surplus > 0 && flexible > 0)
        {
            surplusPerWeight = surplus / flexible;
            position = GetStartOffset(axis, size - GetPadding(axis));
        }
        else if (surplus < 0) position = GetStartOffset(axis, size - GetPadding(axis));
        // All children grow from their minimum towards their preferred sizes by the same fraction.
        float growth = preferred > minimum ? Maths.Clamp01((size - minimum) / (preferred - minimum)) : 0;
        bool controls = axis == 0 ? _childControlWidth : _childControlHeight;
        for (int i = 0; i < layoutChildren.Count; i++)
        {
            RectTransform child = layoutChildren[_isReversed ? layoutChildren.Count - 1 - i : i];
            (float childMinimum, float childPreferred, float childFlexible, float scale) = SizesOf(child, axis);
            // With minimum 100, preferred 200 and size 150, growth is 0.5, so a child between 20
            // and 60 gets 40. Below the minimum, growth stays 0 and the line overflows. The share
            // of the surplus is divided by the scale because the position advances by the scaled
            // size.
            float childSize = Maths.Lerp(childMinimum, childPreferred, growth) + childFlexible * surplusPerWeight / scale;
            // An uncontrolled child keeps its size and is aligned inside its slot: size 60 in a
            // slot of 100 at scale 1 and alignment 0.5 starts 20 further on.
            if (controls) SetChildAlongAxis(child, axis, position, childSize, scale);
            else SetChildAlongAxis(child, axis, position + (childSize - child.sizeDelta.At(axis)) * scale * GetAlignment(axis), scale);
            // Advances by the slot and not by the child's actual size, so uncontrolled children
            // keep the spread between them.
            position += childSize * scale + _spacing;
        }
    }

    (float minimum, float preferred, float flexible, float scale) SizesOf(RectTransform child, int axis)
    {
        bool controls = axis == 0 ? _childControlWidth : _childControlHeight, spreads = axis == 0 ? _spreadsWidth : _spreadsHeight;
        float size = child.sizeDelta.At(axis), scale = 1;
        // Mirrored children have negative scales but still take up space, hence the absolute
        // value. The lower limit prevents division by zero in the placing methods.
        if (axis == 0 ? _childScaleWidth : _childScaleHeight)
            scale = Math.Max(Math.Abs(axis == 0 ? child.localScale.x : child.localScale.y), 1e-5f);
        // Without control, the current size serves as both minimum and preferred size, so the slot
        // can't shrink below it.
        float minimum = controls ? LayoutUtility.GetMinSize(child, axis) : size;
        float preferred = controls ? LayoutUtility.GetPreferredSize(child, axis) : size;
        float flexible = controls ? LayoutUtility.GetFlexibleSize(child, axis) : 0;
        // Spreading raises a weight of 0 to 1 but leaves a weight of 3 alone. This applies to
        // uncontrolled children too: their slots grow while they don't.
        return (minimum, preferred, spreads ? Math.Max(flexible, 1) : flexible, scale);
    }
}

/// <summary>Arranges its children in a row.</summary>
[Stored]
public sealed partial class HorizontalLayoutGroup : HorizontalOrVerticalLayoutGroup
{
    private protected override int direction => 0;
}

/// <summary>Arranges its children in a column.</summary>
[Stored]
public sealed partial class VerticalLayoutGroup : HorizontalOrVerticalLayoutGroup
{
    /// <summary>
    /// Heights add up on axis 1, and the widest child decides axis 0.
    /// </summary>
    private protected override int direction => 1;
}

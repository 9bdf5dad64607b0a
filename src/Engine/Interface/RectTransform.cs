using System;
using Engine.UI;

namespace Engine;

/// <summary>
/// The transform of an interface object: a rectangle whose corners are attached to anchors in the parent's rectangle.
/// It is updated immediately when the parent's rectangle changes.
/// </summary>
[Stored]
public partial class RectTransform : Transform, IStoredHooks, IAnimated
{
    [Stored(isQuiet = true)] Vector2 _anchorMin = new(0.5f, 0.5f), _anchorMax = new(0.5f, 0.5f), _pivot = new(0.5f, 0.5f);
    [Stored(isQuiet = true)] Vector2 _anchoredPosition, _sizeDelta = new(100, 100);

    Rect _rect = new(-50, -50, 100, 100);

    /// <summary>The canvas on this object. Set when the canvas is active for the first time.</summary>
    internal Canvas? ownCanvas;

    /// <summary>The rectangle in local space, with the pivot at zero.</summary>
    public Rect rect
    {
        get
        {
            CheckAlive();
            return _rect;
        }
    }

    /// <summary>The lower left anchor. 0 is the left or lower edge of the parent's rectangle, 1 the right or upper edge.</summary>
    public Vector2 anchorMin { get => _anchorMin; set => Set(ref _anchorMin, value); }
    public Vector2 anchorMax { get => _anchorMax; set => Set(ref _anchorMax, value); }
    /// <summary>
    /// The object's origin, around which it rotates and scales.
    /// 0 is the left or lower edge of the rectangle, 1 the right or upper edge.
    /// </summary>
    public Vector2 pivot { get => _pivot; set => Set(ref _pivot, value); }
    /// <summary>Offset of the pivot from where it would be if the rectangle exactly filled the space between its anchors.</summary>
    public Vector2 anchoredPosition { get => _anchoredPosition; set => Set(ref _anchoredPosition, value); }
    /// <summary>How much larger the rectangle is than the distance between its anchors.</summary>
    public Vector2 sizeDelta { get => _sizeDelta; set => Set(ref _sizeDelta, value); }

    public Vector3 anchoredPosition3D
    {
        get => _anchoredPosition.xy(localPosition.z);
        set
        {
            localPosition = new Vector3(localPosition.x, localPosition.y, value.z);
            anchoredPosition = value.xy();
        }
    }

    /// <summary>Offset of the rectangle's lower left corner from the lower left anchor.</summary>
    public Vector2 offsetMin
    {
        get => _anchoredPosition - _sizeDelta * _pivot;
        set
        {
            Vector2 change = value - offsetMin;
            _anchoredPosition += change * (Vector2.one - _pivot);
            sizeDelta -= change;
        }
    }

    /// <summary>Offset of the rectangle's upper right corner from the upper right anchor.</summary>
    public Vector2 offsetMax
    {
        get => _anchoredPosition + _sizeDelta * (Vector2.one - _pivot);
        set
        {
            Vector2 change = value - offsetMax;
            _anchoredPosition += change * _pivot;
            sizeDelta += change;
        }
    }

    /// <summary>Set by components that control this rectangle, such as the parent's layout group.</summary>
    public Object? drivenByObject { get; internal set; }

    /// <summary>Writes the corners into the array: lower left, upper left, upper right, lower right.</summary>
    public void GetLocalCorners(Vector3[] fourCornersArray)
    {
        ArgumentNullException.ThrowIfNull(fourCornersArray);
        if (fourCornersArray.Length < 4) throw new ArgumentException("The array must have at least 4 elements", nameof(fourCornersArray));
        Rect r = rect;
        fourCornersArray[0] = new Vector3(r.x, r.y, 0);
        fourCornersArray[1] = new Vector3(r.x, r.yMax, 0);
        fourCornersArray[2] = new Vector3(r.xMax, r.yMax, 0);
        fourCornersArray[3] = new Vector3(r.xMax, r.y, 0);
    }

    public void GetWorldCorners(Vector3[] fourCornersArray)
    {
        GetLocalCorners(fourCornersArray);
        for (int i = 0; i < 4; i++) fourCornersArray[i] = LocalToWorld.MultiplyPoint3x4(fourCornersArray[i]);
    }

    /// <summary>Attaches the rectangle to an edge of its parent, at the given distance.</summary>
    public void SetInsetAndSizeFromParentEdge(RectEdge edge, float inset, float size)
    {
        int axis = edge is RectEdge.Top or RectEdge.Bottom ? 1 : 0;
        bool isFarEdge = edge is RectEdge.Top or RectEdge.Right;
        float anchor = isFarEdge ? 1 : 0, position = isFarEdge ? -inset - size * (1 - _pivot.At(axis)) : inset + size * _pivot.At(axis);
        _anchorMin = _anchorMin.With(axis, anchor);
        _anchorMax = _anchorMax.With(axis, anchor);
        _sizeDelta = _sizeDelta.With(axis, size);
        _anchoredPosition = _anchoredPosition.With(axis, position);
        ForceUpdateRectTransforms();
    }

    public void SetSizeWithCurrentAnchors(int axis, float size)
    {
        axis = axis == 0 ? 0 : 1;
        sizeDelta = _sizeDelta.With(axis, size - ParentRect.size.At(axis) * (_anchorMax - _anchorMin).At(axis));
    }

    public void ForceUpdateRectTransforms()
    {
        CheckAlive();
        UpdateRect();
    }

    internal Rect ParentRect => parentOrNull is RectTransform parentRect ? parentRect._rect : default;

    /// <summary>Returns the point in the parent's space from which the anchored position is measured.</summary>
    Vector2 AnchorPoint(Rect area) => area.position + area.size * (_anchorMin + (_anchorMax - _anchorMin) * _pivot);

    void Set(ref Vector2 setting, Vector2 value)
    {
        CheckAlive();
        if (setting.Equals(value)) return;
        setting = value;
        UpdateRect();
    }

    /// <summary>Updates the position and the rectangle from the anchors and the parent.</summary>
    void UpdateRect()
    {
        Rect area = ParentRect;
        SetDerivedPosition(AnchorPoint(area) + _anchoredPosition);
        Vector2 size = area.size * (_anchorMax - _anchorMin) + _sizeDelta;
        var rect = new Rect(Vector2.zero - size * _pivot, size); // subtracting avoids negative zeros
        if (rect.Equals(_rect)) return;
        _rect = rect;
        UpdateChildren();
        if (owner is not { isActive: true }) return;
        LayoutRebuilder.MarkLayoutForRebuild(this);
        InterfaceBehaviour.NotifyDimensions(owner);
    }

    void UpdateChildren()
    {
        for (int i = 0; i < childCount; i++) (ChildAt(i) as RectTransform)?.UpdateRect();
    }

    private protected override void OnPositionSet() => _anchoredPosition = localPosition.xy() - AnchorPoint(ParentRect);

    internal override void Replace(Transform other)
    {
        base.Replace(other);
        if (other is RectTransform old)
        {
            _anchorMin = old._anchorMin;
            _anchorMax = old._anchorMax;
            _pivot = old._pivot;
            _anchoredPosition = old._anchoredPosition;
            _sizeDelta = old._sizeDelta;
        }
        else OnPositionSet();
        UpdateRect();
        UpdateChildren();
    }

    protected override void OnParentChanged()
    {
        UpdateRect();
        Canvas.OnHierarchyChanged(this);
        InterfaceBehaviour.NotifyParent(owner);
        CanvasGroup.UpdateWidgets(this);
    }

    protected internal override void OnChildrenChanged()
    {
        Canvas.OnHierarchyChanged(this);
        InterfaceBehaviour.NotifyChildren(owner);
    }

    void IStoredHooks.AfterLoad() => UpdateRect();
    void IAnimated.OnAnimated() => UpdateRect();
}

public enum RectEdge { Left, Right, Top, Bottom }

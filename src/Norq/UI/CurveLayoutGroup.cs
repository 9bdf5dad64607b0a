using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// Arranges its children in a row or column that follows a curve instead of a straight line. The curve stays in place while the children
/// are scrolled along it.
/// </summary>
[Stored]
public sealed partial class CurveLayoutGroup : LayoutGroup
{
    public enum Direction
    {
        Horizontal, Vertical,
    }

    /// <summary>Squared distance in world units. The layout is updated when the group has moved farther than this.</summary>
    const float MIN_MOVE_SQ = 0.01f;

    static readonly Vector3[] s_corners = new Vector3[4];

    /// <summary>
    /// Maps a child's position relative to the viewport to the child's sideways offset. Both values are fractions of the viewport's size.
    /// </summary>
    public AnimationCurve curve = AnimationCurve.Linear(0, 0, 1, 0);
    public Direction direction = Direction.Vertical;
    public float spacing;
    /// <summary>The curve is scaled to this rectangle. Without it, the list stays straight.</summary>
    public RectTransform? viewport;

    Vector3 _lastPosition;
    Rect _lastView;

    int mainAxis => direction == Direction.Vertical ? 1 : 0;

    protected override void OnEnable()
    {
        base.OnEnable();
        if (curve.length == 0) curve = AnimationCurve.Linear(0, 0, 1, 0);
        _lastPosition = transform.position;
    }

    /// <summary>Updates the layout when the list is scrolled, or when its viewport changes, for example while a window opens.</summary>
    protected override void OnLateUpdate()
    {
        Vector3 position = transform.position;
        Rect view = viewport == null ? default : viewport.GetWorldRect();
        if ((position - _lastPosition).sqrMagnitude <= MIN_MOVE_SQ && view == _lastView) return;
        _lastPosition = position;
        _lastView = view;
        MarkLayoutDirty();
    }

    public override void MeasureHorizontal()
    {
        base.MeasureHorizontal();
        Measure(0);
    }

    public override void MeasureVertical() => Measure(1);
    public override void SetLayoutHorizontal() => Place(0);

    public override void SetLayoutVertical()
    {
        Place(1);
        if (viewport != null) Bend(viewport!.GetWorldRect());
    }

    void Measure(int axis)
    {
        float needed = 0;
        for (int i = 0; i < layoutChildren.Count; i++)
        {
            float size = SizeOf(layoutChildren[i], axis);
            needed = axis == mainAxis ? needed + size + (i > 0 ? spacing : 0) : Math.Max(needed, size);
        }
        needed += GetPadding(axis);
        if (axis != mainAxis && viewport != null) needed = viewport.rect.size.At(axis);
        SetLayoutInput(needed, needed, -1, axis);
    }

    void Place(int axis)
    {
        float position = padding is null ? 0 : axis == 0 ? padding.left : padding.top;
        for (int i = 0; i < layoutChildren.Count; i++)
        {
            RectTransform child = layoutChildren[i];
            float size = SizeOf(child, axis);
            SetChildAlongAxis(child, axis, axis == mainAxis ? position : GetStartOffset(axis, size), child.localScale.xy().At(axis));
            position += size + spacing;
        }
    }

    void Bend(Rect view)
    {
        var near = new Rect(view.min - view.size, view.size * 3);
        bool isColumn = direction == Direction.Vertical;
        for (int i = 0; i < layoutChildren.Count; i++)
        {
            RectTransform child = layoutChildren[i];
            if (!HasCornerIn(near, child)) continue;
            Vector2 fraction = (child.GetWorldRect().center - view.min) / view.size;
            Vector3 offset = isColumn
                ? new Vector3(view.width * curve.Evaluate(fraction.y), 0, 0) : new Vector3(0, view.height * curve.Evaluate(fraction.x), 0);
            child.position += offset;
        }
    }

    static bool HasCornerIn(Rect area, RectTransform child)
    {
        child.GetWorldCorners(s_corners);
        foreach (Vector3 corner in s_corners)
            if (area.Contains(corner.xy())) return true;
        return false;
    }

    static float SizeOf(RectTransform child, int axis) => child.sizeDelta.At(axis) * child.localScale.xy().At(axis);
}

using System.Collections.Generic;

namespace Engine.UI;

/// <summary>Clips graphics below it in the hierarchy to its rectangle.</summary>
[Stored]
public sealed partial class RectMask2D : InterfaceBehaviour, IRaycastFilter
{
    static readonly List<RectMask2D> s_all = [];

    [Stored] Vector4 _padding;
    [Stored] Vector2Int _softness;

    readonly HashSet<IClippable> _clipped = [];
    ClipArea _area;

    /// <summary>Distances from the left, bottom, right and top edge of the rectangle to the visible area.</summary>
    public Vector4 padding { get => _padding; set => _padding = value; }
    /// <summary>Width of the fade inside the visible area: x at the left and right edges, y at the bottom and top edges.</summary>
    public Vector2Int softness { get => _softness; set => _softness = value; }

    /// <summary>The rectangle's bounds in the root canvas's space.</summary>
    public Rect canvasRect => Canvas.FindAbove(transform) is { } canvas ? canvas.BoundsOf(rectTransform) : default;

    /// <summary>Makes the mask clip an object. The canvas calls this for graphics below the mask.</summary>
    public void AddClippable(IClippable? clippable)
    {
        if (!Object.IsNone(clippable) && _clipped.Add(clippable!)) clippable!.SetClip(_area);
    }

    public void RemoveClippable(IClippable? clippable)
    {
        if (clippable is null || !_clipped.Remove(clippable)) return;
        if (!Object.IsNone(clippable)) clippable.SetClip(default);
    }

    public bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) =>
        !isActiveAndEnabled || RectTransformUtility.RectangleContainsScreenPoint(rectTransform, screenPoint, eventCamera, _padding);

    /// <summary>Updates the visible area and passes it to everything that the mask clips.</summary>
    public void PerformClipping()
    {
        _area = FindArea();
        Apply();
    }

    public void UpdateClipSoftness() => PerformClipping();

    /// <summary>Updates the visible areas of all enabled masks before a frame is drawn, and applies those that have changed.</summary>
    internal static void ClipAll()
    {
        for (int i = 0; i < s_all.Count; i++)
        {
            RectMask2D mask = s_all[i];
            ClipArea area = mask.FindArea();
            if (area.Equals(mask._area)) continue;
            mask._area = area;
            mask.Apply();
        }
    }

    protected override void OnEnable()
    {
        s_all.Add(this);
        Canvas.FindAbove(transform)?.MarkStructure();
    }

    protected override void OnDisable()
    {
        s_all.Remove(this);
        _area = default;
        Apply();
        Canvas.FindAbove(transform)?.MarkStructure();
    }

    void Apply()
    {
        _clipped.RemoveWhere(static clippable => Object.IsNone(clippable));
        foreach (IClippable clippable in _clipped) clippable.SetClip(_area);
    }

    /// <summary>
    /// Returns the mask's area, clipped by the enabled masks above it in the hierarchy.
    /// Masks outside a separately drawn canvas don't clip the masks inside it.
    /// </summary>
    ClipArea FindArea()
    {
        if (Canvas.FindAbove(transform) is not { } canvas) return default;
        ClipArea area = OwnArea(canvas);
        for (Transform? t = transform; t is not RectTransform { ownCanvas.drawsItself: true } && t.parentOrNull is { } parent; t = parent)
            foreach (Component component in parent.owner.Components)
                if (component is RectMask2D { isActiveAndEnabled: true } above) area = area.Intersect(above.OwnArea(canvas));
        return area;
    }

    ClipArea OwnArea(Canvas canvas)
    {
        Rect rect = canvas.BoundsOf(rectTransform);
        return new ClipArea
        {
            isOn = true, softness = new Vector4(_softness.x, _softness.y, _softness.x, _softness.y),
            rect = Rect.MinMaxRect(rect.x + _padding.x, rect.y + _padding.y, rect.xMax - _padding.z, rect.yMax - _padding.w),
        };
    }
}

using System;
using Engine.Events;
using Engine.EventSystems;

namespace Engine.UI;

[Stored]
public sealed partial class ScrollRectEvent : EngineEvent<Vector2>;

public enum ScrollMovement
{
    Unrestricted,
    /// <summary>Content can be pulled past its edges, and springs back when it is released.</summary>
    Elastic,
    Clamped,
}

/// <summary>A view of larger content that is scrolled by dragging, the wheel or scroll bars.</summary>
[Stored]
public partial class ScrollRect : InterfaceBehaviour, ILayoutElement,
    IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler, IWheelHandler
{
    [Stored] RectTransform? _content, _viewport;
    [Stored] bool _horizontal = true, _vertical = true, _inertia = true;
    [Stored] ScrollMovement _movement = ScrollMovement.Elastic;
    [Stored] float _elasticity = 0.1f, _keptSpeed = 0.135f, _wheelStep = 40;
    [Stored] Scrollbar? _horizontalScrollbar, _verticalScrollbar;
    [Stored] ScrollRectEvent? _onValueChanged = new();

    Action<float>? _onHorizontalScroll, _onVerticalScroll;
    Vector2 _lastPosition;
    Rect _view, _contentArea, _lastView, _lastContentArea;
    bool _hasLastState;
    /// <summary>Whether the component was enabled since the last update.</summary>
    bool _wasJustEnabled;
    /// <summary>
    /// The normalized position that was set while the view was inactive, and the resulting position of the content.
    /// The normalized position is set again in the next update, because inactive content isn't laid out.
    /// </summary>
    (Vector2 normalized, Vector2 contentPosition)? _requested;

    public RectTransform? content { get => _content == null ? null : _content; set => _content = value; }
    /// <summary>The visible area; null means this object's own rectangle.</summary>
    public RectTransform? viewport { get => _viewport == null ? null : _viewport; set => _viewport = value; }
    public bool horizontal { get => _horizontal; set => _horizontal = value; }
    public bool vertical { get => _vertical; set => _vertical = value; }
    public ScrollMovement movement { get => _movement; set => _movement = value; }
    /// <summary>Whether released content keeps some of its speed, see <see cref="keptSpeed"/>.</summary>
    public bool inertia { get => _inertia; set => _inertia = value; }
    /// <summary>How slowly content springs back to its edge: the smoothTime for <see cref="Maths.SmoothDamp"/>.</summary>
    public float elasticity { get => _elasticity; set => _elasticity = value; }
    /// <summary>The fraction of its speed that released content still has after one second.</summary>
    public float keptSpeed { get => _keptSpeed; set => _keptSpeed = value; }
    /// <summary>Distance that the content moves per step of the wheel, in units.</summary>
    public float wheelStep { get => _wheelStep; set => _wheelStep = value; }
    /// <summary>In units per second.</summary>
    public Vector2 velocity { get => _velocity; set => _velocity = value; }

    public Scrollbar? horizontalScrollbar
    {
        get => _horizontalScrollbar == null ? null : _horizontalScrollbar;
        set
        {
            Unlink(horizontalScrollbar, _onHorizontalScroll);
            _horizontalScrollbar = value;
            if (isActiveAndEnabled) Link(horizontalScrollbar, _onHorizontalScroll);
        }
    }

    public Scrollbar? verticalScrollbar
    {
        get => _verticalScrollbar == null ? null : _verticalScrollbar;
        set
        {
            Unlink(verticalScrollbar, _onVerticalScroll);
            _verticalScrollbar = value;
            if (isActiveAndEnabled) Link(verticalScrollbar, _onVerticalScroll);
        }
    }

    /// <summary>Called with the <see cref="normalizedPosition"/> when it may have changed.</summary>
    public ScrollRectEvent? onValueChanged { get => _onValueChanged; set => _onValueChanged = value; }

    /// <summary>0 at the left or bottom end of the content, 1 at the right or top end.</summary>
    public Vector2 normalizedPosition
    {
        get => new(horizontalNormalizedPosition, verticalNormalizedPosition);
        set
        {
            horizontalNormalizedPosition = value.x;
            verticalNormalizedPosition = value.y;
        }
    }

    public float horizontalNormalizedPosition { get => GetNormalized(0); set => SetNormalized(0, value); }
    public float verticalNormalizedPosition { get => GetNormalized(1); set => SetNormalized(1, value); }

    public float minWidth => -1;
    public float preferredWidth => -1;
    public float flexibleWidth => -1;
    public float minHeight => -1;
    public float preferredHeight => -1;
    public float flexibleHeight => -1;
    public int layoutRank => -1;
    public virtual void MeasureHorizontal() { }
    public virtual void MeasureVertical() { }

    protected override void OnEnable()
    {
        _wasJustEnabled = true;
        _onHorizontalScroll ??= value => SetNormalized(0, value);
        _onVerticalScroll ??= value => SetNormalized(1, value);
        Link(horizontalScrollbar, _onHorizontalScroll);
        Link(verticalScrollbar, _onVerticalScroll);
    }

    protected override void OnDisable()
    {
        Unlink(horizontalScrollbar, _onHorizontalScroll);
        Unlink(verticalScrollbar, _onVerticalScroll);
        _dragPointers.Clear();
        StopMovement();
    }

    protected override void OnLateUpdate()
    {
        if (content is not { } contentRect) return;
        if (_requested is { } requested)
        {
            _requested = null;
            // If the content has moved since, the request is outdated.
            if (contentRect.anchoredPosition.Equals(requested.contentPosition)) normalizedPosition = requested.normalized;
        }
        // Updates the layout before measuring. Without this, the scroll bars could be wrong in the first frame, and newly added rows could
        // count as movement during a drag.
        if (_wasJustEnabled || _dragPointers.Count > 0) LayOut(contentRect);
        _wasJustEnabled = false;
        Measure();
        // If the content seems to be scrolled past its edge, updates the layout and measures again: new rows may not be laid out yet.
        if (Overshoot(default) != default)
        {
            LayoutRebuilder.RebuildMarked(contentRect);
            Measure();
        }
        UpdateMotion(contentRect, Time.unscaledDeltaTime);
        if (_hasLastState && _view.Equals(_lastView) && _contentArea.Equals(_lastContentArea)
            && contentRect.anchoredPosition.Equals(_lastPosition)) return;
        PublishPosition(contentRect, notifies: _hasLastState);
        _hasLastState = true;
    }

    void PublishPosition(RectTransform contentRect, bool notifies)
    {
        _lastPosition = contentRect.anchoredPosition;
        _lastContentArea = _contentArea;
        _lastView = _view;
        UpdateScrollbar(horizontalScrollbar, 0);
        UpdateScrollbar(verticalScrollbar, 1);
        if (notifies) _onValueChanged?.Invoke(normalizedPosition);
    }

    RectTransform viewTransform => viewport ?? rectTransform;

    void MoveContent(Vector2 position)
    {
        if (content is not { } contentRect) return;
        Vector2 old = contentRect.anchoredPosition;
        contentRect.anchoredPosition = new Vector2(_horizontal ? position.x : old.x, _vertical ? position.y : old.y);
        Measure();
    }

    /// <summary>Measures the view and the content in the view's space. The area of small content is extended to the view's size.</summary>
    void Measure()
    {
        _view = viewTransform.rect;
        _contentArea = default;
        if (content is not { } contentRect) return;
        bool isInside = contentRect.IsBelow(viewTransform);
        _contentArea = CanvasContent.BoundsOf(contentRect.rect, isInside
            ? CanvasContent.ToCanvas(contentRect, viewTransform)
            : viewTransform.worldToLocalMatrix * contentRect.localToWorldMatrix);
        for (int axis = 0; axis < 2; axis++)
        {
            float missing = (_view.size - _contentArea.size).At(axis);
            if (missing <= 0) continue;
            _contentArea.position = _contentArea.position.With(axis, _contentArea.position.At(axis) - missing * contentRect.pivot.At(axis));
            _contentArea.size = _contentArea.size.With(axis, _view.size.At(axis));
        }
    }

    /// <summary>Returns the offset that brings the content back within its limits after it moves by <paramref name="movement"/>.</summary>
    Vector2 Overshoot(Vector2 movement)
    {
        if (_movement == ScrollMovement.Unrestricted) return default;
        return new Vector2(
            _horizontal ? AxisOvershoot(_view.x, _view.xMax, _contentArea.x + movement.x, _contentArea.xMax + movement.x) : 0,
            _vertical ? AxisOvershoot(_view.y, _view.yMax, _contentArea.y + movement.y, _contentArea.yMax + movement.y) : 0);

        static float AxisOvershoot(float viewLow, float viewHigh, float low, float high) =>
            viewHigh - high > 0.001f ? viewHigh - high
            : viewLow - low < -0.001f ? viewLow - low
            : 0;
    }

    float GetNormalized(int axis)
    {
        Measure();
        float hiddenSize = (_contentArea.size - _view.size).At(axis), scrolled = (_view.position - _contentArea.position).At(axis);
        return hiddenSize <= 0.01f ? scrolled > 0 ? 1 : 0 : scrolled / hiddenSize;
    }

    void SetNormalized(int axis, float value)
    {
        if (content is not { } contentRect) return;
        Scroll(contentRect, axis, value);
        if (sceneObject.activeInHierarchy && _requested is null) return;
        // NaN stands for an axis whose position wasn't set. Scroll ignores it.
        Vector2 requested = _requested?.normalized ?? new Vector2(float.NaN, float.NaN);
        _requested = (requested.With(axis, value), contentRect.anchoredPosition);
    }

    void Scroll(RectTransform contentRect, int axis, float value)
    {
        LayOut(contentRect);
        Measure();
        float hiddenSize = (_contentArea.size - _view.size).At(axis);
        float step = (_view.position - _contentArea.position).At(axis) - value * hiddenSize;
        if (!float.IsFinite(step) || Math.Abs(step) < 0.01f) return;
        contentRect.anchoredPosition = contentRect.anchoredPosition.With(axis, contentRect.anchoredPosition.At(axis) + step);
        _velocity = _velocity.With(axis, 0);
        Measure();
        PublishPosition(contentRect, notifies: true); // immediately, so that exceptions of listeners reach the caller
    }

    /// <summary>Applies pending layouts, because the content and the view may have been resized in this frame.</summary>
    static void LayOut(RectTransform contentRect)
    {
        RectTransform root = contentRect;
        while (root.parentOrNull is RectTransform parent) root = parent;
        LayoutRebuilder.RebuildMarked(root);
    }

    void UpdateScrollbar(Scrollbar? bar, int axis)
    {
        if (bar is null) return;
        float contentSize = _contentArea.size.At(axis);
        bar.size = contentSize > 0 ? Maths.Clamp01((_view.size.At(axis) - Math.Abs(Overshoot(default).At(axis))) / contentSize) : 1;
        bar.SetValueWithoutNotify(GetNormalized(axis));
    }

    static void Link(Scrollbar? bar, Action<float>? listener) => bar?.onValueChanged?.AddListener(listener);
    static void Unlink(Scrollbar? bar, Action<float>? listener) => bar?.onValueChanged?.RemoveListener(listener);
}

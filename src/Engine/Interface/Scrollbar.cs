using Engine.Events;
using Engine.EventSystems;

namespace Engine.UI;

[Stored]
public sealed partial class ScrollEvent : EngineEvent<float>;

/// <summary>Shows which part of larger content is visible, and scrolls it.</summary>
[Stored]
public partial class Scrollbar : Selectable, IInitializePotentialDragHandler, IDragHandler, IAnimated
{
    [Stored(isQuiet = true)] float _value, _size = 0.2f;
    [Stored] SlideDirection _direction;
    [Stored] RectTransform? _handleRect;
    [Stored] ScrollEvent? _onValueChanged = new();

    /// <summary>Distance from the start of the handle to the point where the pointer holds it, as a fraction of the bar's length.</summary>
    float _gripOffset;
    PointerEventData? _dragPointer;

    public ScrollEvent? onValueChanged { get => _onValueChanged; set => _onValueChanged = value; }

    /// <summary>The scroll position, 0 to 1.</summary>
    public float value { get => _value; set => Set(value, notifies: true); }
    public void SetValueWithoutNotify(float value) => Set(value, notifies: false);

    /// <summary>The fraction of the content that is visible, 0 to 1.</summary>
    public float size { get => _size; set => SetAndUpdate(ref _size, Maths.Clamp01(value)); }
    public SlideDirection direction { get => _direction; set => SetAndUpdate(ref _direction, value); }
    public RectTransform? handleRect { get => _handleRect == null ? null : _handleRect; set => SetAndUpdate(ref _handleRect, value); }

    public void OnInitializePotentialDrag(PointerEventData eventData) => eventData.useDragThreshold = false;

    /// <summary>Starts to drag the handle. If the press is beside the handle, the handle first jumps to the pointer.</summary>
    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        if (!IsInteractable() || SlideAxis.IsHeldByOther(_dragPointer, eventData) || !TryGetPosition(eventData, out float position)) return;
        _dragPointer = eventData;
        float handleStart = _value * (1 - _size);
        bool isOnHandle = position >= handleStart && position <= handleStart + _size;
        _gripOffset = isOnHandle ? position - handleStart : _size / 2;
        if (!isOnHandle) MoveHandle(position);
    }

    public void OnDrag(PointerEventData eventData)
    {
        if (!IsInteractable() || SlideAxis.IsHeldByOther(_dragPointer, eventData)) return;
        if (TryGetPosition(eventData, out float position)) MoveHandle(position);
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        UpdateVisuals();
    }

    void IAnimated.OnAnimated() => UpdateVisuals();

    bool TryGetPosition(PointerEventData eventData, out float position) =>
        SlideAxis.TryGetPosition(handleRect?.parentOrNull as RectTransform ?? rectTransform, _direction,
            eventData.position, eventData.pressHit.camera, out position);

    void MoveHandle(float position)
    {
        if (_size < 1) value = (position - _gripOffset) / (1 - _size);
    }

    void Set(float newValue, bool notifies)
    {
        newValue = Maths.Clamp01(newValue);
        if (newValue == _value) return;
        _value = newValue;
        UpdateVisuals();
        if (notifies) _onValueChanged?.Invoke(newValue);
    }

    void SetAndUpdate<T>(ref T setting, T newValue)
    {
        setting = newValue;
        UpdateVisuals();
    }

    void UpdateVisuals()
    {
        float handleStart = _value * (1 - _size);
        SlideAxis.Cover(handleRect, _direction, handleStart, handleStart + _size, this);
    }
}

/*
 * Turns pointer positions along a track into a number between two limits, and shows that number
 * through the anchors of a fill and a handle. A press or drag sets share, which passes through
 * value to Set, where the number is constrained, stored, drawn and then announced, in this order.
 * Changing a limit or the rounding takes the same path. Enabling constrains and redraws without an
 * event, and animation only redraws.
 */
using System;
using Engine.Events;
using Engine.EventSystems;

namespace Engine.UI;

[Stored]
public sealed partial class SliderEvent : EngineEvent<float>;

/// <summary>Chooses a number by dragging a handle or pressing the track.</summary>
[Stored]
public partial class Slider : Selectable, IInitializePotentialDragHandler, IDragHandler, IAnimated
{
    [Stored(isQuiet = true)] float _minValue, _maxValue = 1, _value;
    [Stored(isQuiet = true)] bool _roundsValue;
    [Stored] SlideDirection _direction;
    /// <summary>The rectangle that covers the track from its start to the value.</summary>
    [Stored] RectTransform? _fillRect;
    /// <summary>The rectangle that marks the value on the track.</summary>
    [Stored] RectTransform? _handleRect;
    [Stored] SliderEvent? _onValueChanged = new();

    /// <summary>Distance from the handle's position to the point where it was pressed, as a fraction of the track.</summary>
    float _gripOffset;
    /// <summary>
    /// Stays set after the release. IsHeldByOther counts it only while isHeld is true, so another
    /// pointer can then take over.
    /// </summary>
    PointerEventData? _dragPointer;

    public SliderEvent? onValueChanged { get => _onValueChanged; set => _onValueChanged = value; }

    public float minValue { get => _minValue; set => SetRange(ref _minValue, value); }
    public float maxValue { get => _maxValue; set => SetRange(ref _maxValue, value); }
    public float value { get => _value; set => Set(value, notifies: true); }
    public void SetValueWithoutNotify(float value) => Set(value, notifies: false);

    /// <summary>The value as a fraction of its range: 0 for the lowest, 1 for the highest.</summary>
    public float share
    {
        get => Maths.InverseLerp(_minValue, _maxValue, _value);
        set => this.value = Maths.Lerp(_minValue, _maxValue, value);
    }

    public bool roundsValue
    {
        get => _roundsValue;
        set
        {
            _roundsValue = value;
            Set(_value, notifies: true);
        }
    }

    public SlideDirection direction { get => _direction; set => SetAndUpdate(ref _direction, value); }
    /// <summary>
    /// Turns a destroyed rectangle into a real null, because the ?? and ?. in track don't use the
    /// overloaded ==.
    /// </summary>
    public RectTransform? fillRect { get => _fillRect == null ? null : _fillRect; set => SetAndUpdate(ref _fillRect, value); }
    public RectTransform? handleRect { get => _handleRect == null ? null : _handleRect; set => SetAndUpdate(ref _handleRect, value); }

    public void OnInitializePotentialDrag(PointerEventData eventData) => eventData.useDragThreshold = false;

    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        // Checked again here because the base method selects the widget, which may disable it.
        if (!IsInteractable() || SlideAxis.IsHeldByOther(_dragPointer, eventData)) return;
        _dragPointer = eventData;
        Camera? camera = eventData.pressHit.camera;
        bool isOnHandle = handleRect is { } handle && RectTransformUtility.RectangleContainsScreenPoint(handle, eventData.position, camera);
        // Keeps the handle from jumping to the pointer: pressed at 0.53 while share is 0.5, the
        // offset is 0.03, and dragging to 0.73 gives a share of 0.7.
        _gripOffset = isOnHandle && SlideAxis.TryGetPosition(track, _direction, eventData.position, camera, out float position)
            ? position - share
            : 0;
        if (!isOnHandle) MoveHandle(eventData);
    }

    public void OnDrag(PointerEventData eventData)
    {
        if (IsInteractable() && !SlideAxis.IsHeldByOther(_dragPointer, eventData)) MoveHandle(eventData);
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        _value = Constrain(_value);
        UpdateVisuals();
    }

    void IAnimated.OnAnimated() => UpdateVisuals();

    /// <summary>The rectangle that the handle or the fill moves in.</summary>
    RectTransform track => (handleRect ?? fillRect)?.parentOrNull as RectTransform ?? rectTransform;

    void MoveHandle(PointerEventData eventData)
    {
        if (SlideAxis.TryGetPosition(track, _direction, eventData.position, eventData.pressHit.camera, out float position))
            share = position - _gripOffset;
    }

    float Constrain(float value)
    {
        // If the maximum is below the minimum, the range shrinks to the minimum alone.
        value = Maths.Clamp(value, _minValue, Math.Max(_minValue, _maxValue));
        // Halves go to the even neighbour, so 2.5 becomes 2.
        return _roundsValue ? MathF.Round(value) : value;
    }

    void Set(float newValue, bool notifies)
    {
        newValue = Constrain(newValue);
        if (newValue == _value) return;
        _value = newValue;
        UpdateVisuals();
        if (notifies) _onValueChanged?.Invoke(newValue);
    }

    void SetRange(ref float limit, float newValue)
    {
        limit = newValue;
        Set(_value, notifies: true);
        // Set returns early if the value still fits, yet its share changes: 5 in 0 to 10 is 0.5,
        // but 0.25 once the maximum is 20.
        UpdateVisuals();
    }

    void SetAndUpdate<T>(ref T setting, T newValue)
    {
        setting = newValue;
        UpdateVisuals();
    }

    void UpdateVisuals()
    {
        SlideAxis.Cover(fillRect, _direction, 0, share, this);
        // Both anchors meet at the share, so the handle's size along the track doesn't depend on
        // the track's length.
        SlideAxis.Cover(handleRect, _direction, share, share, this);
    }
}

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
    /// <summary>Covers the track from its start to the value.</summary>
    [Stored] RectTransform? _fillRect;
    /// <summary>Marks the value on the track.</summary>
    [Stored] RectTransform? _handleRect;
    [Stored] SliderEvent? _onValueChanged = new();

    /// <summary>Distance from the handle's position to the pointer, as a fraction of the track.</summary>
    float _grip;
    PointerEventData? _holder;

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

    public SlideDirection direction { get => _direction; set => Show(ref _direction, value); }
    public RectTransform? fillRect { get => _fillRect == null ? null : _fillRect; set => Show(ref _fillRect, value); }
    public RectTransform? handleRect { get => _handleRect == null ? null : _handleRect; set => Show(ref _handleRect, value); }

    public void OnInitializePotentialDrag(PointerEventData eventData) => eventData.useDragThreshold = false;

    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        if (!IsInteractable() || SlideAxis.IsHeldByOther(_holder, eventData)) return;
        _holder = eventData;
        Camera? camera = eventData.pressHit.camera;
        bool isOnHandle = handleRect is { } handle && RectTransformUtility.RectangleContainsScreenPoint(handle, eventData.position, camera);
        _grip = isOnHandle && SlideAxis.TryGetPosition(track, _direction, eventData.position, camera, out float place) ? place - share : 0;
        if (!isOnHandle) Follow(eventData);
    }

    public void OnDrag(PointerEventData eventData)
    {
        if (IsInteractable() && !SlideAxis.IsHeldByOther(_holder, eventData)) Follow(eventData);
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        _value = Allowed(_value);
        Show();
    }

    void IAnimated.OnAnimated() => Show();

    /// <summary>The rectangle that the handle or the fill moves in.</summary>
    RectTransform track => (handleRect ?? fillRect)?.parentOrNull as RectTransform ?? rectTransform;

    void Follow(PointerEventData eventData)
    {
        if (SlideAxis.TryGetPosition(track, _direction, eventData.position, eventData.pressHit.camera, out float place)) share = place - _grip;
    }

    float Allowed(float value)
    {
        value = Maths.Clamp(value, _minValue, Math.Max(_minValue, _maxValue));
        return _roundsValue ? MathF.Round(value) : value;
    }

    void Set(float wanted, bool notifies)
    {
        wanted = Allowed(wanted);
        if (wanted == _value) return;
        _value = wanted;
        Show();
        if (notifies) _onValueChanged?.Invoke(wanted);
    }

    void SetRange(ref float end, float wanted)
    {
        end = wanted;
        Set(_value, notifies: true);
        Show();
    }

    void Show<T>(ref T setting, T wanted)
    {
        setting = wanted;
        Show();
    }

    void Show()
    {
        SlideAxis.Cover(fillRect, _direction, 0, share, this);
        SlideAxis.Cover(handleRect, _direction, share, share, this);
    }
}

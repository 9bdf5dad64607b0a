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

    /// <summary>Distance from the handle's start to the pointer, as a fraction of the bar.</summary>
    float _grip;
    PointerEventData? _holder;

    public ScrollEvent? onValueChanged { get => _onValueChanged; set => _onValueChanged = value; }

    /// <summary>0 to 1.</summary>
    public float value { get => _value; set => Set(value, notifies: true); }
    public void SetValueWithoutNotify(float value) => Set(value, notifies: false);

    /// <summary>The fraction of the content that is visible, 0 to 1.</summary>
    public float size { get => _size; set => Show(ref _size, Maths.Clamp01(value)); }
    public SlideDirection direction { get => _direction; set => Show(ref _direction, value); }
    public RectTransform? handleRect { get => _handleRect == null ? null : _handleRect; set => Show(ref _handleRect, value); }

    public void OnInitializePotentialDrag(PointerEventData eventData) => eventData.useDragThreshold = false;

    /// <summary>A press beside the handle moves the handle's centre there.</summary>
    public override void OnPointerDown(PointerEventData eventData)
    {
        base.OnPointerDown(eventData);
        if (!IsInteractable() || SlideAxis.IsHeldByOther(_holder, eventData) || !TryFind(eventData, out float place)) return;
        _holder = eventData;
        float low = _value * (1 - _size);
        bool isOnHandle = place >= low && place <= low + _size;
        _grip = isOnHandle ? place - low : _size / 2;
        if (!isOnHandle) Follow(place);
    }

    public void OnDrag(PointerEventData eventData)
    {
        if (IsInteractable() && !SlideAxis.IsHeldByOther(_holder, eventData) && TryFind(eventData, out float place)) Follow(place);
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        Show();
    }

    void IAnimated.OnAnimated() => Show();

    bool TryFind(PointerEventData eventData, out float place) =>
        SlideAxis.TryGetPosition(handleRect?.parentOrNull as RectTransform ?? rectTransform, _direction,
            eventData.position, eventData.pressHit.camera, out place);

    void Follow(float place)
    {
        if (_size < 1) value = (place - _grip) / (1 - _size);
    }

    void Set(float wanted, bool notifies)
    {
        wanted = Maths.Clamp01(wanted);
        if (wanted == _value) return;
        _value = wanted;
        Show();
        if (notifies) _onValueChanged?.Invoke(wanted);
    }

    void Show<T>(ref T setting, T wanted)
    {
        setting = wanted;
        Show();
    }

    void Show()
    {
        float low = _value * (1 - _size);
        SlideAxis.Cover(handleRect, _direction, low, low + _size, this);
    }
}

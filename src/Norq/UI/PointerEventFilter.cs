using Engine;
using Engine.EventSystems;

namespace Norq;

/// <summary>Forwards some pointer events to another object.</summary>
[Stored]
public sealed partial class PointerEventFilter : Behaviour, IPointerClickHandler, IPointerDownHandler, IPointerUpHandler
{
    public SceneObject? target;
    public bool hasPointerClick, hasPointerDown, hasPointerUp;

    /// <summary>The kind of event that is being forwarded. If the target sends this event back, it isn't forwarded again.</summary>
    object? _forwarding;

    public void OnPointerClick(PointerEventData? eventData) => Forward(hasPointerClick, PointerEvents.click, eventData);
    public void OnPointerDown(PointerEventData? eventData) => Forward(hasPointerDown, PointerEvents.down, eventData);
    public void OnPointerUp(PointerEventData? eventData) => Forward(hasPointerUp, PointerEvents.up, eventData);

    void Forward<T>(bool isWanted, PointerEvent<T> kind, PointerEventData? eventData) where T : class
    {
        if (!isWanted || _forwarding == kind) return;
        object? outer = _forwarding;
        _forwarding = kind;
        kind.Send(target, eventData!);
        _forwarding = outer;
    }
}

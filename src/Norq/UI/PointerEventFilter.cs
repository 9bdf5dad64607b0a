using Engine;
using Engine.EventSystems;

namespace Norq;

/// <summary>Hands some pointer events on to another object.</summary>
[Stored]
public sealed partial class PointerEventFilter : Behaviour, IPointerClickHandler, IPointerDownHandler, IPointerUpHandler
{
    public SceneObject? target;
    public bool hasPointerClick, hasPointerDown, hasPointerUp;

    public void OnPointerClick(PointerEventData? eventData) => HandOn(hasPointerClick, PointerEvents.click, eventData);
    public void OnPointerDown(PointerEventData? eventData) => HandOn(hasPointerDown, PointerEvents.down, eventData);
    public void OnPointerUp(PointerEventData? eventData) => HandOn(hasPointerUp, PointerEvents.up, eventData);

    void HandOn<T>(bool isWanted, PointerEvent<T> kind, PointerEventData? eventData) where T : class
    {
        if (isWanted) kind.Send(target, eventData!);
    }
}

using Engine;
using Engine.EventSystems;

namespace Norq;

/// <summary>Hands some pointer events on to another object.</summary>
[Stored]
public sealed partial class PointerEventFilter : Engine.Behaviour
{
    public SceneObject? target;
    public bool hasPointerClick, hasPointerDown, hasPointerUp;

    public void OnPointerClick(PointerEventData? eventData) { }
    public void OnPointerDown(PointerEventData? eventData) { }
    public void OnPointerUp(PointerEventData? eventData) { }
}

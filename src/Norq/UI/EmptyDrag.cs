using Engine;
using Engine.EventSystems;

namespace Norq;

/// <summary>Receives drags on its object, so that they don't reach objects above it in the hierarchy, such as a scroll view.</summary>
[Stored]
public sealed partial class EmptyDrag : Behaviour, IDragHandler
{
    public void OnDrag(PointerEventData eventData) { }
}

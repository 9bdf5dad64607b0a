using Engine;
using Engine.EventSystems;

namespace Norq;

/// <summary>Keeps drags on its object from whatever lies further up, such as a scroll view.</summary>
[Stored]
public sealed partial class EmptyDrag : Behaviour, IDragHandler
{
    public void OnDrag(PointerEventData eventData) { }
}

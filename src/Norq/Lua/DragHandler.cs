using Engine;
using Engine.EventSystems;
using Engine.UI;

namespace Norq.Lua;

/// <summary>
/// Calls the function OnDrag of the attached Lua table when a drag begins, moves or ends. Also forwards the drag to an enclosing scroll
/// view, which would otherwise not scroll.
/// </summary>
public class DragHandler : Behaviour, IBeginDragHandler, IDragHandler, IEndDragHandler
{
    ScrollRect? _scrollRect;

    protected override void OnCreate() => _scrollRect = GetComponentInParent<ScrollRect>();

    public void OnBeginDrag(PointerEventData eventData)
    {
        // The object may be in another scroll view by now, because lists take their items from a pool.
        if (_scrollRect is not null) _scrollRect = GetComponentInParent<ScrollRect>() ?? _scrollRect;
        Invoke("OnDrag", PointerHandler.ToTouch(eventData, TouchPhase.Began));
        if (_scrollRect != null) _scrollRect.OnBeginDrag(eventData);
    }

    public void OnDrag(PointerEventData eventData)
    {
        Invoke("OnDrag", PointerHandler.ToTouch(eventData, TouchPhase.Moved));
        if (_scrollRect != null) _scrollRect.OnDrag(eventData);
    }

    public void OnEndDrag(PointerEventData eventData)
    {
        Invoke("OnDrag", PointerHandler.ToTouch(eventData, TouchPhase.Ended));
        if (_scrollRect != null) _scrollRect.OnEndDrag(eventData);
    }
}

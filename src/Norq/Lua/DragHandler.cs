using Engine;
using Engine.EventSystems;
using Engine.UI;

namespace Norq.Lua;

/// <summary>
/// Calls the table's OnDrag through a drag, which a touch with its phase tells about. A scroll view around it still scrolls.
/// </summary>
public class DragHandler : Behaviour, IBeginDragHandler, IDragHandler, IEndDragHandler
{
    ScrollRect? _scrollRect;

    protected override void OnCreate() => _scrollRect = GetComponentInParent<ScrollRect>();

    public void OnBeginDrag(PointerEventData eventData)
    {
        // A pool may have brought it into another list.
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

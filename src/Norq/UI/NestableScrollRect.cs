using System;
using Engine;
using Engine.EventSystems;
using Engine.UI;

namespace Norq.UI;

/// <summary>Leaves drags across its own way to the view around it.</summary>
[Stored]
public sealed partial class NestableScrollRect : ScrollRect
{
    /// <summary>Decided when a drag begins.</summary>
    bool _routeToParent;

    SceneObject? parent => transform.parent == null ? null : transform.parent!.sceneObject;

    public override void OnInitializePotentialDrag(PointerEventData eventData)
    {
        PointerEvents.potentialDrag.SendUp(parent, eventData);
        base.OnInitializePotentialDrag(eventData);
    }

    public override void OnBeginDrag(PointerEventData eventData)
    {
        float across = Math.Abs(eventData.delta.x) - Math.Abs(eventData.delta.y);
        _routeToParent = !horizontal && across > 0 || !vertical && across < 0;
        if (_routeToParent) PointerEvents.beginDrag.SendUp(parent, eventData);
        else base.OnBeginDrag(eventData);
    }

    public override void OnDrag(PointerEventData eventData)
    {
        if (_routeToParent) PointerEvents.drag.SendUp(parent, eventData);
        else base.OnDrag(eventData);
    }

    public override void OnEndDrag(PointerEventData eventData)
    {
        if (_routeToParent) PointerEvents.endDrag.SendUp(parent, eventData);
        else base.OnEndDrag(eventData);
        _routeToParent = false;
    }
}

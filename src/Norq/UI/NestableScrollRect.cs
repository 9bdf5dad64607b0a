using System;
using System.Collections.Generic;
using Engine;
using Engine.EventSystems;
using Engine.UI;

namespace Norq.UI;

/// <summary>A scroll view inside another one. Drags across its own scroll direction are passed to the outer view.</summary>
[Stored]
public sealed partial class NestableScrollRect : ScrollRect
{
    /// <summary>
    /// For each drag that is passed on, this view's parent when the drag began. A pool may move the view elsewhere during the drag.
    /// </summary>
    readonly Dictionary<PointerEventData, SceneObject> _routes = [];

    SceneObject? parent => transform.parent == null ? null : transform.parent.sceneObject;

    public override void OnInitializePotentialDrag(PointerEventData eventData)
    {
        PointerEvents.potentialDrag.SendUp(parent, eventData);
        base.OnInitializePotentialDrag(eventData);
    }

    public override void OnBeginDrag(PointerEventData eventData)
    {
        float across = Math.Abs(eventData.delta.x) - Math.Abs(eventData.delta.y);
        _routes.Remove(eventData);
        if ((!horizontal && across > 0 || !vertical && across < 0) && parent is { } outer)
        {
            _routes.Add(eventData, outer);
            PointerEvents.beginDrag.SendUp(outer, eventData);
        }
        else base.OnBeginDrag(eventData);
    }

    public override void OnDrag(PointerEventData eventData)
    {
        if (_routes.TryGetValue(eventData, out SceneObject? outer)) PointerEvents.drag.SendUp(outer, eventData);
        else base.OnDrag(eventData);
    }

    public override void OnEndDrag(PointerEventData? eventData)
    {
        if (eventData is null)
        {
            foreach (PointerEventData routed in (PointerEventData[])[.. _routes.Keys]) OnEndDrag(routed);
            base.OnEndDrag(null);
        }
        else if (_routes.Remove(eventData, out SceneObject? outer)) PointerEvents.endDrag.SendUp(outer, eventData);
        else base.OnEndDrag(eventData);
    }
}

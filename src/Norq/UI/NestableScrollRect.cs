using System;
using System.Collections.Generic;
using Engine;
using Engine.EventSystems;
using Engine.UI;

namespace Norq.UI;

/// <summary>Leaves drags across its own way to the view around it.</summary>
[Stored]
public sealed partial class NestableScrollRect : ScrollRect
{
    /// <summary>
    /// Who hears of drags that it doesn't keep, and of their ends, decided when each begins.
    /// Pools may take the view away before it ends, or the row that it is in.
    /// </summary>
    readonly Dictionary<PointerEventData, (SceneObject? drag, SceneObject? end)> _routes = [];

    SceneObject? parent => transform.parent == null ? null : transform.parent!.sceneObject;

    public override void OnInitializePotentialDrag(PointerEventData eventData)
    {
        PointerEvents.potentialDrag.SendUp(parent, eventData);
        base.OnInitializePotentialDrag(eventData);
    }

    public override void OnBeginDrag(PointerEventData eventData)
    {
        float across = Math.Abs(eventData.delta.x) - Math.Abs(eventData.delta.y);
        _routes.Remove(eventData);
        if ((!horizontal && across > 0 || !vertical && across < 0) && parent is { } around)
        {
            _routes.Add(eventData, (PointerEvents.drag.FindHandler(around), PointerEvents.endDrag.FindHandler(around)));
            PointerEvents.beginDrag.SendUp(around, eventData);
        }
        else base.OnBeginDrag(eventData);
    }

    public override void OnDrag(PointerEventData eventData)
    {
        if (_routes.TryGetValue(eventData, out (SceneObject? drag, SceneObject? end) route)) PointerEvents.drag.Send(route.drag, eventData);
        else base.OnDrag(eventData);
    }

    public override void OnEndDrag(PointerEventData? eventData)
    {
        if (eventData is null)
        {
            foreach (PointerEventData routed in (PointerEventData[])[.. _routes.Keys]) OnEndDrag(routed);
            base.OnEndDrag(null);
        }
        else if (_routes.Remove(eventData, out (SceneObject? drag, SceneObject? end) route)) PointerEvents.endDrag.Send(route.end, eventData);
        else base.OnEndDrag(eventData);
    }
}

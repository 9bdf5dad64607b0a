using System;
using Engine;
using Engine.EventSystems;
using Engine.UI;

namespace Norq.UI;

/// <summary>Leaves drags across its own way to the view around it.</summary>
[Stored]
public sealed partial class NestableScrollRect : ScrollRect
{
    /// <summary>Where the drag goes, decided when it begins; null keeps it. Pools may take the view away before it ends.</summary>
    SceneObject? _routeTo;

    SceneObject? parent => transform.parent == null ? null : transform.parent!.sceneObject;

    public override void OnInitializePotentialDrag(PointerEventData eventData)
    {
        PointerEvents.potentialDrag.SendUp(parent, eventData);
        base.OnInitializePotentialDrag(eventData);
    }

    public override void OnBeginDrag(PointerEventData eventData)
    {
        float across = Math.Abs(eventData.delta.x) - Math.Abs(eventData.delta.y);
        _routeTo = !horizontal && across > 0 || !vertical && across < 0 ? parent : null;
        if (_routeTo is not null) PointerEvents.beginDrag.SendUp(_routeTo, eventData);
        else base.OnBeginDrag(eventData);
    }

    public override void OnDrag(PointerEventData eventData)
    {
        if (_routeTo is not null) PointerEvents.drag.SendUp(_routeTo, eventData);
        else base.OnDrag(eventData);
    }

    public override void OnEndDrag(PointerEventData eventData)
    {
        if (_routeTo is not null) PointerEvents.endDrag.SendUp(_routeTo, eventData);
        else base.OnEndDrag(eventData);
        _routeTo = null;
    }
}

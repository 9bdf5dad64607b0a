using System;
using System.Collections.Generic;

namespace Engine.EventSystems;

/// <summary>Whoever hears that a press or drag begins hears its end too, at the latest when it is switched off.</summary>
public interface IEventHandler : IHeld
{
    void IHeld.LetGo() => EventSystem.LetGo((Component)this);
}

// A component gets the events whose interface it has.
public interface IPointerOverHandler : IEventHandler { void OnPointerOver(PointerEventData eventData); }
public interface IPointerAwayHandler : IEventHandler { void OnPointerAway(PointerEventData eventData); }
public interface IPointerDownHandler : IEventHandler { void OnPointerDown(PointerEventData eventData); }
public interface IPointerUpHandler : IEventHandler { void OnPointerUp(PointerEventData eventData); }
public interface IPointerClickHandler : IEventHandler { void OnPointerClick(PointerEventData eventData); }
/// <summary>The pointer went down on something that can be dragged.</summary>
public interface IInitializePotentialDragHandler : IEventHandler { void OnInitializePotentialDrag(PointerEventData eventData); }
public interface IBeginDragHandler : IEventHandler { void OnBeginDrag(PointerEventData eventData); }
public interface IDragHandler : IEventHandler { void OnDrag(PointerEventData eventData); }
public interface IEndDragHandler : IEventHandler { void OnEndDrag(PointerEventData eventData); }
/// <summary>The wheel turned.</summary>
public interface IWheelHandler : IEventHandler { void OnWheel(PointerEventData eventData); }
public interface ISelectedHandler : IEventHandler { void OnSelected(); }
public interface IUnselectedHandler : IEventHandler { void OnUnselected(); }

/// <summary>The kinds of events, to send them by hand.</summary>
public static class PointerEvents
{
    public static readonly PointerEvent<IPointerOverHandler> over = new(static (handler, data) => handler.OnPointerOver(data));
    public static readonly PointerEvent<IPointerAwayHandler> away = new(static (handler, data) => handler.OnPointerAway(data));
    public static readonly PointerEvent<IPointerDownHandler> down = new(static (handler, data) => handler.OnPointerDown(data));
    public static readonly PointerEvent<IPointerUpHandler> up = new(static (handler, data) => handler.OnPointerUp(data));
    public static readonly PointerEvent<IPointerClickHandler> click = new(static (handler, data) => handler.OnPointerClick(data));
    public static readonly PointerEvent<IInitializePotentialDragHandler> potentialDrag =
        new(static (handler, data) => handler.OnInitializePotentialDrag(data));
    public static readonly PointerEvent<IBeginDragHandler> beginDrag = new(static (handler, data) => handler.OnBeginDrag(data));
    public static readonly PointerEvent<IDragHandler> drag = new(static (handler, data) => handler.OnDrag(data));
    public static readonly PointerEvent<IEndDragHandler> endDrag = new(static (handler, data) => handler.OnEndDrag(data));
    public static readonly PointerEvent<IWheelHandler> wheel = new(static (handler, data) => handler.OnWheel(data));
    public static readonly PointerEvent<ISelectedHandler> selected = new(static (handler, _) => handler.OnSelected());
    public static readonly PointerEvent<IUnselectedHandler> unselected = new(static (handler, _) => handler.OnUnselected());
}

/// <summary>
/// One kind of event, sent to the components of an object that handle it.
/// One that fails doesn't keep the others from hearing.
/// </summary>
public sealed class PointerEvent<T> where T : class
{
    readonly Action<T, PointerEventData> _call;

    internal PointerEvent(Action<T, PointerEventData> call) => _call = call;

    /// <summary>Also to what is just being switched off. False when nobody there handles it.</summary>
    public bool Send(SceneObject? target, PointerEventData eventData)
    {
        if (target == null) return false;
        bool isHandled = false;
        foreach (Component component in target.Components) isHandled |= Tell(component, eventData);
        return isHandled;
    }

    /// <summary>Notes who on an object is there to hear it.</summary>
    internal void List(SceneObject? target, List<Component> hearers)
    {
        hearers.Clear();
        if (target == null) return;
        foreach (Component component in target.Components)
            if (component is T && component.isActiveAndEnabled) hearers.Add(component);
    }

    /// <summary>To those who were noted. Each is off the list before it hears.</summary>
    internal void Send(List<Component> hearers, PointerEventData eventData)
    {
        while (hearers.Count > 0) Send(hearers, hearers[0], eventData);
    }

    /// <summary>To one of them.</summary>
    internal void Send(List<Component> hearers, Component hearer, PointerEventData eventData)
    {
        if (hearers.Remove(hearer)) Tell(hearer, eventData);
    }

    bool Tell(Component component, PointerEventData eventData)
    {
        if (component is not T handler || !component.isActiveAndEnabled && !component.isAwake) return false;
        try
        {
            _call(handler, eventData);
        }
        catch (Exception exception)
        {
            component.Report(exception);
        }
        return true;
    }

    /// <summary>To the nearest object that handles it, from this one upward. Returns that one.</summary>
    public SceneObject? SendUp(SceneObject? from, PointerEventData eventData)
    {
        SceneObject? handler = FindHandler(from);
        if (handler is not null) Send(handler, eventData);
        return handler;
    }

    public SceneObject? FindHandler(SceneObject? from)
    {
        if (from == null) return null;
        for (Transform? t = from.place; t is not null; t = t.parentOrNull)
            foreach (Component component in t.owner.Components)
                if (component is T && component.isActiveAndEnabled) return t.owner;
        return null;
    }
}

using System;
using System.Collections.Generic;

namespace Engine.EventSystems;

/// <summary>
/// The base of all event handlers.
/// A handler that is disabled during a press or drag is normally still notified of the end.
/// </summary>
public interface IEventHandler : IReleasedOnDisable
{
    void IReleasedOnDisable.Release() => EventSystem.ReleaseHandler((Component)this);
}

// Components receive an event by implementing its interface.
public interface IPointerOverHandler : IEventHandler { void OnPointerOver(PointerEventData eventData); }
public interface IPointerAwayHandler : IEventHandler { void OnPointerAway(PointerEventData eventData); }
public interface IPointerDownHandler : IEventHandler { void OnPointerDown(PointerEventData eventData); }
public interface IPointerUpHandler : IEventHandler { void OnPointerUp(PointerEventData eventData); }
public interface IPointerClickHandler : IEventHandler { void OnPointerClick(PointerEventData eventData); }
/// <summary>Called when the pointer is pressed on something that can be dragged.</summary>
public interface IInitializePotentialDragHandler : IEventHandler { void OnInitializePotentialDrag(PointerEventData eventData); }
public interface IBeginDragHandler : IEventHandler { void OnBeginDrag(PointerEventData eventData); }
public interface IDragHandler : IEventHandler { void OnDrag(PointerEventData eventData); }
public interface IEndDragHandler : IEventHandler { void OnEndDrag(PointerEventData eventData); }
public interface IWheelHandler : IEventHandler { void OnWheel(PointerEventData eventData); }
public interface ISelectedHandler : IEventHandler { void OnSelected(); }
public interface IUnselectedHandler : IEventHandler { void OnUnselected(); }

/// <summary>All kinds of events, for code that sends or forwards events.</summary>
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
/// One kind of event, sent to all components of an object that handle it.
/// If one of them throws an exception, the others still get the event.
/// </summary>
public sealed class PointerEvent<T> where T : class
{
    readonly Action<T, PointerEventData> _call;

    internal PointerEvent(Action<T, PointerEventData> call) => _call = call;

    /// <summary>
    /// Sends the event to all components of an object that handle it and are enabled or just being disabled.
    /// Returns false if there are none.
    /// </summary>
    public bool Send(SceneObject? target, PointerEventData eventData)
    {
        if (target == null) return false;
        bool isHandled = false;
        foreach (Component component in target.Components) isHandled |= SendTo(component, eventData);
        return isHandled;
    }

    /// <summary>Lists the enabled components of an object that handle the event.</summary>
    internal void ListHandlers(SceneObject? target, List<Component> handlers)
    {
        handlers.Clear();
        if (target == null) return;
        foreach (Component component in target.Components)
            if (component is T && component.isActiveAndEnabled) handlers.Add(component);
    }

    /// <summary>
    /// Sends the event to all listed components. Removes each from the list before calling it, because the call may send the event again,
    /// for example by disabling the component.
    /// </summary>
    internal void Send(List<Component> handlers, PointerEventData eventData)
    {
        while (handlers.Count > 0) Send(handlers, handlers[0], eventData);
    }

    /// <summary>Sends the event to one component if it is still listed.</summary>
    internal void Send(List<Component> handlers, Component handler, PointerEventData eventData)
    {
        if (handlers.Remove(handler)) SendTo(handler, eventData);
    }

    bool SendTo(Component component, PointerEventData eventData)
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

    /// <summary>
    /// Sends the event to the nearest object that handles it, from the given one upwards in the hierarchy.
    /// Returns that object, or null if there is none.
    /// </summary>
    public SceneObject? SendUp(SceneObject? from, PointerEventData eventData)
    {
        SceneObject? handler = FindHandler(from);
        if (handler is not null) Send(handler, eventData);
        return handler;
    }

    public SceneObject? FindHandler(SceneObject? from)
    {
        if (from == null) return null;
        for (Transform? t = from.rawTransform; t is not null; t = t.parentOrNull)
            foreach (Component component in t.owner.Components)
                if (component is T && component.isActiveAndEnabled) return t.owner;
        return null;
    }
}

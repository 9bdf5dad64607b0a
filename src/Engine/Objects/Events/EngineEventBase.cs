using System;
using System.Collections.Generic;

namespace Engine.Events;

/// <summary>
/// An event that first calls its saved listeners (<see cref="AuthoredListener"/>), and then those that were added at runtime.
/// </summary>
[Stored]
public abstract partial class EngineEventBase
{
    [Stored] List<AuthoredListener> _authored = [];

    /// <summary>Replaced by a new array at each change, so that listeners can be added and removed while the event is raised.</summary>
    Delegate[] _listeners = [];

    /// <summary>Removes the listeners that were added at runtime, not the authored ones.</summary>
    public void RemoveAllListeners() => _listeners = [];

    public void AddAuthored(AuthoredListener listener) => _authored.Add(listener);

    private protected ReadOnlySpan<Delegate> Listeners => _listeners;

    /// <summary>A listener can be added several times. Null is ignored.</summary>
    private protected void Add(Delegate? listener)
    {
        if (listener is not null) _listeners = [.. _listeners, listener];
    }

    private protected void Remove(Delegate? listener)
    {
        if (listener is not null) _listeners = Array.FindAll(_listeners, other => !other.Equals(listener));
    }

    /// <param name="argument">The event's argument, passed to the saved listeners that take it.</param>
    private protected void CallAuthored(in CallArgument argument)
    {
        for (int i = 0; i < _authored.Count; i++) _authored[i].Call(argument);
    }
}

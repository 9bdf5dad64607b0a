using System;
using System.Collections.Generic;

namespace Engine.Events;

/// <summary>
/// Something that others can listen to: first the listeners that were authored with the object,
/// then those added while the program runs, in order. An error in a listener reaches whoever raised the event.
/// </summary>
[Stored]
public abstract partial class EngineEventBase
{
    [Stored] List<AuthoredListener> _authored = [];

    /// <summary>A new array for each change, so that listeners may come and go while the event is on its way.</summary>
    Delegate[] _listeners = [];

    /// <summary>Takes away the listeners that were added while the program runs.</summary>
    public void RemoveAllListeners() => _listeners = [];

    public void AddAuthored(AuthoredListener listener) => _authored.Add(listener);

    private protected ReadOnlySpan<Delegate> Listeners => _listeners;

    /// <summary>The same one may be added several times. None adds nothing.</summary>
    private protected void Add(Delegate? listener)
    {
        if (listener is not null) _listeners = [.. _listeners, listener];
    }

    private protected void Remove(Delegate? listener)
    {
        if (listener is not null) _listeners = Array.FindAll(_listeners, other => !other.Equals(listener));
    }

    /// <param name="argument">The event's own, for authored listeners that want it.</param>
    private protected void CallAuthored(in CallArgument argument)
    {
        for (int i = 0; i < _authored.Count; i++) _authored[i].Call(argument);
    }
}

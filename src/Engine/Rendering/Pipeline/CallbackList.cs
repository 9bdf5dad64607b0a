using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>A list of callbacks. If one throws an exception, that is logged, and the others are still called.</summary>
public sealed class CallbackList<T>
{
    /// <summary>Null for callbacks removed while the list is being called: removing the entry would skip the next callback.</summary>
    readonly List<Action<T>?> _listeners = [];
    int _sending;

    public void Add(Action<T> listener) => _listeners.Add(listener);

    public void Remove(Action<T> listener)
    {
        int index = _listeners.IndexOf(listener);
        if (index < 0) return;
        if (_sending > 0) _listeners[index] = null;
        else _listeners.RemoveAt(index);
    }

    internal void Send(T value)
    {
        _sending++;
        for (int i = 0; i < _listeners.Count; i++)
            try
            {
                _listeners[i]?.Invoke(value);
            }
            catch (Exception error)
            {
                Log.Exception("Rendering", error);
            }
        if (--_sending == 0) _listeners.RemoveAll(static listener => listener is null);
    }

    internal void Clear() => _listeners.Clear();
}

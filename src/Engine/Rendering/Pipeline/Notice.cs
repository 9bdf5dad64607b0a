using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Tells those who asked for it. One that fails is logged and doesn't keep the others from hearing.</summary>
public sealed class Notice<T>
{
    readonly List<Action<T>> _listeners = [];

    public void Add(Action<T> listener) => _listeners.Add(listener);
    public void Remove(Action<T> listener) => _listeners.Remove(listener);

    internal void Send(T value)
    {
        for (int i = 0; i < _listeners.Count; i++)
            try
            {
                _listeners[i](value);
            }
            catch (Exception error)
            {
                Log.Exception("Rendering", error);
            }
    }

    internal void Clear() => _listeners.Clear();
}

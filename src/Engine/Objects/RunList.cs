using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Components of one kind that are on, for a step of their own in every frame, in the order in which they came.</summary>
sealed class RunList<T> where T : Component
{
    readonly List<T?> _items = [];
    bool _isRunning, _hasGaps;

    public void Add(T item) => _items.Add(item);

    public void Remove(T item)
    {
        int place = _items.IndexOf(item);
        if (place < 0) return;
        if (!_isRunning) _items.RemoveAt(place);
        else
        {
            _items[place] = null;
            _hasGaps = true;
        }
    }

    public void Clear() => _items.Clear();

    /// <summary>
    /// Those that come meanwhile have their first turn in the next frame.
    /// An error in one is logged, and the others go on.
    /// </summary>
    public void Run(Action<T> step)
    {
        _isRunning = true;
        int place = 0, end = _items.Count;
        while (place < end)
        {
            try
            {
                for (; place < end; place++)
                    if (_items[place] is { } item) step(item);
            }
            catch (Exception exception)
            {
                if (_items[place] is { } item) item.Report(exception);
                else Log.Exception(typeof(T).Name, exception); // it had switched itself off
                place++;
            }
        }
        _isRunning = false;
        if (!_hasGaps) return;
        _items.RemoveAll(static item => item is null);
        _hasGaps = false;
    }
}

using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Components of one kind that are on, for a step of their own in every frame, in the order in which they came.</summary>
sealed class RunList<T> where T : Component
{
    readonly List<T?> _items = [];
    /// <summary>They haven't had a turn yet.</summary>
    readonly List<T> _new = [];
    bool _isRunning, _hasGaps;

    public void Add(T item) => _new.Add(item);

    public void Remove(T item)
    {
        int place = _new.Remove(item) ? -1 : _items.IndexOf(item);
        if (place < 0) return;
        if (!_isRunning) _items.RemoveAt(place);
        else
        {
            _items[place] = null;
            _hasGaps = true;
        }
    }

    /// <summary>Between two runs. Those that are new have their place among the others.</summary>
    public void Sort(Comparison<T> order)
    {
        _items.AddRange(_new);
        _new.Clear();
        _items.Sort(order!);
    }

    public void Clear()
    {
        _items.Clear();
        _new.Clear();
    }

    /// <summary>
    /// Those that come meanwhile have their first turn in the next frame, or with <see cref="RunNew"/>.
    /// An error in one is logged, and the others go on.
    /// </summary>
    public void Run(Action<T> step) => RunFrom(0, step);

    /// <summary>Only those that have come since the last turn. False when there are none.</summary>
    public bool RunNew(Action<T> step)
    {
        if (_new.Count == 0) return false;
        RunFrom(_items.Count, step);
        return true;
    }

    void RunFrom(int place, Action<T> step)
    {
        _items.AddRange(_new);
        _new.Clear();
        _isRunning = true;
        while (place < _items.Count)
        {
            try
            {
                for (; place < _items.Count; place++)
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
        if (_hasGaps) _items.RemoveAll(static item => item is null);
        _hasGaps = false;
    }
}

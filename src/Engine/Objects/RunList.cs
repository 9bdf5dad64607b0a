using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Enabled components of one type that are updated together in each frame.</summary>
sealed class RunList<T> where T : Component
{
    readonly List<T?> _items = [];
    /// <summary>Components that haven't been updated since they were added.</summary>
    readonly List<T> _new = [];
    bool _isRunning, _hasGaps;

    public void Add(T item) => _new.Add(item);

    public void Remove(T item)
    {
        int index = _new.Remove(item) ? -1 : _items.IndexOf(item);
        if (index < 0) return;
        if (!_isRunning) _items.RemoveAt(index);
        else
        {
            _items[index] = null;
            _hasGaps = true;
        }
    }

    /// <summary>
    /// Sorts all components. New components no longer count as new afterwards, so <see cref="RunNew"/> skips them.
    /// Must not be called during a run.
    /// </summary>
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
    /// Updates all components except those that are added meanwhile. If one throws, the error is logged and the others are still updated.
    /// </summary>
    public void Run(Action<T> step) => RunFrom(0, step);

    /// <summary>Updates only the components that were added since the last run. Returns false if there are none.</summary>
    public bool RunNew(Action<T> step)
    {
        if (_new.Count == 0) return false;
        RunFrom(_items.Count, step);
        return true;
    }

    void RunFrom(int index, Action<T> step)
    {
        _items.AddRange(_new);
        _new.Clear();
        _isRunning = true;
        while (index < _items.Count)
        {
            try
            {
                for (; index < _items.Count; index++)
                    if (_items[index] is { } item) step(item);
            }
            catch (Exception exception)
            {
                if (_items[index] is { } item) item.Report(exception);
                else Log.Exception(typeof(T).Name, exception); // the component was removed meanwhile, so only its type is known
                index++;
            }
        }
        _isRunning = false;
        if (_hasGaps) _items.RemoveAll(static item => item is null);
        _hasGaps = false;
    }
}

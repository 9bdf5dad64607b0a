using System.Collections;
using System.Collections.Generic;

namespace Engine;

public abstract partial class Component
{
    /// <summary>Running routines, and some that are done but not removed yet.</summary>
    List<Routine>? _routines;

    /// <summary>
    /// Starts a coroutine, which immediately runs up to its first wait.
    /// It continues while the component is disabled, and stops when the component is destroyed.
    /// </summary>
    public Routine StartRoutine(IEnumerator sequence)
    {
        CheckAlive();
        return new Routine(this, sequence);
    }

    public void StopAllRoutines()
    {
        // Repeated, because stopped routines may start new ones in their finally blocks.
        while (_routines is { } started)
        {
            _routines = null;
            foreach (Routine routine in started) routine.Stop();
        }
    }

    internal void AddRoutine(Routine routine)
    {
        _routines ??= [];
        if (_routines.Count == _routines.Capacity)
        {
            _routines.RemoveAll(static routine => routine.isDone);
            _routines.EnsureCapacity(_routines.Count * 2);
        }
        _routines.Add(routine);
    }
}

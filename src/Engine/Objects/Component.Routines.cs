using System.Collections;
using System.Collections.Generic;

namespace Engine;

public abstract partial class Component
{
    /// <summary>Those that run, and some that are done.</summary>
    List<Routine>? _routines;

    /// <summary>
    /// Runs a sequence at once up to where it first waits, then on in later frames, also while the component is switched off.
    /// It ends with the component.
    /// </summary>
    public Routine StartRoutine(IEnumerator sequence)
    {
        CheckAlive();
        return new Routine(this, sequence);
    }

    public void StopAllRoutines()
    {
        // Those that clean up may start others.
        while (_routines is { } started)
        {
            _routines = null;
            foreach (Routine routine in started) routine.Stop();
        }
    }

    internal void Keep(Routine routine)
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

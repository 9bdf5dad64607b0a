using System;
using System.Collections;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// Runs a sequence over several frames (a coroutine).
/// The sequence can yield a <see cref="Wait"/>, an <see cref="Operation"/>, a routine or another sequence to wait for its end.
/// After yielding anything else, it continues in the next frame.
/// </summary>
public sealed class Routine
{
    static readonly List<Routine> s_running = [];

    readonly Component _owner;
    /// <summary>The sequence that was started, and those nested in it. The innermost is the last.</summary>
    readonly List<IEnumerator> _sequences = new(1);
    object? _waitsFor;
    Wait.Until _until;
    double _time;
    int _lastFrame;
    bool _isStepping;

    /// <summary>Whether the routine has finished or was stopped.</summary>
    public bool isDone { get; private set; }

    internal Routine(Component owner, IEnumerator sequence)
    {
        _owner = owner;
        _sequences.Add(sequence);
        s_running.Add(this);
        owner.AddRoutine(this);
        Step();
    }

    /// <summary>
    /// Stops the routine at its current yield and runs the finally blocks around it.
    /// A routine that stops itself isn't interrupted before its next yield.
    /// </summary>
    public void Stop()
    {
        if (isDone) return;
        isDone = true;
        if (!_isStepping) DisposeSequences();
    }

    /// <summary>
    /// Continues all routines that are due.
    /// Skips routines that are started during this call, because they have already run their first step.
    /// </summary>
    internal static void ContinueAll(bool atEndOfFrame)
    {
        int end = s_running.Count;
        for (int i = 0; i < end; i++)
            if (s_running[i].IsDue(atEndOfFrame)) s_running[i].Step();
        s_running.RemoveAll(static routine => routine.isDone);
    }

    internal static void Reset() => s_running.Clear();

    bool IsDue(bool atEndOfFrame)
    {
        if (isDone || atEndOfFrame != (_until == Wait.Until.EndOfFrame)) return false;
        if (atEndOfFrame) return true;
        if (_lastFrame == Time.frameCount) return false;
        return _until switch
        {
            Wait.Until.Time => Time.time >= _time,
            Wait.Until.RealTime => Time.unscaledTime >= _time,
            _ => _waitsFor switch { Operation operation => operation.isDone, Routine routine => routine.isDone, _ => true },
        };
    }

    void Step()
    {
        _isStepping = true;
        _lastFrame = Time.frameCount;
        try
        {
            while (!isDone && !StepInnermost()) { }
        }
        catch (Exception exception)
        {
            _owner.Report(exception);
            isDone = true;
        }
        _isStepping = false;
        if (isDone) DisposeSequences();
    }

    /// <summary>Runs the innermost sequence up to its next yield or its end. Returns whether the routine now waits for something.</summary>
    bool StepInnermost()
    {
        IEnumerator sequence = _sequences[^1];
        if (!sequence.MoveNext())
        {
            _sequences.RemoveAt(_sequences.Count - 1);
            isDone |= _sequences.Count == 0;
            return false;
        }
        object? yielded = sequence.Current;
        if (yielded is IEnumerator inner)
        {
            _sequences.Add(inner);
            return false;
        }
        var wait = yielded as Wait;
        _waitsFor = yielded;
        _until = wait?.until ?? Wait.Until.NextFrame;
        if (wait is not null) _time = wait.seconds + (_until == Wait.Until.RealTime ? Time.unscaledTime : Time.time);
        return true;
    }

    /// <summary>Disposes sequences that haven't reached their end, innermost first, so that their finally blocks run.</summary>
    void DisposeSequences()
    {
        _waitsFor = null;
        while (_sequences.Count > 0)
        {
            var sequence = _sequences[^1] as IDisposable;
            _sequences.RemoveAt(_sequences.Count - 1);
            try
            {
                sequence?.Dispose();
            }
            catch (Exception exception)
            {
                _owner.Report(exception);
            }
        }
    }
}

/*
 * Checks when routines resume, how they end and whether steady frames allocate memory. A test body
 * runs inside TestEngine.Run, starts iterators on a host and calls TestEngine.Frame to move time
 * on. Most iterators append to the shared _log, so one text shows both which steps ran and in
 * which order. StartRoutine runs an iterator up to its first yield at once, so text is expected
 * before the first frame.
 */
using System;
using System.Collections;
using Xunit;

namespace Engine.Tests;

public class RoutineTests
{
    class Host : Behaviour;

    string _log = "";

    static Host MakeHost() => new SceneObject("host").AddComponent<Host>();

    IEnumerator Waits(Host host, Operation operation)
    {
        _log += "a";
        yield return null;
        _log += "b";
        yield return Inner();
        _log += "c";
        yield return Wait.Seconds(0.25f);
        _log += "d";
        yield return Wait.RealSeconds(0.25f);
        _log += "e";
        yield return Wait.EndOfFrame;
        _log += "f";
        yield return host.StartRoutine(Inner());
        _log += "g";
        yield return operation;
        _log += "h";
    }

    IEnumerator Inner()
    {
        _log += "1";
        // A yielded object that is no kind of wait costs one frame, just as null does.
        yield return "anything";
        _log += "2";
    }

    sealed class Countdown : Operation
    {
        int _left = 3;

        public Countdown() => Start();
        /// <summary>
        /// True on the third call, as _left goes from 3 over 2 and 1 to 0.
        /// </summary>
        protected override bool Advance() => --_left == 0;
    }

    [Fact]
    public void Each_kind_of_wait_ends_in_the_expected_frame() => TestEngine.Run(() =>
    {
        Host host = MakeHost();
        Time.timeScale = 0.5f;
        Routine routine = host.StartRoutine(Waits(host, new Countdown()));
        host.enabled = false; // the routine continues all the same
        // At half time scale a frame of 0.125 counts as 0.0625, so the scaled wait of 0.25 takes
        // four frames (3 to 6) and the real one two (7 and 8). A nested iterator hands back in the
        // frame in which it ends ("2" and "c" in frame 2), but a routine started separately does
        // so one frame later ("2" in frame 9, "g" in frame 10).
        string[] frames =
            ["a", "ab1", "ab12c", "ab12c", "ab12c", "ab12c", "ab12cd", "ab12cd", "ab12cdef1", "ab12cdef12", "ab12cdef12g", "ab12cdef12gh"];
        Assert.Equal(frames[0], _log);
        for (int i = 1; i < frames.Length; i++)
        {
            TestEngine.Frame(0.125f);
            Assert.Equal(frames[i], _log);
        }
        Assert.True(routine.isDone);
    });

    IEnumerator Endless(string name, Action? step = null)
    {
        try
        {
            while (true)
            {
                _log += name;
                step?.Invoke();
                yield return null;
            }
        }
        finally
        {
            _log += name + "! ";
        }
    }

    [Fact]
    public void Stopping_a_routine_runs_its_finally_block() => TestEngine.Run(() =>
    {
        Host host = MakeHost(), other = MakeHost();
        Routine a = host.StartRoutine(Endless("a"));
        host.StartRoutine(Endless("b"));
        other.StartRoutine(Endless("c"));
        a.Stop();
        Assert.Equal("abca! ", _log);
        // The finally block of "d" can't run while its step is still executing, so "b" ends first
        // and "d" follows at its next yield.
        host.StartRoutine(Endless("d", host.StopAllRoutines)); // the new routine itself stops all routines of its host
        Assert.Equal("abca! db! d! ", _log);
        _log = "";
        // The destruction waits until after the routines' step, so "c" is logged once more before
        // its finally block runs.
        Object.Destroy(other);
        TestEngine.Frame();
        Assert.Equal("cc! ", _log);
        TestEngine.Frame();
        Assert.Equal("cc! ", _log);
    });

    [Fact]
    public void Routines_started_by_a_finally_block_are_stopped_too() => TestEngine.Run(() =>
    {
        Host host = MakeHost();
        for (int i = 0; i < 20; i++) host.StartRoutine(Relay(host, i));
        host.StopAllRoutines();
        // The relays named -1 log as soon as they start, during the stop itself. Clearing the text
        // leaves only what a later frame would add.
        _log = "";
        TestEngine.Frame();
        Assert.Equal("", _log);

        IEnumerator Relay(Host owner, int name)
        {
            try
            {
                while (true)
                {
                    _log += name;
                    yield return null;
                }
            }
            finally
            {
                // Relays named -1 start no successor, which ends the chain.
                if (name >= 0) owner.StartRoutine(Relay(owner, -1));
            }
        }
    });

    [Fact]
    public void An_exception_only_ends_its_own_routine() => TestEngine.Run(() =>
    {
        using LogLines log = new();
        Host host = MakeHost();
        host.StartRoutine(Endless("a", () => throw new InvalidOperationException("broken step")));
        host.StartRoutine(Endless("b"));
        TestEngine.Frame();
        Assert.Equal("aa! bb", _log);
        Assert.Contains("host: System.InvalidOperationException: broken step", Assert.Single(log));
    });

    class Mover : Behaviour
    {
        protected override void OnUpdate() => transform.Translate(0, 0, Time.deltaTime);
        protected override void OnLateUpdate() => transform.Rotate(0, 1, 0);
    }

    static IEnumerator Blink(SceneObject obj)
    {
        // One Wait serves the whole loop, so blinking allocates nothing per round.
        Wait pause = Wait.Seconds(0.05f);
        while (true)
        {
            obj.SetActive(!obj.activeSelf);
            yield return pause;
            yield return null;
        }
    }

    [Fact]
    public void A_steady_frame_of_objects_makes_no_garbage() => TestEngine.Run(() =>
    {
        Host host = MakeHost();
        for (int i = 0; i < 10; i++)
        {
            var mover = new SceneObject("mover", typeof(Mover));
            mover.transform.SetParent(host.transform);
            host.StartRoutine(Blink(mover));
        }
        // Allocations that happen only in the first frames are over before the measurement.
        for (int i = 0; i < 30; i++) TestEngine.Frame();
        Assert.Equal(0, TestEngine.Garbage(frames: 100));
    });
}

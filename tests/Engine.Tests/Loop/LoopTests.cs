/*
 * Drives the main loop frame by frame and checks the order of posted work, survival of errors,
 * waiting on reset, pacing and the clocks in Time. Every test body runs inside TestEngine.Run and
 * advances through TestEngine.Frame, Loop.Run or Loop.Reset before it asserts. The results are
 * read from static state such as Loop.renderedFrameCount, so tests that use this count compare it
 * with a value taken just before the frame in question. Stubborn and Author supply a failing
 * destruction and slow background work.
 */
using System;
using System.Diagnostics;
using System.Threading;
using System.Threading.Tasks;
using Xunit;

namespace Engine.Tests;

public class LoopTests
{
    [Fact]
    public void Posted_actions_run_in_order_in_the_next_frame_and_an_error_stops_none() => TestEngine.Run(() =>
    {
        string order = "";
        // Wait makes sure that the actions are queued, from another thread, before the frame
        // starts.
        Task.Run(() =>
        {
            // The nested post happens while the queue is being run, so "d" has to wait for the
            // second frame.
            MainThread.Post(() => { order += "a"; MainThread.Post(() => order += "d"); });
            MainThread.Post(() => throw new InvalidOperationException("a posted fault"));
            MainThread.Post(() => order += "b");
        }).Wait();
        using var log = new LogLines();
        TestEngine.Frame();
        Assert.Equal("ab", order);
        Assert.Contains(log, line => line.Contains("a posted fault"));
        TestEngine.Frame();
        Assert.Equal("abd", order);
    });

    sealed class Stubborn : Object
    {
        private protected override void RunEnd() => throw new InvalidOperationException("a fault of the engine");
    }

    [Fact]
    public void The_game_continues_when_a_step_of_the_frame_fails() => TestEngine.Run(() =>
    {
        var other = new SceneObject("other");
        // The failing object is queued first, so the error strikes while other is still waiting;
        // the next frame has to finish that destruction.
        Object.Destroy(new Stubborn());
        Object.Destroy(other);
        int drawn = Loop.renderedFrameCount;
        using var log = new LogLines();
        TestEngine.Frame();
        Assert.Contains(log, line => line.StartsWith("[Loop] ") && line.Contains("a fault of the engine") && line.Contains("DestroyDeferred"));
        Assert.Equal(drawn + 1, Loop.renderedFrameCount);
        TestEngine.Frame();
        Assert.True(other == null);
    });

    sealed class Author : Behaviour
    {
        public Task writing = Task.CompletedTask;
        public bool isDisturbed;

        protected override void OnDestroy()
        {
            isDisturbed = !writing.IsCompleted;
            // Work that starts as late as this must also have ended when Loop.Reset returns.
            writing = Background.Run(_ => Thread.Sleep(50));
        }
    }

    [Fact]
    public void A_reset_destroys_objects_after_their_background_work_and_waits_for_new_work() => TestEngine.Run(() =>
    {
        var author = new SceneObject("author").AddComponent<Author>();
        author.writing = Background.Run(stop =>
        {
            // Ends early once stop is signalled; the 50 ms after it show that the reset waits for
            // the task itself and not just for the signal.
            stop.WaitHandle.WaitOne(10_000);
            Thread.Sleep(50);
        });
        Loop.Reset();
        Assert.False(author.isDisturbed);
        Assert.True(author.writing.IsCompleted);
    });

    [Fact]
    public void Frames_respect_the_rate_limit_and_may_be_drawn_more_rarely() => TestEngine.Run(() =>
    {
        int drawn = 0;
        RenderPipeline.screenDrawing.Add(_ => drawn++);
        Loop.targetFrameRate = 100;
        Loop.renderFrameInterval = 3;
        Loop.Run(1);
        var clock = Stopwatch.StartNew();
        Loop.Run(11);
        Assert.True(clock.ElapsedMilliseconds >= 100, $"11 frames took {clock.ElapsedMilliseconds} ms");
        // 1 + 11 = 12 frames, of which one in three is drawn.
        Assert.Equal(4, drawn);
    });

    [Fact]
    public void After_a_long_delay_game_time_advances_by_half_a_second_at_most() => TestEngine.Run(() =>
    {
        Loop.Run(1);
        Thread.Sleep(600);
        Loop.Run(1);
        Assert.Equal(0.5f, Time.deltaTime);
        Assert.True(Time.unscaledDeltaTime >= 0.6f);
    });

    [Fact]
    public void Movement_is_still_smooth_after_a_month() => TestEngine.Run(() =>
    {
        // A month is 2,592,000 s, where neighbouring floats lie 0.25 s apart, so a clock held in a
        // float could not advance by 1/64 s.
        TestEngine.Frame(30 * 24 * 3600);
        TrailRenderer trail = new SceneObject("trail").AddComponent<TrailRenderer>();
        trail.time = 0.1f;
        float start = new ViewBlock(1, 1).time.x;
        // The shaders' time only restarts after whole thousands of seconds, so a texture that scrolls by 0.001 per second never jumps.
        Assert.Equal(0, start / 1000 % 1);
        for (int i = 0; i < 12; i++)
        {
            trail.transform.position += Vector3.right;
            TestEngine.Frame(1 / 64f);
        }
        // Points live for 0.1 s, which is 6.4 frames of 1/64 s.
        Assert.InRange(trail.positionCount, 6, 8);
        Assert.Equal(12 / 64f, new ViewBlock(1, 1).time.x - start, 0.01f);
    });

    [Fact]
    public void Fixed_steps_do_not_change_the_unscaled_time() => TestEngine.Run(() =>
    {
        // A given step is not cut to half a second, as a measured delay is.
        Loop.Run(1, step: 60);
        Loop.Run(1, step: 60);
        Assert.Equal(60, Time.deltaTime);
        Assert.InRange(Time.unscaledDeltaTime, 0, 30);
    });

    [Fact]
    public void Nothing_is_drawn_for_a_minimised_window() => TestEngine.Run(() =>
    {
        TestInput.Minimize(true);
        TestEngine.Frame();
        int drawn = Loop.renderedFrameCount;
        TestEngine.Frame();
        Assert.Equal(drawn, Loop.renderedFrameCount);
        TestInput.Minimize(false);
        TestEngine.Frame();
        Assert.Equal(drawn + 1, Loop.renderedFrameCount);
    });
}

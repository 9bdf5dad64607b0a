using System;
using System.Collections.Concurrent;
using System.Runtime.ExceptionServices;
using System.Threading;
using Engine;

/// <summary>
/// The engine that the tests of a project share. It draws off-screen on its own thread, and runs one test at a time. Game time only
/// advances when a test runs a frame.
/// </summary>
public static class TestEngine
{
    public const int WIDTH = 320, HEIGHT = 180;

    static readonly BlockingCollection<Action> s_bodies = [];
    static readonly Thread s_thread = StartThread();
    /// <summary>
    /// Log line of an exception or a job conflict, which makes the current test fail even if its body succeeds. Null if there is none.
    /// </summary>
    static string? s_fault;

    /// <summary>Called before the body of each test, to reset state that <see cref="Loop.Reset"/> doesn't know.</summary>
    public static event Action? starting;

    /// <summary>
    /// Runs a test's body on the engine's thread, and then resets the engine. Throws if the body throws or the engine has logged a fault.
    /// </summary>
    public static void Run(Action body)
    {
        if (Thread.CurrentThread == s_thread) throw new InvalidOperationException("This is the engine's thread already");
        ExceptionDispatchInfo? failure = null;
        using var done = new ManualResetEventSlim();
        s_bodies.Add(() =>
        {
            try
            {
                if (!Window.isOpen) Loop.Start("test", WIDTH, HEIGHT, offscreen: true);
                try
                {
                    RenderPipeline.asset.msaaSampleCount = 1; // without antialiasing, the colours of edge pixels are exact
                    s_fault = null;
                    starting?.Invoke();
                    body();
                    if (s_fault != null) throw new InvalidOperationException(s_fault);
                }
                finally
                {
                    Loop.Reset();
                }
            }
            catch (Exception exception)
            {
                failure = ExceptionDispatchInfo.Capture(exception);
            }
            done.Set();
        });
        done.Wait();
        failure?.Throw();
    }

    /// <summary>Runs one whole frame, with the given time since the previous one.</summary>
    public static void Frame(float seconds = 1 / 64f) => Loop.Frame(seconds);

    /// <summary>Returns the bytes that this thread allocates on the managed heap in the given number of frames.</summary>
    public static long Garbage(int frames = 20) => Memory.Garbage(() =>
    {
        for (int i = 0; i < frames; i++) Frame();
    });

    /// <summary>Returns a pixel of the last frame. (0, 0) is the lower left corner.</summary>
    public static Color32 Pixel(int x, int y)
    {
        Span<Color32> pixel = stackalloc Color32[1];
        GraphicsDevice.screen.colors[0].Read(pixel, area: new RectInt(x, y, 1, 1));
        return pixel[0];
    }

    static Thread StartThread()
    {
        var thread = new Thread(() =>
        {
            Log.Written += static (level, line) =>
            {
                if (Thread.CurrentThread != s_thread) return;
                // If a step of the frame throws, the test fails, unless it records the log and checks it itself.
                if (level == LogLevel.Exception && line.StartsWith("[Loop]") && !LogLines.areOpen) s_fault ??= line;
                if (level == LogLevel.Error && line.StartsWith("[Jobs]")) s_fault ??= line; // a conflict between jobs
            };
            foreach (Action body in s_bodies.GetConsumingEnumerable()) body();
        }) { IsBackground = true, Name = "engine" };
        thread.Start();
        return thread;
    }
}

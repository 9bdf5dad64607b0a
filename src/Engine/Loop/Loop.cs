using System;
using System.Diagnostics;
using System.Threading;
using Engine.Entities;
using Engine.EventSystems;
using Engine.Playables;
using Engine.Video;
using Rig;
using Text;

namespace Engine;

/// <summary>The engine's frame, step by step, and its start and end.</summary>
public static class Loop
{
    /// <summary>
    /// Seconds by which the game goes on in a frame at most:
    /// who comes back to a program that was held up, or to a machine that slept, finds it as it was.
    /// </summary>
    const float LONGEST_STEP = 0.5f;

    static long s_lastFrame;

    /// <summary>Frames a second at most; 0 or less is as many as the machine can.</summary>
    public static int targetFrameRate { get; set; } = 60;

    /// <summary>Draws one frame in so many; the game itself runs on in all of them.</summary>
    public static int renderFrameInterval { get; set; } = 1;

    /// <summary>How many frames were drawn.</summary>
    public static int renderedFrameCount { get; private set; }

    /// <summary>One frame, this many seconds after the last one.</summary>
    public static void Frame(float seconds) => Frame(seconds, seconds);

    static void Frame(float seconds, float gameSeconds)
    {
        Time.StartFrame(seconds, gameSeconds);
        Do(Window.ReadEvents);
        Do(static () => Component.Pause(Window.isMinimized));

        Do(MainThread.RunPosted);
        Do(Operation.AdvanceAll);

        Do(TriggerContacts.Notify);
        Do(EventSystem.SendPointerEvents);
        Do(RichInputField.TakeText);

        Do(Component.UpdateAll);
        Do(static () => Routine.ContinueAll(atEndOfFrame: false));

        // If several of these animate the same value, the last one wins.
        Do(Tweener.Advance);
        Do(Animator.AdvanceAll);
        Do(Animation.AdvanceAll);
        Do(VideoPlayer.AdvanceAll); // their ends may begin timelines
        Do(PlayableDirector.AdvanceAll);
        Do(Tweener.BeginNew); // before the camera rig and worlds look where things are
        Do(Brain.AdvanceAll);

        Do(static () => World.InitializeAll(Time.deltaTime));
        Do(World.SimulateAll);

        Do(Tweener.BeginNew); // before trails do
        Do(Component.UpdateAllLate);
        Do(RichInputField.TakeEnd);
        Do(Sounds.Advance);

        Do(World.PresentAll);
        Do(Tweener.BeginNew);
        Do(static () => Animator.BeginNew());
        Do(PlayableDirector.BeginNew);

        Do(Object.DestroyDeferred);
        Do(RichText.RefreshAll);
        Do(Canvas.PrepareAll);

        Do(Draw);

        Do(static () => Routine.ContinueAll(atEndOfFrame: true));
        Do(Window.Show);
        Do(JobSystem.EndFrame);
    }

    /// <summary>A step that fails costs the game what was left of that step, not itself.</summary>
    static void Do(Action step)
    {
        try
        {
            step();
        }
        catch (Exception exception)
        {
            Log.Exception("Loop", exception);
        }
    }

    static void Draw()
    {
        if (Window.isMinimized || Time.frameCount % Math.Max(renderFrameInterval, 1) != 0)
        {
            RenderPipeline.SkipFrame();
            return;
        }
        GraphicsDevice.BeginFrame();
        try
        {
            RenderPipeline.DrawFrame();
        }
        finally
        {
            GraphicsDevice.EndFrame();
        }
        renderedFrameCount++;
    }

    /// <summary>Opens the window and makes the engine ready for its first frame.</summary>
    /// <param name="offscreen">Draws without a display.</param>
    public static void Start(string title, int width, int height, bool offscreen = false)
    {
        NativeHeap.ReturnLargeBlocks();
        Window.Open(title, width, height, offscreen);
        Sounds.Open(isSilent: offscreen);
        JobSystem.Start();
        s_lastFrame = Stopwatch.GetTimestamp();
    }

    /// <summary>Frames until the player closes the window, or so many.</summary>
    /// <param name="step">
    /// Seconds by which the game goes on in each, as fast as the machine can. 0 is real time.
    /// Only whoever waits for others, such as a server, still waits by the clock.
    /// </param>
    public static void Run(int frames = int.MaxValue, float step = 0)
    {
        for (int i = 0; i < frames && !Window.isClosing; i++)
        {
            if (step == 0) WaitForNextFrame();
            long now = Stopwatch.GetTimestamp();
            float seconds = (float)Stopwatch.GetElapsedTime(s_lastFrame, now).TotalSeconds;
            s_lastFrame = now;
            Frame(seconds, step > 0 ? step : Math.Min(seconds, LONGEST_STEP));
        }
    }

    /// <summary>Ends everything. False when something was left that somebody should have freed; the log names it.</summary>
    public static bool Stop()
    {
        Component.NotifyQuitAll();
        Preferences.Save();
        Reset();
        JobSystem.Stop();
        Sounds.Close();
        bool isClean = !NativeHeap.ReportLeaks();
        return Window.Close() && isClean;
    }

    /// <summary>Makes the engine as new, with its window still open: no objects, worlds or running work.</summary>
    public static void Reset()
    {
        Background.Reset(); // first, for it may use what all others free
        // What stands on top of others goes first.
        RichText.ResetAll();
        Canvas.ResetAll();
        Debug.Reset();
        Brain.ResetAll();
        VideoPlayer.ResetAll();
        PlayableDirector.ResetAll();
        Animation.ResetAll();
        Animator.ResetAll();
        Tweener.ResetAll();
        World.Reset();
        Bundle.Reset();
        Object.Reset();
        Physics.Reset();
        Sounds.Reset();
        RenderPipeline.Reset();
        MainThread.Reset();
        Input.Reset();
        Background.Reset(); // what began with the last notices
        JobSystem.EndFrame();
        targetFrameRate = 60;
        renderFrameInterval = 1;
        renderedFrameCount = 0;
    }

    static void WaitForNextFrame()
    {
        if (targetFrameRate <= 0) return;
        double frame = 1000.0 / targetFrameRate;
        // A sleep may last a millisecond too long; the rest is spent awake.
        while (frame - Stopwatch.GetElapsedTime(s_lastFrame).TotalMilliseconds is > 0 and var left)
            if (left > 2) Thread.Sleep((int)left - 1);
            else Thread.Yield();
    }
}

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

/// <summary>Runs the steps of the engine's frame, and starts and stops the engine.</summary>
public static class Loop
{
    /// <summary>
    /// Maximum real seconds that count as game time in one frame. Without this limit, the game would jump ahead after a hang.
    /// </summary>
    const float LONGEST_STEP = 0.5f;

    static long s_lastFrame;

    /// <summary>Maximum number of frames per second; 0 or less for as many as possible.</summary>
    public static int targetFrameRate { get; set; } = 60;

    /// <summary>Draws only every nth frame. The game itself is updated in all frames.</summary>
    public static int renderFrameInterval { get; set; } = 1;

    /// <summary>Number of frames drawn since the start or the last <see cref="Reset"/>.</summary>
    public static int renderedFrameCount { get; private set; }

    /// <summary>Runs one frame. The parameter is the time since the last frame.</summary>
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
        Do(RichInputField.ProcessInput);

        Do(Component.UpdateAll);
        Do(static () => Routine.ContinueAll(atEndOfFrame: false));

        // The order matters: if several of these steps animate the same value, the last one wins.
        Do(Tweener.Advance);
        Do(Animator.AdvanceAll);
        Do(Animation.AdvanceAll);
        Do(VideoPlayer.AdvanceAll); // before timelines, because the end of a video may start one
        Do(PlayableDirector.AdvanceAll);
        Do(Tweener.BeginNew); // before the camera rig and the entity worlds read positions
        Do(Brain.AdvanceAll);

        Do(static () => World.InitializeAll(Time.deltaTime));
        Do(World.SimulateAll);

        Do(Tweener.BeginNew); // before trails read positions
        Do(Component.UpdateAllLate);
        Do(RichInputField.FinishInput);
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

    /// <summary>Runs one step of the frame. If it throws, the error is logged, and the frame continues with the next step.</summary>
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
    /// <param name="offscreen">Whether to draw without a display.</param>
    public static void Start(string title, int width, int height, bool offscreen = false)
    {
        NativeHeap.ReturnLargeBlocks();
        Window.Open(title, width, height, offscreen);
        Sounds.Open(isSilent: offscreen);
        JobSystem.Start();
        s_lastFrame = Stopwatch.GetTimestamp();
    }

    /// <summary>Runs the given number of frames, or fewer if the window is closed.</summary>
    /// <param name="step">Seconds of game time per frame; the frames then run as fast as possible. 0 means real time.</param>
    public static void Run(int frames = int.MaxValue, float step = 0)
    {
        for (int i = 0; i < frames && !Window.isClosing; i++)
        {
            if (step == 0) WaitForNextFrame();
            long now = Stopwatch.GetTimestamp();
            float seconds = (float)Stopwatch.GetElapsedTime(s_lastFrame, now).TotalSeconds;
            s_lastFrame = now;
            // Only game time has a fixed or limited step. Unscaled time is always real time, for code that waits for a server and the like.
            Frame(seconds, step > 0 ? step : Math.Min(seconds, LONGEST_STEP));
        }
    }

    /// <summary>Stops the engine. Returns false if it finds native memory or graphics resources that were never freed.</summary>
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

    /// <summary>Ends running work and removes all scenes, entity worlds and loaded bundles, but keeps the window open.</summary>
    public static void Reset()
    {
        Background.Reset(); // waits for background work to end, because it may use objects that the following calls free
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
        Object.Reset(); // before physics, sound and rendering, which objects may still use while they are destroyed
        Physics.Reset();
        Sounds.Reset();
        RenderPipeline.Reset();
        MainThread.Reset();
        Input.Reset();
        Background.Reset(); // again, for work that OnDestroy callbacks have started
        JobSystem.EndFrame();
        targetFrameRate = 60;
        renderFrameInterval = 1;
        renderedFrameCount = 0;
    }

    static void WaitForNextFrame()
    {
        if (targetFrameRate <= 0) return;
        double frame = 1000.0 / targetFrameRate;
        // A sleep may take a millisecond too long, so the last one to two milliseconds are spent without sleeping.
        while (frame - Stopwatch.GetElapsedTime(s_lastFrame).TotalMilliseconds is > 0 and var left)
            if (left > 2) Thread.Sleep((int)left - 1);
            else Thread.Yield();
    }
}

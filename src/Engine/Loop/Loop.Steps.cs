using System;
using Text;

namespace Engine;

// The steps of modules that don't stand yet. A module that lands takes its step's place in Frame.
public static partial class Loop
{
    /// <summary>Draws into <see cref="GraphicsDevice.screen"/>.</summary>
    public static event Action? Drawing;

    static void AdvanceAnimators() { }
    static void AdvanceTimelines() { }
    static void MoveCameraRig() { }
    static void Draw()
    {
        RenderPipeline.DrawFrame();
        Drawing?.Invoke();
    }
    static void ResetModules()
    {
        Drawing = null;
        RichText.ResetAll();
        Canvas.ResetAll();
        Debug.Reset();
    }
}

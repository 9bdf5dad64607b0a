namespace Engine.Video;

/// <summary>Shows a film.</summary>
[Stored]
public sealed partial class VideoPlayer : Behaviour
{
    /// <summary>One frame of all that are on.</summary>
    internal static void AdvanceAll() { }
    internal static void ResetAll() { }
}

namespace Engine.Playables;

public enum DirectorWrapMode
{
    Hold, Loop, None,
}

/// <summary>Plays a timeline on the objects that are bound to its tracks.</summary>
[Stored]
public sealed partial class PlayableDirector : Behaviour
{
    public PlayableAsset? playableAsset;

    /// <summary>One frame of all that are on.</summary>
    internal static void AdvanceAll() { }
    internal static void ResetAll() { }
}

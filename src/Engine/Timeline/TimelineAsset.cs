using Engine.Playables;

namespace Engine.Timeline;

/// <summary>Tracks of clips that play side by side.</summary>
[Stored]
public sealed partial class TimelineAsset : PlayableAsset;

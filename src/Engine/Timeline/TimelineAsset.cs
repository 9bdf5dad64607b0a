using System;
using Engine.Playables;

namespace Engine.Timeline;

/// <summary>A set of tracks that play at the same time.</summary>
[Stored]
public sealed partial class TimelineAsset : PlayableAsset
{
    public TimelineTrack[] tracks = [];

    /// <summary>Duration in seconds, up to the end of the last clip.</summary>
    public override double duration
    {
        get
        {
            double end = 0;
            foreach (TimelineTrack track in tracks) end = Math.Max(end, track.duration);
            return end;
        }
    }

    /// <summary>Returns null if there is no such track.</summary>
    public TimelineTrack? GetOutputTrack(int index) => (uint)index < (uint)tracks.Length ? tracks[index] : null;
}

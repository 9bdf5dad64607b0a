using System;
using Engine.Playables;

namespace Engine.Timeline;

/// <summary>Tracks that play side by side.</summary>
[Stored]
public sealed partial class TimelineAsset : PlayableAsset
{
    public TimelineTrack[] tracks = [];

    /// <summary>Up to the end of the last clip.</summary>
    public override double duration
    {
        get
        {
            double end = 0;
            foreach (TimelineTrack track in tracks) end = Math.Max(end, track.duration);
            return end;
        }
    }

    /// <summary>Null where there is none.</summary>
    public TimelineTrack? GetOutputTrack(int index) => (uint)index < (uint)tracks.Length ? tracks[index] : null;
}

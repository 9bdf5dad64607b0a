using Engine.Playables;

namespace Norq;

/// <summary>Detects when the timeline passes the start of a clip.</summary>
public abstract class CrossingBehaviour : ClipBehaviour
{
    double _lastTime = -1;

    /// <summary>
    /// Returns whether the timeline has passed the start of the clip since the last call. Must be called in every frame. If the timeline
    /// was moved back, only a clip that starts exactly at the new time counts as passed. When a timeline loops, a clip that starts at 0
    /// usually doesn't count again.
    /// </summary>
    public bool Crosses(in Playable track, double start)
    {
        double time = track.time;
        // After the timeline has looped, the last time may be later than the start of a clip that was passed since then.
        bool isAnew = track.graph.previousTime < 0 && start > 0;
        bool crosses = time >= start && (isAnew || _lastTime < start) || time < _lastTime && time == start;
        _lastTime = time;
        return crosses;
    }
}

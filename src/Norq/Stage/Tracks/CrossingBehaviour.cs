using Engine.Playables;

namespace Norq;

/// <summary>Detects when the timeline passes the start of a clip.</summary>
public abstract class CrossingBehaviour : ClipBehaviour
{
    double _lastTime = -1;

    /// <summary>
    /// Whether the timeline has passed the start of the clip since the last call. Must be called in every frame. After a jump back, this is
    /// only true if the new time is exactly the start. When a timeline starts, everything between its beginning and the current time counts
    /// as passed. The same is true when it loops, except for clips that start at 0.
    /// </summary>
    public bool Crosses(in Playable track, double start)
    {
        double time = track.time;
        bool isAnew = track.graph.previousTime < 0 && start > 0;
        bool crosses = time >= start && (isAnew || _lastTime < start) || time < _lastTime && time == start;
        _lastTime = time;
        return crosses;
    }
}

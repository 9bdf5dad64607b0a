using Engine.Playables;

namespace Norq;

/// <summary>Detects when the timeline passes the start of a clip.</summary>
public abstract class CrossingBehaviour : ClipBehaviour
{
    double _lastTime = -1;

    /// <summary>Returns whether the timeline has passed the start of the clip since the last call. Must be called in every frame.</summary>
    public bool Crosses(in Playable track, double start)
    {
        double time = track.time;
        // If the timeline has just restarted, _lastTime is from the previous loop, and can't be compared with the start of the clip.
        // Restarts are ignored for clips that start at 0, so these clips are usually only detected in the first loop.
        bool isAnew = track.graph.previousTime < 0 && start > 0;
        bool crosses = time >= start && (isAnew || _lastTime < start) || time < _lastTime && time == start;
        _lastTime = time;
        return crosses;
    }
}

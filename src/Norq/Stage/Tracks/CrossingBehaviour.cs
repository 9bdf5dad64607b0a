using Engine.Playables;

namespace Norq;

/// <summary>Notices when the timeline passes the beginning of a clip, once each time.</summary>
public abstract class CrossingBehaviour : ClipBehaviour
{
    double _lastTime = -1;

    /// <summary>
    /// Ask in every frame. Going back counts only when it ends right there;
    /// a timeline that begins anew has passed what lies between its beginning and here.
    /// </summary>
    public bool Crosses(in Playable track, double start)
    {
        double time = track.time;
        bool isAnew = track.graph.timeBefore < 0 && start > 0;
        bool crosses = time >= start && (isAnew || _lastTime < start) || time < _lastTime && time == start;
        _lastTime = time;
        return crosses;
    }
}

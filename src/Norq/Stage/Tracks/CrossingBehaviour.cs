using Engine.Playables;

namespace Norq;

/// <summary>Notices when the timeline passes the beginning of a clip, once each time.</summary>
public abstract class CrossingBehaviour : ClipBehaviour
{
    double _lastTime = -1;

    /// <summary>Ask in every frame. Going back counts only when it ends right there.</summary>
    public bool Crosses(double time, double start)
    {
        bool crosses = time >= start && _lastTime < start || time < _lastTime && time == start;
        _lastTime = time;
        return crosses;
    }
}

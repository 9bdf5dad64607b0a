namespace Engine.Playables;

// This part sorts the directors: if several animate the same value, the one with the highest priority wins.
public sealed partial class PlayableDirector
{
    static long s_lastRank;
    static bool s_hasOrderChanged;

    /// <summary>
    /// Whether the next call of Play or Resume counts as a new start, for example because the director has stopped or its time was set.
    /// </summary>
    bool _isBeginning = true;
    /// <summary>
    /// If directors that start or resume in the same frame animate the same value, the one with the highest rank wins.
    /// A new start gives a director the highest rank. Resuming doesn't change the rank until the next sort, so that directors that are
    /// paused and resumed together keep their order.
    /// </summary>
    long _rank;

    /// <summary>
    /// The frame in which the director last started or resumed, and its <see cref="_rank"/> at that time.
    /// If several directors animate the same value, the highest priority wins.
    /// </summary>
    internal (int, long) priority { get; private set; }

    /// <summary>
    /// Gives the director priority over all directors that started or resumed in earlier frames.
    /// Does nothing if the director is already playing, unless its time was set since the last call of Play or Resume.
    /// </summary>
    void RaisePriority()
    {
        if (state == PlayState.Playing && !_isBeginning) return;
        if (_isBeginning || !_graph!.hasStepped) _rank = ++s_lastRank;
        priority = (Time.frameCount, _rank);
        s_hasOrderChanged = true;
    }

    /// <summary>Updates all enabled directors for one frame.</summary>
    internal new static void AdvanceAll()
    {
        SortIfChanged();
        s_running.Run(static director => director.Advance());
        // Directors that were started during this update may have missed their turn. They take their first step now.
        s_running.Run(static director =>
        {
            if (director._graph is { hasStepped: false }) director.AdvanceIfPlaying(0);
        });
        // If directors have started or stopped during this update, the playing ones apply their values again.
        // Without this, an object could lack animated values for one frame between two timelines.
        if (SortIfChanged()) s_running.Run(static director => director.AdvanceIfPlaying(0));
    }

    /// <summary>Sorts the directors by priority. Returns false if none has started, resumed or stopped since the last call.</summary>
    static bool SortIfChanged()
    {
        if (!s_hasOrderChanged) return false;
        s_hasOrderChanged = false;
        s_running.Sort(static (one, other) => one.priority.CompareTo(other.priority));
        s_running.Run(static director => director._rank = ++s_lastRank);
        return true;
    }
}

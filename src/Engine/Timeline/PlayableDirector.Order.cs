namespace Engine.Playables;

// Where several move the same thing, the last one counts: who began or went on last.
public sealed partial class PlayableDirector
{
    static long s_lastPlace;
    static bool s_hasChanged;

    /// <summary>It has yet to begin, or somebody has chosen its time since it was last told to play.</summary>
    bool _isBeginning = true;
    /// <summary>Its own among all. A beginning takes a new one, after all others.</summary>
    long _place;

    /// <summary>
    /// The greatest has the last word about what others may hold, too: that of who began or went on last.
    /// Those that go on in the same frame stay in the order of their own.
    /// </summary>
    internal (int, long) turn { get; private set; }

    /// <summary>Unless it only plays on.</summary>
    void ComeLast()
    {
        if (state == PlayState.Playing && !_isBeginning) return;
        if (_isBeginning || !_graph!.isShown) _place = ++s_lastPlace;
        turn = (Time.frameCount, _place);
        s_hasChanged = true;
    }

    /// <summary>One frame of all that are on.</summary>
    internal new static void AdvanceAll()
    {
        PutInOrder();
        s_running.Run(static director => director.Advance());
        // Some have only now been told to play: they begin where others have left what they move.
        s_running.Run(static director =>
        {
            if (director._graph is { isShown: false }) director.PlayOn(0);
        });
        // Where some have begun or ended, all show once more where they are, so that nothing else is seen between them.
        if (PutInOrder()) s_running.Run(static director => director.PlayOn(0));
    }

    /// <summary>False when nobody has begun, gone on or ended.</summary>
    static bool PutInOrder()
    {
        if (!s_hasChanged) return false;
        s_hasChanged = false;
        s_running.Sort(static (one, other) => one.turn.CompareTo(other.turn));
        s_running.Run(static director => director._place = ++s_lastPlace);
        return true;
    }
}

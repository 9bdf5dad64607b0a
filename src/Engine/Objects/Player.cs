namespace Engine;

/// <summary>The base of components that play something while they are on. All of a kind have their step in the frame together.</summary>
public abstract class Player<T> : Behaviour where T : Player<T>
{
    private protected static readonly RunList<T> s_running = new();

    /// <summary>Plays whenever it is switched on.</summary>
    public bool playOnAwake = true;

    public abstract void Play();
    public abstract void Stop();
    private protected abstract void Advance();

    protected override void OnEnable()
    {
        s_running.Add((T)this);
        if (playOnAwake) Play();
    }

    protected override void OnDisable()
    {
        s_running.Remove((T)this);
        Stop();
    }

    /// <summary>One frame of all that are on.</summary>
    internal static void AdvanceAll() => s_running.Run(static player => player.Advance());
    /// <summary>Those that have come since then begin, too, or what they move would be seen for a frame as nobody has it.</summary>
    internal static void BeginNew() => s_running.RunNew(static player => player.Advance());
    internal static void ResetAll() => s_running.Clear();
}

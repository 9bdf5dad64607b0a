namespace Engine;

/// <summary>Base class of components that play something while enabled. Components of the same type are updated together.</summary>
public abstract class Player<T> : Behaviour where T : Player<T>
{
    private protected static readonly RunList<T> s_running = new();

    /// <summary>Whether playback starts automatically when the component is enabled and its object is active.</summary>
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

    internal static void AdvanceAll() => s_running.Run(static player => player.Advance());
    /// <summary>
    /// Updates the players that were enabled since the last <see cref="AdvanceAll"/>.
    /// Otherwise, the frame would show their targets without the animation.
    /// </summary>
    internal static void BeginNew() => s_running.RunNew(static player => player.Advance());
    internal static void ResetAll() => s_running.Clear();
}

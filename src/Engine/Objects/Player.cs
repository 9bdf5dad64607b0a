using System;

namespace Engine;

/// <summary>The base of components that play something while they are on. All of a kind have their step in the frame together.</summary>
public abstract class Player<T> : Behaviour where T : Player<T>
{
    static readonly RunList<T> s_running = new();
    static Comparison<T>? s_newOrder;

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

    /// <summary>From the next frame on. Where several move the same thing, the last one counts.</summary>
    private protected static void Sort(Comparison<T> order) => s_newOrder = order;

    /// <summary>Each in its turn, when all have a new order.</summary>
    private protected virtual void OnSorted() { }

    /// <summary>After the others' turns, which may have told it to play.</summary>
    private protected virtual void BeginLate() { }

    /// <summary>One frame of all that are on.</summary>
    internal static void AdvanceAll()
    {
        if (s_newOrder is not null)
        {
            s_running.Sort(s_newOrder);
            s_newOrder = null;
            s_running.Run(static player => player.OnSorted());
        }
        s_running.Run(static player => player.Advance());
        s_running.Run(static player => player.BeginLate());
    }

    /// <summary>Those that have come since then begin, too, or what they move would be seen for a frame as nobody has it.</summary>
    internal static void BeginNew() => s_running.RunNew(static player => player.Advance());
    internal static void ResetAll() => s_running.Clear();
}

namespace Norq.Arcade;

/// <summary>
/// Does what an <see cref="ActionData"/> says, once. It is kept for the next time, so each run sets up its own state when it enters.
/// </summary>
public abstract class Action
{
    public enum Status { SUCCESS, FAILURE, RUNNING }

    /// <summary>Who else does the same, at the same time.</summary>
    internal Action? next;
    internal bool isBusy;

    /// <summary>The event that it belongs to.</summary>
    public ArcadeEventData EventData { get; private protected set; } = null!;

    /// <summary>The class of data that it takes.</summary>
    public abstract System.Type DataType { get; }

    /// <summary>What doesn't answer <see cref="Status.RUNNING"/> is over, without the other two.</summary>
    public virtual Status OnEnter(Director director, ActionData data, ArcadeEventData eventData) => Status.SUCCESS;

    /// <summary>Once a frame until it answers something else.</summary>
    public virtual Status OnExecute(Director director) => Status.SUCCESS;

    public virtual void OnExit(Director director) { }
}

public abstract class Action<TData> : Action where TData : ActionData
{
    public TData Data { get; private set; } = null!;

    public override System.Type DataType => typeof(TData);

    public override Status OnEnter(Director director, ActionData data, ArcadeEventData eventData)
    {
        Data = (TData)data;
        EventData = eventData;
        return OnEnter(director);
    }

    public abstract Status OnEnter(Director director);
}

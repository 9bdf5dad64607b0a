namespace Norq.Arcade;

/// <summary>Executes an <see cref="ActionData"/> once. Instances are reused, so each run must reset its state in OnEnter.</summary>
public abstract class Action
{
    public enum Status { SUCCESS, FAILURE, RUNNING }

    /// <summary>The next instance for the same data. Several are needed while the data is executed several times at once.</summary>
    internal Action? next;
    internal bool isBusy;

    /// <summary>The event that the action belongs to.</summary>
    public ArcadeEventData EventData { get; private protected set; } = null!;

    /// <summary>The type of data that the action executes.</summary>
    public abstract System.Type DataType { get; }

    /// <summary>
    /// Starts the action. If it returns anything but <see cref="Status.RUNNING"/>, the action is over, and OnExecute and OnExit aren't
    /// called, except inside a <see cref="RepeatAction"/>.
    /// </summary>
    public virtual Status OnEnter(Director director, ActionData data, ArcadeEventData eventData) => Status.SUCCESS;

    /// <summary>Called once per frame until it returns something else than <see cref="Status.RUNNING"/>.</summary>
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

namespace Norq.Arcade;

/// <summary>
/// Performs the action that an <see cref="ActionData"/> describes. Instances are reused for later runs, so OnEnter must reset their state.
/// </summary>
public abstract class Action
{
    public enum Status { SUCCESS, FAILURE, RUNNING }

    /// <summary>
    /// Next entry in the linked list of actions that were created for the same data, see <see cref="ActionData.firstInstance"/>.
    /// </summary>
    internal Action? next;
    internal bool isBusy;

    /// <summary>The event that the action belongs to.</summary>
    public ArcadeEventData EventData { get; private protected set; } = null!;

    /// <summary>The subclass of <see cref="ActionData"/> that describes this kind of action.</summary>
    public abstract System.Type DataType { get; }

    /// <summary>
    /// Starts the action. If this method returns <see cref="Status.RUNNING"/>, the action continues with <see cref="OnExecute"/> and ends
    /// with <see cref="OnExit"/>. A <see cref="RepeatAction"/> calls both methods even after <see cref="Status.SUCCESS"/>.
    /// </summary>
    public virtual Status OnEnter(Director director, ActionData data, ArcadeEventData eventData) => Status.SUCCESS;

    /// <summary>Called once per frame, as long as it returns <see cref="Status.RUNNING"/>.</summary>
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

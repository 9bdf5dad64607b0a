using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Base"), ArcadeActionContinuous]
[ArcadeActionDescription("重复执行，直到 {condition} 为 false 或者达到 {repeats} 次。")]
public sealed partial class RepeatData : ActionData
{
    /// <summary>Maximum number of times that the action is executed; negative for no limit.</summary>
    public ArcadeParamInt repeats = null!;
    public ArcadeParamBool condition = null!;
    public ActionData? child;

    protected internal override Action CreateAction() => new RepeatAction();
}

/// <summary>Repeats an action as long as it succeeds and a condition is true, at most once per frame.</summary>
public sealed class RepeatAction : Action<RepeatData>
{
    int _cursor;
    /// <summary>Whether the action ended immediately, because the condition was false or the number of repeats was 0.</summary>
    bool _isOver;
    Action? _child;

    public override Status OnEnter(Director director)
    {
        if (Data.child is null) return Status.FAILURE;
        _cursor = 0;
        _isOver = !Data.condition.Value || Data.repeats.Value == 0;
        return _isOver ? Status.SUCCESS : Status.RUNNING;
    }

    public override Status OnExecute(Director director)
    {
        if (_isOver) return Status.SUCCESS;
        if (_child is null)
        {
            Status? entry = director.Start(Data.child, EventData, out _child, keepsDone: true);
            if (_child is null) return entry ?? Status.SUCCESS;
        }
        Status status = director.Execute(_child);
        if (status != Status.SUCCESS) return status;
        int repeats = Data.repeats.Value;
        if (!Data.condition.Value || repeats >= 0 && ++_cursor >= repeats) return Status.SUCCESS;
        director.End(ref _child);
        return Status.RUNNING;
    }

    public override void OnExit(Director director) => director.End(ref _child);
}

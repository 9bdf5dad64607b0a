using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Base"), ArcadeActionContinuous]
[ArcadeActionDescription("为真时执行 {btrue}, 否则执行 {bfalse}.当前条件: {condition}")]
public sealed partial class BranchData : ActionData
{
    public ArcadeParamBool condition = null!;
    public ActionData? btrue, bfalse;

    protected internal override Action CreateAction() => new BranchAction();
}

/// <summary>Executes one of two actions, depending on a condition. Succeeds if no action is assigned for the condition's value.</summary>
public sealed class BranchAction : Action<BranchData>
{
    Action? _child;

    public override Status OnEnter(Director director) =>
        director.Start(Data.condition.Value ? Data.btrue : Data.bfalse, EventData, out _child) ?? Status.SUCCESS;

    /// <summary>
    /// There is no child if <see cref="OnEnter"/> has already succeeded. A <see cref="RepeatAction"/> calls this method even then.
    /// </summary>
    public override Status OnExecute(Director director) => _child is null ? Status.SUCCESS : director.Execute(_child);

    public override void OnExit(Director director) => director.End(ref _child);
}

/*
 * Runs a list of actions in order, with a cursor and the current child as its state between
 * frames. OnEnter only resets the cursor; OnExecute starts entries and advances them, and OnExit
 * ends a child that is still held.
 */
using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Base"), ArcadeActionContinuous, ArcadeActionDescription("顺序执行一系列动作")]
public sealed partial class SequenceData : ActionData
{
    public ActionData?[]? sequence;

    protected internal override Action CreateAction() => new SequenceAction();
}

/// <summary>Executes actions one after the other, until one fails. When one ends, the next one starts in the same frame.</summary>
public sealed class SequenceAction : Action<SequenceData>
{
    int _cursor;
    Action? _child;

    public override Status OnEnter(Director director)
    {
        _cursor = 0;
        return Data.sequence is null ? Status.FAILURE : Status.RUNNING;
    }

    public override Status OnExecute(Director director)
    {
        // The cursor is a field, so after RUNNING the next call resumes at the same entry.
        for (; _cursor < Data.sequence!.Length; _cursor++)
        {
            if (_child is null)
            {
                Status? entry = director.Start(Data.sequence[_cursor], EventData, out _child);
                if (entry == Status.FAILURE) return Status.FAILURE;
                // Nothing is left to execute for this entry, so the next one gets its turn at
                // once.
                if (_child is null) continue;
            }
            Status status = director.Execute(_child);
            // On failure the child stays assigned, and OnExit ends it.
            if (status != Status.SUCCESS) return status;
            director.End(ref _child);
        }
        return Status.SUCCESS;
    }

    public override void OnExit(Director director) => director.End(ref _child);
}

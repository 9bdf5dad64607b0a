/*
 * Runs a list of actions side by side and combines their results into one. OnEnter starts the
 * entries through the director and keeps those still running, OnExecute advances these once per
 * call, and OnExit ends what is left. Because instances are reused, OnEnter resets the success
 * flag and OnExit empties the list.
 */
using System.Collections.Generic;
using Engine;

namespace Norq.Arcade;

[Stored, ArcadeDataClassification("Base"), ArcadeActionContinuous, ArcadeActionDescription("并行执行一系列动作")]
public sealed partial class ParallelData : ActionData
{
    public ActionData?[]? actions;

    protected internal override Action CreateAction() => new ParallelAction();
}

/// <summary>Executes actions at the same time, until all have ended. Succeeds if at least one succeeds, or if the list is empty.</summary>
public sealed class ParallelAction : Action<ParallelData>
{
    /// <summary>The actions that didn't end immediately; null for each one that has ended since.</summary>
    readonly List<Action?> _children = [];
    bool _hasSucceeded;

    public override Status OnEnter(Director director)
    {
        if (Data.actions is null) return Status.FAILURE;
        _hasSucceeded = false;
        bool isEmpty = true;
        foreach (ActionData? data in Data.actions)
        {
            // A null status means that the entry gave nothing to run. It is skipped, so a list of
            // only such entries counts as empty.
            if (director.Start(data, EventData, out Action? child) is not { } status) continue;
            isEmpty = false;
            _hasSucceeded |= status == Status.SUCCESS;
            if (child is not null) _children.Add(child);
        }
        _hasSucceeded |= isEmpty;
        // If one entry succeeds at once and another keeps running, the result is RUNNING; should
        // the second fail later, the flag still makes the whole a SUCCESS.
        return _children.Count > 0 ? Status.RUNNING : _hasSucceeded ? Status.SUCCESS : Status.FAILURE;
    }

    public override Status OnExecute(Director director)
    {
        bool isRunning = false;
        for (int i = 0; i < _children.Count; i++)
        {
            Action? child = _children[i];
            if (child is null) continue;
            Status status = director.Execute(child);
            isRunning |= status == Status.RUNNING;
            if (status == Status.RUNNING) continue;
            _hasSucceeded |= status == Status.SUCCESS;
            // Clearing the slot instead of removing it keeps the loop's indexes valid, and stops
            // OnExit from ending this action again.
            _children[i] = null;
            director.End(ref child);
        }
        return isRunning ? Status.RUNNING : _hasSucceeded ? Status.SUCCESS : Status.FAILURE;
    }

    public override void OnExit(Director director)
    {
        foreach (Action? child in _children)
        {
            // A foreach variable can't be passed by ref, hence the copy.
            Action? ended = child;
            director.End(ref ended);
        }
        _children.Clear();
    }
}

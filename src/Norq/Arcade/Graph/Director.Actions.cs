using System;
using Engine;

namespace Norq.Arcade;

// Creates, starts and ends actions. An action that throws an exception in OnEnter or OnExecute has failed.
public sealed partial class Director
{
    /// <summary>Maximum depth of nested actions. Without this limit, actions that contain each other would overflow the stack.</summary>
    const int MAX_DEPTH = 500;

    int _depth;

    /// <summary>Returns an idle instance of the action for this data, or creates one. Returns null if neither is possible.</summary>
    public Action? AllocAction(ActionData? data)
    {
        if (data is null || _data is null) return null;
        if (data is LuaActionData scripted) return _lua!.AllocAction(scripted.name);
        Action? action = data.firstInstance;
        while (action is { isBusy: true }) action = action.next;
        if (action is null)
        {
            action = data.CreateAction();
            if (action is null)
            {
                Log.Warning(name, $"Failed to alloc action for {data.GetType()}");
                return null;
            }
            action.next = data.firstInstance;
            data.firstInstance = action;
        }
        action.isBusy = true;
        return action;
    }

    public void ReleaseAction(Action? action)
    {
        if (action is LuaAction scripted) scripted.Release();
        else if (action is not null) action.isBusy = false;
    }

    public bool TryGetLuaDataRule(string name, out ArcadeLuaDataRules.DataRule rule)
    {
        rule = default;
        return _data?.lua is { } rules && rules.TryGetRule(name, out rule);
    }

    /// <summary>Starts the action for the data. Returns null if <see cref="AllocAction"/> does.</summary>
    /// <param name="running">The started action if it is still running; otherwise null.</param>
    /// <param name="keepsDone">Whether an action that succeeds immediately also counts as running.</param>
    internal Action.Status? Start(ActionData? data, ArcadeEventData owner, out Action? running, bool keepsDone = false)
    {
        Action? action = running = null;
        Action.Status status = Action.Status.FAILURE;
        try
        {
            EnterNested();
            action = AllocAction(data);
            if (action is null) return null;
            status = action.OnEnter(this, data!, owner);
        }
        catch (Exception error)
        {
            Report(owner, error);
        }
        finally
        {
            _depth--;
        }
        if (status == Action.Status.RUNNING || keepsDone && status == Action.Status.SUCCESS) running = action;
        else ReleaseAction(action);
        return status;
    }

    internal Action.Status Execute(Action action)
    {
        try
        {
            EnterNested();
            return action.OnExecute(this);
        }
        catch (Exception error)
        {
            Report(action.EventData, error);
            return Action.Status.FAILURE;
        }
        finally
        {
            _depth--;
        }
    }

    /// <summary>Ends the action, releases it for reuse, and clears the reference. Does nothing if the reference is null.</summary>
    internal void End(ref Action? action)
    {
        if (action is not { } ended) return;
        action = null;
        try
        {
            ended.OnExit(this);
        }
        catch (Exception error)
        {
            Report(ended.EventData, error);
        }
        ReleaseAction(ended);
    }

    void EnterNested()
    {
        if (++_depth > MAX_DEPTH) throw new InvalidOperationException("Actions contain each other in a cycle");
    }

    void Report(ArcadeEventData owner, Exception error) =>
        Log.Error(this == null ? "" : name, $"{Lua.Behaviour.FormatException(error)}\nEvent: {owner.name}");
}

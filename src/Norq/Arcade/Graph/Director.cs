using System;
using System.Collections.Generic;
using Engine;
using Norq.Lua;

namespace Norq.Arcade;

/// <summary>
/// Runs the events of the <see cref="ArcadeData"/> beside it; without one it does nothing. Its modules hear what happens
/// and bring it to <see cref="Fire{TData, THappening}"/>, which starts the actions of each idle event whose condition is met.
/// From then on they advance once a frame.
/// </summary>
[Stored]
public sealed partial class Director : Engine.Behaviour
{
    /// <summary>The actions of an event that is under way; none once they are over.</summary>
    record struct Run(int Event, Action? Action);

    readonly List<Run> _running = [], _added = [];
    ArcadeData? _data;
    ArcadeEventData[] _events = [];
    /// <summary>By event: it is being started, or is under way.</summary>
    bool[] _isBusy = [];

    LuaModule? _lua;
    CollisionModule? _collision;
    EventModule? _event;
    TimelineModule? _timeline;

    /// <summary>Starts the events that wait for a script to say this.</summary>
    public void Fire(string? name) => _lua?.Fire(name!);

    /// <summary>The function decides whether a condition of this name is met; it gets the condition's parameters.</summary>
    public void RegisterConditionHandler(string? name, LuaFunction handler) => _lua?.RegisterConditionHandler(name!, handler);

    /// <summary>The function makes the table that does actions of this name, with OnEnter, OnExecute and OnExit.</summary>
    public void RegisterActionHandler(string? name, LuaFunction handler) => _lua?.RegisterActionHandler(name!, handler);

    protected override void OnCreate()
    {
        if (GetComponent<ArcadeData>() is not { events: { } events } data) return;
        _data = data;
        _events = events;
        _isBusy = new bool[events.Length];
        data.Bind();
        _lua = new LuaModule(this);
        _collision = new CollisionModule(this);
        _event = new EventModule(this);
        _timeline = new TimelineModule(this);
    }

    protected override void OnUpdate()
    {
        if (_data == null) return;
        _collision!.Update();
        _running.AddRange(_added);
        _added.Clear();
        for (int i = 0; i < _running.Count; i++)
        {
            Action action = _running[i].Action!;
            if (Execute(action) == Action.Status.RUNNING) continue;
            if (_data is null) return; // it has ended us, and so itself
            _running[i] = _running[i] with { Action = null };
            End(ref action!);
        }
        ForgetEnded();
    }

    protected override void OnDestroy()
    {
        if (_data is null) return;
        _data = null; // nothing starts any more
        EndAll(_running);
        EndAll(_added);
        _lua!.Dispose();
        _collision!.Dispose();
        _event!.Dispose();
        _timeline!.Dispose();
        _lua = null;
    }

    /// <summary>
    /// Starts each idle event that waits for what happened. An event counts as busy from the moment it is asked,
    /// so what its own actions cause doesn't start it anew.
    /// </summary>
    internal void Fire<TData, THappening>(THappening happening) where TData : ConditionData where THappening : struct, IHappening<TData>
    {
        for (int i = 0; i < _events.Length && _data != null; i++)
        {
            ArcadeEventData candidate = _events[i];
            if (_isBusy[i] || candidate is not { condition: TData condition, action: { } data }) continue;
            _isBusy[i] = true;
            if (Meets(happening, condition, candidate) && Start(data, candidate, out Action? action) == Action.Status.RUNNING)
                _added.Add(new Run(i, action));
            else _isBusy[i] = false;
        }
    }

    bool Meets<TData, THappening>(THappening happening, TData condition, ArcadeEventData candidate)
        where THappening : struct, IHappening<TData>
    {
        try
        {
            return happening.Meets(condition);
        }
        catch (Exception error)
        {
            Report(candidate, error);
            return false;
        }
    }

    /// <summary>Only now may they start again.</summary>
    void ForgetEnded()
    {
        int kept = 0;
        for (int i = 0; i < _running.Count; i++)
        {
            if (_running[i].Action is null) _isBusy[_running[i].Event] = false;
            else _running[kept++] = _running[i];
        }
        _running.RemoveRange(kept, _running.Count - kept);
    }

    void EndAll(List<Run> runs)
    {
        foreach (Run run in runs)
        {
            Action? action = run.Action;
            End(ref action);
        }
        runs.Clear();
    }
}

/// <summary>Something that events wait for.</summary>
interface IHappening<TData>
{
    bool Meets(TData condition);
}

using System;
using System.Collections.Generic;
using Engine;
using Norq.Lua;

namespace Norq.Arcade;

/// <summary>
/// Executes the events of the <see cref="ArcadeData"/> on the same object. The director's modules pass signals, such as clicks, to
/// <see cref="Fire{TData, TSignal}"/>. Each signal starts the actions of the events whose conditions it meets.
/// </summary>
[Stored]
public sealed partial class Director : Engine.Behaviour
{
    /// <summary>A running event: its index, and its action, which is null once the action has ended.</summary>
    record struct Run(int Event, Action? Action);

    readonly List<Run> _running = [], _added = [];
    ArcadeData? _data;
    ArcadeEventData[] _events = [];
    /// <summary>For each event, whether it is running or being started.</summary>
    bool[] _isBusy = [];

    LuaModule? _lua;
    CollisionModule? _collision;
    EventModule? _event;
    TimelineModule? _timeline;

    /// <summary>Called by scripts to fire an event by its name, see <see cref="LuaConditionData"/>.</summary>
    public void Fire(string? name) => _lua?.Fire(name!);

    /// <summary>Registers a function that decides whether script conditions with this name are met. It receives their parameters.</summary>
    public void RegisterConditionHandler(string? name, LuaFunction handler) => _lua?.RegisterConditionHandler(name!, handler);

    /// <summary>
    /// Registers the Lua function that creates the action with this name. The function returns a table, see <see cref="LuaAction"/>.
    /// </summary>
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
            if (_data is null) return; // the action has destroyed this director
            _running[i] = _running[i] with { Action = null };
            End(ref action!);
        }
        ForgetEnded();
    }

    protected override void OnDestroy()
    {
        if (_data is null) return;
        _data = null; // prevents further events from starting
        EndAll(_running);
        EndAll(_added);
        _lua!.Dispose();
        _collision!.Dispose();
        _event!.Dispose();
        _timeline!.Dispose();
        _lua = null;
    }

    /// <summary>Starts the action of each event whose condition the signal meets, unless the action is already running.</summary>
    internal void Fire<TData, TSignal>(TSignal signal) where TData : ConditionData where TSignal : struct, ISignal<TData>
    {
        for (int i = 0; i < _events.Length && _data != null; i++)
        {
            ArcadeEventData candidate = _events[i];
            if (_isBusy[i] || candidate is not { condition: TData condition, action: { } data }) continue;
            _isBusy[i] = true; // set first, because conditions and actions may call this method again
            if (Meets(signal, condition, candidate) && Start(data, candidate, out Action? action) == Action.Status.RUNNING)
                _added.Add(new Run(i, action));
            else _isBusy[i] = false;
        }
    }

    bool Meets<TData, TSignal>(TSignal signal, TData condition, ArcadeEventData candidate)
        where TSignal : struct, ISignal<TData>
    {
        try
        {
            return signal.Meets(condition);
        }
        catch (Exception error)
        {
            Report(candidate, error);
            return false;
        }
    }

    /// <summary>Removes ended events from the running ones. Only after this can they start again.</summary>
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

/// <summary>A signal, such as a click, that can start events of an event graph.</summary>
/// <typeparam name="TData">The type of event conditions that this signal can meet.</typeparam>
interface ISignal<TData>
{
    bool Meets(TData condition);
}

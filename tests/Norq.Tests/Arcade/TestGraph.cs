using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Arcade;

namespace Norq.Tests.Arcade;

/// <summary>An action that records its steps.</summary>
sealed class NotedData(List<string> notes, string name, Action.Status entry = Action.Status.SUCCESS, params Action.Status[] steps) : ActionData
{
    /// <summary>Called in OnEnter.</summary>
    public System.Action? then;

    protected internal override Action CreateAction() => new Noted();

    sealed class Noted : Action<NotedData>
    {
        int _step;

        public override Status OnEnter(Director director)
        {
            _step = 0;
            Note("+");
            Data.then?.Invoke();
            return Data.Entry;
        }

        public override Status OnExecute(Director director)
        {
            Note("");
            return _step < Data.Steps.Length ? Data.Steps[_step++] : Status.SUCCESS;
        }

        public override void OnExit(Director director) => Note("-");

        void Note(string what) => Data.Notes.Add(Data.Name + what);
    }

    List<string> Notes => notes;
    string Name => name;
    Action.Status Entry => entry;
    Action.Status[] Steps => steps;
}

/// <summary>Creates graphs, and runs single actions.</summary>
static class TestGraph
{
    public static Director Make(params ArcadeEventData[] events)
    {
        var graph = new SceneObject("graph");
        graph.AddComponent<ArcadeData>().events = events;
        return graph.AddComponent<Director>();
    }

    /// <summary>Creates a graph whose events start when "go" is fired.</summary>
    public static Director Make(params ActionData[] actions) =>
        Make([.. actions.Select((action, i) => On(new LuaConditionData { name = "go" }, action, $"event{i}"))]);

    public static ArcadeEventData On(ConditionData condition, ActionData action, string name = "") =>
        new() { name = name, condition = condition, action = action };

    public static ArcadeParamBool Is(bool value) => new() { value = value };
    public static ArcadeParamInt Number(int value) => new() { value = value };
    public static ArcadeParamFloat Number(float value) => new() { value = value };

    /// <summary>Runs an action of a director. Returns its last status, and the number of steps.</summary>
    /// <param name="frame">Duration in seconds of the frame that runs before each step. If it is 0, no frames run.</param>
    public static string Run(Director director, ActionData data, float frame = 0)
    {
        Action.Status? status = director.Start(data, new ArcadeEventData(), out Action? action);
        int steps = 0;
        for (; action is not null && steps < 100; steps++)
        {
            if (frame > 0) TestEngine.Frame(frame);
            status = director.Execute(action);
            if (status != Action.Status.RUNNING) director.End(ref action);
        }
        return $"{status} {steps}";
    }
}

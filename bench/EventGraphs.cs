/*
 * SetUp creates each action's data once and uses it twice: in the sequence of a graph and in a
 * flat list. Calls goes through the list and enters each action directly, while Graphs fires an
 * event on each director and then updates all components once. The difference is what the
 * directors and their sequences add to the actions.
 */
using BenchmarkDotNet.Attributes;
using Engine;
using Norq.Arcade;

namespace Norq.Bench;

/// <summary>
/// Running 100 graphs of 10 actions each, compared with calling the same actions from a list. Target: at most 3.5 times as long, nothing
/// allocated.
/// </summary>
public class EventGraphs
{
    const int GRAPHS = 100, ACTIONS = 10;

    readonly Director[] _directors = new Director[GRAPHS];
    readonly (Action action, ActionData data)[] _list = new (Action, ActionData)[GRAPHS * ACTIONS];
    readonly ArcadeEventData _event = new();

    [GlobalSetup]
    public void SetUp()
    {
        for (int g = 0; g < GRAPHS; g++)
        {
            // The actions of one graph share these parameters: even ones translate the moved
            // object, odd ones sample a point and save it to spot.
            ArcadeParamVector3 step = new() { value = new Vector3(1, 0, 0) }, spot = new();
            ArcadeParamTransform moved = new() { value = new SceneObject("moved").transform };
            var sequence = new ActionData[ACTIONS];
            for (int a = 0; a < ACTIONS; a++)
            {
                sequence[a] = a % 2 == 0
                    ? new TranslateData { variable = moved, translation = step }
                    : new SamplePointData { variable = moved, saveToVector = spot };
                // Graphs lie one after another in the list: action 4 of graph 3 is at 3 * 10 + 4 =
                // 34.
                _list[g * ACTIONS + a] = (sequence[a].CreateAction()!, sequence[a]);
            }
            var graph = new SceneObject("graph");
            var go = new ArcadeEventData
            {
                condition = new LuaConditionData { name = "go" }, action = new SequenceData { sequence = sequence },
            };
            graph.AddComponent<ArcadeData>().events = [go];
            _directors[g] = graph.AddComponent<Director>();
        }
    }

    [GlobalCleanup]
    public void CleanUp() => Object.Reset();

    [Benchmark(Baseline = true)]
    public void Calls()
    {
        // All actions get the first director and one shared event, whichever graph their data
        // belongs to.
        foreach ((Action action, ActionData data) in _list) action.OnEnter(_directors[0], data, _event);
    }

    [Benchmark]
    public void Graphs()
    {
        foreach (Director director in _directors) director.Fire("go");
        Component.UpdateAll();
    }
}

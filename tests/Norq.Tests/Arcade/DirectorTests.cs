/*
 * Checks how a Director turns a fired name, a label, a timeline clip, a click or a collision into
 * running events. Most tests build a graph with Make, let noted actions write into the shared
 * _notes list, trigger the graph and compare the text: "a+" for entering, "a" for a step and "a-"
 * for leaving. Entering happens inside the trigger, while running actions advance in
 * TestEngine.Frame, so the order of these calls decides the expected text. xUnit creates a new
 * instance for each test, so the list starts empty.
 */
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Playables;
using Engine.Timeline;
using Norq.Arcade;
using Norq.Tests.App;
using Xunit;
using static Norq.Arcade.Action.Status;
using static Norq.Tests.Arcade.TestGraph;

namespace Norq.Tests.Arcade;

/// <summary>When events start, and how they affect each other.</summary>
public class DirectorTests
{
    readonly List<string> _notes = [];
    string Notes => string.Join(" ", _notes);

    /// <summary>
    /// entry is the result of entering and steps are the results of the steps after it. An action
    /// that does not enter with RUNNING leaves just "name+" when an event starts it; RUNNING
    /// without steps gives "name+" and then "name name-" in one step.
    /// </summary>
    NotedData Does(string name, Action.Status entry = SUCCESS, params Action.Status[] steps) => new(_notes, name, entry, steps);

    /// <summary>Data for which there is no action class.</summary>
    sealed class DreamData : ActionData;

    [Fact]
    public void An_event_does_not_start_again_while_it_runs() => TestEngine.Run(() =>
    {
        // Events made from plain actions answer to "go", so "come" starts nothing.
        Director director = Make(Does("a", RUNNING, RUNNING, FAILURE), Does("b"));
        director.Fire("come");
        director.Fire("go");
        director.Fire("go");
        // The second "go" passes over a, which still runs, but starts b again, because b ended on
        // entry.
        Assert.Equal("a+ b+ b+", Notes);
        TestEngine.Frame();
        director.Fire("go");
        TestEngine.Frame();
        director.Fire("go");
        // The first frame uses up the RUNNING step of a, so the next "go" adds only b. The second
        // frame reaches FAILURE and a leaves, which frees it for the last "go".
        Assert.Equal("a+ b+ b+ a b+ a a- a+ b+", Notes);

        Object.Destroy(director.sceneObject);
        TestEngine.Frame();
        TestEngine.Frame();
        // Destroy is deferred: a gets one more step and then leaves. Without the destruction, the
        // second frame would have added another "a" before "a-".
        Assert.Equal("a+ b+ b+ a b+ a a- a+ b+ a a-", Notes);
    });

    [Fact]
    public void An_action_can_destroy_its_director() => TestEngine.Run(() =>
    {
        Director director = null!;
        NotedData end = Does("end");
        // The callback runs while the director is in the middle of stepping its events, which is
        // the hard moment to destroy it.
        end.then = () => Object.DestroyNow(director);
        director = Make(new SequenceData { sequence = [Does("wait", RUNNING), end] }, Does("other", RUNNING));
        director.Fire("go");
        using LogLines log = new();
        TestEngine.Frame();
        Assert.Empty(log);
        // A sequence enters its first child in its first step, not when it is entered itself, so
        // "other+" comes before "wait+". other is never stepped, but it must still leave.
        Assert.Equal("other+ wait+ wait wait- end+ other-", Notes);
    });

    [Fact]
    public void An_event_does_not_start_itself() => TestEngine.Run(() =>
    {
        Director director = null!;
        NotedData echo = Does("echo"), wall = Does("wall");
        echo.then = wall.then = () => director.Fire("go");
        director = Make(echo, wall);
        director.Fire("go");
        // The outer call starts echo, whose callback starts wall but not echo again; wall's own
        // call finds both busy. Then the outer call reaches wall, now finished, and its callback
        // starts echo in the same way.
        Assert.Equal("echo+ wall+ wall+ echo+", Notes);
    });

    /// <summary>
    /// Events wait for a label. If the first event that waits for label A fires label B, the other events that wait for A must still start.
    /// </summary>
    [Fact]
    public void Labels_fired_inside_an_event_do_not_disturb_other_events() => TestEngine.Run(() =>
    {
        ArcadeParamSceneObject a = new() { value = new SceneObject("A") }, b = new() { value = new SceneObject("B") };
        static OnReceiveEventConditionData Received(ArcadeParamSceneObject label) => new() { label = label };
        // The first event fires B while the events for A are still being started. The last one
        // waits for a label without a value.
        Make(
            On(Received(a), new FireEventData { label = b }), On(Received(a), Does("onA", RUNNING)),
            On(Received(b), Does("onB", RUNNING)), On(Received(new()), Does("onNothing")));
        FireEventAction.OnFire!(a.value);
        TestEngine.Frame();
        // onB is entered inside the first event, before onA, and the two are stepped in the order
        // in which they started.
        Assert.Equal("onB+ onA+ onB onB- onA onA-", Notes);
        Object.DestroyNow(a.value);
        FireEventAction.OnFire!(null);
        Assert.EndsWith("onB+ onA+ onNothing+", Notes); // A was destroyed and now equals null, so conditions with label A are met, too
    });

    [Fact]
    public void A_timeline_starts_the_events_that_wait_for_its_label() => TestEngine.Run(() =>
    {
        var ring = new EventTrackClip { label = "StringEvent", data = """{ "value": "ring" }""" };
        // The clip covers the time from 1 to 2 seconds, so the first half-second frame below must
        // not reach it.
        var track = new EventTrack { clips = [new TimelineClip { start = 1, duration = 1, asset = ring }] };
        var bell = new SceneObject("bell").AddComponent<PlayableDirector>();
        bell.playableAsset = new TimelineAsset { tracks = [track] };
        static TimelineEventConditionData Passes(PlayableDirector player, string label) =>
            new() { director = new() { value = player }, label = new() { value = label } };
        // The second and third condition each differ from the first in one thing, the label or the
        // player, and neither may start.
        Make(On(Passes(bell, "ring"), Does("rung")), On(Passes(bell, "stop"), Does("stopped")),
            On(Passes(new SceneObject("other").AddComponent<PlayableDirector>(), "ring"), Does("other")));
        bell.Play();
        TestEngine.Frame(0.5f);
        Assert.Equal("", Notes);
        // These frames take the time from 0.5 to 2 seconds, across the whole clip, yet the event
        // may start only once.
        for (int i = 0; i < 3; i++) TestEngine.Frame(0.5f);
        Assert.Equal("rung+", Notes);
    });

    [Fact]
    public void An_action_that_fails_does_not_stop_others() => TestEngine.Run(() =>
    {
        NotedData bad = Does("bad");
        bad.then = () => throw new System.InvalidOperationException("oh");
        // ring and knot contain themselves, so building or entering them without a check for
        // cycles would not end.
        var ring = new SequenceData();
        ring.sequence = [ring];
        var knot = new ParallelData();
        knot.actions = [knot];
        var parallel = new ParallelData { actions = [bad, new DreamData(), Does("good", RUNNING)] };
        Director director = Make(bad, new SetPositionData(), new DreamData(), ring, parallel, knot, Does("last"));
        using LogLines log = new();
        director.Fire("go");
        TestEngine.Frame();
        Assert.Equal("bad+ bad+ good+ last+ good good-", Notes);
        // event3 comes last because a sequence enters its children in its first step, during
        // Frame, while the others already fail in Fire. event2 has no such line; its missing
        // action is counted below.
        Assert.Equal(["event0", "event1", "event4", "event5", "event3"],
            log.Where(line => line.Contains("Event: ")).Select(line => line.Split("Event: ")[1]));
        Assert.StartsWith("[graph] oh\n", log[0]);
        // One comes from event2 and one from the child inside parallel, whose other child still
        // runs.
        Assert.Equal(2, log.Count(line => line == $"[graph] Failed to alloc action for {typeof(DreamData)}"));
        // Five event errors and two missing actions make 7, so nothing is reported twice.
        Assert.Equal(7, log.Count);

        _notes.Clear();
        director.Fire("go");
        // A failed event is not left marked as running: the ones that threw are entered again.
        Assert.Equal("bad+ bad+ good+ last+", Notes);
    });

    [Fact]
    public void Runs_after_the_first_leave_no_garbage() => TestEngine.Run(() =>
    {
        // wait and set each appear in three places of the graph, so one data object has to serve
        // several actions.
        ActionData wait = new WaitForSecondsData { duration = Number(0f) }, set = new SetBooleanData { variable = Is(true), boolean = true };
        ActionData again = new RepeatData { repeats = Number(2), condition = Is(true), child = set };
        var parallel = new ParallelData { actions = [wait, again, new BranchData { condition = Is(true), btrue = wait }] };
        Director director = Make(new SequenceData { sequence = [set, wait, parallel] }, set);
        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int i = 0; i < 20; i++)
            {
                // Not each call starts the sequence: its two repeats need two steps, so some calls
                // find it still running. Twenty rounds cover several complete runs.
                director.Fire("go");
                TestEngine.Frame();
            }
        }));
    });

    [Fact]
    public void Without_a_graph_events_cause_no_error() => TestEngine.Run(() =>
    {
        var director = new SceneObject("alone").AddComponent<Director>();
        director.Fire("go");
        // A null name is accepted and starts nothing.
        director.Fire(null);
        TestEngine.Frame();
        // The cast selects the overload that takes events, which gives a graph whose event array
        // is null.
        Make((ArcadeEventData[])null!).Fire("go");
    });

    /// <summary>A click starts the events of the collider under the pointer. Their first step is in the same frame.</summary>
    [Fact]
    public void Clicks_and_collisions_start_events() => TestEngine.Run(() =>
    {
        Game.Start();
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        // From here a click in the middle of the screen meets box at the origin, while far lies 50
        // units to the side.
        camera.transform.position = new Vector3(0, 0, -10);
        Gameplay.Camera!.Camera = camera;
        ArcadeParamCollider box = new() { value = new SceneObject("box").AddComponent<BoxCollider>() };
        ArcadeParamCollider far = new() { value = new SceneObject("far").AddComponent<BoxCollider>() };
        far.value!.transform.position = new Vector3(50, 0, 0);
        var actor = new SceneObject("actor").AddComponent<ArcadeActor>();
        var found = new ArcadeParamActor();
        var list = new ArcadeParamListActor { value = [actor] };
        var off = new ArcadeParamSceneObject { value = new SceneObject("off") };
        off.value!.SetActive(false);
        ConditionData[] conditions =
        [
            new OnClickConditionData { collider = box }, new OnClickConditionData { collider = box },
            new OnClickConditionData { collider = far }, new OnClickConditionData { collider = new() },
            new OnCollisionConditionData { collider = box, actor = new() { value = actor } }, new OnCollisionConditionData { collider = box },
            new OnCollisionConditionData { collider = far, actor = new() { value = actor } },
            new OnCollisionConditionData { collider = box, actor = new() { value = actor }, active = off },
            new OnCollisionWithFiltersConditionData { collider = box, actors = list, saveToVariable = found, once = true },
            new OnCollisionWithFiltersConditionData { collider = box },
        ];
        // Each action is named after the index of its condition, so the notes show which
        // conditions were met.
        Make([.. conditions.Select((condition, i) => On(condition, Does(i.ToString(), RUNNING)))]);
        TestInput.Click(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2);
        // Several events may share one collider. Condition 2 has another collider and condition 3
        // has none, so neither starts.
        Assert.Equal("0+ 1+ 0 0- 1 1-", Notes);

        _notes.Clear();
        ((ITriggerListener)actor).OnEntered(box.value!, box.value!.sceneObject);
        // 5 and 9 name no actor, 6 has another collider and 7 depends on an inactive object. 8
        // stores the actor in found, and its once flag switches the collider off.
        Assert.Equal(("4+ 8+", actor, false), (Notes, found.value, box.value!.enabled));
    });
}

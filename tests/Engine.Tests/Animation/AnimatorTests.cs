/*
 * Runs state machines built in code frame by frame and checks which state is current, what was
 * written to the transform and which callbacks came. Door makes a fresh machine, tests change its
 * states by index (0 shut, 1 opening, 2 wide), and Make puts it on an animator. The first frame
 * after a start or a Play shows the state's beginning whatever the frame's length, so elapsed time
 * counts from the second one. The log and the exit hook of StateLog are static: Make clears the
 * log, while a hook has to remove itself.
 */
using System;
using System.Collections.Generic;
using Xunit;
using static Engine.Tests.Animation.ClipTests;

namespace Engine.Tests.Animation;

/// <summary>Logs its callbacks in a static list, because each animator has its own copy of the behaviour.</summary>
[Stored]
public sealed partial class StateLog : AnimatorStateBehaviour
{
    /// <summary>
    /// Shared by all animators of a test. Lines read "+o0" for entering on layer 0, "o0.5" for an
    /// update at half the clip, "-o0" for leaving.
    /// </summary>
    public static readonly List<string> s_lines = [];
    /// <summary>
    /// Runs on each exit of any StateLog state until it is set to null, so a hook that should act
    /// once must clear it first.
    /// </summary>
    public static Action? s_onExit;
    public string word = "";

    protected internal override void OnEnter(Animator animator, AnimatorStateInfo info, int layer) => s_lines.Add($"+{word}{layer}");
    protected internal override void OnUpdate(Animator animator, AnimatorStateInfo info, int layer) =>
        s_lines.Add($"{word}{info.normalizedTime}");

    protected internal override void OnExit(Animator animator, AnimatorStateInfo info, int layer)
    {
        s_lines.Add($"-{word}{layer}");
        s_onExit?.Invoke();
    }
}

/// <summary>
/// Most tests use a door that is "shut", "opening" or "wide". The trigger "open" opens it, and a weight above 5 shuts it.
/// </summary>
public class AnimatorTests
{
    /// <summary>
    /// Lasts one second, so seconds and normalized time are the same number and x gains (to - from)
    /// per second. Equal ends give a clip that holds a value.
    /// </summary>
    static AnimationClip Slide(float from, float to, bool loops = false, string field = "localPosition") =>
        new() { name = $"{from} to {to}", loops = loops, curves = [Curve("", "Engine.Transform", field, [0, 1], [from, 0, 0, to, 0, 0])] };

    /// <summary>
    /// With no parameter there are no conditions, and the transition is taken when the clip ends.
    /// An exitTime of -1 sets no exit time, so a condition counts at once; a duration of 0 switches
    /// without a blend.
    /// </summary>
    static AnimatorTransition To(
        string state, string parameter = "", AnimatorComparison comparison = AnimatorComparison.IsSet, float value = 0,
        float duration = 0, float exitTime = -1) => new()
    {
        to = state, duration = duration, exitTime = exitTime,
        conditions = parameter == "" ? [] : [new() { parameter = parameter, comparison = comparison, value = value }],
    };

    /// <summary>
    /// The duration only applies from "shut" to "opening". The machine starts in its first state.
    /// Each call builds new objects, so a test can change one machine, or take a second layer from
    /// another call, without affecting others.
    /// </summary>
    static RuntimeAnimatorController Door(float duration = 0) => new()
    {
        name = "Door",
        parameters = [new() { name = "open", kind = AnimatorParameterKind.Trigger }, new() { name = "weight", value = 1 }],
        layers =
        [
            new()
            {
                name = "Base",
                states =
                [
                    new() { name = "shut", clip = Slide(0, 0, loops: true), transitions = [To("opening", "open", duration: duration)] },
                    new() { name = "opening", clip = Slide(0, 10), transitions = [To("wide")], behaviours = [new StateLog { word = "o" }] },
                    new() { name = "wide", clip = Slide(10, 10, loops: true), transitions = [To("opening", "open")] },
                ],
                fromAny = [To("shut", "weight", AnimatorComparison.IsAbove, 5)],
            },
        ],
    };

    /// <summary>
    /// Clears the log after the controller is set, so a test sees only its own lines. Call it
    /// before anything that should be logged.
    /// </summary>
    static Animator Make(RuntimeAnimatorController machine)
    {
        var animator = new SceneObject("Door").AddComponent<Animator>();
        animator.runtimeAnimatorController = machine;
        StateLog.s_lines.Clear();
        return animator;
    }

    static string StateOf(Animator animator)
    {
        foreach (string name in (string[])["shut", "opening", "wide"])
            if (animator.GetCurrentAnimatorStateInfo(0).IsName(name)) return name;
        return "";
    }

    [Fact]
    public void States_follow_conditions_and_the_end_of_clips() => TestEngine.Run(() =>
    {
        Animator door = Make(Door());
        door.SetTrigger("open");
        door.ResetTrigger("open");
        TestEngine.Frame(0.25f);
        Assert.Equal("shut", StateOf(door));

        door.SetTrigger("open");
        TestEngine.Frame(0.25f);
        Assert.Equal("opening", StateOf(door));
        TestEngine.Frame(0.5f);
        Assert.Equal(5, door.transform.localPosition.x);
        // The info is a snapshot: it still says 0.5 after the door has moved on.
        AnimatorStateInfo info = door.GetCurrentAnimatorStateInfo(0);
        Assert.Equal((0.5f, 1f, Animator.StringToHash("opening")), (info.normalizedTime, info.length, info.shortNameHash));
        // 0.5 + 0.75 passes the end at 1, so the transition without conditions leads to "wide".
        TestEngine.Frame(0.75f);
        Assert.Equal("wide", StateOf(door)); // doesn't open again, because the first transition has used up the trigger
        TestEngine.Frame(0.25f);
        Assert.Equal("wide", StateOf(door));
        Assert.Equal(0.5f, info.normalizedTime);

        door.SetFloat(Animator.StringToHash("weight"), 6);
        TestEngine.Frame(0.25f);
        Assert.Equal("shut", StateOf(door));
        // Entering and the first update fall in one frame; the frame that leaves the state brings
        // no update of it.
        Assert.Equal(["+o0", "o0", "o0.5", "-o0"], StateLog.s_lines);
    });

    [Fact]
    public void A_transition_blends_evenly_from_one_state_to_the_next() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door(duration: 1);
        machine.layers[0].states[0].clip = Slide(4, 4, loops: true);
        // Two seconds long, so the state can't end during the one-second blend. Scale and rotation
        // aren't in the old clip and are blended from what the transform holds.
        machine.layers[0].states[1].clip = new AnimationClip
        {
            curves =
            [
                Curve("", "Engine.Transform", "localPosition", [0, 2], [8, 0, 0, 8, 0, 0]),
                Curve("", "Engine.Transform", "localScale", [0, 2], [3, 3, 3, 3, 3, 3]),
                Curve("", "Engine.Transform", "localEulerAngles", [0], [0, 350, 0]),
            ],
        };
        Animator door = Make(machine);
        door.transform.localEulerAngles = new Vector3(0, 10, 0);
        TestEngine.Frame();
        door.SetTrigger("open");
        TestEngine.Frame();
        // The blend starts at weight 0. Half a second later it is at 0.5: x is midway between 4
        // and 8, the scale midway between the object's own 1 and 3.
        Assert.Equal((4f, 1f), (door.transform.localPosition.x, door.transform.localScale.x));
        TestEngine.Frame(0.5f);
        Assert.Equal("shut", StateOf(door)); // during a transition, the old state is still the current one
        Assert.Equal((6f, 2f), (door.transform.localPosition.x, door.transform.localScale.x));
        // From 10° to 350° the short way passes 0° at its middle; the long way would be at 180°
        // here.
        Assert.True(Quaternion.Angle(door.transform.localRotation, Quaternion.identity) < 0.1f, "not the shorter direction");
        TestEngine.Frame(0.5f);
        Assert.Equal("opening", StateOf(door));
        Assert.Equal((8f, 3f), (door.transform.localPosition.x, door.transform.localScale.x));
    });

    /// <summary>
    /// During the blend, the target rotation passes 180°. The arm would jump if the blend then switched to the shorter direction.
    /// </summary>
    [Fact]
    public void A_blend_keeps_its_direction_when_the_other_one_becomes_shorter() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door(duration: 1);
        machine.layers[0].states[1].clip = new AnimationClip
        {
            curves = [Curve("", "Engine.Transform", "localEulerAngles", [0, 1], [0, 0, 160, 0, 0, 200])],
        };
        Animator arm = Make(machine);
        TestEngine.Frame();
        arm.SetTrigger("open");
        TestEngine.Frame();
        // After 0.875 s the target is at 195° and the weight is 0.875, which gives about 171°. The
        // other direction, -165° * 0.875, would end near 216°, outside the range.
        for (int i = 0; i < 7; i++) TestEngine.Frame(0.125f);
        Assert.InRange(arm.transform.localEulerAngles.z, 150, 200);
    });

    [Fact]
    public void A_state_can_transition_to_itself() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states[1].transitions = [To("opening", "open", duration: 0.5f)];
        Animator door = Make(machine);
        door.Play("opening");
        TestEngine.Frame(0);
        door.SetTrigger("open");
        // The old playback reaches 0.5 here and the transition starts; the next 0.25 s is half of
        // its duration.
        TestEngine.Frame(0.5f);
        TestEngine.Frame(0.25f);
        Assert.Equal(5, door.transform.localPosition.x); // half-way between the old playback at 7.5 and the new one at 2.5
    });

    [Fact]
    public void A_trigger_stays_set_while_the_object_is_inactive() => TestEngine.Run(() =>
    {
        Animator door = Make(Door());
        door.Play("wide");
        TestEngine.Frame();
        Assert.Equal("wide", StateOf(door));
        door.sceneObject.SetActive(false);
        door.SetTrigger("open");
        TestEngine.Frame();
        door.sceneObject.SetActive(true);
        // Activation starts the machine again in its first state, before a frame has run; the
        // trigger then acts in the next frame.
        Assert.Equal("shut", StateOf(door));
        TestEngine.Frame();
        Assert.Equal("opening", StateOf(door));
    });

    /// <summary>
    /// If an attack is triggered again while it plays, it is repeated after its end. But if another state interrupts the attack, it isn't
    /// repeated.
    /// </summary>
    [Theory]
    [InlineData("shut", "open")]
    [InlineData("shut", "Play")]
    [InlineData("opening", "wide")]
    [InlineData("opening", "end")]
    public void A_trigger_for_the_current_state_only_counts_if_that_ends_automatically(string state, string next) => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.parameters = [.. machine.parameters, .. Array.ConvertAll<string, AnimatorParameter>(["again", "wide"],
            static name => new() { name = name, kind = AnimatorParameterKind.Trigger })];
        // The first transition leads to the state that is already playing, so "again" can only
        // wait. It must be kept if that state runs to its end, and dropped if "open", "wide" or
        // Play leads away.
        machine.layers[0].fromAny = [To(state, "again"), To("wide", "wide")];
        Animator door = Make(machine);
        door.Play(state);
        TestEngine.Frame();
        door.SetTrigger("again");
        TestEngine.Frame(0.25f);
        if (next == "Play") door.Play("wide");
        else if (next != "end") door.SetTrigger(next);
        // With the 0.25 s before, this just reaches the end of "opening", so the "end" case is in
        // "wide" now and returns to "opening" in the next frame. A trigger kept by mistake would
        // pull the other cases back to their first state in the same way.
        TestEngine.Frame(0.75f);
        Assert.Equal(next == "open" ? "opening" : "wide", StateOf(door));
        TestEngine.Frame(0.25f);
        Assert.Equal(next is "open" or "end" ? "opening" : "wide", StateOf(door));
    });

    /// <summary>The first layer ignores one of the two triggers. This mustn't affect the second layer, which reacts to both.</summary>
    [Theory]
    [InlineData("shut", "shut", "wide")]
    [InlineData("shut", "wide", "shut")]
    [InlineData("opening", "shut", "wide")]
    [InlineData("opening", "wide", "shut")]
    public void The_last_of_two_triggers_decides_the_final_state(string state, string first, string last) => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.parameters = Array.ConvertAll<string, AnimatorParameter>(["open", "shut", "wide"],
            static name => new() { name = name, kind = AnimatorParameterKind.Trigger });
        machine.layers = [machine.layers[0], Door().layers[0]];
        machine.layers[0].fromAny = [To("wide", "wide")];
        machine.layers[1].fromAny = [To("shut", "shut"), To("wide", "wide")];
        Animator door = Make(machine);
        door.Play(state, 1);
        TestEngine.Frame();
        door.SetTrigger(first);
        door.SetTrigger(last);
        // 0.75 s is less than the clip of "opening" lasts, so "wide" can only come from its
        // trigger.
        for (int i = 0; i < 3; i++) TestEngine.Frame(0.25f);
        Assert.True(door.GetCurrentAnimatorStateInfo(1).IsName(last));
    });

    [Fact]
    public void A_transition_on_a_value_wins_over_a_later_one_on_a_trigger() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        // Both conditions hold in the same frame; the order of the list decides.
        machine.layers[0].fromAny = [To("wide", "weight", AnimatorComparison.IsAbove, 5), To("opening", "open")];
        Animator door = Make(machine);
        TestEngine.Frame();
        door.SetFloat("weight", 6);
        door.SetTrigger("open");
        TestEngine.Frame();
        Assert.Equal("wide", StateOf(door));
    });

    [Fact]
    public void A_layer_blends_from_and_to_the_values_of_lower_layers() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states[0].clip = Slide(0, 10);
        machine.layers =
        [
            machine.layers[0],
            new()
            {
                states =
                [
                    new() { name = "nothing", transitions = [To("push", "open", duration: 0.25f)] },
                    new() { name = "push", clip = Slide(100, 100, loops: true), transitions = [To("nothing", "open", duration: 0.25f)] },
                ],
            },
        ];
        // Keeps the base layer in its slide when "open" is set for the upper one.
        machine.layers[0].states[0].transitions = [];
        Animator door = Make(machine);
        TestEngine.Frame();
        var positions = new List<float>();
        for (int i = 0; i < 8; i++)
        {
            if (i is 1 or 5) door.SetTrigger("open");
            TestEngine.Frame(0.125f);
            positions.Add(door.transform.localPosition.x);
        }
        // The base gains 1.25 per frame. A transition shows weight 0 in the frame of its trigger
        // and 0.5 in the next: (3.75 + 100) / 2 = 51.875 going up, (100 + 8.75) / 2 = 54.375 on
        // the way back to the empty state.
        Assert.Equal([1.25f, 2.5f, 51.875f, 100, 100, 100, 54.375f, 10], positions);
    });

    /// <summary>If the lower layer deactivated the lamp in each frame, the lamp's own animation would restart every time.</summary>
    [Fact]
    public void An_object_that_a_higher_layer_activates_is_never_deactivated_in_between() => TestEngine.Run(() =>
    {
        AnimationClip Switch(int value) =>
            new() { loops = true, curves = [Curve("Lamp", "Engine.SceneObject", "active", [0, 1], [value, value], CurveShape.Step)] };
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states = [new() { clip = Switch(0) }];
        machine.layers =
        [
            machine.layers[0],
            new() { states = [new() { name = "on", clip = Switch(1), transitions = [To("off", "open")] }, new() { name = "off" }] },
        ];
        var lamp = new SceneObject("Lamp");
        lamp.AddComponent<Engine.Animation>().clip = Slide(0, 10);
        Animator door = Make(machine);
        // The curves look for "Lamp" below the animator's object, so it has to be a child before
        // the first frame.
        lamp.transform.SetParent(door.transform);
        lamp.SetActive(false);
        TestEngine.Frame();
        // The frame before has activated the lamp; 0.5 s more brings its own slide to 5, which
        // needs it to stay active throughout.
        for (int i = 0; i < 2; i++) TestEngine.Frame(0.25f);
        Assert.Equal(5, lamp.transform.localPosition.x);
        // "off" has no clip, so the base layer's 0 comes through.
        door.SetTrigger("open");
        for (int i = 0; i < 2; i++) TestEngine.Frame(0.25f);
        Assert.False(lamp.activeSelf);
    });

    [Fact]
    public void All_layers_react_to_a_trigger() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers = [machine.layers[0], Door().layers[0]];
        Animator door = Make(machine);
        door.SetTrigger("open");
        TestEngine.Frame();
        Assert.True(door.GetCurrentAnimatorStateInfo(0).IsName("opening") && door.GetCurrentAnimatorStateInfo(1).IsName("opening"));
        // Ends "opening". "wide" also reacts to "open", so a trigger that was still set would lead
        // back in the next frame.
        TestEngine.Frame(1);
        TestEngine.Frame();
        Assert.True(door.GetCurrentAnimatorStateInfo(0).IsName("wide"), "the trigger was used twice");
    });

    [Theory]
    [InlineData(false, 7.5f)]
    [InlineData(true, 2.5f)]
    public void A_disabled_animator_resumes_but_restarts_if_its_object_was_inactive(bool withObject, float expected) => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states[0].clip = Slide(0, 10);
        Animator door = Make(machine);
        TestEngine.Frame();
        TestEngine.Frame(0.5f);
        // Off and on again, with a frame of no length each, so that the animator meets both
        // changes and no time is added. From 0.5, another 0.25 s gives 7.5 if it resumes and 2.5
        // if it restarts.
        foreach (bool isOn in new[] { false, true })
        {
            if (withObject) door.sceneObject.SetActive(isOn);
            else door.enabled = isOn;
            TestEngine.Frame(0);
        }
        TestEngine.Frame(0.25f);
        Assert.Equal(expected, door.transform.localPosition.x);
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_clip_that_deactivates_its_object_calls_all_events_and_can_play_again(bool hasMachine) => TestEngine.Run(() =>
    {
        // The last key switches the object off at the very time of the second event, and with a
        // machine the state ends there as well; "bye" still has to be called.
        var clip = new AnimationClip
        {
            curves = [Curve("", "Engine.SceneObject", "active", [0, 1], [1, 0], CurveShape.Step)],
            events = [new() { time = 0, method = "Write", text = "hello" }, new() { time = 1, method = "Write", text = "bye" }],
        };
        var note = new SceneObject("Note");
        ClipReceiver receiver = note.AddComponent<ClipReceiver>();
        if (hasMachine)
            note.AddComponent<Animator>().runtimeAnimatorController = new()
            {
                layers = [new() { states = [new() { name = "note", clip = clip, transitions = [To("over")] }, new() { name = "over" }] }],
            };
        else note.AddComponent<Engine.Animation>().clip = clip;
        for (int i = 0; i < 2; i++)
        {
            note.SetActive(false);
            note.SetActive(true);
            // The four frames show 0, 0.4 and 0.8 and then pass 1; the second round needs a fresh
            // start from 0.
            for (int frame = 0; frame < 4; frame++) TestEngine.Frame(0.4f);
            Assert.False(note.activeSelf);
        }
        Assert.Equal(["hello", "bye", "hello", "bye"], receiver.calls);
    });

    [Fact]
    public void A_layer_in_a_transition_reacts_afterwards_to_a_trigger_that_another_took() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.parameters = [.. machine.parameters, new() { name = "shut", kind = AnimatorParameterKind.Trigger }];
        // Only the second layer blends: when "shut" is set, it is still in its transition of 0.5
        // s, while the first layer takes the trigger at once.
        machine.layers = [machine.layers[0], Door(duration: 0.5f).layers[0]];
        foreach (AnimatorLayer layer in machine.layers) layer.fromAny = [To("shut", "shut")];
        Animator door = Make(machine);
        foreach (string trigger in (string[])["open", "shut"])
        {
            door.SetTrigger(trigger);
            TestEngine.Frame(0.125f);
        }
        // Another 0.5 s, enough to finish the transition and then act on the trigger that was kept
        // for this layer.
        for (int i = 0; i < 4; i++) TestEngine.Frame(0.125f);
        Assert.True(door.GetCurrentAnimatorStateInfo(0).IsName("shut") && door.GetCurrentAnimatorStateInfo(1).IsName("shut"));
        TestEngine.Frame(0.125f);
        Assert.Equal(0, door.transform.localPosition.x);
    });

    /// <summary>
    /// The state's last values must not depend on the length of the frames. Its events after the end of the transition aren't called.
    /// </summary>
    [Theory]
    [InlineData(0.8f, 0, 0.8f)]
    [InlineData(0.5f, 0.25f, 0.75f)]
    public void A_state_is_last_applied_exactly_where_its_transition_ends(float exitTime, float duration, float end) => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states[1].transitions = [To("wide", exitTime: exitTime, duration: duration)];
        // One event just before the end and one just after it; only the first may ring.
        machine.layers[0].states[1].clip!.events =
            [new() { time = end - 0.01f, method = "Ring" }, new() { time = end + 0.01f, method = "Ring" }];
        // Moves the last state to another property, so the position keeps what "opening" wrote
        // last.
        machine.layers[0].states[2].clip = Slide(2, 2, field: "localScale");
        Animator door = Make(machine);
        ClipReceiver receiver = door.sceneObject.AddComponent<ClipReceiver>();
        door.Play("opening");
        // Frames fall at 0.6 and 0.9, not at 0.8 or 0.75, so applying the state only at frame
        // times would leave x at 6 or 9.
        for (int i = 0; i < 8; i++) TestEngine.Frame(0.3f);
        Assert.Equal(["ring"], receiver.calls);
        Assert.Equal("wide", StateOf(door));
        Assert.Equal(end * 10, door.transform.localPosition.x, 0.001f);
    });

    [Theory]
    [InlineData(0)]
    [InlineData(0.1f)]
    public void Time_left_over_at_the_end_of_a_state_counts_for_the_next_one(float duration) => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states[1].transitions = [To("wide", duration: duration)];
        machine.layers[0].states[2].clip = Slide(10, 20);
        Animator door = Make(machine);
        door.Play("opening");
        // 1.6 s after the first frame: 1 s for "opening" and 0.6 s of "wide", so x = 16. The blend
        // doesn't shift this, because the next clip's time already runs during it.
        for (int i = 0; i < 5; i++) TestEngine.Frame(0.4f);
        Assert.Equal(16, door.transform.localPosition.x, 0.01f);
    });

    [Fact]
    public void A_state_that_is_left_in_its_first_frame_is_never_applied() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        // Would set the scale to 0 if it were applied even once; the trigger is already set before
        // the first frame.
        machine.layers[0].states[0].clip = Slide(0, 0, field: "localScale");
        Animator door = Make(machine);
        door.SetTrigger("open");
        TestEngine.Frame();
        Assert.Equal(("opening", 1f), (StateOf(door), door.transform.localScale.x));
    });

    [Fact]
    public void Scripts_can_play_states_and_set_parameters() => TestEngine.Run(() =>
    {
        Animator door = Make(Door());
        // Starts at a quarter of the clip; the frame of 1 s after it only shows this start, x =
        // 2.5.
        door.Play(Animator.StringToHash("opening"), 0, 0.25f);
        TestEngine.Frame(1);
        Assert.Equal(2.5f, door.transform.localPosition.x);
        door.Play("opening"); // the state is already playing, so it continues
        TestEngine.Frame(0.25f);
        Assert.Equal(5, door.transform.localPosition.x);
        door.speed = 2;
        TestEngine.Frame(0.125f);
        Assert.Equal(7.5f, door.transform.localPosition.x);

        // The value is damped, so a call only moves it part of the way to 9. No frame runs in
        // between, and 100 steps of 0.1 s are enough to pass 5.
        for (int i = 0; i < 100; i++) door.SetFloat("weight", 9, 0.5f, 0.1f);
        TestEngine.Frame(0);
        Assert.Equal("shut", StateOf(door));

        using LogLines messages = new();
        // Four calls without a target must not throw, and together they leave two messages, not
        // four.
        door.SetTrigger("nothing");
        door.SetTrigger("nothing");
        door.Play("nowhere");
        new SceneObject().AddComponent<Animator>().SetTrigger("open");
        Assert.Equal(2, messages.Count);
    });

    [Theory]
    [InlineData(float.PositiveInfinity)]
    [InlineData(float.NaN)]
    [InlineData(1e30f)]
    public void An_extreme_speed_neither_blocks_the_game_nor_breaks_the_animator(float speed) => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states[0].clip!.events = [new() { time = 0.5f, method = "Ring" }];
        machine.layers[0].states[0].clip!.curves = Slide(0, 10).curves;
        Animator door = Make(machine);
        ClipReceiver receiver = door.sceneObject.AddComponent<ClipReceiver>();
        TestEngine.Frame();
        door.speed = speed;
        for (int i = 0; i < 100; i++) TestEngine.Frame(0.3f);
        door.speed = 1;
        TestEngine.Frame(0.25f);
        float before = door.transform.localPosition.x;
        receiver.calls.Clear();
        TestEngine.Frame(0.5f);
        // The phase is unknown here. Half a loop either adds 5 or wraps and subtracts 5, so only
        // the size is checked; the next half completes one loop, which passes the event once.
        Assert.Equal(5, MathF.Abs(door.transform.localPosition.x - before), 0.01f);
        TestEngine.Frame(0.5f);
        Assert.Equal(["ring"], receiver.calls);
    });

    /// <summary>Either the state or the whole animator has a negative speed.</summary>
    [Theory]
    [InlineData(-1, 1)]
    [InlineData(1, -1)]
    public void Events_are_called_in_reverse_order_when_playing_backwards(float stateSpeed, float speed) => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        AnimatorState state = machine.layers[0].states[0];
        state.speed = stateSpeed;
        state.clip!.events = [new() { time = 0.25f, method = "Write", text = "a" }, new() { time = 0.5f, method = "Write", text = "b" }];
        Animator door = Make(machine);
        List<string> calls = door.sceneObject.AddComponent<ClipReceiver>().calls;
        // Starts at the end of the looping clip. 0.875 s back leads to 0.125, past b and a; 0.75 s
        // more wraps to 0.375 of the loop before, past b only.
        door.Play("shut", 0, 1);
        TestEngine.Frame();
        door.speed = speed;
        TestEngine.Frame(0.875f);
        TestEngine.Frame(0.75f);
        Assert.Equal(["b", "a", "b"], calls);
    });

    [Fact]
    public void A_clip_that_stayed_at_its_end_runs_backwards_without_delay() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states[1].transitions = [];
        Animator door = Make(machine);
        door.Play("opening");
        TestEngine.Frame();
        // Each long frame leaves the clip at one of its ends, and the next round starts from
        // there. If time had run on beyond the end, 0.25 s backwards wouldn't bring x to 7.5.
        foreach ((float speed, float expectedX) in new[] { (1f, 2.5f), (-1, 7.5f), (1, 2.5f) })
        {
            door.speed = speed;
            TestEngine.Frame(0.25f);
            Assert.Equal(expectedX, door.transform.localPosition.x);
            TestEngine.Frame(5);
        }
    });

    [Fact]
    public void A_transition_that_runs_backwards_returns_to_its_start() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door(duration: 0.5f);
        machine.layers[0].states[0].clip = Slide(4, 4);
        Animator door = Make(machine);
        door.SetTrigger("open");
        TestEngine.Frame();
        door.speed = -1;
        // Goes back far more than the transition has advanced; x must be the old state's 4, not
        // the new one's 0.
        TestEngine.Frame(2);
        Assert.Equal(4, door.transform.localPosition.x);
    });

    [Fact]
    public void A_state_callback_can_play_another_state() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states[2].behaviours = [new StateLog { word = "w" }];
        Animator door = Make(machine);
        door.Play("opening");
        TestEngine.Frame();
        // The hook runs while the animator goes on to "wide". That state is still entered, updated
        // and left before "shut" follows, all in one frame. Clearing the hook first keeps the exit
        // of "wide" from calling Play again.
        StateLog.s_onExit = () =>
        {
            StateLog.s_onExit = null;
            door.Play("shut");
        };
        TestEngine.Frame(1);
        Assert.Equal(["+o0", "o0", "-o0", "+w0", "w0", "-w0"], StateLog.s_lines);
        Assert.Equal("shut", StateOf(door));

        door.Play("opening");
        TestEngine.Frame();
        StateLog.s_onExit = () =>
        {
            StateLog.s_onExit = null;
            door.Play("shut");
            door.Play("wide"); // the animator is already changing to "wide", but this call still has to cancel Play("shut")
        };
        TestEngine.Frame(1);
        Assert.Equal("wide", StateOf(door));
    });

    [Fact]
    public void A_state_of_negative_speed_runs_backwards() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        AnimatorState shutting = machine.layers[0].states[1];
        shutting.speed = -2;
        shutting.clip!.events = [new() { time = 0.75f, method = "Ring" }];
        Animator door = Make(machine);
        List<string> calls = door.sceneObject.AddComponent<ClipReceiver>().calls;
        door.Play("opening");
        // A state that runs backwards starts at its clip's end, x = 10.
        TestEngine.Frame(0);
        Assert.Equal((10f, 0), (door.transform.localPosition.x, calls.Count));
        // 0.25 s at speed -2 goes back 0.5 s, from 10 to 5 and past the event at 0.75; the next
        // step reaches 0, which counts as the end.
        TestEngine.Frame(0.25f);
        Assert.Equal((5f, 1), (door.transform.localPosition.x, calls.Count));
        TestEngine.Frame(0.25f);
        Assert.Equal("wide", StateOf(door));
    });

    /// <summary>A transition with an exit time can be taken when the clip passes that time, in every loop, but not in between.</summary>
    [Fact]
    public void A_looping_state_is_only_left_at_the_exit_time() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        machine.layers[0].states[0].transitions = [To("wide", "open", exitTime: 0.75f)];
        Animator door = Make(machine);
        for (int i = 0; i < 5; i++) TestEngine.Frame(0.2f); // until 0.8 of the first loop
        door.SetTrigger("open");
        // The trigger came at 0.8, after the exit time, so it waits through the loop; the step
        // from 0.6 to 0.8 then passes 0.75.
        for (int i = 0; i < 4; i++) TestEngine.Frame(0.2f); // until 0.6 of the second loop
        Assert.Equal("shut", StateOf(door));
        TestEngine.Frame(0.2f);
        Assert.Equal("wide", StateOf(door));
    });

    [Fact]
    public void A_texture_offset_is_blended_from_its_current_value() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door(duration: 1);
        // There is only one key, so the length is set by hand to make the state outlast the
        // one-second blend.
        machine.layers[0].states[1].clip = new AnimationClip
        {
            length = 9, curves = [Curve("", "Engine.MeshRenderer", "material._MainTex_ST", [0], [1, 1, 0.5f, 0])],
        };
        Animator door = Make(machine);
        MeshRenderer renderer = door.sceneObject.AddComponent<MeshRenderer>();
        renderer.sharedMaterial = new Material(Shader.Find("Engine/Unlit"));
        TestEngine.Frame();
        door.SetTrigger("open");
        TestEngine.Frame();
        TestEngine.Frame(0.5f);
        // The animated value is read from the renderer's property block. Half-way from the offset
        // 0 to 0.5 is 0.25.
        var block = new PropertyBlock();
        renderer.GetPropertyBlock(block);
        Assert.Equal(new Vector4(1, 1, 0.25f, 0), block.GetVector(Shader.PropertyToID("_MainTex_ST")));
    });

    [Fact]
    public void Every_animator_has_its_own_behaviours() => TestEngine.Run(() =>
    {
        RuntimeAnimatorController machine = Door();
        Animator one = Make(machine), two = Make(machine);
        ((StateLog)Assert.Single(one.behaviours)).word = "x";
        Assert.Equal("o", ((StateLog)Assert.Single(two.behaviours)).word);
        Assert.Equal(3, machine.animationClips.Length);
    });

    [Fact]
    public void A_steady_frame_leaves_no_garbage() => TestEngine.Run(() =>
    {
        // The blend is so long that it is still running when the garbage is measured.
        RuntimeAnimatorController machine = Door(duration: 1e6f);
        // StateLog would allocate a string in each update.
        machine.layers[0].states[1].behaviours = [];
        Animator door = Make(machine);
        door.SetTrigger("open");
        Engine.Animation flag = Play(Slide(0, 1, loops: true));
        for (int i = 0; i < 3; i++) TestEngine.Frame();
        Assert.Equal(0, TestEngine.Garbage());
        // Makes sure that the clip really ran, since a scene that does nothing would pass the
        // check above as well.
        Assert.NotEqual(0, flag.transform.localPosition.x);
    });
}

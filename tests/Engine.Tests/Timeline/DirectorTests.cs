/*
 * Tests how PlayableDirector runs a TimelineAsset: the order of the clips' callbacks, and the
 * state of animated objects after playing, looping, pausing, jumping and competing with other
 * timelines. Make creates a director, TestEngine.Frame lets a number of seconds pass, and TakeLog
 * returns and empties what the LogClip behaviours wrote to a static list. That list and the
 * callback s_inProcess are shared by all directors, and Make resets both. Many tests call Frame(0)
 * right after Play, because the first frame after a fresh start shows the start time and ignores
 * its own length.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine.Playables;
using Engine.Tests.Animation;
using Engine.Timeline;
using Xunit;

namespace Engine.Tests.Timeline;

/// <summary>A track for clips that log their callbacks. Its mixer, if it has one, logs their weights.</summary>
[Stored]
public sealed partial class LogTrack : TimelineTrack
{
    public bool hasMixer;

    protected internal override ClipBehaviour? CreateMixer(PlayableGraph graph) => hasMixer ? new Mixer() : null;

    sealed class Mixer : ClipBehaviour
    {
        protected internal override void Process(in Playable playable, Object? bound)
        {
            // The weight is fadeIn minus fadeOut, so it is below 1 while a clip overlaps a
            // neighbour. Inputs that are not playing are left out, and the index shows which clip
            // a line belongs to.
            for (int i = 0; i < playable.inputCount; i++)
                if (playable.GetInput(i) is { isPlaying: true } input) LogClip.s_lines.Add($"{i}:{input.fadeIn - input.fadeOut}");
        }
    }
}

[Stored]
public sealed partial class LogClip : PlayableAsset
{
    /// <summary>
    /// Shared by the clips of all directors. When several directors run in one test, their lines
    /// are mixed in the order in which the callbacks came.
    /// </summary>
    public static readonly List<string> s_lines = [];
    /// <summary>Called while a clip is processed.</summary>
    public static Action? s_inProcess;
    public string word = "";

    /// <summary>
    /// Makes a new behaviour with its own copy of the word on each call, so directors that share a
    /// timeline asset do not share behaviours.
    /// </summary>
    protected internal override ClipBehaviour? CreateBehaviour(PlayableGraph graph) => new Behaviour { word = word };

    sealed class Behaviour : ClipBehaviour
    {
        public string word = "";

        protected internal override void OnPlay(in Playable playable) => s_lines.Add($"+{word}");
        protected internal override void OnPause(in Playable playable) => s_lines.Add($"-{word}");
        protected internal override void OnEnd() => s_lines.Add($"end {word}");
        protected internal override void OnDestroyed() => s_lines.Add($"gone {word}");

        protected internal override void Process(in Playable playable, Object? bound)
        {
            // Writes the word, the clip's local time and the name of the bound object, if there is
            // one, as in "a0.5 Stage". The line is added before s_inProcess is called, so it is in
            // the log even if that callback throws or stops the timeline.
            s_lines.Add($"{word}{playable.time}{(bound is null ? "" : $" {bound.name}")}");
            s_inProcess?.Invoke();
        }
    }
}

public class DirectorTests
{
    static TimelineClip Clip(string word, double start, double duration) =>
        new() { start = start, duration = duration, asset = new LogClip { word = word } };

    /// <summary>Clip a lasts from 0 to 1, clip b from 1 to 3.</summary>
    static TimelineAsset Two() =>
        new() { name = "Two", tracks = [new LogTrack { title = "Words", clips = [Clip("a", 0, 1), Clip("b", 1, 2)] }] };

    /// <summary>
    /// Clears the shared log and callback, so a test must set s_inProcess after its last call of
    /// Make, and must take the lines it needs before it makes another director.
    /// </summary>
    static PlayableDirector Make(TimelineAsset? timeline, DirectorWrapMode mode = DirectorWrapMode.None)
    {
        LogClip.s_lines.Clear();
        LogClip.s_inProcess = null;
        var director = new SceneObject("Stage").AddComponent<PlayableDirector>();
        (director.playableAsset, director.extrapolationMode) = (timeline, mode);
        return director;
    }

    /// <summary>
    /// The lines are copied before the list is cleared. Each assertion therefore sees only what was
    /// logged since the last call.
    /// </summary>
    static string[] TakeLog()
    {
        string[] lines = [.. LogClip.s_lines];
        LogClip.s_lines.Clear();
        return lines;
    }

    [Fact]
    public void A_timeline_runs_to_its_end() => TestEngine.Run(() =>
    {
        PlayableDirector director = Make(Two());
        var events = new List<string>();
        director.played += d => events.Add("played");
        director.stopped += d => events.Add($"stopped {d.state}");
        director.SetGenericBinding(((TimelineAsset)director.playableAsset!).GetOutputTrack(0), director);

        director.Play();
        Assert.True(director.playableGraph.IsPlaying() && !director.playableGraph.IsDone());
        // Keeps the graph in a variable, because it is checked again after the timeline has ended,
        // when it must no longer be valid.
        PlayableGraph graph = director.playableGraph;
        // The half second of this frame is not counted, because it is the first one after Play.
        // The next two frames lead to 0.75 and 1.5, which is 0.5 within clip b. The last one would
        // lead to 3.5, but b is processed at its end, 2, before everything is torn down.
        TestEngine.Frame(0.5f);
        Assert.Equal(["+a", "a0 Stage"], TakeLog());
        TestEngine.Frame(0.75f);
        Assert.Equal(["a0.75 Stage"], TakeLog());
        TestEngine.Frame(0.75f);
        Assert.Equal(["a1 Stage", "-a", "+b", "b0.5 Stage"], TakeLog()); // the first clip is also processed at its exact end
        TestEngine.Frame(2);
        Assert.Equal(["b2 Stage", "-b", "end a", "end b", "gone a", "gone b"], TakeLog());
        Assert.Equal(["played", "stopped Paused"], events);
        Assert.False(graph.IsValid() || graph.IsPlaying() || graph.IsDone());
        TestEngine.Frame(1);
        Assert.Empty(TakeLog());

        // A timeline that has ended starts from 0 again, and its first frame again ignores its
        // length.
        director.Play();
        TestEngine.Frame(1);
        Assert.Equal(["+a", "a0 Stage"], TakeLog());
    });

    [Fact]
    public void A_timeline_can_hold_its_end_or_loop() => TestEngine.Run(() =>
    {
        PlayableDirector held = Make(Two(), DirectorWrapMode.Hold);
        held.Play();
        TestEngine.Frame(0);
        // The time would be 5, but it is held at the duration, 3, which is 2 within clip b. Later
        // frames process b there again, and the state stays Playing although the graph is done.
        TestEngine.Frame(5);
        Assert.Equal("b2", TakeLog()[^1]);
        TestEngine.Frame(1);
        Assert.Equal(["b2"], TakeLog());
        Assert.Equal((3d, PlayState.Playing, true), (held.time, held.state, held.playableGraph.IsDone()));
        held.Pause();
        held.Resume();
        TestEngine.Frame(1);
        Assert.Equal((3d, "b2"), (held.time, TakeLog()[^1])); // the timeline still holds its end after the pause
        held.Stop();

        PlayableDirector ring = Make(Two(), DirectorWrapMode.Loop);
        ring.Play();
        TestEngine.Frame(0);
        TestEngine.Frame(2.5f);
        TakeLog();
        // 2.5 + 0.75 is 3.25, which is 0.25 in the next loop. Clip b is processed at its end
        // before clip a starts again.
        TestEngine.Frame(0.75f);
        Assert.Equal(["b2", "-b", "+a", "a0.25"], TakeLog());
        TestEngine.Frame(3.25f); // more than a whole loop
        Assert.Equal(["a1", "-a", "+b", "b2", "-b", "+a", "a0.5"], TakeLog());
        // 0.5 + 3.75 is 4.25, which is 1.25 in the next loop. Clip a therefore ends twice within
        // this frame, and b is played through once and then entered again.
        TestEngine.Frame(3.75f);
        Assert.Equal(["a1", "-a", "+b", "b2", "-b", "+a", "a1", "-a", "+b", "b0.25"], TakeLog());
        ring.Stop();

        ring = Make(new TimelineAsset { tracks = [new LogTrack { clips = [Clip("a", 0, 2)] }] }, DirectorWrapMode.Loop);
        ring.Play();
        TestEngine.Frame(0);
        TestEngine.Frame(1.5f);
        TestEngine.Frame(1);
        // The clip fills the whole timeline. So it keeps playing when the timeline loops, instead of stopping and starting again.
        Assert.Equal(["+a", "a0", "a1.5", "a2", "a0.5"], TakeLog());
        // One frame at infinite speed must not spoil the time for good. After it, half a second at
        // normal speed must again move the time by 0.5. A time that had become NaN would fail the
        // comparison.
        ring.playableGraph.SetSpeed(double.PositiveInfinity);
        TestEngine.Frame(1);
        ring.playableGraph.SetSpeed(1);
        double time = ring.time;
        TestEngine.Frame(0.5f);
        // Adding 2 and taking the remainder allows for a wrap between the two readings: from 1.75
        // to 0.25 the difference is -1.5, which gives 0.5.
        Assert.Equal(0.5, (ring.time - time + 2) % 2, 0.001);
        // The timeline is 2 seconds long and this number is odd, so the time wraps to 1, and the
        // next half second leads to 1.5.
        ring.time = 1_700_000_001; // as large as a server's time in Unix seconds
        TestEngine.Frame(0.5f);
        Assert.Equal(1.5, ring.time, 0.001);
        ring.Stop();

        // A timeline without tracks has nothing to repeat. There is no assertion: the test passes
        // if the frame returns without an exception.
        Make(new TimelineAsset(), DirectorWrapMode.Loop).Play();
        TestEngine.Frame(1);
    });

    /// <summary>
    /// Pausing ends the running clip at once, but keeps the behaviours, so Resume can go on with
    /// them. Deactivating the object also destroys them, without waiting for a frame. The paused
    /// event is counted once: neither the second Pause nor the deactivation raises it.
    /// </summary>
    [Fact]
    public void Pausing_and_stopping_end_all_clips() => TestEngine.Run(() =>
    {
        PlayableDirector director = Make(Two());
        int pauses = 0;
        director.paused += _ => pauses++;
        director.Play();
        TestEngine.Frame(0);
        director.Pause();
        director.Pause();
        TestEngine.Frame(1);
        Assert.Equal(["+a", "a0", "-a"], TakeLog());
        director.Resume();
        // Unlike the first frame after a fresh start, the first frame after Resume counts in full,
        // so clip a goes from 0 to 0.5.
        TestEngine.Frame(0.5f);
        Assert.Equal(["+a", "a0.5"], TakeLog());
        director.sceneObject.SetActive(false);
        Assert.Equal(["-a", "end a", "end b", "gone a", "gone b"], TakeLog());
        Assert.Equal((1, PlayState.Paused), (pauses, director.state));
        director.Resume();
        director.Play();
        Assert.Equal(PlayState.Paused, director.state); // the object is inactive
        director.sceneObject.SetActive(true);
        Assert.Equal(PlayState.Playing, director.state); // because of playOnAwake, the director plays whenever its object is activated
    });

    /// <summary>If the clip's end were skipped, a fade that was nearly over would never be completed.</summary>
    [Fact]
    public void A_clip_that_a_pause_interrupted_is_still_processed_at_its_end() => TestEngine.Run(() =>
    {
        PlayableDirector director = Make(Two());
        director.Play();
        TestEngine.Frame(0);
        TestEngine.Frame(0.75f);
        director.Pause();
        TakeLog();
        director.Resume();
        // The time goes from 0.75 to 1.25. Clip a was already paused, so it is started again just
        // to be processed at its end, 1, before b begins.
        TestEngine.Frame(0.5f);
        Assert.Equal(["+a", "a1", "-a", "+b", "b0.25"], TakeLog());
        director.Pause();
        TakeLog();
        // Going backwards, clip b is left through its start, so it is processed at 0 there instead
        // of at its end. Evaluate does this at once, although the director is paused.
        director.time = 0.5;
        director.Evaluate();
        Assert.Equal(["+b", "b0", "-b", "+a", "a0.5"], TakeLog());
    });

    [Fact]
    public void Skipping_to_the_end_during_a_pause_processes_all_ends() => TestEngine.Run(() =>
    {
        PlayableDirector director = Make(Two());
        director.Play();
        TestEngine.Frame(0);
        director.Pause();
        TakeLog();
        // The jump passes the end of clip a, which was interrupted at 0, and reaches the end of
        // clip b. Both are processed at their ends before the timeline stops.
        director.time = director.duration;
        director.Resume();
        TestEngine.Frame(0.5f);
        Assert.Equal(["+a", "a1", "-a", "+b", "b2", "-b", "end a", "end b", "gone a", "gone b"], TakeLog());
        director.time = director.duration; // as if a double click had pressed a Skip button twice
        TestEngine.Frame(0.5f);
        // The time was set to the duration while the director was stopped. Play must then begin at
        // 0 instead of ending at once.
        director.Play();
        TestEngine.Frame(0.5f);
        Assert.Equal(["+a", "a0"], TakeLog());
        director.enabled = false;
        TakeLog();
        director.time = director.duration;
        // Enabling the director starts it too, and the same rule holds: a time at the very end is
        // not used as the starting point.
        director.enabled = true;
        TestEngine.Frame(0.5f);
        Assert.Equal(["+a", "a0"], TakeLog());
    });

    [Fact]
    public void A_timeline_can_be_evaluated_at_any_time_and_in_any_clock_mode() => TestEngine.Run(() =>
    {
        PlayableDirector director = Make(Two());
        director.timeUpdateMode = DirectorUpdateMode.Manual;
        // Evaluate works without Play. Time 2 is 1 within clip b, and clip a, which was not
        // running, is not mentioned in the log.
        director.time = 2;
        director.Evaluate();
        Assert.Equal(["+b", "b1"], TakeLog());
        director.time = 0.5;
        // Puts the evaluation off until the next frame, so the log is still empty here. That frame
        // lasts a second, but in the Manual mode it does not move the time from 0.5.
        director.DeferredEvaluate();
        Assert.Empty(TakeLog());
        TestEngine.Frame(1);
        Assert.Equal(["b0", "-b", "+a", "a0.5"], TakeLog());
        director.Play();
        TestEngine.Frame(1);
        Assert.Empty(TakeLog());

        director.timeUpdateMode = DirectorUpdateMode.UnscaledGame;
        // The unscaled clock ignores the time scale, so the time goes from 0.5 to 0.75. With the
        // Game clock it then stands still, but the clip is still processed in each frame.
        Time.timeScale = 0;
        director.DeferredEvaluate(); // has no effect, because the timeline is playing
        TestEngine.Frame(0.25f);
        Assert.Equal(["a0.75"], TakeLog());
        director.timeUpdateMode = DirectorUpdateMode.Game;
        TestEngine.Frame(0.25f);
        Assert.Equal(["a0.75"], TakeLog());
        // The scale is static and would otherwise also stop the timelines that run afterwards.
        Time.timeScale = 1;
        // Goes backwards at double speed: 0.75 - 2 * 0.25 is 0.25.
        director.playableGraph.SetSpeed(-2);
        TestEngine.Frame(0.25f);
        Assert.Equal(["a0.25"], TakeLog());

        director.Stop();
        director.time = 2; // set before the timeline plays
        director.Play();
        TakeLog();
        TestEngine.Frame(0.25f);
        Assert.Equal(["+b", "b1"], TakeLog());
        // Stop discards the time, so this Play begins at 0 and not at the 2 that was set for the
        // one before.
        director.Stop();
        director.Play();
        TestEngine.Frame(0.25f);
        Assert.Equal("a0", TakeLog()[^1]);
    });

    /// <summary>
    /// In a frame of 2.5 seconds, clip b is started, processed at its end and paused, though no
    /// frame falls within it. If the time is set instead, b leaves no trace. Clip a was running in
    /// both cases, so its end is processed either way.
    /// </summary>
    [Fact]
    public void A_slow_frame_plays_short_clips_but_a_jump_skips_them() => TestEngine.Run(() =>
    {
        var timeline = new TimelineAsset { tracks = [new LogTrack { clips = [Clip("a", 0, 1), Clip("b", 1, 1), Clip("c", 2, 1)] }] };
        PlayableDirector director = Make(timeline);
        director.Play();
        TestEngine.Frame(0);
        TakeLog();
        TestEngine.Frame(2.5f);
        Assert.Equal(["a1", "-a", "+b", "b1", "-b", "+c", "c0.5"], TakeLog());
        director.time = 0;
        TestEngine.Frame(0);
        TakeLog();
        director.time = 2.5;
        TestEngine.Frame(0);
        Assert.Equal(["a1", "-a", "+c", "c0.5"], TakeLog());
    });

    [Fact]
    public void A_mixer_gets_the_weights_of_overlapping_clips() => TestEngine.Run(() =>
    {
        TimelineClip[] clips = [new() { duration = 2 }, new() { start = 1, duration = 2 }];
        var timeline = new TimelineAsset { tracks = [new LogTrack { hasMixer = true, clips = clips }] };
        PlayableDirector director = Make(timeline);
        // The clips overlap from 1 to 2. At 1.25 a quarter of that has passed, so the first clip
        // has the weight 0.75 and the second 0.25. The clips have no assets, so the mixer alone
        // writes to the log.
        director.time = 1.25;
        director.Evaluate();
        Assert.Equal(["0:0.75", "1:0.25"], TakeLog());
    });

    [Fact]
    public void Callbacks_may_stop_or_pause_a_timeline_or_throw() => TestEngine.Run(() =>
    {
        TimelineAsset timeline = Two();
        // Clip x fills the whole timeline in a track of its own. It is processed after clip a, so
        // it shows whether a callback from a still lets the rest of the frame happen.
        timeline.tracks = [.. timeline.tracks, new LogTrack { clips = [Clip("x", 0, 3)] }];
        PlayableDirector director = Make(timeline), other = new SceneObject("Other").AddComponent<PlayableDirector>();
        // Stopping takes effect within the frame: x has started, but is not processed. Only the
        // first five lines are compared, because the lines about the end and the destruction of
        // the clips follow.
        LogClip.s_inProcess = director.Stop;
        director.Play();
        TestEngine.Frame(0);
        Assert.Equal(["+a", "+x", "a0", "-a", "-x"], TakeLog()[..5]);

        LogClip.s_inProcess = director.Pause;
        director.Play();
        TestEngine.Frame(0);
        Assert.Equal(["+a", "+x", "a0", "x0", "-a", "-x"], TakeLog()); // clip a pauses the timeline, but x is still processed

        // Both clips throw. Each exception becomes a message, and the first does not keep x from
        // being processed.
        LogClip.s_inProcess = () => throw new InvalidOperationException("broken on purpose");
        other.Play(timeline);
        using LogLines messages = new();
        TestEngine.Frame(0);
        Assert.Equal(["+a", "+x", "a0", "x0"], TakeLog());
        Assert.Equal(2, messages.Count);
        Assert.Contains("Other", messages[0]);
        LogClip.s_inProcess = null;

        // Play first stops the old timeline. Even if a listener then restarts the old timeline, the new timeline must win.
        other.stopped += d => d.Play(timeline);
        other.Play(Two());
        TestEngine.Frame(0);
        Assert.Equal(["gone a", "gone b", "gone x", "+a", "a0"], TakeLog()[^5..]);

        Assert.Throws<ArgumentNullException>(() => other.Play(null));
        // A director without a timeline can be evaluated too. The test passes if this throws
        // nothing.
        new SceneObject().AddComponent<PlayableDirector>().Evaluate();
    });

    [Fact]
    public void Animations_play_on_the_object_that_is_bound_to_the_track() => TestEngine.Run(() =>
    {
        // The curve has keys at 0 and 2 with three numbers each, for x, y and z. Only x moves, by
        // a quarter of the way in half a second.
        static AnimationTrackClip Move(float from, float to) => new()
        {
            clip = new AnimationClip
            {
                curves = [ClipTests.Curve("", "Engine.Transform", "localPosition", [0, 2], [from, 0, 0, to, 0, 0])],
                events = [new() { time = 1, method = "Ring" }],
            },
        };
        var timeline = new TimelineAsset
        {
            tracks =
            [
                new AnimationTrack
                {
                    title = "Ship",
                    clips = [new() { duration = 2, asset = Move(0, 8) }, new() { start = 1, duration = 2, asset = Move(20, 20) }],
                },
                new AnimationTrack { clips = [new() { duration = 1, asset = Move(0, 1) }] },
            ],
        };
        // Both directors use the same timeline asset. Time and bindings belong to the director, so
        // the ship can be at 2 while the boat is still at 0.
        PlayableDirector one = Make(timeline), two = Make(timeline);
        var ship = new SceneObject("Ship").AddComponent<ClipReceiver>();
        var boat = new SceneObject("Boat");
        one.SetGenericBinding(timeline.tracks[0], ship);
        two.SetGenericBinding(timeline.tracks[0], boat);
        one.Play();
        TestEngine.Frame(0);
        TestEngine.Frame(0.5f);
        two.Play();
        TestEngine.Frame(0);
        Assert.Equal((2f, 0f), (ship.transform.localPosition.x, boat.transform.localPosition.x));
        // At 1.5 the first clip has reached 6, the second stays at 20, and each has half of the
        // weight. Within the last two frames the time also passes 1 and 2, where each clip calls
        // its event once.
        TestEngine.Frame(1);
        Assert.Equal(13, ship.transform.localPosition.x); // half-way from 6 to 20
        TestEngine.Frame(1);
        Assert.Equal(20, ship.transform.localPosition.x);
        Assert.Equal(["ring", "ring"], ship.calls);
    });

    /// <summary>
    /// After a jump forwards or backwards, animated objects are where playing would have left them, but no events were called.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_jump_has_the_same_result_as_playing(bool isUnsorted) => TestEngine.Run(() =>
    {
        TimelineClip Open(double start, float from, float to) => new()
        {
            start = start, duration = 1,
            asset = new AnimationTrackClip
            {
                clip = new AnimationClip
                {
                    curves = [ClipTests.Curve("", "Engine.Transform", "localPosition", [0, 1], [from, 0, 0, to, 0, 0])],
                    events = [new() { time = 0.5f, method = "Ring" }],
                },
            },
        };
        var track = new AnimationTrack { clips = [Open(1, 0, 5), Open(3, 5, 10)] };
        if (isUnsorted) Array.Reverse(track.clips);
        var last = new AnimationTrack { clips = [Open(4, 10, 3)] }; // the last clip in time wins, even if its track comes first
        // Clip x only makes the timeline 6 seconds long, so that there is time left after the last
        // animation.
        PlayableDirector director = Make(new TimelineAsset { tracks = [last, track, new LogTrack { clips = [Clip("x", 0, 6)] }] });
        var door = new SceneObject("Door").AddComponent<ClipReceiver>();
        director.SetGenericBinding(track, door);
        director.SetGenericBinding(last, door);
        // At 2.5 the first clip has ended and its 5 remains. At 5 and 6 the clip that started at 4
        // has the last word with 3. At 0.5 no clip has begun, and the door must be back at 0,
        // where the first one starts. The order goes back and forth, so no result may depend on
        // the one before.
        foreach ((double time, float expectedX) in new[] { (2.5, 5f), (6, 3f), (0.5, 0f), (5, 3f), (2.5, 5f) })
        {
            director.time = time;
            director.Evaluate();
            Assert.Equal(expectedX, door.transform.localPosition.x);
        }
        Assert.Empty(door.calls);
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Curves_that_only_the_first_of_two_overlapping_clips_has_reach_their_end(bool isSkipped) => TestEngine.Run(() =>
    {
        static TimelineClip Clip(double start, params FieldCurve[] curves) =>
            new() { start = start, duration = 2, asset = new AnimationTrackClip { clip = new AnimationClip { curves = curves } } };
        FieldCurve walk = ClipTests.Curve("", "Engine.Transform", "localPosition", [0, 2], [0, 0, 0, 8, 0, 0]);
        // A step curve has no values in between: the lamp is inactive from 0 and becomes active
        // only at the key at 2. That key is the very end of the first clip, and the second clip
        // has no curve for the lamp. So it would stay dark if that end were not applied.
        FieldCurve light = ClipTests.Curve("Lamp", "Engine.SceneObject", "active", [0, 2], [0, 1], CurveShape.Step);
        var track = new AnimationTrack { clips = [Clip(0, walk, light), Clip(1.5, walk)] };
        PlayableDirector director = Make(new TimelineAsset { tracks = [track] });
        SceneObject figure = new("Figure"), lamp = new("Lamp");
        lamp.transform.SetParent(figure.transform);
        director.SetGenericBinding(track, figure);
        director.Play();
        TestEngine.Frame(0);
        TestEngine.Frame(0.25f);
        Assert.False(lamp.activeSelf);
        // A jump to 3.5 passes the end of the first clip without a frame near it, and must still
        // light the lamp.
        if (isSkipped) director.time = director.duration;
        while (director.state == PlayState.Playing) TestEngine.Frame(0.25f);
        Assert.Equal((true, 8f), (lamp.activeSelf, figure.transform.localPosition.x));
    });

    /// <summary>For example, one timeline opens a gate, another closes it, and both keep applying their final values afterwards.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_timeline_that_started_last_wins_over_others_that_hold_their_end(bool isPutBack) => TestEngine.Run(() =>
    {
        var gate = new SceneObject("Gate");
        PlayableDirector closes = MakeMove(gate, -3, DirectorWrapMode.Hold), opens = MakeMove(gate, 3, DirectorWrapMode.Hold);
        foreach ((PlayableDirector director, float x) in ((PlayableDirector, float)[])[(opens, 3), (closes, -3), (opens, 3), (closes, -3)])
        {
            // From the third round on, the director still holds its end from an earlier round.
            // Play must count as a new start whether or not the time was put back first.
            if (isPutBack) director.time = 0;
            else director.Evaluate(); // Play must still count as a start after this
            director.Play();
            // The move takes one second, and the first frame may only show its start. Three frames
            // are enough to reach the end and hold it.
            for (int i = 0; i < 3; i++) TestEngine.Frame(1);
            Assert.Equal(x, gate.transform.localPosition.x);
        }
    });

    [Fact]
    public void Playing_a_timeline_that_already_plays_does_not_give_it_priority() => TestEngine.Run(() =>
    {
        var figure = new SceneObject("Figure");
        PlayableDirector idle = MakeMove(figure, 3, DirectorWrapMode.Loop), greets = MakeMove(figure, -3, DirectorWrapMode.Hold);
        idle.Play();
        TestEngine.Frame(0.25f);
        greets.Play();
        TestEngine.Frame(0.25f);
        // This must change nothing. Half a second later, greets is at 0.5 and gives -1.5. If idle
        // had moved to the front, its time of 0.75 would give 2.25.
        idle.Play();
        TestEngine.Frame(0.5f);
        Assert.Equal(-1.5f, figure.transform.localPosition.x);
    });

    [Fact]
    public void When_a_timeline_ends_an_earlier_one_takes_over_in_the_same_frame() => TestEngine.Run(() =>
    {
        var figure = new SceneObject("Figure");
        PlayableDirector idle = MakeMove(figure, 3, DirectorWrapMode.Hold), greets = MakeMove(figure, -3, DirectorWrapMode.None);
        idle.Play();
        greets.Play();
        TestEngine.Frame(0);
        // Both timelines reach their end in this frame. The later one stops there, so the value
        // that idle holds must show at once, and not only a frame later.
        TestEngine.Frame(1);
        Assert.Equal(3, figure.transform.localPosition.x);
    });

    /// <summary>If the first track deactivated the lamp in every frame, the lamp's own timeline would restart every time.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_object_that_a_later_track_activates_is_never_deactivated_in_between(bool isOneTimeline) => TestEngine.Run(() =>
    {
        PlayableDirector lamp = Make(new TimelineAsset { tracks = [new AnimationTrack { clips = [new TimelineClip { duration = 9 }] }] });
        TimelineTrack[] tracks = [MakeSwitch(0), MakeSwitch(1)];
        // Either one director has both tracks, or two directors have one each. The track that
        // activates the lamp comes last in both cases, so it must win.
        foreach (TimelineTrack[] some in isOneTimeline ? new[] { tracks } : [[tracks[0]], [tracks[1]]])
        {
            PlayableDirector director = Make(new TimelineAsset { tracks = some }, DirectorWrapMode.Hold);
            foreach (TimelineTrack track in some) director.SetGenericBinding(track, lamp);
            director.Play();
            TestEngine.Frame();
        }
        // A restart would set the lamp's time back. That it grows by exactly the 4 * 0.5 seconds
        // shows that none happened.
        double begun = lamp.time;
        for (int i = 0; i < 4; i++) TestEngine.Frame(0.5f);
        Assert.Equal(begun + 2, lamp.time);
    });

    [Fact]
    public void An_evaluated_timeline_still_hides_an_object_when_another_one_stops() => TestEngine.Run(() =>
    {
        var lamp = new SceneObject("Lamp");
        PlayableDirector[] both = [.. new[] { 0, 1 }.Select(MakeSwitch).Select(track =>
        {
            PlayableDirector director = Make(new TimelineAsset { tracks = [track] }, DirectorWrapMode.Hold);
            director.SetGenericBinding(track, lamp);
            return director;
        })];
        both[1].Play();
        TestEngine.Frame();
        // This director was not played, only evaluated, but that is enough for its value to count
        // once the other one has stopped.
        both[0].Evaluate();
        both[1].Stop();
        TestEngine.Frame();
        Assert.False(lamp.activeSelf);
    });

    /// <summary>
    /// Both keys have the same value, so the object's active state is 0 or 1 for the whole second.
    /// The clip gets its duration from the animation.
    /// </summary>
    static AnimationTrack MakeSwitch(int value)
    {
        var clip = new AnimationClip { curves = [ClipTests.Curve("", "Engine.SceneObject", "active", [0, 1], [value, value], CurveShape.Step)] };
        return new AnimationTrack { clips = [new TimelineClip { asset = new AnimationTrackClip { clip = clip } }] };
    }

    /// <summary>
    /// Timelines that resume in the same frame keep their order, whatever the order of the calls. Timelines that restart in that frame have
    /// priority over them.
    /// </summary>
    [Fact]
    public void The_timeline_that_started_or_resumed_last_has_priority() => TestEngine.Run(() =>
    {
        // The fixed seed repeats the same calls in every run, so a failure can be reproduced.
        var random = new Random(1);
        var figure = new SceneObject("Figure");
        PlayableDirector[] all = [.. Enumerable.Range(1, 4).Select(x => MakeMove(figure, x, DirectorWrapMode.Hold))];
        foreach (PlayableDirector director in all) director.Play();
        // Goes from the lowest priority to the highest. It is the test's own model of what the
        // directors should do, and starts in the order of the Play calls.
        List<PlayableDirector> order = [.. all];
        for (int i = 0; i < 200; i++)
        {
            PlayableDirector[] some = [.. all.Where(_ => random.Next(2) == 0)];
            random.Shuffle(some);
            bool pauses = random.Next(3) == 0;
            PlayableDirector[] started = pauses ? [] : [.. some.Where(_ => random.Next(2) == 0)];
            // Those that gain priority: first the paused ones that only resume, in their old
            // order, then the restarted ones in the order of their Resume calls. Directors that
            // already play and are merely resumed keep their place. This must be worked out before
            // the calls below change any state.
            PlayableDirector[] last = pauses ? []
                : [.. order.Where(director => some.Except(started).Contains(director) && director.state == PlayState.Paused), .. started];
            order = [.. order.Except(last), .. last];
            // Follows the order of all and not that of started, so the order of these calls must
            // not matter.
            foreach (PlayableDirector director in all.Intersect(started))
            {
                if (i % 2 == 0) director.Stop();
                else director.time = 0;
                director.Evaluate(); // Resume must still count as a start after this
            }
            foreach (PlayableDirector director in some)
            {
                if (pauses) director.Pause();
                else director.Resume();
            }
            TestEngine.Frame(0.25f);
            // Of the directors that play, the last in the model must decide the position. The one
            // at index 2 moves to 3 in a second, so at 0.5 it gives 1.5. If all are paused, there
            // is nothing to compare.
            if (order.FindLast(director => director.state == PlayState.Playing) is { } active)
                Assert.Equal((Array.IndexOf(all, active) + 1) * (float)active.time, figure.transform.localPosition.x, 0.001f);
        }
    });

    /// <summary>Creates a director that moves an object from 0 to x in one second.</summary>
    static PlayableDirector MakeMove(SceneObject thing, float x, DirectorWrapMode mode)
    {
        var clip = new AnimationClip { curves = [ClipTests.Curve("", "Engine.Transform", "localPosition", [0, 1], [0, 0, 0, x, 0, 0])] };
        var track = new AnimationTrack { clips = [new TimelineClip { asset = new AnimationTrackClip { clip = clip } }] };
        PlayableDirector director = Make(new TimelineAsset { tracks = [track] }, mode);
        director.SetGenericBinding(track, thing);
        return director;
    }

    [Fact]
    public void A_scene_closes_even_if_a_listener_of_a_timelines_end_fails() => TestEngine.Run(() =>
    {
        PlayableDirector director = Make(new TimelineAsset());
        director.enabled = false;
        // Gives the disabled director something to stop, so that closing the scene reaches the
        // listener that throws.
        director.Evaluate();
        director.stopped += static _ => throw new InvalidOperationException("no gate");
        Scene.Close(Scene.activeData);
        // The variable still holds a reference, but an object that was destroyed with its scene
        // compares equal to null.
        Assert.True(director == null);
    });

    [Fact]
    public void A_clip_without_a_duration_is_as_long_as_its_animation() => TestEngine.Run(() =>
    {
        var walk = new AnimationClip { curves = [ClipTests.Curve("", "Engine.Transform", "localPosition", [0, 2], [0, 0, 0, 8, 0, 0])] };
        var track = new AnimationTrack { clips = [new TimelineClip { start = 1, asset = new AnimationTrackClip { clip = walk } }] };
        PlayableDirector director = Make(new TimelineAsset { tracks = [track] });
        var figure = new SceneObject("Figure");
        director.SetGenericBinding(track, figure);
        director.Play();
        // The clip lasts from 1 to 3, since its animation is 2 seconds long. At 2 it is half over,
        // which gives 4.
        TestEngine.Frame(0);
        TestEngine.Frame(2);
        Assert.Equal((3, 4f), (director.duration, figure.transform.localPosition.x));
    });

    [Fact]
    public void A_short_clip_in_the_middle_of_a_long_one_interrupts_it() => TestEngine.Run(() =>
    {
        static TimelineClip Clip(double start, double duration, params float[] values) => new()
        {
            start = start, duration = duration, asset = new AnimationTrackClip
            {
                clip = new AnimationClip { curves = [ClipTests.Curve("", "Engine.Transform", "localPosition", [0, (float)duration], values)] },
            },
        };
        var track = new AnimationTrack { clips = [Clip(0, 8, 0, 0, 0, 8, 0, 0), Clip(3, 2, 50, 0, 0, 50, 0, 0)] };
        // Clip x makes the timeline 9 seconds long, so it goes on after the long clip's end at 8.
        // The class name is needed because the local function hides the method of the same name.
        PlayableDirector director = Make(new TimelineAsset { tracks = [track, new LogTrack { clips = [DirectorTests.Clip("x", 0, 9)] }] });
        var figure = new SceneObject("Figure");
        director.SetGenericBinding(track, figure);
        director.Play();
        TestEngine.Frame(0);
        float[] positions = new float[7];
        // The long clip's position equals the time. The short one lasts from 3 to 5 and replaces
        // it without blending at 3 and 4. At 5 it is over, and the long clip is back where it
        // would have been anyway.
        for (int i = 0; i < positions.Length; i++)
        {
            TestEngine.Frame(1);
            positions[i] = figure.transform.localPosition.x;
        }
        Assert.Equal([1, 2, 50, 50, 5, 6, 7], positions);

        // Starts the timeline again and jumps to its end. The object must then be where the long clip ends.
        director.Stop();
        director.Play();
        TestEngine.Frame(0);
        director.time = director.duration;
        TestEngine.Frame(0);
        Assert.Equal(8, figure.transform.localPosition.x);

        // Adds a clip that overlaps the end of the long clip. These two must blend: the short clip started later, but has already ended.
        track.clips = [.. track.clips, Clip(7, 3, 20, 0, 0, 20, 0, 0)];
        director.Stop();
        // The overlap lasts from 7 to 8, so both clips have half of the weight here: (7.5 + 20) /
        // 2 is 13.75.
        director.time = 7.5;
        director.Evaluate();
        Assert.Equal(13.75f, figure.transform.localPosition.x);
    });

    [Fact]
    public void A_looping_animation_in_a_looping_timeline_starts_once_per_loop() => TestEngine.Run(() =>
    {
        var flag = new AnimationClip { loops = true, length = 1, events = [new() { time = 0, method = "Ring" }] };
        var clip = new TimelineClip { duration = 2, asset = new AnimationTrackClip { clip = flag } };
        var timeline = new TimelineAsset { tracks = [new AnimationTrack { clips = [clip] }] };
        PlayableDirector director = Make(timeline, DirectorWrapMode.Loop);
        var receiver = new SceneObject("Flag").AddComponent<ClipReceiver>();
        director.SetGenericBinding(timeline.tracks[0], receiver);
        director.Play();
        TestEngine.Frame(0);
        // Ten frames make 7.5 seconds. The animation starts at 0, 1, 2 and so on up to 7, which is
        // 8 calls. At 2, 4 and 6 the timeline loops as well, but that must not add a second call.
        for (int i = 0; i < 10; i++) TestEngine.Frame(0.75f);
        Assert.Equal(8, receiver.calls.Count);
    });

    [Fact]
    public void The_bindings_of_a_copy_refer_to_the_copy() => TestEngine.Run(() =>
    {
        TimelineAsset timeline = Two();
        SceneObject template = SceneObject.CreateTemplate("Harbour");
        var director = template.AddComponent<PlayableDirector>();
        director.playableAsset = timeline;
        // The template refers to its own transform here and below. In a copy, such references must
        // lead to the copy's transform, while the timeline, which is not part of the template,
        // stays the same object.
        director.SetGenericBinding(timeline.tracks[0], template.transform);
        director.SetReferenceValue("camera", template.transform);
        var copy = Object.Instantiate(template)!.GetComponent<PlayableDirector>()!;
        Assert.Same(timeline, copy.playableAsset);
        Assert.Same(copy.transform, copy.GetGenericBinding(timeline.tracks[0]));
        Assert.Same(copy.transform, copy.playableGraph.Resolve<Transform>(new ExposedReference { name = "camera" }));
        copy.ClearReferenceValue("camera");
        Assert.Null(copy.GetReferenceValue("camera"));
    });
}

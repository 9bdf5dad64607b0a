/*
 * Checks timeline tracks by putting one track on a director, moving it to chosen times and
 * comparing what the bound objects, monitors or listeners then show. Most tests build the director
 * with Direct and sample it with Show, which evaluates at once without a frame; tests of looping,
 * pausing and the end of playback call Play and pass frames of known length instead. The order of
 * the evaluations matters, because a clip takes its start values when it begins and an event
 * depends on the time before. The static hooks on the track classes belong to the whole process,
 * so a test that sets one also clears it.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Engine.Playables;
using Engine.Timeline;
using Norq.Tests.App;
using Norq.Tests.Arcade;
using Xunit;

namespace Norq.Tests.Stage;

/// <summary>The game's timeline tracks, each on a director.</summary>
public class TrackTests
{
    /// <summary>
    /// Replaces the track's clips, wraps the track in a timeline of its own and binds it on a new
    /// director. It neither plays nor evaluates, so a caller can still change the mode or the
    /// bindings before the first Show or Play. A clip with a null asset takes up time on the track
    /// without an effect of its own.
    /// </summary>
    static PlayableDirector Direct(
        TimelineTrack track, Engine.Object? bound = null, params (double start, double duration, PlayableAsset asset)[] clips)
    {
        track.clips = [.. clips.Select(clip => new TimelineClip { start = clip.start, duration = clip.duration, asset = clip.asset })];
        var director = new SceneObject("Stage").AddComponent<PlayableDirector>();
        director.playableAsset = new TimelineAsset { tracks = [track] };
        director.SetGenericBinding(track, bound);
        return director;
    }

    /// <summary>
    /// Setting the time alone applies nothing; Evaluate brings the bound objects to that time
    /// immediately, so a test can assert right after the call.
    /// </summary>
    static void Show(PlayableDirector director, double time)
    {
        director.time = time;
        director.Evaluate();
    }

    /// <summary>
    /// In the first row the event at 2.0 fires at 2.1, passed from 1.9, then at 2.0 after the jump
    /// to 1, and again when the time goes back from 3 to exactly its start. Going from 2.5 to 2.2
    /// stays behind the start and fires nothing. In the second row, the jump from 1.9 to 0.05 lands
    /// inside the clip but after its start, so only the evaluation at 0 counts.
    /// </summary>
    [Theory]
    [InlineData(2.0, new[] { 0, 0.5, 1.9, 2.1, 3, 1, 2.0, 3, 2.0, 2.5, 2.2 }, new[] { 2.1, 2.0, 2.0 })]
    [InlineData(0.0, new[] { 0, 0.1, 1.9, 0.05 }, new[] { 0.0 })]
    public void An_event_fires_when_the_timeline_passes_it(double start, double[] times, double[] fired) => TestEngine.Run(() =>
    {
        var track = new EventTrack();
        var heard = new List<double>();
        // Declared before the monitor because the lambda reads it. Direct evaluates nothing, so
        // the variable holds the director by the time an event can fire.
        PlayableDirector director = null!;
        track.SetMonitor((_, _, _, _) => heard.Add(director.time));
        // The second clip runs from 4 to 5 and keeps the sampled times, up to 3, inside the
        // timeline. Its own event is never reached.
        director = Direct(track, null, (start, 0.1, new EventTrackClip { label = "x" }), (4, 1, new EventTrackClip()));
        foreach (double time in times) Show(director, time);
        Assert.Equal(fired, heard);
    });

    /// <summary>Even if the timeline restarts in the middle of a long frame, no event may be skipped.</summary>
    [Theory]
    [InlineData(0.0625f)]
    [InlineData(0.75f)]
    public void An_event_fires_in_every_loop(float frame) => TestEngine.Run(() =>
    {
        var track = new EventTrack();
        int heard = 0;
        track.SetMonitor((_, _, _, _) => heard++);
        PlayableDirector director = Direct(track, null, (0.125, 0.25, new EventTrackClip()), (1, 1, new EventTrackClip()));
        director.extrapolationMode = DirectorWrapMode.Loop;
        director.Play();
        // This frame has no length, so the frames below add up to exactly the time played.
        TestEngine.Frame(0);
        // Both frame lengths are exact in binary, so the sum has no rounding error: 108 frames of
        // 0.0625 or 9 frames of 0.75 make 6.75 seconds.
        for (float time = 0; time < 6.75f; time += frame) TestEngine.Frame(frame);
        // The timeline lasts 2 seconds, so 6.75 seconds are three full rounds and 0.75 of a
        // fourth. The event at 0.125 fires four times and the one at 1 three times.
        Assert.Equal(4 + 3, heard);
    });

    [Fact]
    public void An_event_at_the_end_can_move_a_timeline_back() => TestEngine.Run(() =>
    {
        var track = new EventTrack();
        string heard = "";
        PlayableDirector director = null!;
        track.SetMonitor((_, label, _, _) =>
        {
            heard += label;
            // The clip ends together with the timeline at 4, where looping would continue from 0.
            // The time set here must win over that wrap.
            if (label == "back") director.time = 2;
        });
        director = Direct(track, null,
            (1, 0.5, new EventTrackClip { label = "once " }), (3, 0.5, new EventTrackClip { label = "on " }),
            (3.75, 0.25, new EventTrackClip { label = "back" }));
        director.extrapolationMode = DirectorWrapMode.Loop;
        director.Play();
        TestEngine.Frame(0);
        // Frames 2, 6 and 8 reach 1, 3 and 4. The last of them passes 3.75 and moves the time to
        // 2, so 3 comes again in frame 10 and 4 in frame 12, while the event at 1 isn't heard a
        // second time.
        for (int i = 0; i < 13; i++) TestEngine.Frame(0.5f);
        Assert.Equal("once on backon back", heard);
    });

    /// <summary>For example, a timeline waits until a character has finished talking.</summary>
    [Theory]
    [InlineData(DirectorWrapMode.Loop, "begin talk | begin talk | begin ")]
    [InlineData(DirectorWrapMode.None, "begin talk | stopped ")]
    public void An_event_at_the_end_can_pause_a_timeline(DirectorWrapMode mode, string expected) => TestEngine.Run(() =>
    {
        var track = new EventTrack();
        string heard = "";
        PlayableDirector director = null!;
        track.SetMonitor((_, label, _, _) =>
        {
            heard += label;
            // The frame from 1.5 to 2 passes this event and reaches the end of the timeline at
            // once, so the pause must hold although the end has been reached.
            if (label == "talk ") director.Pause();
        });
        director = Direct(track, null, (0.5, 0.5, new EventTrackClip { label = "begin " }), (1.75, 0.25, new EventTrackClip { label = "talk " }));
        director.extrapolationMode = mode;
        director.stopped += _ => heard += "stopped ";
        director.Play();
        TestEngine.Frame(0);
        for (int i = 0; i < 11; i++)
        {
            TestEngine.Frame(0.5f);
            // Goes on only when the director has paused and "talk " was the last thing heard. The
            // bar added below ends that condition, so each pause is resumed once, and a director
            // that has stopped isn't resumed.
            if (director.state == PlayState.Playing || !heard.EndsWith("talk ")) continue;
            heard += "| ";
            director.Resume();
        }
        // In both modes the bar comes before whatever follows the end: the next round with Loop,
        // and "stopped " with None. A pause at the end therefore delays the end itself.
        Assert.Equal(expected, heard);
    });

    [Fact]
    public void Events_reach_their_monitor_and_all_listeners() => TestEngine.Run(() =>
    {
        var track = new EventTrack();
        var heard = new List<string>();
        void Record(PlayableDirector director, string value) => heard.Add($"{director.name} {value}");
        track.SetMonitor((bound, label, data, time) => heard.Add($"{bound?.name}:{label}:{data}:{time}"));
        // The list clip has three labels but only two data entries, and just the two complete
        // pairs are heard, each with 0.25, half of the clip's 0.5. A single event reports the full
        // 0.5.
        PlayableDirector director = Direct(track, new SceneObject("Bell").transform,
            (0, 0.5, new EventTrackClip { label = "StringEvent", data = """{"value":"rung"}""" }),
            (1, 0.5, new EventTrackClip { label = "StringEvent", data = "{}" }),
            (2, 0.5, new EventListTrackClip { labelArray = ["StringEvent", "b", "c"], dataArray = ["1", "2"] }),
            (3, 0.5, new EventTrackClip { label = "StringEvent", data = "broken" }));
        // OnFire is static, unlike the monitor, which is set on this track. The finally block
        // removes the listener even when an assertion fails, or it would hear the events of later
        // tests.
        EventTrack.OnFire += Record;
        try
        {
            Show(director, 0.25);
            Show(director, 1.25);
            Show(director, 2.25);
            using LogLines log = new();
            // Data that can't be read still reaches the monitor but not the listener, and leaves a
            // single log line that names the director.
            Show(director, 3.25);
            Assert.Contains("Stage", Assert.Single(log));
        }
        finally
        {
            EventTrack.OnFire -= Record;
        }
        // The monitor hears an event before the listener does. For "{}" the listener is still
        // called, with a value that prints as nothing; the StringEvent of the list clip reaches
        // only the monitor.
        Assert.Equal(
            [
                "Bell:StringEvent:{\"value\":\"rung\"}:0.5", "Stage rung", "Bell:StringEvent:{}:0.5", "Stage ",
                "Bell:StringEvent:1:0.25", "Bell:b:2:0.25", "Bell:StringEvent:broken:0.5",
            ], heard);
    });

    /// <summary>The start position is stored for each playback, because two directors share the asset.</summary>
    [Fact]
    public void A_transform_clip_starts_at_the_current_position() => TestEngine.Run(() =>
    {
        // Only End is given, so the start comes from the bound object when the clip begins.
        var clip = new TransformTrackClip
        {
            End = new() { localPosition = new Vector3(10, 0, 0), localScale = Vector3.one, rotation = Quaternion.Euler(0, 90, 0) },
        };
        Transform ship = new SceneObject("Ship").transform, boat = new SceneObject("Boat").transform;
        (ship.localPosition, boat.localPosition) = (new Vector3(2, 0, 0), new Vector3(6, 0, 0));
        var track = new TransformTrack();
        PlayableDirector one = Direct(track, ship, (0, 2, clip)), two = new SceneObject("Two").AddComponent<PlayableDirector>();
        two.playableAsset = one.playableAsset;
        two.SetGenericBinding(track, boat);
        // Both directors are evaluated at 0 first, so that each takes its own start. At 1,
        // halfway, the ship is between 2 and 10 at 6, and the boat between 6 and 10 at 8.
        Show(one, 0);
        Show(two, 0);
        Show(one, 1);
        Show(two, 1);
        Assert.Equal((6f, 8f), (ship.localPosition.x, boat.localPosition.x));
        Assert.Equal(45, ship.localEulerAngles.y, 0.01f);
        // Stop ends the playback and with it the stored start. The next one begins at 6, so
        // halfway to 10 is 8; with the old start of 2 it would be 6 again.
        one.Stop();
        Show(one, 1); // after Stop, the clip starts again, now from the ship's current position
        Assert.Equal(8, ship.localPosition.x);

        clip.LookAtEndPos = true;
        // The ship moves along +x, which is a yaw of 90. It must have that yaw a quarter of the
        // way through, when the gradual turn towards End would still be under way.
        Show(one, 0.5);
        Assert.Equal(90, ship.eulerAngles.y, 0.01f);
        // With a position in Start, the clip takes all its start values from there and no longer
        // from the ship. RebuildGraph begins a new playback that uses them.
        clip.Start.localPosition = new Vector3(0, 0, 1);
        one.RebuildGraph();
        Show(one, 0);
        Assert.Equal((new Vector3(0, 0, 1), Vector3.zero), (ship.localPosition, ship.localScale)); // as authored, even the scale of 0

        one.SetGenericBinding(track, ship.sceneObject); // a track that isn't bound to a transform moves nothing
        Show(one, 2);
        // At 2 the clip would have brought z to its end value of 0, so a z of 1 shows that the
        // ship wasn't moved.
        Assert.Equal(1, ship.localPosition.z);
    });

    [Fact]
    public void Values_that_are_not_authored_do_not_change() => TestEngine.Run(() =>
    {
        // The clips state positions only, so scale, rotation, size and pivot have to stay as the
        // objects have them. At 1 of 2 seconds the ship is halfway from its own 0 to 8, at 4, and
        // the panel halfway from 4 to 8, at 6.
        SceneObject stage = StoredGraph.Load("""
            { "children": [
                { "name": "Ship", "scale": [2, 3, 4], "angles": [0, 0, 90] },
                { "name": "Panel", "Engine.RectTransform": { "sizeDelta": [200, 50] }, "scale": [2, 3, 4], "angles": [0, 0, 90] } ],
              "Engine.Playables.PlayableDirector": {
                "bindings": [{ "track": "Ship", "bound": "#Ship:Engine.Transform" }, { "track": "Panel", "bound": "#Panel:Engine.RectTransform" }],
                "playableAsset": { "$type": "Engine.Timeline.TimelineAsset", "tracks": [
                  { "$type": "Norq.TransformTrack", "title": "Ship", "clips": [{ "duration": 2, "asset": {
                    "$type": "Norq.TransformTrackClip", "End": { "localPosition": [8, 0, 0] } } }] },
                  { "$type": "Norq.RectTransformTrack", "title": "Panel", "clips": [{ "duration": 2, "asset": {
                    "$type": "Norq.RectTransformTrackClip", "BeginRect": { "anchoredPosistion": [4, 0] }, "EndRect": { "anchoredPosistion": [8, 0] } } }] } ] } } }
            """);
        Show(stage.GetComponent<PlayableDirector>()!, 1);
        Transform ship = stage.transform.GetChild(0);
        var panel = (RectTransform)stage.transform.GetChild(1);
        Assert.Equal((4f, 6f), (ship.localPosition.x, panel.anchoredPosition.x));
        // The angle is rounded because it is computed back from a rotation and needn't be exactly
        // 90.
        Assert.All([ship, panel], moved => Assert.Equal((new Vector3(2, 3, 4), 90f), (moved.localScale, MathF.Round(moved.eulerAngles.z))));
        Assert.Equal((200, 0.5f), (panel.sizeDelta.x, panel.pivot.x));
    });

    /// <summary>A third timeline moves the object during the whole test. This mustn't change where the clip starts.</summary>
    [Fact]
    public void A_transform_clip_starts_where_the_previous_timeline_ended() => TestEngine.Run(() =>
    {
        Transform ship = new SceneObject("Ship").transform;
        // The three timelines move the same ship to 9, 1 and 8. Index 2 plays first and its end
        // starts index 0, while index 1 is the one that interferes.
        PlayableDirector[] directors = [.. new[] { 9, 1, 8 }.Select(x => Direct(new TransformTrack(), ship,
            (0, 1, new TransformTrackClip { End = TransformTrackBehaviour.TransformData.OWN with { localPosition = new Vector3(x, 0, 0) } })))];
        directors[1].Play();
        directors[2].Play();
        directors[2].extrapolationMode = DirectorWrapMode.None;
        directors[2].stopped += _ => directors[0].Play();
        TestEngine.Frame(0);
        TestEngine.Frame(1);
        // Index 0 has only just begun, so the ship stands at that clip's start. This must be 8,
        // where index 2 ended, and not a position that index 1 wrote.
        Assert.Equal(8, ship.localPosition.x);
    });

    [Fact]
    public void An_object_that_faces_its_path_does_so_until_the_end() => TestEngine.Run(() =>
    {
        Transform stage = new SceneObject("Stage").transform, ship = new SceneObject("Ship").transform;
        // The offset parent makes local and world positions differ. Looking at the local end (8,
        // 0, 0) as if it were a world position would give another yaw than 90.
        stage.position = new Vector3(-50, 3, 20);
        ship.SetParent(stage, false);
        var end = TransformTrackBehaviour.TransformData.OWN with { localPosition = new Vector3(8, 0, 0) };
        TransformTrackClip sail = new() { End = end, LookAtEndPos = true };
        PlayableDirector director = Direct(new TransformTrack(), ship, (0, 2, sail));
        // At 2 the ship has arrived and no distance is left from which to take a direction, yet it
        // must keep its yaw. The position is 4 times the time, because 8 units take 2 seconds.
        foreach (double time in (double[])[0, 1, 2])
        {
            Show(director, time);
            Assert.Equal((4 * (float)time, 90f), (ship.localPosition.x, ship.eulerAngles.y), (a, b) => a.Item1 == b.Item1 && MathF.Abs(a.Item2 - b.Item2) < 0.1f);
        }
    });

    [Fact]
    public void Timelines_can_fade_and_resize_panels() => TestEngine.Run(() =>
    {
        var panel = new SceneObject("Panel", typeof(RectTransform), typeof(CanvasGroup));
        var group = panel.GetComponent<CanvasGroup>()!;
        var rect = (RectTransform)panel.transform;
        PlayableDirector fade = Direct(new CanvasGroupTrack(), group, (0, 1, new CanvasGroupTrackClip { endAlpha = 1 }));
        var alphas = new List<float>();
        foreach (double time in (double[])[0, 0.0625, 0.25, 1])
        {
            Show(fade, time);
            alphas.Add(group.alpha);
        }
        // A plain linear fade would give 0.0625 at the second time, but 0 is expected: very faint
        // values count as invisible. At 0.25 the alpha follows the time again.
        Assert.Equal([0, 0, 0.25f, 1], alphas);
        // Switched off after the last evaluation, so the assertion shows that Stop itself sets
        // blocksRaycasts to true.
        group.blocksRaycasts = false;
        fade.Stop();
        Assert.True(group.blocksRaycasts);

        rect.sizeDelta = new Vector2(100, 50);
        // Taking all values from the panel and then changing the size makes size the only thing
        // this clip animates. Halfway from 100 by 50 to 200 by 150 is 150 by 100.
        RectTransformData end = RectTransformData.Of(rect);
        end.sizeDelta = new Vector2(200, 150);
        PlayableDirector grow = Direct(new RectTransformTrack(), rect, (0, 1, new RectTransformTrackClip { EndRect = end }));
        Show(grow, 0);
        Show(grow, 0.5);
        Assert.Equal(new Vector2(150, 100), rect.sizeDelta);

        // A panel that opens from scale 0 grows evenly, because the clip reads the start values only once.
        rect.localScale = Vector3.zero;
        grow.RebuildGraph();
        // The end still has the scale of 1 from before. If the start were read at each evaluation,
        // the scale would be 0.25 and then 0.25 + 0.5 * 0.75 = 0.625 instead of 0.5.
        foreach (double time in (double[])[0, 0.25, 0.5]) Show(grow, time);
        Assert.Equal(0.5f, rect.localScale.x, 0.001f);
    });

    /// <summary>
    /// A timeline can contain alternatives, such as one part for victory and one for defeat. A jump to one part mustn't apply clips of the
    /// other part.
    /// </summary>
    [Fact]
    public void Clips_that_a_jump_passes_have_no_effect() => TestEngine.Run(() =>
    {
        var panel = new SceneObject("Panel", typeof(RectTransform), typeof(CanvasGroup));
        var group = panel.GetComponent<CanvasGroup>()!;
        var rect = (RectTransform)panel.transform;
        Transform ship = new SceneObject("Ship").transform;
        ship.localPosition = new Vector3(2, 0, 0);
        RectTransformData end = RectTransformData.Of(rect);
        end.sizeDelta = new Vector2(200, 150);
        (double, double, PlayableAsset) rest = (5, 1, null!);
        // Each clip runs from 1 to 2, and the empty clip at 5 extends the timeline to 6, so that a
        // jump to 3 lands behind the clip but inside the timeline.
        PlayableDirector[] all =
        [
            Direct(new CanvasGroupTrack(), group, (1, 1, new CanvasGroupTrackClip { endAlpha = 1 }), rest),
            Direct(new RectTransformTrack(), rect,
                (1, 1, new RectTransformTrackClip { BeginRect = RectTransformData.Of(rect), EndRect = end }), rest),
            Direct(new TransformTrack(), ship, (1, 1, new TransformTrackClip { End = new() { localPosition = new Vector3(10, 0, 0) } }), rest),
        ];
        group.alpha = 0.5f;
        // The jump from 0.5 to 3 passes the whole clip forwards and the jump back passes it again,
        // and both must leave the values from before.
        foreach (double time in (double[])[0.5, 3, 0.5])
        {
            foreach (PlayableDirector director in all) Show(director, time);
            Assert.Equal((0.5f, 100f, 2f), (group.alpha, rect.sizeDelta.x, ship.localPosition.x));
        }
        // If a script skips a timeline by playing it very fast, all clips are applied.
        foreach (PlayableDirector director in all)
        {
            director.Play();
            // At this speed one frame plays past the clips. Unlike a jump, this is playback, so
            // each clip must leave its end values behind.
            LuaExtensions.SetPlayableSpeed(director, 1000);
        }
        TestEngine.Frame();
        Assert.Equal((1f, 200f, 10f), (group.alpha, rect.sizeDelta.x, ship.localPosition.x));
    });

    [Theory]
    [InlineData(true, true)]
    [InlineData(false, true)]
    public void Timeline_effects_are_created_once_and_returned_to_the_pool(bool hasStart, bool hasEnd) => TestEngine.Run(() =>
    {
        // The effects come from the pool and go back to it, so the pool has to be initialized
        // before the first evaluation and is revoked at the end.
        Globals.Register<SceneObjectPool>();
        Globals.Initialize();
        SceneObject smoke = SceneObject.CreateTemplate("Smoke"), ash = SceneObject.CreateTemplate("Ash");
        foreach (SceneObject effect in (SceneObject[])[smoke, ash]) effect.AddComponent<Terrain.Sleeper>();
        // The list is static and could still hold entries from other tests.
        Terrain.Sleeper.woken.Clear();
        Transform houses = new SceneObject("Houses").transform;
        for (int i = 0; i < 3; i++)
        {
            new SceneObject("House").transform.SetParent(houses);
            houses.GetChild(i).position = new Vector3(i, 0, 0);
        }
        var burn = new PlayEffectGroupClip { StartEffect = hasStart ? smoke : null, EndEffect = hasEnd ? ash : null };
        PlayableDirector director = Direct(new PlayEffectTrack(), houses, (0, 1, burn), (2, 1, null!));
        int effects = (hasStart ? 3 : 0) + (hasEnd ? 3 : 0);
        // Effects become children of the houses' parent, behind the three houses, hence Skip(3).
        // Each active one is written as its first letter and x position, so S1 is smoke at the
        // house with x 1.
        string Active() => string.Join(' ', houses.Cast<Transform>().Skip(3)
            .Where(effect => effect.sceneObject.activeSelf).Select(effect => $"{effect.name[0]}{effect.position.x}"));

        // The first evaluation already creates the effects for both ends of the clip. With both
        // set, there are 3 houses and 6 effects, but only the smoke is active.
        Show(director, 0);
        Assert.Equal(3 + effects, houses.childCount);
        Assert.Equal(hasStart ? "S0 S1 S2" : "", Active());
        // Only the effects for the clip's start were activated. Those for its end mustn't become active even for a moment.
        Assert.Equal(hasStart ? [0, 1, 2] : [], Terrain.Sleeper.woken.Select(static point => point.x));
        Show(director, 1.5);
        Assert.Equal("A0 A1 A2", Active());
        // After another pass through the clip, the ash must appear at the house's new position,
        // and an unchanged child count shows that the same effects are used again.
        houses.GetChild(1).position = new Vector3(7, 0, 0);
        Show(director, 0.5);
        Show(director, 1.5);
        Assert.Equal("A0 A7 A2", Active());
        Assert.Equal(3 + effects, houses.childCount);

        Show(director, 0.5);
        director.Stop(); // in the middle of the clip
        Assert.Equal(3, houses.childCount);
        // The ash was inactive when the director stopped, and it too must be back in the pool.
        Assert.True(SceneObjectPool.HasFree(ash));
        // Evaluating a disabled director and then destroying it must leave no effects behind
        // either.
        director.enabled = false;
        Show(director, 0.5);
        Engine.Object.DestroyNow(director);
        Assert.Equal(3, houses.childCount);

        // A jump past the clip doesn't show its end effects, nor does a jump back to before the clip.
        director = Direct(new PlayEffectTrack(), houses, (1, 1, burn), (3, 1, null!));
        // At 1.5 the clip really begins and shows its smoke, with S7 at the house that was moved.
        // Leaving the clip backwards hides the smoke without showing the ash.
        foreach ((double time, string shown) in ((double, string)[])[(2.5, ""), (0.5, ""), (1.5, hasStart ? "S0 S7 S2" : ""), (0.5, "")])
        {
            Show(director, time);
            Assert.Equal(shown, Active());
        }
        director.Stop();

        // A second clip adds effects only to the houses, not to the effects of the first clip.
        director = Direct(new PlayEffectTrack(), houses, (0, 1, burn), (1, 1, burn));
        Show(director, 0.5);
        Show(director, 1.5);
        // If the second clip took the first clip's effects for houses, there would be more
        // children than two sets of effects.
        Assert.Equal(3 + 2 * effects, houses.childCount);
        director.Stop();

        // This kind of clip plays its effects at the bound object, not at each of its children.
        var smoulder = new PlayEffectClip { StartEffect = burn.StartEffect, EndEffect = burn.EndEffect };
        director = Direct(new PlayEffectTrack(), houses.GetChild(1), (0, 1, smoulder), (1, 1, null!));
        Show(director, 0.5);
        Assert.Equal(hasStart ? "S7" : "", Active());
        Show(director, 1.5);
        Assert.Equal("A7", Active());
        Globals.Revoke();
    });

    /// <summary>Two directors play the same timeline with different cameras. Each director may only control its own camera.</summary>
    [Fact]
    public void Timelines_can_make_cameras_look_at_units() => TestEngine.Run(() =>
    {
        Game.Start();
        Entity group = Gameplay.UnitGroup!.Create(Vector3.zero, Quaternion.identity, "Teal");
        var clip = new RigBindEntityTrackClip { VirtualCamera = new ExposedReference { name = "camera" }, LookAtEntity = 7 };
        var track = new BindEntityTrack();
        PlayableDirector one = Direct(track, null, (0, 1, clip)), two = new SceneObject("Two").AddComponent<PlayableDirector>();
        two.playableAsset = one.playableAsset;
        Rig.VirtualCamera first = new SceneObject().AddComponent<Rig.VirtualCamera>();
        Rig.VirtualCamera second = new SceneObject().AddComponent<Rig.VirtualCamera>();
        one.SetReferenceValue("camera", first);
        two.SetReferenceValue("camera", second);
        // The references were set after the directors got their timeline, so both graphs are
        // rebuilt to pick them up. The shared clip stores only the name "camera", which each
        // director resolves to its own camera.
        one.RebuildGraph();
        two.RebuildGraph();

        var asked = new List<int>();
        BindEntityTrack.GetEntityCreatedByEventTrack = id =>
        {
            asked.Add(id);
            return group;
        };
        try
        {
            Show(one, 0);
            Assert.Equal((Gameplay.UnitGroup.GetTransform(group), null), (first.lookAt, first.follow));
            Assert.Null(second.lookAt);
            // From here the hook finds no unit, so the second camera must stay without a target.
            // This hook doesn't record its calls, so the list keeps the single 7 that the first
            // director asked for.
            BindEntityTrack.GetEntityCreatedByEventTrack = _ => Entity.Null;
            Show(two, 0);
            Assert.Null(second.lookAt);
            Assert.Equal([7], asked);
        }
        finally
        {
            BindEntityTrack.GetEntityCreatedByEventTrack = null;
        }
    });

    [Fact]
    public void A_unit_track_searches_its_unit_while_a_clip_plays() => TestEngine.Run(() =>
    {
        int asked = 0;
        PlayableDirector director = Direct(new UnitTransformTrack(), null, (0, 1, new UnitTransformTrackClip { EntityHash = 5 }), (1, 1, null!));
        // No hook is set yet, and evaluating inside the clip must work without one.
        Show(director, 0);
        EventTrack.GetEntityCreatedByEventTrack = id =>
        {
            asked += id;
            return Entity.Null;
        };
        Show(director, 0.5);
        Show(director, 0.75);
        Show(director, 1.5);
        EventTrack.GetEntityCreatedByEventTrack = null;
        // Each search adds the clip's 5. The evaluations at 0.5 and 0.75 search, the second again
        // because the first found nothing, and the one at 1.5 lies behind the clip and doesn't: 5
        // + 5 = 10.
        Assert.Equal(10, asked);
    });
}

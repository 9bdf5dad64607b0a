/*
 * Plays short timelines on one TimelineList and checks where they have moved an object. Make binds
 * all of them to the same object at one unit per second, so the object's x tells how much of the
 * current timeline has been played. AddFade puts a fade into "a" that is short enough to fall
 * between two frames, and Run advances time in fixed steps. The tests then cover choosing,
 * queueing, rewinding and inactive objects.
 */
using System.Linq;
using Engine;
using Engine.Playables;
using Engine.Timeline;
using Xunit;

namespace Norq.Tests.Stage;

/// <summary>Timelines that play one after another on one director.</summary>
public class TimelineListTests
{
    /// <summary>Creates the timelines "a", "b" and "c", which take 1, 2 and 3 seconds and move an object by as many units.</summary>
    static (TimelineList list, Transform moved) Make()
    {
        var list = new SceneObject("Stage", typeof(PlayableDirector)).AddComponent<TimelineList>();
        Transform moved = new SceneObject("Ship").transform;
        // Names are usable only while this is set; the first test switches it off and "a" can't be
        // found any more.
        list.rename = true;
        for (int i = 1; i <= 3; i++)
        {
            var start = new TransformTrackBehaviour.TransformData { localScale = Vector3.one, rotation = Quaternion.identity };
            var asset = new TransformTrackClip { Start = start, End = start with { localPosition = new Vector3(i, 0, 0) } };
            var track = new TransformTrack { clips = [new TimelineClip { duration = i, asset = asset }] };
            list.list.Add(new TimelineList.Pair { name = "abc"[i - 1].ToString(), asset = new TimelineAsset { tracks = [track] } });
            list.Director!.SetGenericBinding(track, moved);
        }
        return (list, moved);
    }

    /// <summary>Adds a short fade to timeline "a".</summary>
    static CanvasGroup AddFade(TimelineList list, double start)
    {
        CanvasGroup window = new SceneObject("Window").AddComponent<CanvasGroup>();
        // The window starts between both ends of the fade, so an alpha of 0 or 1 proves that the
        // fade was applied.
        window.alpha = 0.5f;
        var clip = new TimelineClip { start = start, duration = 0.08, asset = new CanvasGroupTrackClip { endAlpha = 1 } };
        var fade = new CanvasGroupTrack { clips = [clip] };
        list.list[0].asset!.tracks = [.. list.list[0].asset!.tracks, fade];
        list.Director!.SetGenericBinding(fade, window);
        return window;
    }

    static void Run(double seconds)
    {
        // A step of 0.125 is exact in binary, so the sums have no rounding error. Other durations
        // are rounded up to a whole number of steps.
        for (double time = 0; time < seconds; time += 0.125) TestEngine.Frame(0.125f);
    }

    [Fact]
    public void Timelines_can_be_used_by_number_and_name() => TestEngine.Run(() =>
    {
        (TimelineList list, Transform moved) = Make();
        // Numbers start at 1, and the result is the timeline's length, or -1 if there is none. The
        // calls run in order, and the failed ones leave the current timeline alone, so "b" is
        // still chosen afterwards.
        Assert.Equal([-1, 1, 3, -1, 2, -1], new[] { list.Use(0), list.Use(1), list.Use(3), list.Use(4), list.Use("b"), list.Use("x") });
        Assert.Equal((true, false), (list.Contains("a"), list.Contains("x")));
        Assert.Equal(("b", 3, -1), (list.GetRunningTimelineName(), list.GetDurationTime(3), list.GetDurationTime("x")));
        // SetAsset selects the timeline without playing it, so the list counts as done. Evaluate
        // then shows a chosen moment of it.
        list.SetAsset("c");
        Assert.Equal(("c", true), (list.GetRunningTimelineName(), list.IsDone()));
        list.Evaluate(1.5f);
        Assert.Equal(1.5f, moved.localPosition.x, 0.001f);
        list.rename = false;
        Assert.Equal((false, -1), (list.Contains("a"), list.Use("a")));
    });

    /// <summary>
    /// The first timeline lasts 2 seconds, but plays at half speed. The next one still starts after 2 seconds, when only half of the first
    /// one has been played.
    /// </summary>
    [Fact]
    public void Queued_timelines_play_one_after_another() => TestEngine.Run(() =>
    {
        (TimelineList list, Transform moved) = Make();
        list.Use(2, (int)DirectorWrapMode.Loop, 0.5f);
        list.Enqueue("a");
        list.Enqueue(3);
        Run(1.5);
        // At half speed, 1.5 seconds move the object by 0.75.
        Assert.Equal(("b", 0.75f), (list.GetRunningTimelineName(), moved.localPosition.x));
        using (LogLines log = new())
        {
            Run(0.5);
            // A looping timeline would never make room for the queue, so the list ends it after
            // one length and logs that.
            Assert.Contains("timeline will pause the previous loop mode", Assert.Single(log));
        }
        Assert.Equal("a", list.GetRunningTimelineName());
        Run(0.375);
        // The object is at 0.5 after just 0.375 seconds, because "a" had already advanced by one
        // step of 0.125 in the frame that started it.
        Assert.Equal(0.5f, moved.localPosition.x, 0.001f);

        // The third timeline is already queued when its asset is destroyed. The list must log
        // this, skip it and go on with "b".
        Engine.Object.Destroy(list.list[2].asset);
        list.Enqueue(2);
        using (LogLines log = new())
        {
            Run(0.625);
            Assert.Contains("no longer exists", Assert.Single(log));
        }
        Assert.Equal("b", list.GetRunningTimelineName());
        list.Enqueue(1);
        list.Stop();
        Run(3);
        Assert.True(list.IsDone());
    });

    [Theory]
    [InlineData(0.05f, false)]
    [InlineData(0.3f, false)]
    [InlineData(0.3f, true)]
    public void A_timelines_end_values_are_applied_before_the_next_one_starts(float frame, bool isByScript) => TestEngine.Run(() =>
    {
        (TimelineList list, Transform moved) = Make();
        // "b" gets another object to move. Otherwise it would overwrite the end position of "a"
        // that is checked below.
        list.Director!.SetGenericBinding(list.list[1].asset!.tracks[0], new SceneObject("Boat").transform);
        // The fade runs from 0.91 to 0.99. Frames of 0.3 seconds jump from 0.9 to 1.2 and never
        // see it, so the end of "a" has to be applied explicitly.
        CanvasGroup window = AddFade(list, 0.91);
        float length = list.Use("a");
        // The script starts "b" after exactly the length of "a", without the queue. The end values
        // must be applied on this path too.
        if (isByScript) Tweener.delayedCall(length, () => list.Use("b"));
        else list.Enqueue("b");
        while (list.GetRunningTimelineName() == "a") TestEngine.Frame(frame);
        Assert.Equal((1, 1), (moved.localPosition.x, window.alpha));
    });

    [Fact]
    public void A_timeline_can_run_backwards_to_its_start() => TestEngine.Run(() =>
    {
        (TimelineList list, Transform moved) = Make();
        Assert.Equal((2, -1), (list.Rewind("b"), list.Rewind("x")));
        Run(0.5);
        // A rewind starts at the end: 2 - 0.5 = 1.5.
        Assert.Equal(1.5f, moved.localPosition.x, 0.001f);
        Run(2);
        Assert.Equal((0, true), (moved.localPosition.x, list.IsDone()));
        list.Rewind("c");
        Run(1);
        list.Stop();
        Run(1);
        // Stop doesn't interrupt a rewind: 3 - 1 - 1 = 1.
        Assert.Equal(1, moved.localPosition.x, 0.001f);
        // Use does end the rewind, and "a" plays forwards from its start.
        list.Use(1);
        Run(0.5);
        Assert.Equal(0.5f, moved.localPosition.x, 0.001f);
    });

    /// <summary>
    /// A window can close by playing its fade-in backwards. If a slow frame skipped the fade, the window could stay visible.
    /// </summary>
    [Fact]
    public void A_slow_frame_skips_nothing_of_a_timeline_that_runs_backwards() => TestEngine.Run(() =>
    {
        (TimelineList list, _) = Make();
        // The fade lies between 0.3 and 0.38, and the frames step from 0.5 to 0.25, past all of
        // it. The alpha must still reach 0, the start of the fade.
        CanvasGroup window = AddFade(list, 0.3);
        list.Rewind("a");
        while (list.Director!.time >= 0) TestEngine.Frame(0.25f);
        Assert.Equal(0, window.alpha);
    });

    [Fact]
    public void A_timeline_waits_until_its_object_is_active() => TestEngine.Run(() =>
    {
        (TimelineList list, Transform moved) = Make();
        list.Enqueue(1);
        list.sceneObject.SetActive(false);
        // The length is returned even though the object is inactive, and the request is kept: "c"
        // starts from zero when the object becomes active.
        Assert.Equal(3, list.Use("c"));
        Run(1);
        Assert.Equal(0, moved.localPosition.x);
        list.sceneObject.SetActive(true);
        Run(1);
        Assert.Equal("c", list.GetRunningTimelineName());
        Assert.Equal(1, moved.localPosition.x, 0.001f);
        list.sceneObject.SetActive(false);
        using LogLines log = new();
        // Asking for a length works on an inactive object as well, but logs one warning that names
        // the object.
        Assert.Equal(1, list.GetDurationTime(1));
        Assert.Contains("TimelineList.Use: Stage is not active in hierarchy.", log.Single());
    });
}

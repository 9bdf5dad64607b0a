/*
 * Builds small scenes in code, steps them with frames of chosen length and compares positions or
 * scales with values worked out by hand. Move makes clips with one key per second, and Direct
 * wraps a clip in a timeline. The first frame after a clip starts shows its beginning whatever the
 * frame's length, so several tests spend a Frame(0) before time counts. Expected numbers follow
 * from straight lines between the keys.
 */
using System.Collections.Generic;
using System.Linq;
using Engine.Playables;
using Engine.Timeline;
using Xunit;
using static Engine.Tests.Animation.ClipTests;

namespace Engine.Tests.Animation;

/// <summary>Mainly tests clips that are played by name, on one or several layers.</summary>
public class AnimationTests
{
    /// <summary>
    /// Puts key i at i seconds, so n values make a clip of n - 1 seconds; each value becomes the x
    /// of a vector whose y and z are 0.
    /// </summary>
    static AnimationClip Move(string field, params float[] xs)
    {
        float[] times = [.. Enumerable.Range(0, xs.Length).Select(i => (float)i)], points = [.. xs.SelectMany(x => new[] { x, 0, 0 })];
        return new() { name = field, curves = [Curve("", "Engine.Transform", field, times, points)] };
    }

    [Fact]
    public void A_clip_stops_others_on_its_layer_and_higher_layers_win() => TestEngine.Run(() =>
    {
        var player = new SceneObject("Root").AddComponent<Engine.Animation>();
        player.AddClip(Move("localPosition", 0, 10), "walk");
        player.AddClip(Move("localPosition", 5, 5), "stay");
        player.AddClip(Move("localPosition", 3, 3), "above");
        AnimationState[] States() => [.. player.Cast<AnimationState>()];
        // The other two stay together on the default layer, so they can stop each other but not
        // this one.
        States().Single(state => state.name == "above").layer = 1;
        Assert.Equal(["walk", "stay", "above"], States().Select(state => state.name));

        Assert.True(player.Play("walk") && player.Play("above"));
        TestEngine.Frame(0);
        Assert.Equal(3, player.transform.localPosition.x);
        player.Stop("above");
        TestEngine.Frame(0.5f);
        // "walk" has advanced half a second, from 0 to 5; the equal value of "stay" doesn't count,
        // since it isn't playing.
        Assert.Equal(5, player.transform.localPosition.x);

        Assert.True(player.Play("above") && player.Play("stay"));
        // Playing "stay" has stopped "walk" on their shared layer and left "above" alone; StopAll
        // then ends clips on both layers.
        Assert.Equal([false, true, true], States().Select(state => state.isPlaying));
        Assert.True(player.Play("walk", PlayMode.StopAll));
        Assert.Equal([true, false, false], States().Select(state => state.isPlaying));
        Assert.False(player.Play("nothing"));

        player.sceneObject.SetActive(false);
        Assert.False(player.isPlaying || player.Play("walk"));
    });

    /// <summary>
    /// Makes a one-second timeline whose only track drives the root. The binding is keyed by the
    /// track object, so it has to be the one in the asset. Play isn't called here: the caller does
    /// it, or the director starts when its object is activated.
    /// </summary>
    static PlayableDirector Direct(SceneObject root, AnimationClip clip)
    {
        var track = new AnimationTrack { clips = [new() { duration = 1, asset = new AnimationTrackClip { clip = clip } }] };
        var director = root.AddComponent<PlayableDirector>();
        director.playableAsset = new TimelineAsset { tracks = [track] };
        director.SetGenericBinding(track, root);
        return director;
    }

    sealed class LateActivator : Behaviour
    {
        public SceneObject? target;
        protected override void OnLateUpdate() => target!.SetActive(true);
    }

    /// <summary>
    /// The animation makes an object grow from nothing.
    /// If the animation started one frame late, the object would first appear at its full size.
    /// </summary>
    [Theory]
    [InlineData("clip", false)]
    [InlineData("machine", false)]
    [InlineData("timeline", false)]
    [InlineData("clip", true)]
    [InlineData("machine", true)]
    [InlineData("timeline", true)]
    public void An_object_activated_late_in_a_frame_shows_the_start_of_its_animation(string player, bool isLate) => TestEngine.Run(() =>
    {
        // The ring has a scale of 1 before anything animates it, so a missed first frame would
        // show 1 where 0 is expected.
        SceneObject show = new("Show"), ring = new("Ring");
        ring.transform.SetParent(show.transform);
        ring.SetActive(false);
        AnimationClip grows = Move("localScale", 0, 4);
        // All three players hold the same clip and nobody calls Play on them: the activation has
        // to start them.
        if (player == "clip") ring.AddComponent<Engine.Animation>().clip = grows;
        else if (player == "timeline") Direct(ring, grows);
        else ring.AddComponent<Animator>().runtimeAnimatorController = new() { layers = [new() { states = [new() { clip = grows }] }] };
        if (isLate) show.AddComponent<LateActivator>().target = ring;
        else Direct(show, new() { curves = [Curve("Ring", "Engine.SceneObject", "active", [0, 1], [1, 1])] }).Play();
        TestEngine.Frame(0.25f);
        // The first 0.25 s only starts the clip; the second moves it to a quarter of the way from
        // 0 to 4, which is 1.
        Assert.Equal((true, 0f), (ring.activeSelf, ring.transform.localScale.x));
        TestEngine.Frame(0.25f);
        Assert.Equal(1, ring.transform.localScale.x);
    });

    /// <summary>
    /// The actor also has an animator, for the time before and after the timeline. The timeline has to win from the first frame on.
    /// </summary>
    [Fact]
    public void An_actor_that_a_timeline_activates_appears_where_the_timeline_puts_it() => TestEngine.Run(() =>
    {
        SceneObject show = new("Show"), actor = new("Actor");
        actor.transform.SetParent(show.transform);
        actor.SetActive(false);
        // Animator and timeline write the same property, 1 against 5, so the result tells which of
        // them won.
        actor.AddComponent<Animator>().runtimeAnimatorController =
            new() { layers = [new() { states = [new() { clip = Move("localPosition", 1, 1) }] }] };
        Direct(show, new()
        {
            curves =
            [
                Curve("Actor", "Engine.Transform", "localPosition", [0, 1], [5, 0, 0, 5, 0, 0]),
                Curve("Actor", "Engine.SceneObject", "active", [0, 1], [1, 1]),
            ],
        }).Play();
        TestEngine.Frame();
        Assert.Equal((true, 5f), (actor.isActive, actor.transform.localPosition.x));
    });

    [Fact]
    public void A_clip_can_be_set_sampled_and_rewound() => TestEngine.Run(() =>
    {
        var player = new SceneObject("Root").AddComponent<Engine.Animation>();
        player.clip = Move("localPosition", 0, 10, 0);
        AnimationState state = player.Cast<AnimationState>().Single();
        Assert.True(player.Play());
        // A quarter of the two-second clip is 0.5 s, half-way up to 10. Sample applies it at once,
        // without a frame.
        state.normalizedTime = 0.25f;
        player.Sample();
        Assert.Equal(5, player.transform.localPosition.x);
        player.Rewind();
        player.Sample();
        Assert.Equal(0, player.transform.localPosition.x);

        // The frames lead past the end at 2 s, so the clip stops and its time returns to 0.
        TestEngine.Frame(0);
        TestEngine.Frame(1);
        TestEngine.Frame(5);
        Assert.False(player.isPlaying);
        Assert.Equal((0f, 0f), (state.time, player.transform.localPosition.x));
    });

    /// <summary>
    /// At 2 frames per second, the part starts at frame 2, which is 1 s and x = 4; frame 6 is 3 s
    /// and x = 10. So time 1.5 reads the whole clip at 2.5 s, between 6 and 10: 8. Times past the
    /// end hold the last value, and a part of a single frame still lasts 0.5 s.
    /// </summary>
    [Theory]
    [InlineData(6, false, 2f, 1.5f, 8f)]
    [InlineData(6, false, 2f, 9f, 10f)]
    [InlineData(6, true, 2.5f, 2.25f, 7f)] // half-way through the extra loop frame, in which the clip returns from 10 to 4
    [InlineData(2, false, 0.5f, 9f, 4f)]
    public void A_part_of_a_clip_can_be_played_as_a_clip(int end, bool loopFrame, float length, float time, float x) => TestEngine.Run(() =>
    {
        AnimationClip whole = Move("localPosition", 0, 4, 6, 10, 0);
        (whole.frameRate, whole.events) = (2, [new() { time = 0.5f, method = "Ring" }, new() { time = 1.5f, method = "Ring" }]);
        var player = new SceneObject("Root").AddComponent<Engine.Animation>();
        List<string> calls = player.sceneObject.AddComponent<ClipReceiver>().calls;
        player.AddClip(whole, "part", 2, end, loopFrame);
        Assert.Equal(length, player.Cast<AnimationState>().Single().clip.length);
        player.Play("part");
        TestEngine.Frame(0);
        Assert.Equal(4, player.transform.localPosition.x);
        TestEngine.Frame(time);
        Assert.Equal(x, player.transform.localPosition.x, 1e-4f);
        // The event at 0.5 s lies before the part; the one at 1.5 s is inside only when the part
        // goes on to frame 6.
        Assert.Equal(end > 2 ? ["ring"] : [], calls);
        player.RemoveClip(whole);
        Assert.Empty(player);
    });

    [Fact]
    public void One_clip_may_have_two_names() => TestEngine.Run(() =>
    {
        AnimationClip clip = Move("localPosition", 0, 1);
        SceneObject template = SceneObject.CreateTemplate("Flag");
        var player = template.AddComponent<Engine.Animation>();
        player.AddClip(clip, "wave");
        player.AddClip(clip, "greet");
        // Removing by name must take one entry only, and the copy has to inherit what is left.
        player.RemoveClip("wave");
        Assert.Equal("greet", Object.Instantiate(template)!.GetComponent<Engine.Animation>()!.Cast<AnimationState>().Single().name);
    });

    /// <summary>
    /// The steps of 500 frames per second are so small that a time stored as a float would no longer advance after three days.
    /// </summary>
    [Fact]
    public void A_looping_clip_still_plays_smoothly_after_three_days() => TestEngine.Run(() =>
    {
        var player = new SceneObject("Flag").AddComponent<Engine.Animation>();
        AnimationClip clip = Move("localPosition", 0, 10);
        clip.loops = true;
        player.AddClip(clip, "wave");
        player.Play("wave");
        // 259200 s is a whole number of loops, so the clip is at its start. Floats are 1/64 s
        // apart there, and adding 0.002 would round back to the same number.
        player.Cast<AnimationState>().Single().time = 3 * 24 * 3600;
        // These are 251 frames: the first shows the start, the other 250 add up to 0.5 s and x =
        // 5.
        for (int i = 0; i <= 250; i++) TestEngine.Frame(0.002f);
        Assert.Equal(5, player.transform.localPosition.x, 0.01f);
    });

    [Fact]
    public void A_copy_of_a_template_plays_its_default_clip() => TestEngine.Run(() =>
    {
        SceneObject template = SceneObject.CreateTemplate("Flag");
        template.AddComponent<Engine.Animation>().clip = Move("localPosition", 1, 2);
        SceneObject copy = Object.Instantiate(template)!;
        TestEngine.Frame(0);
        TestEngine.Frame(0.5f);
        Assert.Equal(1.5f, copy.transform.localPosition.x);
        // Only the copy plays; the template has the same component but keeps its position.
        Assert.Equal(Vector3.zero, template.transform.localPosition);
    });
}

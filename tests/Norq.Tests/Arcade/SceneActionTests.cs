/*
 * Checks scene actions by the status and step count that Run reports, and by what the actions
 * leave behind in the scene. A test builds a director with Make and fills parameter objects. It
 * then hands an action to Run, which steps that one action by itself, or fires "go", which lets
 * the director play whole sequences. In a result such as SUCCESS 5 the number counts Execute
 * calls, and 0 means that the action ended as it was started. Actions share parameter objects, so
 * the output of one can be the input of the next, and the order of calls within a test matters.
 */
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Playables;
using Engine.Timeline;
using Norq.Arcade;
using Norq.Tests.App;
using Norq.Tests.Content;
using Rig;
using Xunit;
using static Norq.Tests.Arcade.TestGraph;

namespace Norq.Tests.Arcade;

/// <summary>How actions change a scene.</summary>
public class SceneActionTests
{
    /// <summary>
    /// Each call makes a new scene object, so two parameters made here never share a transform.
    /// </summary>
    static ArcadeParamTransform TransformAt(Vector3 position) =>
        new() { value = new SceneObject("place") { transform = { position = position } }.transform };
    static ArcadeParamVector3 Vector(float x, float y, float z) => new() { value = new Vector3(x, y, z) };

    /// <summary>Creates a timeline that moves an object from 0 to 1 in one second.</summary>
    static (PlayableDirector player, Transform moved) CreateTimeline()
    {
        Transform moved = new SceneObject("led").transform;
        var end = new TransformTrackBehaviour.TransformData
        {
            localPosition = new Vector3(1, 0, 0), localScale = Vector3.one, rotation = Quaternion.identity,
        };
        // Start differs from End only in its position, so x goes from 0 to 1 while scale and
        // rotation stay constant. The value of x therefore shows how far the timeline has come.
        var move = new TransformTrackClip { Start = end with { localPosition = Vector3.zero }, End = end };
        var track = new TransformTrack { clips = [new TimelineClip { duration = 1, asset = move }] };
        var player = new SceneObject("film").AddComponent<PlayableDirector>();
        player.playableAsset = new TimelineAsset { tracks = [track] };
        // The binding is stored under the track itself, so the same track object must be in the
        // asset and in this call.
        player.SetGenericBinding(track, moved);
        // The player's object starts switched off, so the actions under test must cope with a
        // timeline whose object is inactive.
        player.sceneObject.SetActive(false);
        return (player, moved);
    }

    [Fact]
    public void Waits_and_timelines_take_their_duration() => TestEngine.Run(() =>
    {
        // The event of this graph waits for "go", which is never fired here. The director only
        // serves as the host for the actions that Run starts.
        Director director = Make(new SequenceData());
        // A wait takes one step more than duration / frame: 0.25 / 0.125 = 2, plus 1 is 3. By the
        // same rule a wait of 0 still takes one step.
        Assert.Equal("SUCCESS 3", Run(director, new WaitForSecondsData { duration = Number(0.25f) }, 0.125f));
        Assert.Equal("SUCCESS 1", Run(director, new WaitForSecondsData { duration = Number(0f) }, 0.125f));

        (PlayableDirector player, Transform moved) = CreateTimeline();
        var timeline = new ArcadeParamPlayableDirector { value = player };
        // The second pass shows that both kinds of action can start the timeline again after it
        // has been played to its end.
        for (int i = 0; i < 2; i++)
        {
            // One second in frames of 0.25 gives 4 + 1 = 5 steps. In hold mode the player stays in
            // the Playing state at the final value x = 1, so the test must stop it by hand before
            // the next action.
            Assert.Equal("SUCCESS 5", Run(director, new TimelineWithHoldData { playableDirector = timeline }, 0.25f));
            Assert.Equal((1, PlayState.Playing), (moved.localPosition.x, player.state));
            player.Stop();
            Assert.Equal("SUCCESS 5", Run(director, new TimelineData { playableDirector = timeline }, 0.25f));
            // Without hold mode the action itself leaves the player paused.
            Assert.Equal(PlayState.Paused, player.state);
        }
        // The headless action doesn't wait: it succeeds as it starts, without any step, and the
        // timeline goes on playing.
        Assert.Equal("SUCCESS 0", Run(director, new TimelineHeadlessData { playableDirector = timeline }));
        Assert.Equal(PlayState.Playing, player.state);

        var list = player.sceneObject.AddComponent<TimelineList>();
        list.rename = true;
        list.list.Add(new TimelineList.Pair { name = "rise", asset = (TimelineAsset)player.playableAsset! });
        string Play(string name, float duration) =>
            Run(director, new TimelineListData { timelines = list, name = name, duration = Number(duration) }, 0.25f);
        // With duration 0 the length of the timeline counts, which gives 5 steps. A duration of 2
        // replaces it: 2 / 0.25 + 1 = 9. The list has no "fall", and that still succeeds after one
        // step instead of failing.
        Assert.Equal(["SUCCESS 5", "SUCCESS 9", "SUCCESS 1"], [Play("rise", 0), Play("rise", 2), Play("fall", 0)]);

        // A player without an asset, and below it a list action without a list, fail at the start,
        // so Run reports 0 steps.
        player.playableAsset = null;
        Assert.Equal("FAILURE 0", Run(director, new TimelineWithHoldData { playableDirector = timeline }));
        Assert.Equal("FAILURE 0", Run(director, new TimelineListData { duration = Number(0f) }));

        // This comes last because scaled time stands still from here on, and the timelines above
        // need it to advance.
        Time.timeScale = 0;
        // The scaled wait can never end, so Run gives up at its limit of 100 steps and reports the
        // last status. The unscaled wait below still ends after 1 / 0.25 + 1 = 5 steps.
        Assert.Equal("RUNNING 100", Run(director, new WaitForSecondsData { duration = Number(1f) }, 0.25f));
        Assert.Equal("SUCCESS 5", Run(director, new WaitForSecondsData { duration = Number(1f), useUnscaleTime = true }, 0.25f));
    });

    /// <summary>
    /// An action that plays a timeline in hold mode must leave it at its end: the next action may use the final values, or play the
    /// timeline again.
    /// </summary>
    [Theory]
    [InlineData(1 / 64f, false)]
    [InlineData(0.15f, false)]
    [InlineData(0.15f, true)]
    public void A_held_timeline_has_ended_when_its_action_ends(float frame, bool isListed) => TestEngine.Run(() =>
    {
        (PlayableDirector player, Transform moved) = CreateTimeline();
        int times = 0;
        // Counts how often the timeline is started. The final check expects 2, one for each time
        // that hold appears in the sequence.
        player.played += _ => times++;
        var list = player.sceneObject.AddComponent<TimelineList>();
        list.rename = true;
        list.list.Add(new TimelineList.Pair { name = "rise", asset = (TimelineAsset)player.playableAsset! });
        ActionData hold = isListed ? new TimelineListData { timelines = list, name = "rise", duration = Number(0f) }
            : new TimelineWithHoldData { playableDirector = new() { value = player } };
        // Starts at 0, so an x of 1 at the end can only come from the sample action, which reads
        // the position between the two holds.
        ArcadeParamVector3 end = Vector(0, 0, 0);
        var sample = new SamplePointData { variable = new() { value = moved }, saveToVector = end };
        // The same action data stands in the sequence twice, so the second run must start afresh
        // and not inherit an ended state from the first.
        Make(new SequenceData { sequence = [hold, sample, hold] }).Fire("go");
        // The first run takes about one second, so 1.5 seconds end in the middle of the second
        // run. A frame of 0.15 doesn't divide the second evenly: the end is passed between 0.9 and
        // 1.05, and x must still be exactly 1 when it is sampled.
        for (float time = 0; time < 1.5f; time += frame) TestEngine.Frame(frame);
        Assert.Equal((2, 1f), (times, end.Value.x));
        // A value between the ends proves that the second run began again from 0 and is still
        // moving.
        Assert.InRange(moved.localPosition.x, 0.1f, 0.9f);
    });

    /// <summary>
    /// Both events start on the same "go" and drive the same player, so each action must notice its
    /// own end although the other one also controls the timeline. With goesRound, the second event
    /// asks for 1.5 seconds of a timeline that lasts only one.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Two_events_that_play_one_timeline_both_end(bool goesRound) => TestEngine.Run(() =>
    {
        (PlayableDirector player, _) = CreateTimeline();
        var timeline = new ArcadeParamPlayableDirector { value = player };
        var list = player.sceneObject.AddComponent<TimelineList>();
        list.rename = true;
        list.list.Add(new TimelineList.Pair { name = "rise", asset = (TimelineAsset)player.playableAsset! });
        var notes = new List<string>();
        Make(
            new SequenceData { sequence = [new TimelineData { playableDirector = timeline }, new NotedData(notes, "first")] },
            new SequenceData
            {
                sequence =
                [
                    goesRound ? new TimelineListData { timelines = list, name = "rise", duration = Number(1.5f) }
                        : new TimelineWithHoldData { playableDirector = timeline },
                    new NotedData(notes, "second"),
                ],
            }).Fire("go");
        // Eight frames of 0.25 make 2 seconds, enough for the longer case of 1.5 seconds.
        for (int i = 0; i < 8; i++) TestEngine.Frame(0.25f);
        // The notes are sorted because either event may end first. An action whose entry status is
        // SUCCESS is neither executed nor exited, so each writes only its "+" note.
        Assert.Equal(["first+", "second+"], notes.Order());
    });

    [Fact]
    public void Camera_actions_follow_look_glide_and_shake() => TestEngine.Run(() =>
    {
        Game.Start();
        Director director = Make(new SequenceData());
        var view = new SceneObject("view", typeof(Noise), typeof(RigCameraEffects)).AddComponent<VirtualCamera>();
        var target = new ArcadeParamListActor { value = [new SceneObject("actor").AddComponent<ArcadeActor>()] };
        Transform first = target.value![0].transform;
        var rig = new ArcadeParamRigVirtualCamera { value = view };
        Assert.Equal("SUCCESS 0", Run(director, new RigSetLookAtData { virtualCamera = rig, target = target }));
        // Setting the look target must leave the follow target alone, and the reverse holds below.
        Assert.Equal((null, first), (view.follow, view.lookAt));
        Assert.Equal("SUCCESS 0", Run(director, new RigSetFollowData { virtualCamera = rig, target = target }));
        // An empty list is valid input: the action succeeds and clears the look target, while the
        // follow target stays.
        target.value.Clear();
        Assert.Equal("SUCCESS 0", Run(director, new RigSetLookAtData { virtualCamera = rig, target = target }));
        Assert.Equal((first, null), (view.follow, view.lookAt));

        // The path action needs a Dolly on the camera's object and fails at the start without one.
        Assert.Equal("FAILURE 0", Run(director, new RigSmoothPathData { virtualCamera = rig, duration = Number(2f) }));
        var dolly = view.sceneObject.AddComponent<Dolly>();
        Assert.Equal("SUCCESS 9", Run(director, new RigSmoothPathData { virtualCamera = rig, duration = Number(2f) }, 0.25f));
        // Nine frames of 0.25 make 2.25 seconds, and 2.25 / 2 = 1.125. The position is not cut off
        // at 1.
        Assert.Equal(1.125f, dolly.position);

        // The shake actions are given no camera, yet the noise checked below belongs to view. So a
        // camera with a Brain is handed to Gameplay, and a frame runs before the first shake.
        Camera camera = new SceneObject("camera", typeof(Camera), typeof(Brain)).GetComponent<Camera>()!;
        Gameplay.Camera!.Camera = camera;
        TestEngine.Frame();
        RigShakeData Shake(bool waits) => new() { amplitude = Number(3f), duration = Number(0.5f), waitFinish = Is(waits) };
        Assert.Equal("SUCCESS 0", Run(director, new RigShakeData())); // without any parameters
        Assert.Equal("SUCCESS 0", Run(director, Shake(false)));
        // No frame has run since the shake started, so the amplitude is set at once.
        Assert.Equal(3, view.GetComponent<Noise>()!.amplitudeGain);
        // Unlike a plain wait, the shake takes no extra step: 0.5 / 0.25 = 2. The second pass
        // checks that a shake can follow another one.
        for (int i = 0; i < 2; i++) Assert.Equal("SUCCESS 2", Run(director, Shake(true), 0.25f));
    });

    [Fact]
    public void Objects_can_be_created_switched_off_and_destroyed() => TestEngine.Run(() =>
    {
        // Register must come before Initialize, and Revoke at the end takes the globals down
        // again.
        Globals.Register<SceneObjectPool>();
        Globals.Initialize();
        Director director = Make(new SequenceData());
        var made = new ArcadeParamSceneObject();
        var template = new ArcadeParamSceneObject { value = SceneObject.CreateTemplate("lantern") };
        ArcadeParamTransform spot = TransformAt(new Vector3(1, 2, 3));
        // A scale other than 1 shows that the new object takes over the scale of the destination
        // as well as its position.
        spot.value!.localScale = new Vector3(2, 2, 2);
        template.value!.AddComponent<Terrain.Sleeper>();
        // The list is static, so entries of other tests must go before Assert.Single can count
        // this object alone.
        Terrain.Sleeper.woken.Clear();
        Assert.Equal("SUCCESS 0", Run(director, new InstantiateData { template = template, destination = spot, saveToVariable = made }));
        SceneObject lantern = made.value!;
        Assert.Same(director.transform, lantern.transform.parent);
        Assert.Equal((spot.value.position, spot.value.localScale), (lantern.transform.position, lantern.transform.localScale));
        // The object must already have its position when it is activated, because components such as obstacles read it then.
        Assert.Equal(new Vector3(1, 2, 5), Assert.Single(Terrain.Sleeper.woken));
        // Without a value for the new state, the action switches the object off. Its target is the
        // variable that the previous action filled.
        Assert.Equal("SUCCESS 0", Run(director, new SetActiveData { target = made }));
        Assert.False(lantern.activeSelf);

        Assert.Equal("SUCCESS 0", Run(director, new DestroyData { instance = made, duration = Number(0.5f) }));
        // The variable is emptied at once, although the object lives on for the delay of 0.5
        // seconds: it still exists after 0.25 and is gone after 0.75.
        Assert.Null(made.value);
        TestEngine.Frame(0.25f);
        Assert.False(lantern.isDestroyed);
        TestEngine.Frame(0.5f);
        Assert.True(lantern.isDestroyed);
        // The variable is empty by now, so it serves as the missing instance here and as the
        // missing template below.
        Assert.Equal("FAILURE 0", Run(director, new DestroyData { instance = made, duration = Number(0f) }));
        Assert.Equal("FAILURE 0", Run(director, new InstantiateData { template = made }));
        Globals.Revoke();
    });

    [Fact]
    public void Animators_can_be_triggered_and_disabled() => TestEngine.Run(() =>
    {
        AudioClip tone = AudioSystemTests.Tone(1);
        // Only the trigger "pull" leads from still to ring, so the tone tells that the trigger has
        // arrived.
        AnimatorState still = new() { transitions = [new() { to = "ring", conditions = [new() { parameter = "pull" }] }] };
        AnimatorState ring = new() { name = "ring", behaviours = [new AnimatorStatePlaySound { audioClip = tone }] };
        Animator bell = new SceneObject("bell", typeof(AudioSource)).AddComponent<Animator>();
        bell.runtimeAnimatorController = new()
        {
            parameters = [new() { name = "pull", kind = AnimatorParameterKind.Trigger }], layers = [new() { states = [still, ring] }],
        };
        TestEngine.Frame();
        Director director = Make(new SequenceData());
        var target = new ArcadeParamAnimator { value = bell };
        Assert.Equal("SUCCESS 0", Run(director, new SetAnimatorTriggerData { target = target, name = "pull" }));
        // The action only sets the trigger. The animator changes its state, and starts the sound,
        // when a frame runs.
        TestEngine.Frame();
        AudioSource sound = bell.GetComponent<AudioSource>()!;
        Assert.Equal((tone, true), (sound.clip, sound.isPlaying));
        Assert.Equal("SUCCESS 0", Run(director, new SetAnimatorActiveData { target = target }));
        Assert.False(bell.enabled);
        // The parameter still refers to the destroyed animator, and the action must treat it like
        // a missing one.
        Object.DestroyNow(bell);
        Assert.Equal("FAILURE 0", Run(director, new SetAnimatorActiveData { target = target }));
    });

    [Fact]
    public void Actions_change_transforms_and_variables() => TestEngine.Run(() =>
    {
        Director director = Make(new SequenceData());
        ArcadeParamTransform moved = TransformAt(new Vector3(1, 0, 5)), target = TransformAt(new Vector3(7, 8, 9)), none = new();
        ArcadeParamVector3 spot = new();
        // Do and Fail both expect 0 steps: these actions finish as they start and never wait for a
        // frame.
        void Do(ActionData action) => Assert.Equal("SUCCESS 0", Run(director, action));
        void Fail(ActionData action) => Assert.Equal("FAILURE 0", Run(director, action));

        Do(new RotateData { variable = moved, rotation = Vector(0, 90, 0) });
        Do(new TranslateData { variable = moved, translation = Vector(1, 0, 0) });
        // The translation follows the object's own axes. After a turn of 90 degrees about y, its x
        // axis points along -z, so (1, 0, 5) becomes (1, 0, 4). The tolerance absorbs rounding in
        // the rotation.
        Assert.Equal(0, (moved.value!.position - new Vector3(1, 0, 4)).magnitude, 0.0001f);
        Do(new SamplePointData { variable = target, saveToVector = spot });
        Do(new SetPositionData { variable = moved, translation = spot });
        Assert.Equal(target.value!.position, moved.value.position);
        target.value.rotation = Quaternion.Euler(0, 30, 0);
        target.value.position = Vector3.one;
        // Only the position is copied here: the angle stays at 90 although the target has 30.
        // SetTransformData below copies the rotation too.
        Do(new SetPositionWithTransformData { variable = moved, target = target });
        Assert.Equal(Vector3.one, moved.value.position);
        Assert.Equal(90, moved.value.eulerAngles.y, 0.01f);
        Do(new SetTransformData { variable = moved, target = target });
        Assert.Equal(30, moved.value.eulerAngles.y, 0.01f);
        Fail(new SetTransformData { variable = moved, target = none });
        Fail(new TranslateData { variable = none, translation = spot });

        // Centre and scale are set to values that would show up in the samples if the action used
        // them. It takes only the position (5, 1, 5) and the radius 2, so x and z lie between 3
        // and 7, and y is 1.
        var sphere = new SceneObject("sphere").AddComponent<SphereCollider>();
        (sphere.radius, sphere.center) = (2, new Vector3(9, 9, 9));
        (sphere.transform.position, sphere.transform.localScale) = (new Vector3(5, 1, 5), new Vector3(3, 3, 3));
        var samples = new List<Vector3>();
        // With evenly spread points, about 79% of the square lies inside the circle, so the chance
        // that all 200 miss the corners is negligible.
        for (int i = 0; i < 200; i++)
        {
            Do(new SamplePointInCircleData { variable = new() { value = sphere }, saveToVector = spot, saveToTransform = moved });
            samples.Add(moved.value.position);
        }
        // Both outputs receive the same point: the vector equals the position of the transform
        // after the last call.
        Assert.Equal((spot.value, 1, 1), (samples[^1], samples.Min(sample => sample.y), samples.Max(sample => sample.y)));
        Assert.All(samples, sample => Assert.True(sample.x is >= 3 and <= 7 && sample.z is >= 3 and <= 7));
        // In spite of its name, the action chooses points in a square. So some are farther from the centre than the sphere's radius, 2.
        Assert.Contains(samples, sample => (sample - sphere.transform.position).magnitude > 2);

        var result = new ArcadeParamFloat();
        // The bounds are in reverse order on purpose: the action accepts them and still stays
        // between 2 and 5. Equal bounds below give exactly that value.
        Do(new RandomFloatData { min = Number(5f), max = Number(2f), value = result });
        Assert.InRange(result.value, 2, 5);
        Do(new RandomFloatData { min = Number(4f), max = Number(4f), value = result });
        Assert.Equal(4, result.value);
        Fail(new RandomFloatData());

        var actors = new ArcadeParamListActor { value = [new SceneObject("actor").AddComponent<ArcadeActor>()] };
        // Keeps the list instance itself, to show that the action empties this list instead of
        // putting a new one into the parameter.
        List<ArcadeActor> list = actors.value;
        Do(new ClearActorListData { variable = actors });
        Assert.Empty(list);
    });
}

/*
 * Runs Lua scripts against the bound engine API and compares the text they return with the
 * expected text. Short cases go through ScriptLines.Values. Longer ones bind ScriptApi to a
 * TestContext, set up listeners and globals with Eval, drive the engine from C#, and read the
 * globals back with another Eval. Binding comes before the first script, because scripts use the
 * Engine and Norq tables. Objects made in C# reach a script by name through SceneObject.Find, or
 * as userdata that is pushed on the Lua stack and stored with SetGlobal.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Engine.Playables;
using Engine.Timeline;
using Norq.Lua;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use clips, animators and timelines.</summary>
public class AnimationApiTests
{
    /// <summary>
    /// Put before each short script. C adds a component of type T to a new object on every call, so
    /// two components made with it never share an object.
    /// </summary>
    const string HELPERS = """
        local N, SO = Norq, Engine.SceneObject
        local function C(T) return SO('x'):AddComponent(T) end
        """;

    /// <summary>
    /// Results are joined with " | ", and a call through E yields its error message. Some cases fix
    /// conversions that are easy to break: a priority of 12.9 is stored as 12, the number 0 counts
    /// as true for a boolean as in Lua, and a mode of 7 is kept although it is no named value.
    /// Reading an event or a state info twice gives two different userdata, hence rawequal is
    /// false. The script that replaces GetEntityCreatedByEventTrack puts the old functions back,
    /// because they are static and would outlive it.
    /// </summary>
    [Theory]
    [InlineData("""
        local a = SO('A', {Engine.Animator}):GetComponent(Engine.Animator)
        return E(a.SetTrigger, a, 'x', 1), E(a.Play, a, true)
        """,
        "failed to match arguments of method Animator::SetTrigger | "
        + "bad argument #1 to 'Animator::Play' (String or Int32 expected, got true)")]
    [InlineData("""
        local a = C(Engine.Animation)
        return a:Play(4), a:Play('x'), a:Play('x', 0), E(a.Play, a, true),
            E(a.RemoveClip, a, 5), E(a.AddClip, a, nil, 'x'):match('clip')
        """,
        "false | false | false | bad argument #1 to 'Animation::Play' (PlayMode or String expected, got true) | "
        + "bad argument #1 to 'Animation::RemoveClip' (AnimationClip or String expected, got 5) | clip")]
    [InlineData("""
        local a = C(Engine.Animator)
        local i, j = a:GetCurrentAnimatorStateInfo(0), a:GetCurrentAnimatorStateInfo(0)
        return rawequal(i, j), i:IsName('x'), i.length, i.shortNameHash,
            Engine.Animator.StringToHash('idle') == Engine.Animator.StringToHash('idle')
        """, "false | false | 0.0 | 0 | true")]
    [InlineData("""
        local a = C(Engine.Animation)
        local e = a:GetEnumerator()
        return e:MoveNext(), a.clip, C(Engine.Animator).runtimeAnimatorController
        """, "false | nil | nil")]
    [InlineData("""
        local d = C(Engine.Playables.PlayableDirector)
        return rawequal(d.paused, d.paused), E(d.GetReferenceValue, d, 1):match('PropertyName expected, got NUMBER%.')
        """, "false | PropertyName expected, got NUMBER.")]
    [InlineData("""
        local d = C(Engine.Playables.PlayableDirector)
        return E(d.Play, d, nil):match('asset'), E(d.Play, d, nil, 1, 2), d.playableGraph:IsValid(),
            d.state, d.timeUpdateMode, d.duration, d.playableAsset, E(d.SetGenericBinding, d) ~= false
        """,
        "asset | failed to match arguments of method PlayableDirector::Play | false | 0 | 1 | 0.0 | nil | true")]
    [InlineData("""
        local A, B, f = N.BindEntityTrack, N.EventTrack, function() end
        local a, b = A.GetEntityCreatedByEventTrack, B.GetEntityCreatedByEventTrack
        A.GetEntityCreatedByEventTrack = f
        B.GetEntityCreatedByEventTrack = f
        local same = rawequal(A.GetEntityCreatedByEventTrack, B.GetEntityCreatedByEventTrack)
        A.GetEntityCreatedByEventTrack = a
        B.GetEntityCreatedByEventTrack = b
        return same, N.CutsceneData.StaticPoint == N.CutsceneData_StaticPoint
        """, "true | true")]
    [InlineData("""
        local l = C(N.TimelineList)
        return l:Use(1.9), l:Use('1'), E(l.Use, l, {}):match('Int32 or String'), E(l.Enqueue, l, true),
            E(l.Use, l, 1, 2, 3, 4), E(l.Rewind, l), l:IsDone(), l:GetRunningTimelineName()
        """,
        "-1.0 | -1.0 | Int32 or String | bad argument #1 to 'TimelineList::Enqueue' (String or Int32 expected, got true) | "
        + "failed to match arguments of method TimelineList::Use | failed to match arguments of method TimelineList::Rewind | true | nil")]
    [InlineData("""
        local v, c = C(Rig.VirtualCamera), C(Rig.Confiner)
        v.Priority = 12.9
        c.m_ConfineScreenEdges = 0
        c.m_ConfineMode = 7
        c.m_BoundingVolume = nil
        v:AddExtension(c)
        v:AddExtension(nil)
        return v.m_Priority, c.m_ConfineScreenEdges, c.m_ConfineMode, c.m_BoundingVolume, c.IsValid,
            c:CameraWasDisplaced(v), c:GetMaxDampTime(), E(v.AddExtension, v) ~= false,
            Rig.Confiner.Mode == Rig.Confiner_Mode, Rig.Confiner.Mode.Confine3D, C(Rig.SmoothPath).enabled
        """, "12 | true | 7 | nil | false | false | 0.0 | true | true | 1 | true")]
    [InlineData("(function() local b = C(Rig.Brain); return b.ActiveVirtualCamera, b.IsBlending end)()", "nil | false")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(HELPERS, script)));

    /// <summary>
    /// A listener that was added twice and removed once is still called once. After its Lua state was disposed, it isn't called any more.
    /// </summary>
    [Fact]
    public void Scripts_receive_the_events_of_a_director() => TestEngine.Run(() =>
    {
        var director = new SceneObject("D").AddComponent<PlayableDirector>();
        director.playableAsset = new TimelineAsset();
        // The block limits the life of the Lua state, so that the director can be played once more
        // after its disposal.
        using (TestContext test = new())
        {
            ScriptApi.Bind(test.Context);
            // The two additions and one removal leave heard registered once. Removing print, which
            // was never added, and adding nil must have no effect and raise no error.
            test.Eval("""
                calls = ''
                function heard(director) calls = calls .. director.name .. director.state end
                director = Engine.SceneObject.Find('D'):GetComponent('PlayableDirector')
                director.played:AddListener(heard)
                director.played:AddListener(heard)
                director.played:RemoveListener(heard)
                director.played:RemoveListener(print)
                director.played:AddListener(nil)
                director.stopped:AddListener(heard)
                return ''
                """);
            director.Play();
            director.Stop();
            // The events arrive during Play and Stop, without a frame. Each call adds the
            // director's name and its state as a number: D1 while playing, D0 after the stop. A
            // second registration of heard would give D1D1D0.
            Assert.Equal("D1D0", test.Eval("return calls"));
        }
        // The played event fires again with its Lua listener gone. Play must get through this and
        // still change the state.
        director.Play();
        Assert.Equal(PlayState.Playing, director.state);
    });

    [Fact]
    public void Scripts_receive_the_state_events_of_a_single_animator() => TestEngine.Run(() =>
    {
        // Only Land carries the callback binder, so entering Fly adds nothing to the record.
        var land = new AnimatorState { name = "Land", behaviours = [new AnimatorStateCallbackBinder()] };
        var controller = new RuntimeAnimatorController { layers = [new() { states = [land, new() { name = "Fly" }] }] };
        Animator[] animators = Array.ConvertAll(["A", "B"], name => new SceneObject(name).AddComponent<Animator>());
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // Both animators share one controller, but the script listens on B alone. This shows that
        // each animator has its own behaviours: callbacks stored in the shared controller would
        // also report A.
        foreach (Animator animator in animators) animator.runtimeAnimatorController = controller;
        // SetGlobal gives a name to the value just pushed, so these two calls belong together and
        // in this order.
        Stack.PushUserdata(test.L, animators[1]);
        test.SetGlobal("figure");
        // Concatenation builds the names enterCallback, updateCallback and exitCallback, so one
        // loop covers all three events. Each listener records the event, the animator's name,
        // whether the info belongs to Land, and the layer.
        test.Eval("""
            calls = ''
            local all = Norq.LuaExtensions.GetAnimatorAllBehaviours(figure):GetEnumerator()
            while all:MoveNext() do
                for _, name in ipairs{'enter', 'update', 'exit'} do
                    all.Current[name .. 'Callback']:AddListener(function(animator, info, layer)
                        calls = calls .. name .. animator.name .. tostring(info:IsName('Land')) .. layer .. ' '
                    end)
                end
            end
            return ''
            """);
        // The first frame must run before Play, so that the animators enter Land. Otherwise there
        // would be nothing to leave when Fly starts.
        TestEngine.Frame();
        foreach (Animator animator in animators) animator.Play("Fly");
        TestEngine.Frame();
        // Read "enterBtrue0" as enter, animator B, IsName('Land') true, layer 0. The exit event
        // still carries the info of Land, the state being left, and not that of Fly.
        Assert.Equal("enterBtrue0 updateBtrue0 exitBtrue0 ", test.Eval("return calls"));
    });

    /// <summary>
    /// The part may stand anywhere in the clip's name, and case matters. "Run" is found only in
    /// Run_Fast, which lasts 3 seconds, while "fast" is found in neither name and gives 0 instead
    /// of an error.
    /// </summary>
    [Theory]
    [InlineData("Run", "3.0")]
    [InlineData("Fast", "2.0")] // several clips match, and the first one counts
    [InlineData("fast", "0.0")]
    public void Scripts_find_the_length_of_a_clip_by_a_part_of_its_name(string part, string length) => TestEngine.Run(() =>
    {
        // The states have no names of their own, so a match can only come from the name of the
        // clip.
        AnimatorState State(string clip, float seconds) => new() { clip = new AnimationClip { name = clip, length = seconds } };
        new SceneObject("hero").AddComponent<Animator>().runtimeAnimatorController =
            new RuntimeAnimatorController { layers = [new() { states = [State("Walk_Fast", 2), State("Run_Fast", 3)] }] };
        // The animator is looked up by the name of its object, because the script runs in a Lua
        // state of its own and gets nothing else from C#.
        Assert.Equal(length, ScriptLines.Values(HELPERS,
            $"N.LuaExtensions.GetAnimationLenByName(SO.Find('hero'):GetComponent(Engine.Animator), '{part}')"));
    });

    /// <summary>An event in a clip can call a script's function, and can play the clip of another object.</summary>
    [Fact]
    public void Scripts_receive_the_events_of_a_clip() => TestEngine.Run(() =>
    {
        var lid = new SceneObject("Lid").AddComponent<Animation>();
        lid.clip = new AnimationClip { length = 1 };
        var controller = new SceneObject("Chest", typeof(Animation)).AddComponent<AnimationController>();
        // The text of a PlayOther event is an index into this list, so "1" selects lid. The empty
        // entry at index 0 shows that gaps are allowed.
        controller.Animations = [null, lid];
        // The Send event has no time and thus stands at 0, while PlayOther stands at 0.5. The
        // checks below rely on this gap to see the two events separately.
        controller.GetComponent<Animation>()!.AddClip(new AnimationClip
        {
            length = 1, events = [new() { method = "Send", text = "opened" }, new() { time = 0.5f, method = "PlayOther", text = "1" }],
        }, "open");
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // The callback is a plain property that holds one function, unlike the director's events
        // with their AddListener.
        test.Eval("""
            Engine.SceneObject.Find('Chest'):GetComponent(Norq.AnimationController).OnReceiveEvent = function(text) heard = text end
            return ''
            """);
        controller.Play("open");
        // This frame is enough for the event at time 0. The lid must still be at rest, because 0.5
        // has not been reached.
        TestEngine.Frame();
        Assert.Equal(("opened", false), (test.Eval("return heard"), lid.isPlaying));
        // Half a second more takes the clip to the second event, which starts the lid's animation.
        TestEngine.Frame(0.5f);
        Assert.True(lid.isPlaying);
    });

    /// <summary>
    /// Timelines call a script function to find a unit by its id. After the script's Lua state is disposed, they get the null entity.
    /// </summary>
    [Fact]
    public void Scripts_provide_the_entities_of_a_timeline() => TestEngine.Run(() =>
    {
        // The provider is a static member, so it must be reset even when an assertion fails.
        // Otherwise it would stay set for other tests.
        try
        {
            using (TestContext test = new())
            {
                ScriptApi.Bind(test.Context);
                // The entity has index 7 and version 1. The script compares the id with
                // ship.Index, so the id 7 finds it.
                CodeGenStack.PushUserdata(test.L, new Entity(7, 1));
                test.SetGlobal("ship");
                // For any other id the function returns nothing, which the C# side must not take
                // for an entity.
                test.Eval("""
                    function Norq.EventTrack.GetEntityCreatedByEventTrack(id)
                        if id == ship.Index then return ship end
                    end
                    return ''
                    """);
                Assert.Equal(new Entity(7, 1), EventTrack.GetEntityCreatedByEventTrack!(7));
                // The id 0 makes the script return no value. While the Lua state is alive, this
                // raises an exception instead of giving the null entity.
                Assert.ThrowsAny<Exception>(() => EventTrack.GetEntityCreatedByEventTrack(0));
            }
            // The delegate is still set after the disposal. It must notice that its Lua state is
            // gone and answer with the null entity, even for the id that worked before.
            Assert.Equal(Entity.Null, EventTrack.GetEntityCreatedByEventTrack(7));
        }
        finally
        {
            EventTrack.GetEntityCreatedByEventTrack = null;
        }
    });

    /// <summary>Events of a cutscene are passed to the function that a script has set, until the script removes it.</summary>
    [Fact]
    public void Scripts_receive_the_events_of_a_timeline() => TestEngine.Run(() =>
    {
        var ring = new EventTrackClip { label = "ring", data = "twice" };
        var bell = new EventTrack { title = "Bell", clips = [new TimelineClip { start = 0, duration = 2, asset = ring }] };
        var director = new SceneObject("D").AddComponent<PlayableDirector>();
        director.playableAsset = new TimelineAsset { tracks = [bell] };
        // The script replaces this first binding with Church. If the result named Tower,
        // SetBinding would have had no effect.
        director.SetGenericBinding(bell, new SceneObject("Tower").transform);
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // Clears heard, sets the monitor and the binding, and then restarts the timeline. Stop is
        // needed because the director may still play from the previous call. Evaluate processes
        // the clip at time 0 at once, so no frame has to run before heard is returned.
        string? Play(string monitor) => test.Eval($$"""
            heard = ''
            local director = Engine.SceneObject.Find('D'):GetComponent('PlayableDirector')
            Norq.LuaExtensions.SetTimelineEventTrackMonitor(director, {{monitor}})
            Norq.LuaExtensions.SetBinding(director, 0, Engine.SceneObject('Church').transform)
            director:Stop()
            director:Play()
            director:Evaluate()
            return heard
            """);
        // The monitor gets the name source of the bound object, the label, the data and a time.
        // The clip starts at 0 and lasts 2 seconds, and the value passed is 2.0. The track's title
        // is not among the arguments.
        Assert.Equal("Church ring twice 2.0", Play("""
            function(place, label, data, time) heard = table.concat({ place.name, label, data, time }, ' ') end
            """));
        // Passing nil removes the monitor. As heard was cleared at the start of the call, an empty
        // result proves that the old function was not called again.
        Assert.Equal("", Play("nil"));
        using LogLines log = new();
        // The asset has a single track, so index 1 is out of range, and x is a scene object where
        // the track was bound to a transform before. Neither call may raise an error in the
        // script: together they leave two lines in the log.
        test.Eval("""
            local director, x = Engine.SceneObject.Find('D'):GetComponent('PlayableDirector'), Engine.SceneObject('x')
            Norq.LuaExtensions.SetBinding(director, 0, x)
            Norq.LuaExtensions.SetBinding(director, 1, x)
            return ''
            """);
        Assert.Equal(2, log.Count());
    });
}

/*
 * Checks that objects taken from SceneObjectPool a second time look and behave like fresh copies
 * of their template. Each test runs its body inside Run, which sets up the engine and the pool,
 * and most build a template, allocate a copy, change it, release it and allocate again. Many
 * repeat this in a loop of two uses: the first spoils the copy and the second shows whether it was
 * restored. The remaining tests cover what happens to objects that must not be reused, and the
 * cost of reuse.
 */
using System;
using System.Collections.Generic;
using Engine;
using Engine.Playables;
using Engine.Timeline;
using Xunit;

namespace Norq.Tests.Utils;

public partial class SceneObjectPoolTests
{
    [Stored]
    public sealed partial class Cup : Component, IRecyclable
    {
        public int fills;
        /// <summary>
        /// The pool has this called between two uses. It can't know the fields of a component, so
        /// without this call fills would still be 3 when the cup is reused.
        /// </summary>
        public void OnRecycle() => fills = 0;
    }

    /// <summary>
    /// Lets a test run code in the middle of a destruction, when the pool may be called while a
    /// scene is half gone.
    /// </summary>
    sealed class DestroyListener : Component
    {
        public Action? destroyed;
        protected override void OnDestroy() => destroyed?.Invoke();
    }

    /// <summary>
    /// The pool has to be registered before Globals.Initialize, and it is revoked after the body,
    /// so templates and copies must not be kept from one test to the next.
    /// </summary>
    static void Run(Action body) => TestEngine.Run(() =>
    {
        Globals.Register<SceneObjectPool>();
        Globals.Initialize();
        body();
        Globals.Revoke();
    });

    /// <summary>
    /// Runs frames of zero length until the copy exists, so that no game time passes and a short
    /// effect can't end before the test looks at it.
    /// </summary>
    static SceneObject Wait(InstantiateOperation<SceneObject> operation)
    {
        while (!operation.isDone) TestEngine.Frame(0);
        TestEngine.Frame(0);
        return operation.result[0]!;
    }

    static SceneObject Template(params Type[] components)
    {
        SceneObject template = SceneObject.CreateTemplate("Cup");
        foreach (Type type in components) template.AddComponent(type);
        // A position other than zero, so that a reset to the template's values can be told from a
        // reset to the default.
        template.transform.localPosition = new Vector3(1, 2, 3);
        return template;
    }

    [Fact]
    public void A_released_object_is_reset_before_it_is_reused() => Run(() =>
    {
        SceneObject template = Template(typeof(Cup));
        var shelf = new SceneObject("Shelf");
        SceneObject a = SceneObjectPool.Alloc(template, shelf.transform), b = SceneObjectPool.Alloc(template);
        Assert.True(a.activeInHierarchy && !SceneObjectPool.HasFree(template));
        b.GetComponent<Cup>()!.fills = 3;
        b.transform.localPosition = default;
        SceneObjectPool.Release(a);
        SceneObjectPool.Release(b);
        SceneObjectPool.Release(b); // releasing it again has no effect
        TestEngine.Frame();
        Assert.False(b.activeInHierarchy);

        // The pool hands out the object released last, so this is b and not a, and a stays behind
        // for the next step.
        Assert.Same(b, SceneObjectPool.Alloc(template, shelf.transform));
        Assert.Equal((new Vector3(1, 2, 3), 0, true), (b.transform.localPosition, b.GetComponent<Cup>()!.fills, b.activeInHierarchy));
        Object.DestroyNow(a); // while it is in the pool
        // b is in use and a is destroyed, so nothing may be left. If the second release had stored
        // b twice, this would be true.
        Assert.False(SceneObjectPool.HasFree(template));
        Assert.True(SceneObjectPool.Alloc(template) is { isDestroyed: false } c && c.scene == Scene.active);
    });

    [Theory]
    [InlineData(ParticleSystemStopAction.Disable, false)]
    [InlineData(ParticleSystemStopAction.Destroy, false)]
    [InlineData(ParticleSystemStopAction.Destroy, true)]
    public void Parts_that_stopped_automatically_are_restored_for_the_next_use(ParticleSystemStopAction end, bool isAsync) => Run(() =>
    {
        SceneObject template = Template();
        foreach (string name in (string[])["smoke", "spark"])
        {
            SceneObject part = SceneObject.CreateTemplate(name);
            part.transform.SetParent(template.transform, false);
            ParticleSystem.MainModule main = part.AddComponent<ParticleSystem>().main;
            (main.loop, main.duration, main.startLifetime, main.stopAction) = (false, 0.1f, 0.1f, end);
        }
        template.transform.GetChild(1).sceneObject.SetActive(false); // scripts activate this part later
        for (int use = 0; use < 2; use++)
        {
            // In the asynchronous case only the first use goes through AllocAsync. The second
            // calls Alloc, so a copy made one way is reused the other way.
            bool usesAsync = isAsync && use == 0;
            Transform effect = (usesAsync ? Wait(SceneObjectPool.AllocAsync(template, null)) : SceneObjectPool.Alloc(template)).transform;
            SceneObject smoke = effect.GetChild(0).sceneObject, spark = effect.GetChild(1).sceneObject;
            // Each part must return to the state it has in the template. After the first use both
            // are inactive, so switching everything on or leaving everything as it is would fail
            // here for one of them.
            Assert.True(smoke.activeInHierarchy && !spark.activeSelf);
            spark.SetActive(true);
            // Particles are emitted for 0.1 s and live for 0.1 s, so three frames of 0.1 s outlast
            // the effect and trigger the stop action.
            for (int i = 0; i < 3; i++) TestEngine.Frame(0.1f);
            // Even with the action Destroy, the parts still exist and are merely inactive.
            // Otherwise the second use would find no children to restore.
            Assert.False(smoke.activeSelf || spark.activeSelf);
            SceneObjectPool.Release(effect.sceneObject);
        }
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Material_effects_are_removed_before_the_next_use(bool isAddedByScript) => Run(() =>
    {
        SceneObject template = Template(typeof(MeshRenderer));
        if (!isAddedByScript) template.AddComponent<MaterialEffectPlayer>();
        SceneObject lamp = SceneObjectPool.Alloc(template);
        for (int use = 0; use < 2; use++) // scripts add a new component for each use
        {
            MaterialEffectPlayer glow = isAddedByScript ? lamp.AddComponent<MaterialEffectPlayer>() : lamp.GetComponent<MaterialEffectPlayer>()!;
            glow.material = new(Shader.Find("Engine/Lit"));
            glow.Play(true, false);
            TestEngine.Frame();
            // The renderer of the template has no materials, so the single one comes from the
            // effect.
            Assert.Single(lamp.GetComponent<MeshRenderer>()!.sharedMaterials);
            SceneObjectPool.Release(lamp);
            // This copy is already the one for the next round, which is why Alloc for the first
            // use stands outside the loop.
            Assert.Same(lamp, SceneObjectPool.Alloc(template));
            TestEngine.Frame();
            // The frame before this gives an effect that is still playing the chance to add its
            // material again.
            Assert.Empty(lamp.GetComponent<MeshRenderer>()!.sharedMaterials);
        }
    });

    [Fact]
    public void Reused_sprites_are_drawn_in_the_order_in_which_they_were_allocated() => Run(() =>
    {
        var camera = new SceneObject("camera").AddComponent<Camera>()!;
        (camera.orthographic, camera.transform.position) = (true, new Vector3(0, 0, -10));
        var paper = new Texture2D(1, 1);
        paper.GetPixels<Color32>().Fill(Color.white);
        SceneObject template = Template(typeof(SpriteRenderer));
        template.transform.localPosition = default;
        template.GetComponent<SpriteRenderer>()!.sprite = Sprite.Create(paper, new Rect(0, 0, 1, 1), new Vector2(0.5f, 0.5f), 1);
        for (int use = 0; use < 2; use++)
        {
            // Both sprites lie at the same place, so the middle pixel shows the one drawn last. In
            // the second round the pool returns them in reverse: the object that was last becomes
            // first and turns red, and the older one must now cover it in blue. Keeping the order
            // of creation would show red.
            SceneObject first = SceneObjectPool.Alloc(template), last = SceneObjectPool.Alloc(template);
            (first.GetComponent<SpriteRenderer>()!.color, last.GetComponent<SpriteRenderer>()!.color) = (Color.red, Color.blue);
            TestEngine.Frame();
            Assert.Equal((Color32)Color.blue, TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2));
            SceneObjectPool.Release(first);
            SceneObjectPool.Release(last);
        }
    });

    [Fact]
    public void A_reused_canvas_is_drawn_on_top_of_those_opened_before() => Run(() =>
    {
        SceneObject template = Template(typeof(Canvas));
        // Creates the canvas before the window and puts it back. The reused canvas is thus older
        // than the window, and has to move to the end of Canvas.all to be drawn on top.
        SceneObjectPool.Release(SceneObjectPool.Alloc(template));
        new SceneObject("window").AddComponent<Canvas>();
        SceneObject message = SceneObjectPool.Alloc(template);
        TestEngine.Frame();
        Assert.Same(message.GetComponent<Canvas>(), Canvas.all[^1]);
    });

    [Fact]
    public void Reused_animators_restart_in_their_first_state() => Run(() =>
    {
        SceneObject template = Template(typeof(Animator));
        template.GetComponent<Animator>()!.runtimeAnimatorController = new()
        {
            parameters = [new() { name = "isDead", kind = AnimatorParameterKind.Flag }],
            layers =
            [
                new()
                {
                    states = [new() { name = "alive" }, new() { name = "dead" }],
                    fromAny = [new() { to = "dead", conditions = [new() { parameter = "isDead" }] }],
                },
            ],
        };
        // "dead" has to come first: it leaves the flag set and the machine in its second state.
        // The next use never touches the flag, so it reaches "alive" only if both were reset.
        foreach (string state in (string[])["dead", "alive"])
        {
            SceneObject one = SceneObjectPool.Alloc(template);
            Animator animator = one.GetComponent<Animator>()!;
            animator.enabled = true;
            // The previous use left speed at 0. The test sets enabled itself, but speed must have
            // been restored by the pool.
            Assert.Equal(1, animator.speed);
            if (state == "dead") animator.SetBool("isDead", true);
            TestEngine.Frame();
            Assert.True(animator.GetCurrentAnimatorStateInfo(0).IsName(state));
            (animator.enabled, animator.speed) = (false, 0); // a dead unit needs no animation
            SceneObjectPool.Release(one);
        }
    });

    /// <summary>The pool resets values that clips have changed. Otherwise, a reused chest would still be open.</summary>
    [Theory]
    [InlineData(typeof(Animation))]
    [InlineData(typeof(Animator))]
    [InlineData(typeof(PlayableDirector))]
    public void Values_that_clips_have_changed_are_reset(Type player) => Run(() =>
    {
        // One curve for each kind of value that needs its own reset: a transform, the active state
        // of an object and a material property. Values are stored key after key, so the six angles
        // are (0, 0, 0) at 0 s and (90, 0, 0) at 0.25 s.
        var opens = new AnimationClip
        {
            curves =
            [
                new() { path = "Lid", type = "Engine.Transform", field = "localEulerAngles", times = [0, 0.25f], values = [0, 0, 0, 90, 0, 0] },
                new() { path = "Lid", type = "Engine.SceneObject", field = "active", times = [0], values = [0], shape = CurveShape.Step },
                new() { path = "Lid", type = "Engine.MeshRenderer", field = "material._Color", times = [0], values = [1, 0, 0, 1] },
            ],
        };
        SceneObject template = Template(player);
        new SceneObject("Lid", typeof(MeshRenderer)).transform.SetParent(template.transform, false);
        // Without playOnAwake = false, the clip could change the lid before its initial values are
        // checked.
        if (template.GetComponent<Animation>() is { } clips) (clips.clip, clips.playOnAwake) = (opens, false);
        // The first state has no clip, so the lid stays closed until the test plays "open".
        if (template.GetComponent<Animator>() is { } machine)
            machine.runtimeAnimatorController = new() { layers = [new() { states = [new() { name = "closed" }, new() { name = "open", clip = opens }] }] };
        if (template.GetComponent<PlayableDirector>() is { } timeline)
        {
            var track = new AnimationTrack { clips = [new() { duration = 0.5, asset = new AnimationTrackClip { clip = opens } }] };
            timeline.playableAsset = new TimelineAsset { tracks = [track] };
            timeline.SetGenericBinding(track, template);
        }
        for (int i = 0; i < 2; i++)
        {
            SceneObject chest = SceneObjectPool.Alloc(template);
            Transform lid = chest.transform.GetChild(0);
            // In the second round this fails if any change by the clip survived the release. The
            // lid is a child, so resetting the root alone isn't enough.
            Assert.Equal((Quaternion.identity, true), (lid.localRotation, lid.sceneObject.activeSelf));
            var overrides = new PropertyBlock();
            lid.GetComponent<MeshRenderer>()!.GetPropertyBlock(overrides);
            Assert.True(overrides.isEmpty); // no overrides, so each of its materials keeps its own colour
            TestEngine.Frame();
            // Each player lacks the other components, so the calls with ?. do nothing for them.
            // The director gets no call and starts by itself.
            chest.GetComponent<Animator>()?.Play("open");
            chest.GetComponent<Animation>()?.Play();
            // 0.75 s in all, which is past the last key at 0.25 s and the end of the timeline's
            // clip at 0.5 s.
            for (int frame = 0; frame < 3; frame++) TestEngine.Frame(0.25f);
            Assert.NotEqual((Quaternion.identity, true), (lid.localRotation, lid.sceneObject.activeSelf));
            SceneObjectPool.Release(chest);
        }
    });

    /// <summary>The pool must reset the values, because the timeline doesn't write them until its clips start.</summary>
    [Fact]
    public void Values_that_a_timeline_has_changed_are_reset() => Run(() =>
    {
        SceneObject template = Template(), glow = new("Glow"), panel = new("Panel", typeof(RectTransform)), player = new("Timeline");
        foreach (SceneObject part in (SceneObject[])[glow, panel, player]) part.transform.SetParent(template.transform, false);
        FieldCurve fades = new() { type = "Engine.SpriteRenderer", field = "color", times = [0], values = [1, 1, 1, 0], shape = CurveShape.Step };
        var timeline = player.AddComponent<PlayableDirector>();
        var tracks = new List<TimelineTrack>();
        // Gives the track one clip from 0.25 s to 0.5 s. The gap before it matters: a clip
        // starting at 0 would overwrite the old values at once and hide a missing reset. The bound
        // object belongs to the template, and the copy's timeline must drive the copy's own part
        // instead.
        void Add(TimelineTrack track, PlayableAsset asset, Object bound)
        {
            track.clips = [new() { start = 0.25, duration = 0.25, asset = asset }];
            tracks.Add(track);
            timeline.SetGenericBinding(track, bound);
        }
        Add(new AnimationTrack(), new AnimationTrackClip { clip = new() { curves = [fades] } }, glow.AddComponent<SpriteRenderer>());
        Add(new CanvasGroupTrack(), new CanvasGroupTrackClip { beginAlpha = 1 }, glow.AddComponent<CanvasGroup>());
        Add(new TransformTrack(), new TransformTrackClip { End = new() { localPosition = Vector3.one } }, glow.transform);
        Add(new RectTransformTrack(), new RectTransformTrackClip { EndRect = new() { sizeDelta = Vector2.one } }, panel.transform);
        timeline.playableAsset = new TimelineAsset { tracks = [.. tracks] };
        for (int i = 0; i < 2; i++)
        {
            SceneObject effect = SceneObjectPool.Alloc(template);
            Transform part = effect.transform.GetChild(0);
            var rect = (RectTransform)effect.transform.GetChild(1);
            (float, float, Vector3, Vector2) Values() =>
                (part.GetComponent<SpriteRenderer>()!.color.a, part.GetComponent<CanvasGroup>()!.alpha, part.localPosition, rect.sizeDelta);
            // These are the template's values: full opacity, no offset, and the default size of
            // 100 by 100 for a new RectTransform.
            Assert.Equal((1, 1, default, new Vector2(100, 100)), Values());
            for (int frame = 0; frame < 4; frame++) TestEngine.Frame(0.25f);
            // Four frames of 0.25 s run past the end of the clips at 0.5 s, and the final values
            // remain. The copy is therefore released with every one of them changed.
            Assert.Equal((0, 0, Vector3.one, Vector2.one), Values());
            SceneObjectPool.Release(effect);
        }
    });

    /// <summary>An effect's timeline may move a hero. The hero mustn't jump back when the effect is reused.</summary>
    [Fact]
    public void Objects_outside_of_the_copy_that_its_timeline_has_moved_stay_there() => Run(() =>
    {
        SceneObject template = Template(typeof(PlayableDirector)), dummy = new("Dummy"), hero = new("Hero");
        dummy.transform.SetParent(template.transform, false);
        var track = new TransformTrack();
        PlayableDirector timeline = template.GetComponent<PlayableDirector>()!;
        timeline.playableAsset = new TimelineAsset { tracks = [track] };
        timeline.SetGenericBinding(track, dummy.transform);
        SceneObject effect = SceneObjectPool.Alloc(template);
        // From here on the copy's track is bound to an object that isn't part of the copy. The
        // reset must be limited to the copy's own hierarchy and can't simply follow the bindings.
        effect.GetComponent<PlayableDirector>()!.SetGenericBinding(track, hero.transform);
        // Stands for the movement by the timeline. The hero began at zero, so a wrong reset would
        // be visible.
        hero.transform.localPosition = Vector3.one;
        SceneObjectPool.Release(effect);
        SceneObjectPool.Alloc(template);
        Assert.Equal(Vector3.one, hero.transform.localPosition);
    });

    [Fact]
    public void Foreign_objects_and_copies_of_revoked_templates_are_destroyed() => Run(() =>
    {
        SceneObject template = Template(), foreign = new("Foreign");
        SceneObject parked = SceneObjectPool.Alloc(template), used = SceneObjectPool.Alloc(template);
        SceneObjectPool.Release(parked);
        // The pool didn't create this object and has no template to file it under, so releasing it
        // destroys it.
        SceneObjectPool.Release(foreign);
        SceneObjectPool.Revoke(template);
        // Revoke reaches the copies that lie in the pool. This one was still in use, so it is
        // destroyed when it comes back.
        SceneObjectPool.Release(used);
        TestEngine.Frame();
        Assert.True(foreign == null && parked == null && used == null);

        // Destroying a template also destroys its copies in the pool.
        parked = SceneObjectPool.Alloc(template);
        SceneObjectPool.Release(parked);
        Object.DestroyNow(template);
        TestEngine.Frame();
        TestEngine.Frame();
        Assert.True(parked == null);
    });

    [Fact]
    public void While_a_scene_closes_no_object_of_it_is_reused() => Run(() =>
    {
        SceneObject template = Template();
        SceneObject? next = null;
        DestroyListener listener = new SceneObject("DestroyListener").AddComponent<DestroyListener>();
        SceneObject used = SceneObjectPool.Alloc(template);
        listener.destroyed = () =>
        {
            // Runs while the scene is closing. The object just released would normally be the next
            // one handed out, but it is about to be destroyed with its scene, so Alloc has to
            // create another.
            SceneObjectPool.Release(used);
            // Without DontDestroyOnLoad the new object might go down with the closing scene too,
            // and the check below would say nothing about the pool.
            Object.DontDestroyOnLoad(next = SceneObjectPool.Alloc(template));
        };
        Scene.Close(Scene.activeData);
        Assert.True(used == null && next is { isDestroyed: false, activeInHierarchy: true });
    });

    [Fact]
    public void Released_interface_objects_are_inactive_only_through_their_parent() => Run(() =>
    {
        SceneObject panel = SceneObjectPool.Alloc(Template(typeof(RectTransform)));
        SceneObjectPool.Release(panel);
        // The object keeps its own active flag and is hidden by the inactive parent it was moved
        // to. Code that reads activeSelf therefore can't tell whether an interface object is in
        // the pool.
        Assert.True(panel.activeSelf && !panel.activeInHierarchy);
        Assert.Equal("CanvasPools", panel.transform.parent!.name);
    });

    [Fact]
    public void Reused_interface_objects_have_their_templates_position_and_size() => Run(() =>
    {
        SceneObject template = Template(typeof(RectTransform));
        var shelf = (RectTransform)new SceneObject("Shelf", typeof(RectTransform)).transform;
        var first = (RectTransform)template.transform;
        (first.anchorMin, first.anchorMax, first.pivot) = (new Vector2(0, 1), Vector2.one, Vector2.zero);
        (first.sizeDelta, first.anchoredPosition) = (new Vector2(-20, 30), new Vector2(10, -40));
        var used = (RectTransform)SceneObjectPool.Alloc(template, shelf).transform;
        Rect rect = used.rect;
        Vector3 position = used.localPosition;
        // The anchors span the full width of the shelf at its top edge. The shelf is 100 wide by
        // default, so the width is 100 - 20 = 80, and with no vertical span the height is 30.
        Assert.Equal(new Vector2(80, 30), rect.size);
        (used.anchorMin, used.anchorMax, used.pivot) = (Vector2.zero, Vector2.zero, Vector2.one);
        (used.sizeDelta, used.anchoredPosition) = (new Vector2(5, 6), new Vector2(7, 8));
        SceneObjectPool.Release(used.sceneObject);
        Assert.Same(used, SceneObjectPool.Alloc(template, shelf).transform);
        // All five layout properties were changed above. Comparing the resulting rectangle and
        // position shows that they were restored together and relative to the same parent.
        Assert.Equal((rect, position), (used.rect, used.localPosition));
    });

    [Fact]
    public void Objects_that_were_created_asynchronously_are_reused_too() => Run(() =>
    {
        SceneObject template = Template();
        // An inactive template must still give an active copy, as the pool switches it on itself.
        template.SetActive(false);
        SceneObject made = Wait(SceneObjectPool.AllocAsync(template, null));
        Assert.True(made.activeSelf);
        SceneObjectPool.Release(made);
        Assert.True(SceneObjectPool.HasFree(template));
        Assert.Same(made, SceneObjectPool.Alloc(template));
    });

    [Fact]
    public void Reuse_allocates_nothing() => Run(() =>
    {
        SceneObject template = Template(typeof(Cup)), part = Template();
        // With the root this makes 50 objects, so an allocation for each child would add up.
        for (int i = 0; i < 49; i++) Object.Instantiate(part, template.transform);
        void Cycle() => SceneObjectPool.Release(SceneObjectPool.Alloc(template));
        // The first cycle creates the copy, and later ones may still fill caches. Measuring starts
        // after these, so the result covers reuse alone.
        for (int i = 0; i < 50; i++) Cycle();
        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int i = 0; i < 50; i++) Cycle();
        }));
    });
}

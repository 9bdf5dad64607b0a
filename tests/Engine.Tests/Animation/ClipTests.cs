/*
 * Checks how animation clips act on scene objects frame by frame. Each test builds curves or
 * events with `Curve` and clip initialisers, starts them through `Play`, adds the target
 * components afterwards, and then moves time on with `TestEngine.Frame`, whose argument is the
 * time to advance. Expected values are therefore the curve's value at the sum of the frames so
 * far. Many tests call `Frame(0)` first, which applies the pose at time 0 before any time passes.
 * `ClipReceiver` records the calls that events make and offers a plain integer for curves to
 * write.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine.UI;
using Text;
using Xunit;

namespace Engine.Tests.Animation;

/// <summary>Has methods that clips and particle systems call by name, and a field that clips animate.</summary>
[Stored]
public sealed partial class ClipReceiver : Component
{
    /// <summary>
    /// Calls are appended in the order in which they arrive, so tests can check both the count and
    /// the order. A test may hold on to this list, because the field is readonly and the list only
    /// grows.
    /// </summary>
    public readonly List<string> calls = [];
    /// <summary>
    /// Starts at a value that differs from the results that the tests expect, so an untouched field
    /// can't pass for an animated one.
    /// </summary>
    public int number = 7;

    public void Write(string text) => calls.Add(text);
    public void Ring() => calls.Add("ring");
    public void OnStopped() => calls.Add("stopped");
    /// <summary>
    /// Throws so that a test can check that a failing event is logged and that later events still
    /// run.
    /// </summary>
    public void Break() => throw new InvalidOperationException("broken on purpose");
}

/// <summary>Tests clips without an animator: their curves, the fields that they animate and the methods that they call.</summary>
public class ClipTests
{
    /// <summary>
    /// `values` is flat: the components of the first key, then those of the second, and so on. Its
    /// length must be the number of times multiplied by the components of the field, for example 2
    /// keys × 3 = 6 floats for a position, or 8 for a colour or a quaternion. An empty `path` means
    /// the object that plays the clip; otherwise it names a descendant, with slashes between
    /// levels.
    /// </summary>
    internal static FieldCurve Curve(
        string path, string type, string field,
        float[] times, float[] values, CurveShape shape = CurveShape.Linear) =>
        new() { path = path, type = type, field = field, times = times, values = values, shape = shape };

    /// <summary>
    /// Creates the children directly under the root, with names that must equal the paths in the
    /// curves. The clip is already playing when this returns, but the caller still has to add the
    /// components that it animates, so targets must be found after the start.
    /// </summary>
    internal static Engine.Animation Play(AnimationClip clip, params string[] children)
    {
        var root = new SceneObject("Root");
        foreach (string child in children) new SceneObject(child).transform.SetParent(root.transform);
        var player = root.AddComponent<Engine.Animation>();
        player.AddClip(clip, "clip");
        Assert.True(player.Play("clip"));
        return player;
    }

    /// <summary>
    /// Keys at 0, 1 and 2 have heights 0, 10 and 0. The step cases sit on both sides of a key: at
    /// 0.99 the old value still holds, and at exactly 1 the new one applies. The smooth case at
    /// 0.25 gives 3 × 0.25² − 2 × 0.25³ = 0.15625 of the way to 10, which is 1.5625.
    /// </summary>
    [Theory]
    [InlineData(CurveShape.Linear, 0.5f, 5f)]
    [InlineData(CurveShape.Linear, 1.5f, 5f)]
    [InlineData(CurveShape.Step, 0.99f, 0f)]
    [InlineData(CurveShape.Step, 1f, 10f)]
    [InlineData(CurveShape.Smooth, 0.25f, 1.5625f)] // starts slowly
    [InlineData(CurveShape.Smooth, 2f, 0f)]
    public void A_curve_interpolates_between_its_keys_by_its_shape(CurveShape shape, float time, float height) => TestEngine.Run(() =>
    {
        // The second curve has keys at other times, which mustn't affect the first one.
        AnimationClip clip = new()
        {
            curves =
            [
                Curve("", "Engine.Transform", "localPosition", [0, 1, 2], [0, 0, 0, 0, 10, 0, 0, 0, 0], shape),
                Curve("", "Engine.Transform", "localScale", [0.1f, 0.3f, 1.7f], [1, 1, 1, 2, 2, 2, 3, 3, 3]),
            ],
        };
        Engine.Animation player = Play(clip);
        TestEngine.Frame(0);
        TestEngine.Frame(time);
        Assert.Equal(height, player.transform.localPosition.y, 1e-4f);
    });

    [Fact]
    public void A_clip_animates_components_that_are_added_later() => TestEngine.Run(() =>
    {
        AnimationClip clip = new()
        {
            loops = true,
            curves =
            [
                Curve("", "Engine.Transform", "localPosition", [0, 1], [0, 0, 0, 4, 0, 0]),
                Curve("", "Engine.Tests.Animation.ClipReceiver", "number", [0, 1], [0, 4]),
            ],
        };
        SceneObject thing = Play(clip).sceneObject;
        TestEngine.Frame(0);
        // The clip has already written to the old transform in the previous frame, so a target
        // that it remembered from then would be stale. At 0.25 the new transform must get x = 4 ×
        // 0.25 = 1.
        thing.AddComponent<RectTransform>(); // replaces its transform
        TestEngine.Frame(0.25f);
        Assert.Equal(1, thing.transform.localPosition.x);
        ClipReceiver receiver = thing.AddComponent<ClipReceiver>();
        // Time is now 0.25 + 0.5 = 0.75, so the component that was just added gets 4 × 0.75 = 3.
        TestEngine.Frame(0.5f);
        Assert.Equal(3, receiver.number);
    });

    [Fact]
    public void A_clip_animates_fields_flags_angles_and_materials() => TestEngine.Run(() =>
    {
        var clip = new AnimationClip
        {
            curves =
            [
                Curve("Panel", "Engine.UI.Image", "color", [0, 1], [1, 1, 1, 1, 0, 0.5f, 1, 1]),
                Curve("Panel", "Engine.RectTransform", "sizeDelta", [0, 1], [0, 0, 200, 100]),
                Curve("Panel", "Engine.UI.Image", "enabled", [0, 0.5f], [1, 0], CurveShape.Step),
                Curve("Box", "Engine.Transform", "localEulerAngles", [0, 1], [0, 0, 0, 0, 180, 0]),
                Curve("Box", "Engine.MeshRenderer", "material._Color", [0, 1], [0, 0, 0, 1, 1, 0, 0, 1]),
                Curve("Off", "Engine.SceneObject", "active", [0, 1], [1, 0], CurveShape.Step),
                Curve("Off", "Engine.Transform", "localScale", [0, 1], [1, 1, 1, 3, 3, 3]),
                Curve("", "Engine.Tests.Animation.ClipReceiver", "number", [0, 1], [0, 9]),
            ],
        };
        Engine.Animation player = Play(clip, "Panel", "Box", "Off");
        var listener = player.sceneObject.AddComponent<ClipReceiver>();
        Transform panel = player.transform.Find("Panel")!, box = player.transform.Find("Box")!, off = player.transform.Find("Off")!;
        Image image = panel.sceneObject.AddComponent<Image>();
        MeshRenderer renderer = box.sceneObject.AddComponent<MeshRenderer>();
        TestEngine.Frame(0);
        TestEngine.Frame(0.5f);

        Assert.Equal(new Color(0.5f, 0.75f, 1, 1), image.color);
        // Reads the transform through the image rather than through `panel`, which was looked up
        // before the image was added, and an object's transform can be replaced by a
        // `RectTransform`.
        Assert.Equal(new Vector2(100, 50), ((RectTransform)image.transform).rect.size);
        // The step key lies at exactly 0.5, so the flag has changed already, whereas the `active`
        // flag below has its key at 1 and needs the second half of the clip.
        Assert.False(image.enabled);
        Assert.Equal(90, box.localEulerAngles.y, 1e-3f);
        // A curve on `material._Color` shows up in the renderer's property block, so the test
        // reads it from there.
        var block = new PropertyBlock();
        renderer.GetPropertyBlock(block);
        Assert.Equal(0.5f, block.GetVector(Shader.PropertyToID("_Color")).x);
        Assert.True(off.sceneObject.activeSelf);
        Assert.Equal(2, off.localScale.z);
        // Halfway from 0 to 9 is 4.5, which must reach the integer field as 4, not 5.
        Assert.Equal(4, listener.number);
        TestEngine.Frame(0.5f);
        Assert.False(off.sceneObject.activeSelf);
    });

    [Fact]
    public void Renderers_and_colliders_take_the_size_that_a_clip_sets() => TestEngine.Run(() =>
    {
        float[] times = [0, 1];
        Engine.Animation player = Play(new AnimationClip
        {
            curves =
            [
                Curve("Sign", "Engine.SpriteRenderer", "size", times, [1, 1, 5, 5]),
                Curve("Beam", "Engine.LineRenderer", "widthScale", times, [1, 5]),
                Curve("Blast", "Engine.BoxCollider", "size", times, [1, 1, 1, 5, 5, 5]),
            ],
        }, "Sign", "Beam", "Blast");
        T Add<T>(string child) where T : Component => player.transform.Find(child)!.sceneObject.AddComponent<T>();
        SpriteRenderer sign = Add<SpriteRenderer>("Sign");
        (sign.sprite, sign.drawMode) = (Sprite.Create(Texture2D.white, new Rect(0, 0, 4, 4), Vector2.zero), SpriteDrawMode.Sliced);
        LineRenderer beam = Add<LineRenderer>("Beam");
        beam.positionCount = 2;
        BoxCollider blast = Add<BoxCollider>("Blast");
        // Reads the bounds afresh at each call. Since it runs both before and after the clip
        // changes the sizes, bounds that were kept from the first call would fail the second
        // check.
        float[] Heights() => [sign.bounds.size.y, beam.bounds.size.y, blast.bounds.size.y];
        TestEngine.Frame(0);
        // The line's bounds are twice as high as its width, hence 2 for a width of 1, and 6 for a
        // width of 3 at the halfway point.
        Assert.Equal([1, 2, 1], Heights());
        TestEngine.Frame(0.5f);
        Assert.Equal([3, 6, 3], Heights());
    });

    [Fact]
    public void A_curve_without_a_target_logs_one_warning_and_the_others_play() => TestEngine.Run(() =>
    {
        // The first three curves can't play: one has no object at its path, one names an unknown
        // field, and one has 3 values where two positions need 6. The last one is valid and must
        // still play.
        var clip = new AnimationClip
        {
            name = "Wave",
            curves =
            [
                Curve("Missing/Part", "Engine.Transform", "localPosition", [0, 1], [0, 0, 0, 1, 1, 1]),
                Curve("", "Engine.Transform", "colour", [0, 1], [0, 1]),
                Curve("", "Engine.Transform", "localPosition", [0, 1], [0, 0, 0]),
                Curve("", "Engine.Transform", "localScale", [0, 1], [1, 1, 1, 3, 3, 3]),
            ],
        };
        using LogLines messages = new();
        // Both players share one clip, so the expected count below shows that warnings are counted
        // per curve, not per player or per frame: 3 in total rather than 6.
        Engine.Animation one = Play(clip), two = Play(clip);
        two.sceneObject.name = "Two";
        TestEngine.Frame(0);
        TestEngine.Frame(0.5f);
        Assert.Equal(2, one.transform.localScale.x);
        Assert.Equal(2, two.transform.localScale.x);
        // An object that is added later is animated from then on.
        var part = new SceneObject("Part");
        part.transform.SetParent(new SceneObject("Missing").transform);
        // Completes the path `Missing/Part` below the first player only. Its curve then joins in
        // at the current time, 0.5 + 0.25, rather than from its start, and gives 0.75.
        part.transform.parent!.SetParent(one.transform);
        TestEngine.Frame(0.25f);
        Assert.Equal(0.75f, part.transform.localPosition.x);
        Assert.Equal(3, messages.Count);
        Assert.Contains(messages, line => line.Contains("Wave") && line.Contains("Missing/Part"));
    });

    [Fact]
    public void Interface_elements_update_when_a_clip_changes_them() => TestEngine.Run(() =>
    {
        TestFonts.Use();
        float[] times = [0, 0.5f];
        AnimationClip clip = new()
        {
            curves =
            [
                Curve("Title", "Text.RichTextUI", "fontSize", times, [10, 30]),
                Curve("Card", "Engine.Canvas", "sortingOrder", times, [0, 2], CurveShape.Step),
                Curve("Window", "Engine.CanvasGroup", "interactable", times, [1, 0], CurveShape.Step),
                Curve("Volume", "Engine.UI.Slider", "interactable", times, [1, 0], CurveShape.Step),
            ],
        };
        Engine.Animation player = Play(clip, "Title", "Card", "Window", "Volume");
        T Add<T>(string child) where T : Component => player.transform.Find(child)!.sceneObject.AddComponent<T>();
        RichTextUI title = Add<RichTextUI>("Title");
        (title.text, title.alignment) = ("H", TextAnchor.MiddleCenter);
        Canvas card = Add<Canvas>("Card");
        // Lies between the two orders that the clip gives to the card, 0 and 2. The card can only
        // become the last canvas if the list is sorted again after the change.
        new SceneObject("above", typeof(Canvas)).GetComponent<Canvas>()!.sortingOrder = 1;
        // The button has no curve of its own. It must become disabled through the `CanvasGroup` on
        // its parent, while the slider is disabled directly.
        Button button = Screen.Add<Image>(Add<CanvasGroup>("Window"), 0, 0, 9, 9).sceneObject.AddComponent<Button>();
        Selectable[] widgets = [button, Add<Slider>("Volume")];
        foreach (Selectable widget in widgets) widget.face = Screen.Add<Image>(widget, 0, 0, 9, 9);
        TestEngine.Frame(0);
        Assert.True(title.TryGetCharacterRect(0, out Rect small));
        // The clip reaches its last keys in the first of these frames. The other three run after
        // its end, so the checks below also show that the final values stay.
        for (int i = 0; i < 4; i++) TestEngine.Frame(0.5f);
        Assert.True(title.TryGetCharacterRect(0, out Rect large));
        // The letter grows from size 10 to 30, and centred text must grow evenly to both sides, so
        // its middle stays where it was.
        Assert.Equal(small.center.x, large.center.x, 0.01f);
        Assert.Same(card, Canvas.all[^1]);
        Assert.All(widgets, widget => Assert.Equal(0.5f, widget.face!.tint.a));
    });

    [Fact]
    public void A_clip_sets_values_like_a_script_but_notifies_no_listeners() => TestEngine.Run(() =>
    {
        AnimationClip clip = new()
        {
            curves =
            [
                Curve("Camera", "Engine.Camera", "depth", [0], [2]),
                Curve("Volume", "Engine.UI.Slider", "value", [0, 1], [0, 1]),
            ],
        };
        Engine.Animation player = Play(clip, "Camera", "Volume");
        Camera camera = player.transform.Find("Camera")!.sceneObject.AddComponent<Camera>();
        // With a depth of 1, this camera comes after the animated one unless the clip's depth of 2
        // is applied and the cameras are put in order again.
        new SceneObject("other").AddComponent<Camera>().depth = 1;
        Slider volume = player.transform.Find("Volume")!.sceneObject.AddComponent<Slider>();
        volume.handleRect = new SceneObject("handle").AddComponent<RectTransform>();
        volume.onValueChanged!.AddListener(_ => Assert.Fail("a clip mustn't raise this event"));
        TestEngine.Frame(0);
        TestEngine.Frame(0.5f);
        Assert.Same(camera, Camera.liveCameras[^1]);
        // The handle has to follow the value of 0.5 even though no event is raised.
        Assert.Equal(0.5f, volume.handleRect.anchorMin.x);
    });

    [Fact]
    public void A_clip_calls_methods_at_the_times_of_its_events() => TestEngine.Run(() =>
    {
        var clip = new AnimationClip
        {
            loops = true, length = 1,
            events =
            [
                new() { time = 0, method = "Write", text = "start" }, new() { time = 0.3f, method = "Break" },
                new() { time = 0.5f, method = "Ring" }, new() { time = 0.9f, method = "Missing" },
            ],
        };
        using LogLines messages = new();
        Engine.Animation player = Play(clip);
        List<string> calls = player.sceneObject.AddComponent<ClipReceiver>().calls;
        TestEngine.Frame(0);
        Assert.Equal(["start"], calls);
        // Passes the event at 0.3, which throws, and the one at 0.5, which must be called all the
        // same.
        TestEngine.Frame(0.6f);
        Assert.Equal(["start", "ring"], calls);
        // Time goes from 0.6 to 1.2: past the missing method at 0.9, then over the end to 0.2 in
        // the next loop, which calls the event at 0 again.
        TestEngine.Frame(0.6f);
        Assert.Equal(["start", "ring", "start"], calls);
        player.Rewind();
        // After the rewind, the event at 0 is due again, although this frame moves on to 0.1 and
        // doesn't stop at 0.
        TestEngine.Frame(0.1f);
        Assert.Equal(["start", "ring", "start", "start"], calls);
        TestEngine.Frame(100); // however many loops a frame spans, each event is called only once
        // The four calls so far, plus one `ring` and one `start`.
        Assert.Equal(6, calls.Count);
        Assert.Contains(messages, line => line.Contains("Root") && line.Contains("broken on purpose"));
        // The event at 0.9 has been passed in more than one frame by now, but it's reported only
        // once.
        Assert.Single(messages, line => line.Contains("Missing"));
    });

    [Fact]
    public void Particles_that_a_clip_stops_play_again_in_its_next_loop() => TestEngine.Run(() =>
    {
        var clip = new AnimationClip { loops = true, length = 1, events = [new() { time = 0, method = "Play" }, new() { time = 0.5f, method = "Stop" }] };
        ParticleSystem water = Play(clip).sceneObject.AddComponent<ParticleSystem>()!;
        // The checks fall at 0.4, 0.9, 1.4 and 1.9, well away from the events at 0, 0.5, 1 and
        // 1.5. Rounding in the summed times therefore can't decide whether an event has been
        // called before its check.
        foreach (bool spouts in (bool[])[true, false, true, false])
        {
            TestEngine.Frame(0.4f);
            Assert.Equal(spouts, water.isEmitting);
            TestEngine.Frame(0.1f);
        }
    });

    [Fact]
    public void A_rotation_takes_the_shorter_direction() => TestEngine.Run(() =>
    {
        // These angles are 20 degrees apart, but their quaternions have opposite signs (their dot
        // product is negative). Blending them as they are would cancel y at the halfway point and
        // give an angle of 0 instead of 180, so one of them has to be negated first.
        Quaternion from = Quaternion.Euler(0, 170, 0), to = Quaternion.Euler(0, -170, 0);
        FieldCurve turn = Curve("", "Engine.Transform", "localRotation", [0, 1], [from.x, from.y, from.z, from.w, to.x, to.y, to.z, to.w]);
        Engine.Animation player = Play(new AnimationClip { curves = [turn] });
        TestEngine.Frame(0);
        TestEngine.Frame(0.5f);
        Assert.Equal(180, player.transform.localEulerAngles.y, 0.1f);
    });

    [Fact]
    public void The_added_loop_frame_rotates_back_in_the_shorter_direction() => TestEngine.Run(() =>
    {
        float[] values = [.. Enumerable.Range(0, 4).Select(i => Quaternion.Euler(0, i * 90, 0)).SelectMany(q => new[] { q.x, q.y, q.z, q.w })];
        FieldCurve turn = Curve("", "Engine.Transform", "localRotation", [0, 1, 2, 3], values);
        Engine.Animation player = Play(new AnimationClip { curves = [turn], frameRate = 1 });
        // Frames 0 to 3 at one frame per second, plus a loop frame at 4 that repeats the first
        // key. At 3.5 the rotation is halfway from 270 to 360 degrees, which is 315. The
        // quaternion for 270 has a negative w while the first key's is 1, so a blend without a
        // change of sign would pass through 135.
        player.AddClip(new AnimationClip { curves = [turn], frameRate = 1 }, "part", 0, 3, addLoopFrame: true);
        player.Play("part");
        TestEngine.Frame(0);
        TestEngine.Frame(3.5f);
        Assert.Equal(315, player.transform.localEulerAngles.y, 0.1f);
    });

    [Theory]
    [InlineData("localRotation", CurveShape.Linear)]
    [InlineData("localRotation", CurveShape.Smooth)]
    [InlineData("localEulerAngles", CurveShape.Smooth)]
    public void A_looping_rotation_keeps_its_speed_where_it_starts_again(string field, CurveShape shape) => TestEngine.Run(() =>
    {
        // The keys turn by 120 degrees per second, and the loop must keep that speed across its
        // end.
        float[] turns = [152.1f, 272.1f, 392.1f, 512.1f]; // because of rounding, the last one isn't exactly a full turn after the first
        float[] values = field == "localEulerAngles" ? [.. turns.SelectMany(y => new[] { 0, y, 0 })]
            : [.. turns.Select(y => Quaternion.Euler(0, y, 0)).SelectMany(q => new[] { q.x, q.y, q.z, q.w })];
        FieldCurve turn = Curve("", "Engine.Transform", field, [0, 1, 2, 3], values, shape);
        Engine.Animation player = Play(new AnimationClip { curves = [turn], loops = true });
        TestEngine.Frame(0);
        TestEngine.Frame(2.75f);
        // 392.1 + 0.75 × 120 = 482.1, which is 122.1 after a full turn. If the smooth curve slowed
        // to rest at its last key, it would be near 139 here. For the linear quaternions, a plain
        // normalised blend would be about 2 degrees off, more than the tolerance.
        Assert.Equal(122.1f, player.transform.localEulerAngles.y, 0.2f);
        TestEngine.Frame(0.5f);
        // Time 3.25 wraps to 0.25, and 152.1 + 30 = 182.1.
        Assert.Equal(182.1f, player.transform.localEulerAngles.y, 0.2f);
    });

    /// <summary>
    /// In the first case, slopes taken from the neighbouring keys would overshoot to 101.25 between
    /// the two keys at 90, so equal keys must hold still. In the second, the curve rests at 360,
    /// which reads as 0. In the third, 360 degrees must count as a full turn and not as no turn:
    /// 0.15625 × 360 = 56.25.
    /// </summary>
    [Theory]
    [InlineData(new float[] { 0, 1, 2, 3 }, new float[] { 0, 90, 90, 0 }, 1.5f, 90)]
    [InlineData(new float[] { 0, 1, 3 }, new float[] { 0, 360, 360 }, 2.5f, 0)]
    [InlineData(new float[] { 0, 1 }, new float[] { 0, 360 }, 0.25f, 56.25f)]
    public void Smooth_rotations_can_rest_or_make_a_full_turn(float[] times, float[] turns, float time, float turn) => TestEngine.Run(() =>
    {
        FieldCurve curve = Curve("", "Engine.Transform", "localEulerAngles", times, [.. turns.SelectMany(y => new[] { 0, y, 0 })], CurveShape.Smooth);
        Engine.Animation player = Play(new AnimationClip { curves = [curve], loops = true, length = 3 });
        TestEngine.Frame(0);
        TestEngine.Frame(time);
        Assert.Equal(turn, player.transform.localEulerAngles.y, 0.01f);
    });

    [Fact]
    public void A_clip_without_length_applies_its_pose_and_ends_unless_it_loops() => TestEngine.Run(() =>
    {
        // A single key at 0 gives the clip a length of 0. Wrapping the time by that length would
        // yield NaN, so the looping player must still end up with the exact pose.
        FieldCurve[] pose = [Curve("", "Engine.Transform", "localPosition", [0], [1, 2, 3])];
        Engine.Animation once = Play(new AnimationClip { curves = pose }), again = Play(new AnimationClip { curves = pose, loops = true });
        for (int i = 0; i < 3; i++) TestEngine.Frame(1);
        Assert.Equal(new Vector3(1, 2, 3), once.transform.localPosition);
        Assert.Equal(new Vector3(1, 2, 3), again.transform.localPosition);
        Assert.False(once.isPlaying);
        Assert.True(again.isPlaying);
    });
}

/*
 * Exercises the tween engine by starting tweens on scene objects, letting a known amount of time
 * pass and comparing positions, colours and callback counts with values worked out beforehand.
 * Tests that need frames put their body into TestEngine.Run, create objects with Add, start tweens
 * through Tweener and step the engine with Run or TestEngine.Frame. The order of starting,
 * stepping and asserting matters, because a check refers to the time that has passed up to it. The
 * table s_actions holds many small cases that a single test plays one after another. LateAction
 * and Hit start tweens from other moments of a frame than the test body can.
 */
using System;
using System.Collections.Generic;
using Engine.Entities;
using Engine.UI;
using Rig;
using Text;
using Xunit;

namespace Engine.Tests;

public class TweenTests
{
    static SceneObject Add(Vector3 position = default)
    {
        var obj = new SceneObject("tweened");
        obj.transform.position = position;
        return obj;
    }

    /// <summary>
    /// The default step of 0.25 is exact in binary, so sums of such frames carry no rounding error:
    /// two frames are exactly the middle of a one-second tween and four are its end. Several tests
    /// compare with exact equality because of this.
    /// </summary>
    static void Run(int frames, float seconds = 0.25f)
    {
        for (int i = 0; i < frames; i++) TestEngine.Frame(seconds);
    }

    /// <summary>
    /// Positions are compared by distance with a tolerance of 0.001, and the message shows both
    /// vectors when the check fails.
    /// </summary>
    static void
        AssertNear(Vector3 expected, Vector3 found) => Assert.True((expected - found).magnitude < 1e-3f, $"{found} instead of {expected}");

    /// <summary>
    /// The delay takes the first two frames, and the tween itself the next four. The three frames
    /// of the last Run are one more than it needs, which would reveal a second completion.
    /// </summary>
    [Fact]
    public void A_tween_is_delayed_eased_and_completed_once() => TestEngine.Run(() =>
    {
        SceneObject obj = Add(new Vector3(1, 0, 0));
        var calls = new List<string>();
        TweenDescr tween = Tweener.move(obj, new Vector3(5, 0, 0), 1)!.setEaseInQuad().setDelay(0.5f)
            .setOnStart(() => calls.Add("start")).setOnUpdateRatio((_, ratio) => calls.Add($"{ratio}")).setOnComplete(() => calls.Add("end"));
        // The id must be read while the tween runs, because the descriptor gets another id when it
        // is reused after its end.
        int id = tween.id;
        Run(2);
        Assert.Empty(calls);
        Run(2);
        // Half of the time has passed, and easeInQuad turns 0.5 into 0.25, so x is 1 + 4 * 0.25 =
        // 2. The ratios collected in calls are those before easing.
        AssertNear(new Vector3(2, 0, 0), obj.transform.position);
        Assert.True(Tweener.isTweening(obj) && Tweener.isTweening(id));
        Run(3);
        AssertNear(new Vector3(5, 0, 0), obj.transform.position);
        Assert.Equal(["start", "0.25", "0.5", "0.75", "1", "end"], calls);
        Assert.False(Tweener.isTweening());
        // A finished tween shows toggle false and the highest uint as its counter until it is
        // started again.
        Assert.False(tween.toggle);
        Assert.Equal(uint.MaxValue, tween.counter);

        // The tween object is reused, with another id.
        Assert.Same(tween, Tweener.move(obj, Vector3.zero, 1));
        // A stale id must not lead to the new tween that now lives in the same object, so looking
        // it up gives null.
        Assert.NotEqual(id, tween.id);
        Assert.Null(Tweener.descr(id));
    });

    /// <summary>
    /// Four tweens run through the same two frames of 0.25 seconds. Game time at half speed gives 2
    /// * 0.125 = 0.25, real time 0.5, the frame counter 2, and manual time 2 * 3 = 6.
    /// </summary>
    [Fact]
    public void Each_tween_uses_its_own_clock() => TestEngine.Run(() =>
    {
        Tweener.value(0, 1, 1);
        Run(1);
        Time.timeScale = 0.5f;
        TweenDescr game = Tweener.value(0, 1, 9)!.setIgnoreTimeScale(false), real = Tweener.value(0, 1, 9)!.setIgnoreTimeScale(true);
        TweenDescr frames = Tweener.value(0, 1, 9)!.setUseFrames(true), manual = Tweener.value(0, 1, 9)!.setUseManualTime(true);
        Tweener.dtManual = 3;
        Run(2);
        Assert.Equal((0.25f, 0.5f, 2, 6), (game.passed, real.passed, frames.passed, manual.passed));
    });

    /// <summary>
    /// After 1.25 seconds the ping-pong tween is a quarter into its way back, 4 - 1 = 3, while the
    /// repeating one has jumped to 0 and reached 1. After 2 seconds both are over, and each has
    /// reported its completion once, not once per round.
    /// </summary>
    [Fact]
    public void Loops_repeat_or_reverse() => TestEngine.Run(() =>
    {
        SceneObject there = Add(), again = Add();
        int calls = 0, repeats = 0;
        Tweener.moveX(there, 4, 1)!.setLoopPingPong(1).setOnComplete(() => calls++);
        Tweener.moveX(again, 4, 1)!.setRepeat(2).setOnComplete(() => calls++);
        Tweener.delayedCall(0.5f, () => repeats++)!.setRepeat(3);
        Run(3);
        AssertNear(new Vector3(3, 0, 0), there.transform.position);
        Run(2);
        AssertNear(new Vector3(3, 0, 0), there.transform.position);
        AssertNear(new Vector3(1, 0, 0), again.transform.position);
        Assert.Equal(0, calls);
        Tweener.resumeAll(); // no effect, because no tween is paused
        Run(3);
        AssertNear(Vector3.zero, there.transform.position);
        AssertNear(new Vector3(4, 0, 0), again.transform.position);
        Assert.Equal(2, calls);
        // The delayed call fires after 0.5, 1 and 1.5 seconds and then stops, although 2 seconds
        // have passed.
        Assert.Equal(3, repeats);
        Assert.Equal(0, Tweener.tweensRunning);
    });

    /// <summary>
    /// Pausing happens inside the very first update, where the value is still 0. The five frames
    /// that follow must leave it there, and after resume the tween must run to its end.
    /// </summary>
    [Fact]
    public void A_tween_that_is_paused_at_its_start_can_be_resumed() => TestEngine.Run(() =>
    {
        float last = -1;
        // The callback captures this variable, so it has to be declared before the tween is
        // created, and assigned before the callback runs for the first time.
        TweenDescr tween = null!;
        tween = Tweener.value(Add(), (float value) =>
        {
            if (last < 0) tween.pause();
            last = value;
        }, 0, 1, 1)!;
        // A frame of zero length brings the first update with the value 0 exactly, which makes the
        // callback pause the tween at its start.
        Run(1, 0);
        Run(5);
        Assert.Equal(0, last);
        tween.resume();
        Run(5);
        Assert.Equal(1, last);
    });

    /// <summary>
    /// Time left over at the end of a round must count for the next one. A round of 0.5 seconds
    /// ends in the eighth frame of 0.07, at 0.56, so dropping the rest would give about 125 beats
    /// in 70.35 seconds instead of 140.
    /// </summary>
    [Fact]
    public void Repeating_tweens_stay_in_time_however_long_the_frames_are() => TestEngine.Run(() =>
    {
        SceneObject swinging = Add(), running = Add();
        int beats = 0;
        Tweener.delayedCall(0.5f, () => beats++)!.setRepeat(-1);
        Tweener.moveX(swinging, 4, 0.5f)!.setLoopPingPong();
        Tweener.moveX(running, 4, 0.5f)!.setRepeat(-1);
        Run(1005, 0.07f); // 70.35 seconds
        Assert.Equal(140, beats);
        // 70.35 / 0.5 is 140.7 rounds. 140 is even, so the swinging object is on its way out again
        // and, like the running one, at 0.7 * 4 = 2.8.
        AssertNear(new Vector3(2.8f, 0, 0), swinging.transform.position);
        AssertNear(new Vector3(2.8f, 0, 0), running.transform.position);
    });

    /// <summary>
    /// The delay ends within the third frame, and the 0.05 seconds left of that frame must already
    /// move the card. At 0.4 seconds it has moved for 0.15 of its 0.25 seconds, which gives 0.6 * 4
    /// = 2.4.
    /// </summary>
    [Fact]
    public void Delayed_tweens_end_on_time_however_long_the_frames_are() => TestEngine.Run(() =>
    {
        SceneObject card = Add();
        Tweener.moveX(card, 4, 0.25f)!.setDelay(0.25f);
        // This call comes due at 0.5 seconds, just when the movement ends. If the movement lost
        // part of a frame to its delay, it would end one frame later and put the card back to 4.
        Tweener.delayedCall(0.5f, () => card.transform.position = Vector3.zero);
        Run(4, 0.1f);
        AssertNear(new Vector3(2.4f, 0, 0), card.transform.position);
        Run(3, 0.1f);
        AssertNear(Vector3.zero, card.transform.position);
    });

    static Vector3 Position(SceneObject o) => o.transform.position;
    /// <summary>
    /// Rotations are compared by the direction in which the object looks, because different sets of
    /// Euler angles can describe the same rotation.
    /// </summary>
    static Vector3 Forward(SceneObject o) => o.transform.forward;

    const float HALF = 0.7071f; // sine and cosine of 45 degrees

    /// <summary>Actions with their expected values after half a second and after one second.</summary>
    static readonly (string name, Func<SceneObject, TweenDescr?> start, Func<SceneObject, Vector3> read, Vector3 half, Vector3 end)[] s_actions =
    [
        ("move to a place of the plane", o => Tweener.move(o, new Vector2(4, 5), 1), Position, new(2, 2.5f, 3), new(4, 5, 3)),
        ("move Z", o => Tweener.moveLocalZ(o, 5, 1), o => o.transform.localPosition, new(0, 0, 4), new(0, 0, 5)),
        ("along a curve", o => Tweener.move(o, [new(0, 0, 0), new(0, 1, 0), new(3, 1, 0), new(3, 0, 0)], 1),
            Position, new(1.5f, 0.75f, 0), new(3, 0, 0)),
        ("along a spline", o => Tweener.moveSplineLocal(o, [new(0, 0, 0), new(1, 2, 0), new(2, 0, 0)], 1)!.setOrientToPath(true),
            Position, new(1, 2, 0), new(2, 0, 0)),
        ("along a spline from its end", o => Tweener.moveSpline(o, [new(0, 0, 0), new(1, 2, 0), new(2, 0, 0)], 1)!.setDirection(-1),
            Position, new(1, 2, 0), new(0, 0, 0)),
        ("towards a moving object", o =>
        {
            // The wagon is at 6 after half a second, so an object that is half-way to its present
            // place is at 3. Aiming at the wagon's first place would give 4, and so would a
            // movement that ignores its tween. The value also requires that the wagon has moved
            // before the follower in the same frame.
            SceneObject wagon = Add(new Vector3(8, 0, 3));
            Tweener.moveX(wagon, 4, 1);
            return Tweener.move(o, wagon.transform, 1);
        }, Position, new(3, 0, 3), new(4, 0, 3)),
        ("towards an object that is destroyed before the start", o =>
        {
            SceneObject wagon = Add(new Vector3(8, 0, 3));
            TweenDescr? tween = Tweener.move(o, wagon.transform, 1);
            // The target is gone before the first frame, so the object must stay where it is, and
            // the tween must still come to its end.
            Object.DestroyNow(wagon);
            return tween;
        }, Position, new(0, 0, 3), new(0, 0, 3)),
        ("along a spline whose start is given twice", o => Tweener.moveSpline(o, [new(0, 0, 0), new(0, 0, 0), new(4, 0, 0)], 1),
            Position, new(2, 0, 0), new(4, 0, 0)),
        ("looking ahead to the very end",
            o => Tweener.move(o, [new(0, 0, 0), new(0, 0, 0), new(4, 0, 0), new(4, 0, 0)], 1)!.setOrientToPath(true),
            Forward, new(1, 0, 0), new(1, 0, 0)),
        ("turning in the plane", o => Tweener.moveSpline(o, [new(0, 0, 0), new(1, 1, 0), new(2, 2, 0)], 1)!.setOrientToPath2d(true),
            o => o.transform.right, new(HALF, HALF, 0), new(HALF, HALF, 0)),
        ("the short way round", o =>
        {
            // From 350 to 10 degrees the short way is 20 degrees through 0, so the object looks
            // along +Z half-way. The long way would make it look along -Z there.
            o.transform.eulerAngles = new(0, 350, 0);
            return Tweener.rotateY(o, 10, 1);
        }, Forward, new(0, 0, 1), new(MathF.Sin(MathF.PI / 18), 0, MathF.Cos(MathF.PI / 18))),
        ("by several rounds, as a wheel of fortune", o => Tweener.rotateY(o, 810, 1), Forward, new(-HALF, 0, -HALF), new(1, 0, 0)),
        ("by several rounds, by all its angles", o => Tweener.rotate(o, new(0, 810, 0), 1), Forward, new(-HALF, 0, -HALF), new(1, 0, 0)),
        ("a whole round, from a start of its own", o => Tweener.rotateY(o, 0, 1)!.setFrom(360), Forward, new(0, 0, -1), new(0, 0, 1)),
        ("half a turn", o => Tweener.rotateY(o, 180, 1), Forward, new(-1, 0, 0), new(0, 0, -1)),
        ("half a turn, the same way after a whole one", o =>
        {
            // Three turns of 120 degrees bring the object back to its first direction, each within
            // one frame. The half turn that follows must go through -X as in the case before,
            // whatever whole rounds or rounding errors the earlier turns have left.
            for (int to = 120; to <= 360; to += 120)
            {
                Tweener.rotateY(o, to, 0.25f);
                Run(1);
            }
            return Tweener.rotateY(o, 180, 1);
        }, Forward, new(-1, 0, 0), new(0, 0, -1)),
        ("back again on the same side", o =>
        {
            // Slightly more than half a turn makes going up to 360 the shorter way, which passes
            // 270 degrees, where the object looks along -X.
            o.transform.eulerAngles = new(0, 180.001f, 0);
            return Tweener.rotateY(o, 0, 1);
        }, Forward, new(-1, 0, 0), new(0, 0, 1)),
        ("about two axes at once", o =>
        {
            // Both tweens turn the same object at the same time, and neither may undo the other's
            // axis. With 45 degrees about each, the forward direction is (0.5, -0.7071, 0.5).
            Tweener.rotateX(o, 90, 1);
            return Tweener.rotateY(o, 90, 1);
        }, Forward, new(0.5f, -HALF, 0.5f), new(0, -1, 0)),
        ("back the way it went", o =>
        {
            // A turn of 135 degrees about X is the same rotation as 45 about X with 180 about the
            // two other axes, so angles read back from the rotation are ambiguous. The way back
            // must start at 135 and pass 90, where the object looks straight down.
            Tweener.rotateX(o, 135, 0.25f);
            Run(1);
            return Tweener.rotateX(o, 45, 1);
        }, Forward, new(0, -1, 0), new(0, -HALF, HALF)),
        ("about one axis, while a script turns it slowly about another", o =>
        {
            // 450 steps of 0.1 degrees make 45. The new X tween in each frame must take over the Y
            // angle that the script has just changed, or the slow turn would be lost bit by bit.
            for (int i = 0; i < 450; i++)
            {
                Tweener.cancel(o);
                o.transform.Rotate(0, 0.1f, 0);
                Tweener.rotateX(o, 0, 1);
                Run(1);
            }
            // The caller ignores the result. The last tween of the loop still runs for three more
            // frames and ends before the final check.
            return null;
        }, Forward, new(HALF, 0, HALF), new(HALF, 0, HALF)),
        ("over its side, as a ship that capsizes", o => Tweener.rotate(o, new(0, 120, 180), 1), Forward,
            new(0.866f, 0, 0.5f), new(0.866f, 0, -0.5f)),
        ("back again by all its angles", o =>
        {
            // Half a turn about X can also be read as half a turn about both Y and Z. The tween
            // must nevertheless go from 180 to 90 about X alone and be at 135 half-way.
            o.transform.eulerAngles = new(180, 0, 0);
            return Tweener.rotate(o, new Vector3(90, 0, 0), 1);
        }, Forward, new(0, -HALF, -HALF), new(0, -1, 0)),
        ("about an axis", o => Tweener.rotateAround(o, Vector3.up, 180, 1), Forward, new(1, 0, 0), new(0, 0, -1)),
        ("about a point of its own", o => Tweener.rotateAround(o, Vector3.up, 180, 1)!.setPoint(new Vector3(0, 0, 1)),
            Position, new(-1, 0, 4), new(0, 0, 5)),
        ("about a point and an axis of its own, in a mirror", o =>
        {
            var mirror = new SceneObject("mirror").transform;
            // In local space the object circles the point (0, 0, 4) and is at (-1, 0, 4) half-way.
            // The mirror flips X, so its world position there is (1, 0, 4).
            mirror.localScale = new Vector3(-1, 1, 1);
            o.transform.SetParent(mirror, false);
            return Tweener.rotateAroundLocal(o, Vector3.up, 180, 1)!.setPoint(new Vector3(0, 0, 1));
        }, Position, new(1, 0, 4), new(0, 0, 5)),
        ("about an axis, in a panel that hasn't opened yet", o =>
        {
            var panel = new SceneObject("panel").transform;
            // A scale of zero cannot be inverted, so converting a world position back into the
            // panel would divide by zero. The local position must stay finite and unchanged, since
            // a NaN would fail the comparison.
            panel.localScale = Vector3.zero;
            o.transform.SetParent(panel, false);
            return Tweener.rotateAround(o, Vector3.up, 180, 1);
        }, o => o.transform.localPosition, new(0, 0, 3), new(0, 0, 3)),
        ("scale", o => Tweener.scale(o, new Vector3(3, 1, 1), 1), o => o.transform.localScale, new(2, 1, 1), new(3, 1, 1)),
        ("from another start", o => Tweener.moveX(o, 4, 1)!.setFrom(2), Position, new(3, 0, 3), new(4, 0, 3)),
        ("by a curve of its own",
            o => Tweener.moveX(o, 4, 1)!.setEase(new AnimationCurve(new Keyframe(0, 0), new Keyframe(0.5f, 2), new Keyframe(1, 1))),
            Position, new(8, 0, 3), new(4, 0, 3)),
        ("there and back, as after a push", o => Tweener.moveX(o, 4, 1)!.setEasePunch(), Position, new(0.27f, 0, 3), new(0, 0, 3)),
        ("by frames", o => Tweener.moveX(o, 4, 4)!.setUseFrames(true), Position, new(2, 0, 3), new(4, 0, 3)),
        ("by speed", o => Tweener.moveX(o, 4, 99)!.setSpeed(4), Position, new(2, 0, 3), new(4, 0, 3)),
        ("by speed along a spline", o => Tweener.moveSpline(o, [new(0, 0, 0), new(1, 0, 0), new(4, 0, 0)], 99)!.setSpeed(4),
            Position, new(2, 0, 0), new(4, 0, 0)),
    ];

    [Fact]
    public void Each_action_reaches_its_expected_values() => TestEngine.Run(() =>
    {
        // The cases run one after another in the same engine, each with a new object. A start
        // function may run frames of its own, and the half second counts from its return.
        foreach ((string name, Func<SceneObject, TweenDescr?> start, Func<SceneObject, Vector3> read, Vector3 half, Vector3 end) in s_actions)
        {
            // The start at z = 3 shows whether an action leaves alone the coordinates it has
            // nothing to do with.
            SceneObject obj = Add(new Vector3(0, 0, 3));
            start(obj);
            Run(2);
            // The tolerance is wider here than at the end, because half-way values such as 0.27
            // for the punch are rounded in the table.
            Assert.True((half - read(obj)).magnitude < 0.02f, $"{name}: {read(obj)} instead of {half} half-way");
            Run(2);
            Assert.True((end - read(obj)).magnitude < 1e-3f, $"{name}: {read(obj)} instead of {end} at the end");
            // Four frames must finish the tween in every case. With setSpeed the given 99 seconds
            // are replaced by distance / speed, 4 / 4 = 1 second.
            Assert.False(Tweener.isTweening(obj), name);
        }
    });

    /// <summary>
    /// All these tweens start together and are read half-way. Colours start from white, so a target
    /// of (1, 0, 0, 0.5) gives (1, 0.5, 0.5, 0.75), and the child must follow its parent although
    /// it has a renderer of another kind.
    /// </summary>
    [Fact]
    public void Colours_change_in_renderers_and_in_the_interface() => TestEngine.Run(() =>
    {
        SceneObject sprite = new("sprite", typeof(SpriteRenderer)), child = new("child", typeof(MeshRenderer));
        SceneObject panel = new("panel", typeof(RectTransform), typeof(Image), typeof(CanvasGroup));
        SceneObject shadow = new("shadow", typeof(SpriteRenderer));
        child.transform.SetParent(sprite.transform);
        child.GetComponent<MeshRenderer>()!.sharedMaterial = new Material(Shader.Find("Engine/Unlit"));
        var rect = (RectTransform)panel.transform;
        Color received = default;
        Tweener.color(sprite, new Color(1, 0, 0, 0.5f), 1);
        Tweener.color(rect, Color.red, 1);
        // This runs together with the colour tween of the same panel. Red has an alpha of 1, so
        // the expected 0.5 shows that the alpha tween decides the alpha while the colour tween
        // decides the rest.
        Tweener.alpha(rect, 0, 1);
        // The follower is expected to have the sprite's colour of the same frame, not the one of
        // the frame before.
        Tweener.followLinear(shadow.transform, sprite.transform, FollowProperty.color, 100);
        Tweener.alphaCanvas(panel.GetComponent<CanvasGroup>()!, 0.5f, 1);
        Tweener.size(rect, new Vector2(300, 200), 1);
        Tweener.moveX(rect, 50, 1);
        Tweener.scale(rect, new Vector3(3, 1, 1), 1);
        Tweener.rotate(rect, 90, 1);
        Tweener.value(sprite, new Color(0, 0, 0, 0), new Color(1, 0.5f, 0, 1), 1)!.setOnUpdateColor(color => received = color);
        Run(2);
        Assert.Equal(new Color(1, 0.5f, 0.5f, 0.75f), sprite.GetComponent<SpriteRenderer>()!.color);
        Assert.Equal(new Color(1, 0.5f, 0.5f, 0.75f), child.GetComponent<MeshRenderer>()!.material!.color);
        Assert.Equal(new Color(0.5f, 0.25f, 0, 0.5f), received);
        Assert.Equal(new Color(1, 0.5f, 0.5f, 0.75f), shadow.GetComponent<SpriteRenderer>()!.color);
        Assert.Equal(new Color(1, 0.5f, 0.5f, 0.5f), panel.GetComponent<Image>()!.color);
        Assert.Equal(0.75f, panel.GetComponent<CanvasGroup>()!.alpha);
        Assert.Equal((25, 2, 45f), (rect.anchoredPosition.x, rect.localScale.x, MathF.Round(rect.localEulerAngles.z)));
        Run(2);
        Assert.Equal(new Vector2(300, 200), rect.sizeDelta);
    });

    /// <summary>
    /// Two pictures per second make each last two frames, and a round of three takes 1.5 seconds.
    /// The sixth frame falls exactly on the end of the round and still shows the last picture,
    /// which is why 2 appears three times before 0 returns.
    /// </summary>
    [Fact]
    public void Sprites_are_played_in_turn_again_and_again() => TestEngine.Run(() =>
    {
        Image flag = new SceneObject("flag", typeof(RectTransform)).AddComponent<Image>();
        Sprite[] sprites = [new(), new(), new()];
        Tweener.play(flag.rectTransform, sprites)!.setFrameRate(2);
        string shown = "";
        for (int i = 0; i < 8; i++)
        {
            Run(1);
            // A sprite that is not in the array would add -1 to the string and so fail the
            // comparison.
            shown += Array.IndexOf(sprites, flag.sprite);
        }
        Assert.Equal("01122201", shown);
    });

    /// <summary>
    /// The colour tween of the parent must leave the text white, while the alpha tween reaches it:
    /// half-way from 1 to 0 is 0.5.
    /// </summary>
    [Fact]
    public void A_text_in_the_world_fades_with_its_object_but_keeps_its_colour() => TestEngine.Run(() =>
    {
        SceneObject sign = new("sign", typeof(SpriteRenderer)), name = new("name", typeof(RectTransform), typeof(RichTextWorld));
        name.transform.SetParent(sign.transform);
        Tweener.color(sign, Color.black, 1);
        Tweener.alpha(sign, 0, 1);
        Run(2);
        Assert.Equal(new Color(1, 1, 1, 0.5f), name.GetComponent<RichTextWorld>()!.color);
    });

    /// <summary>
    /// A graphic that is neither image nor text, used to show that text tweens pass over other
    /// kinds of children.
    /// </summary>
    sealed class Chart : Graphic;

    [Fact]
    public void Only_the_texts_of_a_panel_change_their_colour_and_alpha() => TestEngine.Run(() =>
    {
        Image panel = new SceneObject("panel", typeof(RectTransform)).AddComponent<Image>();
        Graphic[] parts = [panel, Screen.Add<Chart>(panel, 0, 0, 9, 9), Screen.Add<RichTextUI>(panel, 0, 0, 9, 9)];
        Tweener.textColor(panel.rectTransform, Color.red, 0.25f);
        Tweener.textAlpha(panel.rectTransform, 0.5f, 0.25f);
        // One frame is the whole duration of both tweens, so the text has its final values: red
        // from one tween and the alpha of 0.5 from the other.
        Run(1);
        Assert.Equal([Color.white, Color.white, new(1, 0, 0, 0.5f)], Array.ConvertAll(parts, static part => part.color));
    });

    /// <summary>
    /// The renderer has two materials, and the second must fade as well. Both keep their own red,
    /// green and blue while the alpha goes to 0.5.
    /// </summary>
    [Fact]
    public void A_figure_fades_with_all_its_materials() => TestEngine.Run(() =>
    {
        MeshRenderer figure = new SceneObject("figure").AddComponent<MeshRenderer>();
        Shader glass = Shader.Find("Engine/UnlitTransparent")!;
        figure.sharedMaterials = [new(glass), new(glass) { color = Color.red }];
        Tweener.alpha(figure.sceneObject, 0.5f, 1);
        Run(4);
        Assert.Equal([new(1, 1, 1, 0.5f), new(1, 0, 0, 0.5f)], Array.ConvertAll(figure.sharedMaterials, static one => one!.color));
    });

    /// <summary>
    /// The tween is started on a parent without a renderer, so its children have no common start
    /// value and each must be blended from its own.
    /// </summary>
    [Fact]
    public void Each_part_of_a_figure_fades_from_its_own_colour() => TestEngine.Run(() =>
    {
        SceneObject figure = new("figure"), body = new("body", typeof(SpriteRenderer)), shadow = new("shadow", typeof(SpriteRenderer));
        SpriteRenderer[] parts = [body.GetComponent<SpriteRenderer>()!, shadow.GetComponent<SpriteRenderer>()!];
        foreach (SpriteRenderer part in parts) part.transform.SetParent(figure.transform);
        (parts[0].color, parts[1].color) = (Color.blue, new Color(0, 0, 0, 0.5f));
        Tweener.color(figure, Color.red, 1);
        Run(2);
        // Blue on its way to red is (0.5, 0, 0.5, 1). The shadow goes from an alpha of 0.5 to that
        // of red, 1, and is at 0.75.
        Assert.Equal([new(0.5f, 0, 0.5f, 1), new(0.5f, 0, 0, 0.75f)], Array.ConvertAll(parts, static part => part.color));
        Run(2);
        parts[1].color = new Color(0, 0, 0, 0.5f);
        Tweener.alpha(figure, 0, 1)!.setEase(TweenType.easeInQuad);
        Run(2);
        // easeInQuad gives 0.25 at half time, so three quarters of each alpha are left: 0.75 of 1
        // and 0.375 of 0.5.
        Assert.Equal([0.75f, 0.375f], Array.ConvertAll(parts, static part => part.color.a));
        Run(2);
        Tweener.alpha(figure, 1, 1);
        Run(2);
        // Both parts had faded to 0 completely, so they rise together from there, whatever their
        // alphas were before.
        Assert.Equal([0.5f, 0.5f], Array.ConvertAll(parts, static part => part.color.a));
    });

    /// <summary>
    /// The child is opaque at first but must not stay so while its panel is still invisible. It
    /// takes part in the fade from 0, so it is at 0.5 half-way instead of 1.
    /// </summary>
    [Fact]
    public void The_children_of_a_transparent_panel_fade_in_with_it() => TestEngine.Run(() =>
    {
        SceneObject panel = new("panel", typeof(RectTransform), typeof(Image)), words = new("words", typeof(RectTransform), typeof(Image));
        words.transform.SetParent(panel.transform, false);
        panel.GetComponent<Image>()!.color = new Color(1, 1, 1, 0);
        Tweener.alpha((RectTransform)panel.transform, 1, 1);
        Run(2);
        Assert.Equal(0.5f, words.GetComponent<Image>()!.color.a);
    });

    /// <summary>
    /// The second flash starts at the peak of the first, when the parts are red and transparent. It
    /// must return to the colours from before the first flash, not to those it finds on the
    /// objects.
    /// </summary>
    [Fact]
    public void An_object_that_flashes_again_too_early_still_returns_to_its_colours() => TestEngine.Run(() =>
    {
        SceneObject figure = new("figure", typeof(SpriteRenderer)), body = new("body", typeof(SpriteRenderer));
        body.transform.SetParent(figure.transform);
        SpriteRenderer[] parts = [figure.GetComponent<SpriteRenderer>()!, body.GetComponent<SpriteRenderer>()!];
        (parts[0].color, parts[1].color) = (new Color(0, 1, 0, 0.5f), Color.blue);
        for (int hit = 0; hit < 2; hit++)
        {
            Tweener.color(figure, Color.red, 0.5f)!.setLoopPingPong(1);
            Tweener.alpha(figure, 0, 0.5f)!.setLoopPingPong(1);
            // Two frames are one leg of the flash, so the next round of this loop begins while the
            // tweens of the first are still to come back.
            Run(2);
        }
        Run(4);
        Assert.Equal([new(0, 1, 0, 0.5f), Color.blue], Array.ConvertAll(parts, static part => part.color));

        Tweener.alpha(figure, 0, 1)!.setLoopPingPong(); // fades in and out while the colour changes
        Run(4);
        // The colour is set from outside while a fade is running. The next flash must return to
        // this green and not to the blue remembered from earlier.
        parts[1].color = Color.green;
        Tweener.color(figure, Color.red, 0.5f)!.setLoopPingPong(1);
        Run(4);
        // The endless fade has made one way out and one back in two seconds, so the alpha is 1
        // again, as in Color.green.
        Assert.Equal(Color.green, parts[1].color);
    });

    /// <summary>
    /// The renderer's own property overrides the colour of its material. The fade must start from
    /// the property's alpha of 0 and keep its blue; starting from the material would give white at
    /// full alpha.
    /// </summary>
    [Fact]
    public void An_object_that_a_clip_has_made_transparent_fades_in() => TestEngine.Run(() =>
    {
        MeshRenderer ghost = new SceneObject("ghost").AddComponent<MeshRenderer>();
        ghost.sharedMaterial = new(Shader.Find("Engine/UnlitTransparent"));
        ghost.SetProperty(Shader.PropertyToID("_Color"), new Vector4(0, 0, 1, 0)); // animation clips set colours with this method, too
        Tweener.alpha(ghost.sceneObject, 1, 1);
        Run(2);
        Assert.Equal(new Color(0, 0, 1, 0.5f), ghost.effectiveColor);
    });

    /// <summary>
    /// The objects come from one another by Instantiate, yet fading one must change neither the
    /// source nor a copy made during the fade. The source keeps an empty colour array.
    /// </summary>
    [Fact]
    public void Fading_vertex_colours_affects_only_one_object() => TestEngine.Run(() =>
    {
        MeshFilter filter = new SceneObject("glass").AddComponent<MeshFilter>();
        filter.mesh = new Mesh { vertices = new Vector3[3] };
        MeshFilter fading = Object.Instantiate(filter)!;
        Tweener.alphaVertex(fading.sceneObject, 0, 1);
        Run(2);
        MeshFilter copy = Object.Instantiate(fading)!;
        // The new shape has five vertices instead of three, so the tween must provide colours for
        // the new count; index 4 is the last of them.
        fading.ClearOwnMesh().vertices = new Vector3[5]; // a new shape while the object is fading
        Run(2);
        Assert.Empty(filter.mesh.colors32);
        // The fading object has reached 0, while the copy keeps the value of the moment it was
        // made: half of 255, rounded to 128.
        Assert.Equal((0, 128), (fading.mesh!.colors32[4].a, copy.mesh!.colors32[2].a));
    });

    /// <summary>
    /// Follows tweens through pause, destruction, resume and cancellation. The destroyed object's
    /// callback would add 10 to completed, so the later checks for 1 also prove that it did not
    /// run.
    /// </summary>
    [Fact]
    public void Tweens_can_be_paused_and_cancelled_and_end_with_their_objects() => TestEngine.Run(() =>
    {
        SceneObject obj = Add(), lost = Add(), lostInPause = Add();
        int completed = 0;
        Tweener.moveX(obj, 4, 1);
        TweenDescr other = Tweener.moveY(obj, 4, 1)!.setOnComplete(() => completed++);
        Tweener.moveX(lost, 4, 1)!.setOnComplete(() => completed += 10);
        Tweener.moveX(lostInPause, 4, 1);
        Run(1);
        Tweener.pause(obj);
        Tweener.pause(lostInPause);
        Assert.True(Tweener.isPaused(obj));
        Object.DestroyNow(lost);
        Object.DestroyNow(lostInPause);
        // The destroyed object has no tweens any more, although other objects still have some.
        Assert.Equal((false, false), (Tweener.isTweening(lost), Tweener.isPaused(lost)));
        Run(1);
        AssertNear(new Vector3(1, 1, 0), obj.transform.position);
        // The two paused tweens of obj still count as running, whereas those of the destroyed
        // objects are gone, even the one that was paused.
        Assert.Equal(2, Tweener.tweensRunning);
        Tweener.resume(obj);
        // Cancelling by id ends the Y movement alone and calls its completion on request. X goes
        // on from 1 to 2 in the next frame while Y stays at 1.
        Tweener.cancel(obj, other.id, callOnComplete: true);
        Assert.Equal(1, completed);
        Run(1);
        AssertNear(new Vector3(2, 1, 0), obj.transform.position);
        Tweener.cancel(obj);
        Run(3);
        AssertNear(new Vector3(2, 1, 0), obj.transform.position);
        Assert.Equal(1, completed);
        Assert.Null(Tweener.move((SceneObject?)null, Vector3.one, 1));

        // Every callback counts before it throws. The exception must reach the caller of
        // cancelAll, but not before all three callbacks have run and all tweens are gone: 1 + 3 =
        // 4.
        for (int i = 0; i < 3; i++) Tweener.moveX(obj, i, 1)!.setOnComplete(() => throw new InvalidOperationException($"{++completed}"));
        Assert.Throws<InvalidOperationException>(() => Tweener.cancelAll(true));
        Assert.Equal((4, 0), (completed, Tweener.tweensRunning));
    });

    [Fact]
    public void The_last_of_two_movements_of_an_object_wins() => TestEngine.Run(() =>
    {
        // This short tween frees a slot for the hero's second movement. That movement must win, although its slot comes before the slot of
        // the hero's first movement.
        Tweener.moveX(Add(), 1, 0.25f);
        SceneObject hero = Add();
        Tweener.moveX(hero, 4, 1);
        Run(2);
        Tweener.moveX(hero, -1, 1);
        Run(1);
        // In this frame the first movement puts the hero at 3, and the second starts from there: 3
        // + (-1 - 3) * 0.25 = 2. If the first movement were applied last, the result would be 3.
        AssertNear(new Vector3(2, 0, 0), hero.transform.position);
    });

    /// <summary>
    /// Creating a tween with setFrom must not call its start callback yet; that happens once, when
    /// frames run. A null object and a tween without an object must not disturb the others when
    /// they are to be destroyed.
    /// </summary>
    [Fact]
    public void A_tween_starts_and_ends_once_whatever_other_tweens_do() => TestEngine.Run(() =>
    {
        SceneObject obj = Add();
        int starts = 0, ends = 0;
        Tweener.moveX(obj, 4, 1)!.setFrom(2).setOnStart(() => starts++);
        Tweener.delayedCall(1, () => ends++);
        Tweener.destroyAfter(null, 0.25f);
        Tweener.value(0, 1, 0.25f)!.setDestroyOnComplete(true);
        Assert.Equal(0, starts);
        Run(5);
        Assert.Equal((1, 1), (starts, ends));
        AssertNear(new Vector3(4, 0, 0), obj.transform.position);
    });

    /// <summary>
    /// Compared to a tween of several hours, a frame is so short that rounding errors could make the tween too fast or too slow.
    /// </summary>
    [Theory]
    [InlineData(60)]
    [InlineData(144)]
    public void A_tween_stays_in_time_for_many_hours(int frameRate) => TestEngine.Run(() =>
    {
        // Ten hours in seconds. Near 36000 a float moves in steps of 1/256, so adding 1/60
        // directly would count only 4/256 per frame, or 18.75 instead of 20 seconds, and adding
        // 1/144 would count 2/256, or 22.5 seconds.
        const float HOURS = 10 * 3600;
        // One tween counts its delay down and the other its passed time up, so both directions are
        // covered at the same magnitude.
        TweenDescr waits = Tweener.value(0, 1, 1)!.setDelay(HOURS), runs = Tweener.value(0, 1, 2 * HOURS)!.setPassed(HOURS);
        Run(20 * frameRate, 1f / frameRate);
        Assert.Equal(HOURS - 20, waits.delay, 0.1f);
        Assert.Equal(HOURS + 20, runs.passed, 0.1f);
    });

    /// <summary>
    /// A callback of a tween may cancel that tween and start another one, which mustn't reuse the old tween's slot while the old tween
    /// is still being updated.
    /// </summary>
    [Theory]
    [InlineData("start")]
    [InlineData("update")]
    [InlineData("end")]
    public void A_callback_may_cancel_its_tween_and_start_another(string moment) => TestEngine.Run(() =>
    {
        SceneObject old = Add(), next = Add();
        int calls = 0;
        // Cancels the tween whose callback is running and starts two others at once, which is when
        // a freed slot could be taken too early.
        void Replace()
        {
            Tweener.cancel(old);
            Tweener.moveX(next, 4, 1);
            Tweener.delayedCall(0, () => calls++);
        }
        // The duration is one frame, so start, update and end all fall into the first frame.
        // Deactivating on completion would hit the next object if the new tween were mixed up with
        // the old one.
        TweenDescr tween = Tweener.moveX(old, 4, 0.25f)!.setDeactiveOnComplete(true);
        _ = moment switch
        {
            "start" => tween.setOnStart(Replace),
            "update" => tween.setOnUpdate((float _) => Replace()),
            _ => tween.setOnComplete(Replace),
        };
        Run(1);
        // Tweens started from a callback get no time in the frame of their creation, so even the
        // call with a delay of 0 has to wait for the next frame.
        Assert.Equal((0f, 0, true), (next.transform.position.x, calls, next.activeSelf));
        Run(2);
        Assert.Equal((2f, 1), (next.transform.position.x, calls));
    });

    sealed class LateAction : Component
    {
        public Action? act;

        /// <summary>
        /// Clearing the action after the call makes it run in one frame only.
        /// </summary>
        protected override void OnLateUpdate()
        {
            act?.Invoke();
            act = null;
        }
    }

    /// <summary>Runs an action during the simulation, like a script that is notified of a hit.</summary>
    [OnRequest]
    sealed class Hit : GameSystem
    {
        public Action? act;

        protected override void OnUpdate()
        {
            act?.Invoke();
            act = null;
        }
    }

    /// <summary>
    /// If a tween applied its start value a frame later, a card that should grow from nothing would first flash at its full size.
    /// </summary>
    [Fact]
    public void Tweens_with_another_start_apply_it_in_the_frame_in_which_they_are_created() => TestEngine.Run(() =>
    {
        // The world provides the Hit system and is disposed of at the end of the test. The tweens
        // are started in three ways: in a late update, in a system's update and in the callback of
        // another tween.
        using var world = new World("battle");
        SceneObject card = Add(), comet = Add(), spark = Add(), waiting = Add(), camera = new("camera", typeof(Camera), typeof(Brain));
        TrailRenderer trail = comet.AddComponent<TrailRenderer>()!, sparkTrail = spark.AddComponent<TrailRenderer>()!;
        // Without width the bounds of a trail are those of its points, so their minimum is the
        // smallest x the object has shown. A trail that had begun at 0 would reveal that the start
        // value came too late.
        trail.widthScale = sparkTrail.widthScale = 0;
        comet.AddComponent<VirtualCamera>();
        float value = -1;
        Add().AddComponent<LateAction>()!.act = () => Tweener.scale(card, Vector3.one, 1)!.setFrom(Vector3.zero);
        world.System<Hit>().act = () => Tweener.moveX(spark, 4, 1)!.setFrom(3);
        Tweener.delayedCall(0.25f, () =>
        {
            Tweener.move(comet, [new(4, 0, 0), new(5, 0, 0), new(7, 0, 0), new(8, 0, 0)], 1);
            Tweener.value(0, 1, 1)!.setOnUpdate((float v) => value = v);
            // A delayed tween must not apply its start value yet, so this object is expected at 0
            // and not at 3.
            Tweener.moveX(waiting, 4, 1)!.setFrom(3).setDelay(0.25f);
        });
        Run(1);
        Assert.Equal((0f, 4f, 0f, 0f), (card.transform.localScale.x, trail.bounds.min.x, value, waiting.transform.position.x));
        // The camera looks through the comet's virtual camera and must already see it at 4 in the
        // same frame.
        Assert.Equal((4f, 3f), (camera.transform.position.x, sparkTrail.bounds.min.x));
        Run(1);
        Assert.Equal((0.25f, 4f, 0.25f), (card.transform.localScale.x, trail.bounds.min.x, value));
    });

    /// <summary>
    /// The update callback throws in both frames of its tween and the completion callback throws
    /// once, which makes three logged lines. The other tween must still arrive, and none may stay
    /// behind.
    /// </summary>
    [Fact]
    public void An_exception_in_a_callback_stops_no_tween() => TestEngine.Run(() =>
    {
        using var log = new LogLines();
        SceneObject obj = Add();
        Tweener.value(obj, (float _) => throw new InvalidOperationException("broken"), 0, 1, 0.5f)!
            .setOnComplete(() => throw new InvalidOperationException("broken too"));
        Tweener.moveX(obj, 4, 1);
        Run(4);
        AssertNear(new Vector3(4, 0, 0), obj.transform.position);
        Assert.False(Tweener.isTweening());
        Assert.Equal(3, log.FindAll(static line => line.Contains("broken")).Count);
    });

    /// <summary>
    /// The capacity adapts to more tweens than announced, and a later init sets it anew without
    /// losing the running ones. After reset the list is empty but must remain usable, as the last
    /// call shows.
    /// </summary>
    [Fact]
    public void The_capacity_grows_with_the_number_of_tweens() => TestEngine.Run(() =>
    {
        Tweener.init(4);
        SceneObject obj = Add();
        for (int i = 0; i < 10; i++) Tweener.value(obj, 0, 1, 1);
        Assert.Equal(10, Tweener.tweensRunning);
        Assert.True(Tweener.maxSimulataneousTweens >= 10);
        Assert.Equal(10, Tweener.descriptions(obj)!.Length);
        Tweener.init(100);
        Assert.Equal(100, Tweener.maxSimulataneousTweens);
        Assert.Equal(10, Tweener.tweensRunning);
        Tweener.reset();
        Assert.Equal(0, Tweener.tweensRunning);
        Assert.Equal(-1, Tweener.maxSearch);
        Run(1);
        Tweener.delayedCall(0.25f, () => obj.name = "called");
        Run(1);
        Assert.Equal("called", obj.name);
    });

    /// <summary>
    /// The ring has four sections, so 0.125 and 0.375 are the middles of the first and the second.
    /// They lie equally far from the centre only if the curve treats the seam, where the first
    /// section begins, like any other point.
    /// </summary>
    [Fact]
    public void A_closed_path_is_smooth_where_it_starts() => TestEngine.Run(() =>
    {
        Vector3[] points = [new(0, 0, -2), new(-2, 0, 0), new(0, 0, 2), new(2, 0, 0), new(0, 0, -2)];
        var path = new SceneObject("ring").AddComponent<SmoothPath>();
        (path.points, path.loops) = (points, true);
        foreach (Func<float, Vector3> curve in (Func<float, Vector3>[])[new TweenSpline(points).GetPoint, path.EvaluatePosition])
            Assert.Equal(curve(0.375f).magnitude, curve(0.125f).magnitude, 1e-3f);
    });

    /// <summary>
    /// Four kinds of followers must settle at their goals: one a unit above the target because of
    /// its offset, and the last along X alone, so its y stays 0.
    /// </summary>
    [Fact]
    public void A_follower_reaches_a_moving_target() => TestEngine.Run(() =>
    {
        SceneObject target = Add(new Vector3(10, 5, 0));
        (TweenDescr? tween, Transform follower)[] all = new (TweenDescr?, Transform)[4];
        for (int i = 0; i < all.Length; i++)
        {
            Transform follower = Add().transform;
            all[i] = (i switch
            {
                0 => Tweener.followDamp(follower, target.transform, FollowProperty.position, 0.3f)!.setOffset(Vector3.up),
                1 => Tweener.followLinear(follower, target.transform, FollowProperty.position, 8),
                2 => Tweener.followSpring(follower, target.transform, FollowProperty.position, 0.05f),
                _ => Tweener.followBounceOut(follower, target.transform, FollowProperty.x, 0.2f, friction: 3),
            }, follower);
        }
        // Steps of half a second are far longer than the smoothing times, and must not make a
        // spring or a damped movement swing ever wider.
        Run(30, 0.5f); // slow frames
        Run(300, 1 / 32f);
        for (int i = 0; i < all.Length; i++)
        {
            Vector3 expected = i switch { 0 => new Vector3(10, 6, 0), 3 => new Vector3(10, 0, 0), _ => new Vector3(10, 5, 0) };
            Assert.True((expected - all[i].follower.position).magnitude < 0.1f, $"{i}: {all[i].follower.position}");
            // Followers have no end of their own, so they stay active even after reaching the
            // target.
            Assert.True(all[i].tween!.toggle);
        }
    });

    /// <summary>
    /// Two long tweens run throughout while a short one is started in each frame. Starting and
    /// finishing tweens must reuse existing objects.
    /// </summary>
    [Fact]
    public void Running_and_starting_make_no_garbage() => TestEngine.Run(() =>
    {
        SceneObject obj = Add();
        Tweener.moveLocal(obj, Vector3.one, 1000);
        Tweener.rotateY(obj, 90, 1000)!.setEaseInOutElastic();
        // Thirty steps before the measurement let the number of tweens settle: each short one
        // lasts 0.2 seconds, or seven frames, so old ones already finish while new ones start.
        for (int i = 0; i < 30; i++) Step();
        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int i = 0; i < 30; i++) Step();
        }));

        void Step()
        {
            Tweener.scaleX(obj, 2, 0.1f)!.setEaseOutBack().setLoopPingPong(1);
            TestEngine.Frame(1 / 32f);
        }
    });

    [Fact]
    public void Curves_begin_at_0_and_end_at_1()
    {
        // The loop relies on the order of the enum, so a curve declared outside the range from
        // linear to easeSpring would go unchecked.
        for (TweenType ease = TweenType.linear; ease <= TweenType.easeSpring; ease++)
        {
            Assert.Equal(0, EaseCurves.At(ease, 0), 5);
            Assert.Equal(1, EaseCurves.At(ease, 1), 5);
        }
        // Samples between the ends, where curves may leave the range: 10 * 2 * 0.25 * 0.25 = 1.25
        // is an ordinary one, while easeInBack first goes below 0 and spring overshoots 1.
        Assert.Equal(1.25f, Tweener.easeInOutQuad(0, 10, 0.25f), 5);
        Assert.Equal(0.765625f, Tweener.easeOutBounce(0, 1, 0.5f), 5);
        Assert.Equal(-0.0876975f, Tweener.easeInBack(0, 1, 0.5f), 5);
        Assert.Equal(1.051016f, Tweener.spring(0, 1, 0.5f), 5);
    }
}

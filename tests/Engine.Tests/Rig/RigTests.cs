/*
 * Moves virtual cameras through frames of chosen length and checks where the real camera ends up.
 * MakeCamera supplies the camera with its Brain, MakeView adds views that compete by priority, and
 * Direct builds timelines that choose a view through the Brain. A view's pose reaches the camera
 * during a frame, so a change needs a TestEngine.Frame before it can be checked. Frame(0) updates
 * everything without letting blends or damping advance. Blends start and end slowly: a quarter of
 * the time gives 5/32 of the way, half the time gives half.
 */
using Engine.Playables;
using Engine.Timeline;
using Rig;
using Xunit;

namespace Engine.Tests;

/// <summary>Tests which virtual camera the real one follows, and how it blends between them.</summary>
public class RigTests
{
    /// <summary>
    /// The Brain sits on the camera's own object. With the default blend time of 0 the camera cuts
    /// to a new view at once, so tests that aren't about blending can check positions after a
    /// single frame.
    /// </summary>
    static (Camera camera, Brain brain) MakeCamera(float blendTime = 0)
    {
        var camera = new SceneObject("Camera").AddComponent<Camera>();
        var brain = camera.sceneObject.AddComponent<Brain>();
        brain.blendTime = blendTime;
        return (camera, brain);
    }

    /// <summary>
    /// The object is placed before the component is added, so the view is already at its position
    /// when it becomes active. Views made with the same priority win in the order of their
    /// creation, the last one first.
    /// </summary>
    static VirtualCamera MakeView(string name, float x, int priority = 10)
    {
        var owner = new SceneObject(name);
        owner.transform.position = new Vector3(x, 0, 0);
        var view = owner.AddComponent<VirtualCamera>();
        view.Priority = priority;
        return view;
    }

    /// <summary>Of cameras with equal priority, the last activated one wins. MoveToTopOfPrioritySubqueue counts as activating.</summary>
    [Fact]
    public void The_virtual_camera_with_the_highest_priority_is_used() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        TestEngine.Frame();
        Assert.Null(brain.ActiveVirtualCamera);
        // "one" and "two" share priority 10, so "two" wins as the later one. "low" is created last
        // but has only 5, which shows that priority counts before order.
        VirtualCamera one = MakeView("one", 1), two = MakeView("two", 2), low = MakeView("low", 3, 5);
        void Shows(VirtualCamera view)
        {
            TestEngine.Frame();
            Assert.Same(view, brain.ActiveVirtualCamera);
            Assert.Equal(view.transform.position, camera.transform.position);
        }
        Shows(two);
        one.MoveToTopOfPrioritySubqueue();
        Shows(one);
        // Written to the field and not through the Priority property, so the Brain has to notice
        // the new value by itself in the next frame. 11 beats the 10 of the others.
        low.m_Priority = 11;
        Shows(low);
        // "one" returns and not "two", because its move to the top is still remembered.
        low.sceneObject.SetActive(false);
        Shows(one);
        // Switching a view off and on counts as a new activation and puts it above "one".
        two.sceneObject.SetActive(false);
        two.sceneObject.SetActive(true);
        Shows(two);
        (two.lens.fieldOfView, two.lens.farClipPlane) = (25, 700);
        Shows(two);
        Assert.Equal((25, 700), (camera.fieldOfView, camera.farClipPlane));
        Object.Destroy(two.sceneObject);
        TestEngine.Frame();
        // "low" still has the highest priority, 11, but it is inactive and so isn't considered.
        Shows(one);
    });

    [Fact]
    public void The_camera_blends_from_one_view_to_the_next() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera(blendTime: 1);
        VirtualCamera one = MakeView("one", 0);
        // This frame makes "one" the current view. Without it there would be nothing to blend from
        // when "two" appears.
        TestEngine.Frame();
        Assert.False(brain.IsBlending);
        VirtualCamera two = MakeView("two", 8);
        two.transform.rotation = Quaternion.Euler(0, 90, 0);
        TestEngine.Frame(0.5f);
        // Half the blend time gives half the way: x = 4 between 0 and 8, and 45 of 90 degrees.
        Assert.Equal((4f, true), (camera.transform.position.x, brain.IsBlending));
        Assert.Equal(45, camera.transform.eulerAngles.y, 0.01f);
        one.transform.position = new Vector3(2, 0, 0); // the view from which the camera blends still moves
        TestEngine.Frame(0);
        // Still halfway, but now between 2 and 8, which gives 5.
        Assert.Equal(5, camera.transform.position.x, 0.001f);
        two.sceneObject.SetActive(false); // interrupts the blend: the camera blends back from its current position
        TestEngine.Frame(0);
        Assert.Equal(5, camera.transform.position.x, 0.001f);
        (one.transform.position, two.transform.position) = (new Vector3(102, 0, 0), new Vector3(108, 0, 0)); // both views move on
        TestEngine.Frame(0.5f);
        // The interrupted blend started at 5, a mixture of two views that have both moved by 100
        // since, so its start is now at 105. Halfway from there to 102 is 103.5.
        Assert.Equal(103.5f, camera.transform.position.x, 0.001f);
        TestEngine.Frame(0.5f);
        // The two half seconds complete the blend time of 1, so the camera is exactly at the view
        // and the blend is over.
        Assert.Equal((102f, false), (camera.transform.position.x, brain.IsBlending));
    });

    [Fact]
    public void A_blend_ends_when_its_views_are_deactivated() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera(blendTime: 1);
        VirtualCamera one = MakeView("one", 0);
        TestEngine.Frame();
        VirtualCamera two = MakeView("two", 8);
        TestEngine.Frame(0.5f);
        // With both views gone, there is neither a start nor a goal left.
        one.sceneObject.SetActive(false);
        two.sceneObject.SetActive(false);
        TestEngine.Frame(0.1f);
        Assert.False(brain.IsBlending);
        MakeView("next", 50);
        TestEngine.Frame(0.1f);
        // The blend time is still 1, but no view was active before this one, so the camera must be
        // there at once and not a tenth of a second into a blend.
        Assert.Equal(50, camera.transform.position.x);
    });

    [Fact]
    public void A_view_that_is_activated_again_during_its_blend_does_not_jump() => TestEngine.Run(() =>
    {
        (Camera camera, _) = MakeCamera(blendTime: 1);
        VirtualCamera one = MakeView("one", 0);
        one.follow = new SceneObject("runner").transform;
        TestEngine.Frame();
        // The lower priority lets "one" stay in use until it is switched off, and lets it win
        // again as soon as it is switched on.
        MakeView("two", 0, 5);
        one.sceneObject.SetActive(false);
        TestEngine.Frame(0.25f);
        // "one" is now the view that the camera leaves. It still follows its runner with damping,
        // so the camera is moving when x is read.
        one.follow.position = new Vector3(10, 0, 0);
        TestEngine.Frame(0.01f);
        float x = camera.transform.position.x;
        one.sceneObject.SetActive(true);
        TestEngine.Frame(0);
        // "one" was still part of the blend, so switching it on may not restart it at the runner's
        // position. No time passes in this frame, so any difference in x would be a jump.
        Assert.Equal(x, camera.transform.position.x, 0.001f);
        // A full second ends the blend, so the check below sees the view alone.
        TestEngine.Frame(1);
        one.follow.position = new Vector3(50, 0, 0);
        one.sceneObject.SetActive(false);
        one.sceneObject.SetActive(true); // restarts the view, so that it jumps to its target instead of following smoothly
        TestEngine.Frame(0);
        Assert.Equal(50, camera.transform.position.x);
    });

    [Fact]
    public void A_timelines_view_that_becomes_the_games_view_does_not_jump() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        VirtualCamera view = MakeView("view", 0);
        view.follow = new SceneObject("runner").transform;
        // An inactive view can't win by priority, so the camera shows it only because of the call
        // to Choose.
        view.sceneObject.SetActive(false);
        brain.Choose(this, view);
        TestEngine.Frame();
        view.follow.position = new Vector3(10, 0, 0);
        // Damping leaves the view somewhere on its way to the runner. That unfinished position is
        // what has to survive the change below.
        TestEngine.Frame(0.25f);
        float x = camera.transform.position.x;
        // The timeline's claim ends and the view becomes active before the next frame, so the
        // Brain sees the same view throughout. It must go on from its damped position, although
        // activation otherwise restarts a view at its target.
        brain.Choose(this, null);
        view.sceneObject.SetActive(true);
        TestEngine.Frame(0);
        Assert.Equal(x, camera.transform.position.x, 0.001f);
    });

    /// <summary>
    /// The second view rotates during the blend.
    /// The camera must keep turning in the same direction, even when the other direction becomes shorter.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_blend_keeps_its_direction_of_rotation(bool isTimeline) => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera(blendTime: 1);
        VirtualCamera one = MakeView("one", 0);
        TestEngine.Frame();
        VirtualCamera two = MakeView("two", 0);
        // The caller passes both views and the progress itself. A progress of 0.25 must give the
        // same result as a quarter of the blend time in the other case.
        if (isTimeline) brain.Choose(this, two, one, 0.25f);
        // At 181 degrees the shorter way would be 179 degrees backwards, and past 359 a full turn
        // is completed. In both cases the angle must continue to grow.
        foreach (float turn in (float[])[179, 181, 359, 361])
        {
            two.transform.rotation = Quaternion.Euler(0, turn, 0);
            // Only the first pass lets time go by. The later ones stay at a quarter of the blend,
            // so that the changed rotation is the only difference.
            TestEngine.Frame(turn == 179 ? 0.25f : 0);
            // 5/32 is the share of the way after a quarter of the time: 3 * 0.25² - 2 * 0.25³ =
            // 0.15625. For 181 degrees this gives about 28.3; the shorter way would give about
            // 332.
            Assert.Equal(turn * 5 / 32, camera.transform.eulerAngles.y, 0.01f);
        }
    });

    [Fact]
    public void A_virtual_camera_on_the_cameras_own_object_is_not_moved_by_other_views() => TestEngine.Run(() =>
    {
        (Camera camera, _) = MakeCamera();
        // The Brain writes the pose of other views into the same transform that this virtual
        // camera reads as its own. The two must be kept apart, or the camera would never find its
        // way back.
        camera.sceneObject.AddComponent<VirtualCamera>();
        foreach (float x in (float[])[0, 5])
        {
            VirtualCamera other = MakeView("other", 20, 20);
            other.transform.rotation = Quaternion.Euler(0, 160, 0); // a rotation that changes slightly each time it is normalised
            TestEngine.Frame();
            // Assigning the rotation to itself may change its last digits. This may not be taken
            // for a movement by a script.
            camera.transform.localRotation = camera.transform.localRotation;
            if (x != 0) camera.transform.position = new Vector3(x, 0, 0); // scripts can still move the camera
            TestEngine.Frame();
            // The other view still decides what is shown. The script's new position only counts
            // once that view is gone.
            Assert.Equal(20, camera.transform.position.x);
            Object.DestroyNow(other.sceneObject);
            TestEngine.Frame();
            // In the first pass the camera returns to where it was, in the second to where the
            // script has put it meanwhile. The rotation of the other view must leave no trace in
            // either.
            Assert.Equal((new Vector3(x, 0, 0), Quaternion.identity), (camera.transform.position, camera.transform.rotation));
        }
    });

    /// <summary>
    /// Tests a blend to a view in nearly the opposite direction, and one to a view from straight above.
    /// Both blends must end exactly at the new view.
    /// </summary>
    [Theory]
    [InlineData(37, 0, 15, 152)]
    [InlineData(20, 180, 90, 180)]
    public void The_horizon_stays_level_during_a_blend(float lean, float turn, float nextLean, float nextTurn) => TestEngine.Run(() =>
    {
        (Camera camera, _) = MakeCamera(blendTime: 1);
        MakeView("one", 0).transform.rotation = Quaternion.Euler(lean, turn, 0);
        TestEngine.Frame();
        VirtualCamera two = MakeView("two", 0);
        two.transform.rotation = Quaternion.Euler(nextLean, nextTurn, 0);
        // Seven steps of an eighth stay inside the blend, and the eighth step below ends it. An
        // eighth has an exact binary value, so the sum is exactly 1.
        for (int i = 0; i < 7; i++)
        {
            TestEngine.Frame(0.125f);
            // The camera's right axis has no height as long as the camera doesn't roll to the
            // side.
            Assert.Equal(0, (camera.transform.rotation * Vector3.right).y, 0.001f);
        }
        TestEngine.Frame(0.125f);
        Assert.Equal(two.transform.rotation, camera.transform.rotation);
    });

    [Fact]
    public void A_virtual_camera_follows_and_looks_at_targets() => TestEngine.Run(() =>
    {
        (Camera camera, _) = MakeCamera();
        VirtualCamera view = MakeView("view", 0);
        Transform ship = new SceneObject("ship").transform;
        (view.follow, view.followOffset, view.followDamping) = (ship, new Vector3(0, 10, -10), 1);
        (view.lookAt, view.lookDamping) = (ship, 0);
        ship.position = new Vector3(5, 0, 0);
        TestEngine.Frame();
        Assert.Equal(new Vector3(5, 10, -10), camera.transform.position); // not damped, because this is the camera's first position
        // The ship is 10 below and 10 ahead of the camera, so the camera looks down by 45 degrees.
        Assert.Equal(45, camera.transform.eulerAngles.x, 0.01f);
        ship.position = new Vector3(15, 0, 0);
        TestEngine.Frame(0.25f);
        // The goal moved from 5 to 15. After a quarter of a second, the damped view must have
        // covered between 50 and 80 percent of that way.
        Assert.InRange(camera.transform.position.x, 10, 13);
        for (int i = 0; i < 8; i++) TestEngine.Frame(0.25f);
        Assert.Equal(15, camera.transform.position.x, 0.05f);
        // Without its target the view has to stay where it is. The first frame afterwards lets it
        // settle; the next two must not change anything.
        Object.Destroy(ship.sceneObject);
        TestEngine.Frame(0.25f);
        Vector3 last = camera.transform.position;
        TestEngine.Frame(0.25f);
        TestEngine.Frame(0.25f);
        Assert.Equal(last, camera.transform.position);

        var path = new SceneObject("path").AddComponent<SmoothPath>();
        path.points = [new Vector3(0, 0, 0), new Vector3(0, 0, 10), new Vector3(0, 0, 20)];
        var dolly = new SceneObject("bound").AddComponent<Dolly>();
        (dolly.path, dolly.position, dolly.damping) = (path, 0.25f, 0);
        // This view is activated last and so takes over from the one above.
        var bound = dolly.sceneObject.AddComponent<VirtualCamera>();
        TestEngine.Frame();
        // A dolly's position is a share of the whole path: 0.25 of a length of 20 is 5.
        Assert.Equal(5, camera.transform.position.z, 0.2f);
        Transform rider = new SceneObject("rider").transform;
        // The rider is 7 units beside the path. A dolly that is led goes to the nearest point of
        // the path, so only the rider's z matters.
        rider.position = new Vector3(7, 0, 12.5f);
        (bound.follow, dolly.isLed) = (rider, true);
        TestEngine.Frame();
        Assert.Equal(12.5f, camera.transform.position.z, 0.1f);
    });

    [Fact]
    public void A_view_from_above_does_not_spin_when_its_target_moves() => TestEngine.Run(() =>
    {
        (Camera camera, _) = MakeCamera();
        VirtualCamera view = MakeView("view", 0);
        Transform runner = new SceneObject("runner").transform;
        (view.follow, view.lookAt, view.followOffset, view.lookDamping) = (runner, runner, new Vector3(0, 15, -1), 0);
        TestEngine.Frame();
        // The last step puts the runner at z = -2 while the view is still near z = -1, so the
        // target is briefly behind it. Turning towards it in the plain way would flip the picture
        // by 180 degrees.
        foreach (Vector3 step in (Vector3[])[Vector3.right, Vector3.left, Vector3.back])
        {
            runner.position += step * 2;
            TestEngine.Frame(0.1f);
            // The upper edge of the picture must keep pointing along z. Looking straight down,
            // this value would be exactly 1.
            Assert.InRange(camera.transform.up.z, 0.98f, 1);
        }
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_rotating_target_does_not_rotate_a_virtual_camera_below_it(bool isOneObject) => TestEngine.Run(() =>
    {
        (Camera camera, _) = MakeCamera();
        VirtualCamera view = isOneObject ? camera.sceneObject.AddComponent<VirtualCamera>() : MakeView("view", 0);
        Transform hero = new SceneObject("hero").transform;
        // As a child of its own target, the view is carried along by each movement and rotation of
        // the hero. The offset is meant in the world's directions, so the rotation has to be
        // undone.
        view.transform.SetParent(hero);
        (view.follow, view.lookAt, view.followOffset) = (hero, hero, new Vector3(0, 0, -10));
        TestEngine.Frame();
        for (int i = 1; i < 9; i++)
        {
            hero.SetPositionAndRotation(new Vector3(3, 0, 0), Quaternion.Euler(0, 50 * i, 0));
            // No time passes, so damping can't slowly correct a wrong position: it has to be right
            // in this very frame.
            TestEngine.Frame(0);
            Assert.Equal(0, (camera.transform.position - new Vector3(3, 0, -10)).magnitude, 0.001f);
            Assert.Equal(1, camera.transform.forward.z, 0.001f);
            // A scale of 0 puts a child's position onto its parent's, and no local position could
            // make up for it. If the camera itself is the child it would be caught there too, so
            // this applies only to the separate object.
            if (!isOneObject) hero.localScale = Vector3.zero; // the hero appears by growing from a scale of 0
        }
        // With a scale of 1, the position assigned below can be stored in the child's transform
        // again.
        hero.localScale = Vector3.one;
        view.transform.position = new Vector3(3, 0, 10); // moved by a script
        TestEngine.Frame(0);
        // A move by a script must be accepted as the new position. Damping gets no time here to
        // pull the view back to its offset.
        Assert.Equal(10, camera.transform.position.z, 0.001f);
    });

    [Fact]
    public void A_dolly_on_a_closed_path_continues_past_its_start() => TestEngine.Run(() =>
    {
        MakeCamera();
        var path = new SceneObject("ring").AddComponent<SmoothPath>();
        (path.points, path.loops) = ([new Vector3(0, 0, 10), new Vector3(10, 0, 0), new Vector3(0, 0, -10), new Vector3(-10, 0, 0)], true);
        Transform rider = new SceneObject("rider").transform;
        var dolly = MakeView("view", 0).sceneObject.AddComponent<Dolly>();
        (dolly.path, dolly.isLed, dolly.GetComponent<VirtualCamera>()!.follow) = (path, true, rider);
        // Just before the point where the closed path ends and starts again.
        rider.position = path.EvaluatePosition(0.99f);
        TestEngine.Frame();
        Assert.Equal(0.99f, dolly.position, 0.001f);
        rider.position = path.EvaluatePosition(0.02f);
        TestEngine.Frame(0.5f);
        // The shortest way from 0.99 to 0.02 leads over the start and is only 0.03 long. A dolly
        // that didn't know the path is closed would travel back through 0.5 and be far from this
        // range.
        Assert.InRange(dolly.position, 0.01f, 0.02f);
    });

    [Fact]
    public void The_nearest_point_of_a_long_path_is_in_the_right_bend() => TestEngine.Run(() =>
    {
        var path = new SceneObject("track").AddComponent<SmoothPath>();
        // The points form four rows of five, with alternating direction. Neighbours in a row are
        // 100 apart, but the rows only 15, so a search that compares distances to a few points
        // could easily end in the wrong row.
        path.points = new Vector3[20];
        // The path winds back and forth, so that points far apart along it are close to each other.
        for (int i = 0; i < 20; i++) path.points[i] = new Vector3(i / 5 % 2 == 0 ? i % 5 : 4 - i % 5, 0, i / 5 * 0.15f) * 100;
        // The path is more than 1600 units long, so the tolerance of 0.001 is less than 2 units,
        // far below the distance between rows.
        for (float t = 0; t < 1; t += 0.01f)
            Assert.Equal(t, path.FindNearest(path.EvaluatePosition(t)), 0.001f);
    });

    [Fact]
    public void A_path_makes_no_loop_in_a_short_bend_between_long_parts() => TestEngine.Run(() =>
    {
        var path = new SceneObject("corridor").AddComponent<SmoothPath>();
        // Between two parts with a length of 20, the corner is less than 3 long. A curve that
        // takes its tangents from the long neighbours would overshoot there and turn back on
        // itself.
        path.points = [new(0, 0, 0), new(0, 0, 20), new(2, 0, 22), new(22, 0, 22)];
        // Two separate implementations must meet the same condition.
        System.Func<float, Vector3>[] curves = [path.EvaluatePosition, new TweenSpline(path.points).GetPoint];
        foreach (System.Func<float, Vector3> curve in curves)
        {
            Vector3 last = curve(0);
            for (int i = 1; i <= 100; i++)
            {
                Vector3 point = curve(i / 100f), step = point - last;
                // The path leads towards growing x and z, by 44 in total, which is 0.44 for an
                // average step. A loop would make some steps small or negative.
                Assert.True(step.x + step.z > 0.3f, $"{step} at {point}");
                last = point;
            }
        }
    });

    /// <summary>
    /// The volume reaches from x = 0 to 10. At x = 1 with a half width of 3, the view would begin
    /// at -2 and is pushed by 2. With a half width of 6 it is wider than the volume and gets
    /// centred at 5, which moves a camera at 9 by -4.
    /// </summary>
    [Theory]
    [InlineData(5, 6, 0)]
    [InlineData(9, 6, -4)]
    [InlineData(1, 3, 2)]
    [InlineData(5, 3, 0)]
    public void A_confiner_keeps_the_edges_of_the_view_inside_its_volume(float x, float halfWidth, float offset) => TestEngine.Run(() =>
    {
        (Camera camera, _) = MakeCamera();
        camera.orthographic = true;
        VirtualCamera view = MakeView("view", x);
        // The orthographic size is half the height, so dividing by the aspect ratio gives the
        // wanted half width.
        view.lens.orthographicSize = halfWidth / camera.aspect;
        var volume = new SceneObject("volume").AddComponent<BoxCollider>();
        (volume.center, volume.size) = (new Vector3(5, 0, 0), new Vector3(10, 100, 100));
        var confiner = volume.sceneObject.AddComponent<Confiner>();
        // The confiner is on the volume's object, not on the view's, so it has to be connected
        // explicitly.
        view.AddExtension(confiner);
        (confiner.m_ConfineMode, confiner.m_BoundingVolume) = (Confiner.Mode.Confine3D, volume);
        TestEngine.Frame();
        Assert.Equal(x + offset, camera.transform.position.x, 0.001f);
        Assert.Equal(offset != 0, confiner.CameraWasDisplaced(view));
        Assert.Equal(System.MathF.Abs(offset), confiner.GetCameraDisplacementDistance(view), 0.001f);
        // The confiner corrects only what the camera receives. If it changed the view's own
        // transform, the correction would become the next frame's starting point.
        Assert.Equal(x, view.transform.position.x);
        view.RemoveExtension(confiner);
        Assert.False(confiner.CameraWasDisplaced(view), "a removed camera must be forgotten");
        view.AddExtension(confiner);
        // A disabled collider can't confine anything, so the camera must show the view's own
        // position again.
        volume.enabled = false;
        TestEngine.Frame();
        Assert.Equal((x, false), (camera.transform.position.x, confiner.IsValid));
    });

    [Fact]
    public void A_confiner_supports_flat_outlines_and_damping() => TestEngine.Run(() =>
    {
        (Camera camera, _) = MakeCamera();
        VirtualCamera view = MakeView("view", 0);
        var area = new SceneObject("area").AddComponent<FlatPolygon>();
        area.points = [new(-2, -2), new(2, -2), new(2, 2), new(0, 0), new(-2, 2)]; // with a notch
        // Here the confiner is a component of the view's object and works without a call to
        // AddExtension.
        var confiner = view.sceneObject.AddComponent<Confiner>();
        (confiner.m_BoundingShape2D, confiner.m_Damping) = (area, 1);
        view.transform.position = new Vector3(-1, -1, 7);
        TestEngine.Frame();
        // This position is inside the outline, so it stays as it is. The outline has only x and y,
        // and z = 7 must pass through unchanged.
        Assert.Equal(new Vector3(-1, -1, 7), camera.transform.position);
        view.transform.position = new Vector3(5, -1, 7);
        TestEngine.Frame(0.1f);
        // The nearest allowed x is 2, but damping applies only part of the correction of 3 units
        // in the first tenth of a second.
        Assert.InRange(camera.transform.position.x, 3.5f, 4.5f);
        // Three seconds are enough for the damped correction to come within 0.01 of its goal.
        for (int i = 0; i < 30; i++) TestEngine.Frame(0.1f);
        Assert.Equal(2, camera.transform.position.x, 0.01f);
        view.transform.position = new Vector3(0, 1, 7);
        for (int i = 0; i < 30; i++) TestEngine.Frame(0.1f);
        // The edges of the notch run from (0, 0) to (2, 2) and (-2, 2). The points (0.5, 0.5) and
        // (-0.5, 0.5) are equally near, so only y is checked.
        Assert.Equal(0.5f, camera.transform.position.y, 0.01f); // the nearest allowed position, as (0, 1) is in the polygon's notch
    });

    /// <summary>Where clips overlap, one view blends into the other. At the end, the game's own view returns.</summary>
    [Fact]
    public void A_timeline_chooses_the_view() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        VirtualCamera game = MakeView("game", 1, 50), near = MakeView("near", 10), far = MakeView("far", 20);
        // "near" is shown from 0 to 2 seconds and "far" from 1 to 3, so they overlap for one
        // second. The first clip finds its view by name among the director's references, the
        // second directly through its fallback.
        var track = new CameraTrack { clips =
        [
            new TimelineClip { duration = 2, asset = new CameraTrackClip { camera = new ExposedReference { name = "near" } } },
            new TimelineClip { start = 1, duration = 2, asset = new CameraTrackClip { camera = new ExposedReference { fallback = far } } },
        ] };
        var director = new SceneObject("director").AddComponent<PlayableDirector>();
        director.playableAsset = new TimelineAsset { tracks = [track] };
        director.extrapolationMode = DirectorWrapMode.None;
        director.SetReferenceValue("near", near);
        director.SetGenericBinding(track, brain);
        TestEngine.Frame();
        Assert.Equal(1, camera.transform.position.x);
        director.Play();
        // The first frame after Play shows the timeline's time 0, whatever the length of the
        // frame. The following ones advance it to 1.25, 1.5, 2.5 and 3.5 seconds.
        TestEngine.Frame(0.5f);
        Assert.Equal((10f, false), (camera.transform.position.x, brain.IsBlending));
        TestEngine.Frame(1.25f);
        // At 1.25 seconds a quarter of the overlap is over: 10 + 10 * 5/32 is about 11.6.
        Assert.InRange(camera.transform.position.x, 11, 12); // starts slowly, like other blends
        TestEngine.Frame(0.25f);
        Assert.Equal((15f, true), (camera.transform.position.x, brain.IsBlending));
        // During an overlap, the incoming view already counts as the active one.
        Assert.Same(far, brain.ActiveVirtualCamera);
        TestEngine.Frame(1);
        Assert.Equal(20, camera.transform.position.x);
        // The last clip ended at 3 seconds. The director doesn't hold its end, so the view with
        // priority 50 returns, without a blend as the blend time is still 0.
        TestEngine.Frame(1);
        Assert.Same(game, brain.ActiveVirtualCamera);
        Assert.Equal(1, camera.transform.position.x);

        // From here on, the change between timeline and game takes time as well, unlike the cut
        // above.
        brain.blendTime = 1;
        director.Play();
        TestEngine.Frame(0);
        TestEngine.Frame(1.5f);
        director.Stop();
        TestEngine.Frame(0);
        Assert.Equal(15, camera.transform.position.x, 0.001f); // the blend back starts where the camera was, between the two views
    });

    [Fact]
    public void A_timeline_uses_the_path_and_the_confiner_of_an_inactive_virtual_camera() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        VirtualCamera view = MakeView("view", 1);
        // The components of an inactive object receive no updates of their own, so the dolly and
        // the confiner have to be applied when the timeline shows the view.
        view.sceneObject.SetActive(false);
        var path = new SceneObject("path").AddComponent<SmoothPath>();
        path.points = [new(5, 0, 0), new(5, 4, 0)];
        view.sceneObject.AddComponent<Dolly>().path = path;
        var confiner = view.sceneObject.AddComponent<Confiner>();
        (confiner.m_ConfineMode, confiner.m_BoundingVolume) = (Confiner.Mode.Confine3D, new SceneObject("room").AddComponent<BoxCollider>());
        ((BoxCollider)confiner.m_BoundingVolume).size = new Vector3(6, 6, 6);
        var track = new CameraTrack { clips = [new() { duration = 2, asset = new CameraTrackClip { camera = new() { fallback = view } } }] };
        var director = new SceneObject("director").AddComponent<PlayableDirector>();
        director.playableAsset = new TimelineAsset { tracks = [track] };
        director.SetGenericBinding(track, brain);
        director.Play();
        TestEngine.Frame(0);
        // The path puts the view at x = 5. The room is 6 wide around the origin and ends at 3.
        Assert.Equal(3, camera.transform.position.x);
        // Without the confiner the path alone decides, and the whole path is at x = 5.
        confiner.enabled = false;
        TestEngine.Frame(1);
        Assert.Equal(5, camera.transform.position.x);
    });

    [Fact]
    public void A_timelines_view_follows_its_target_even_while_game_time_is_paused() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        VirtualCamera view = MakeView("view", 1);
        view.follow = new SceneObject("rider").transform;
        var track = new CameraTrack { clips = [new() { duration = 9, asset = new CameraTrackClip { camera = new() { fallback = view } } }] };
        var director = new SceneObject("director").AddComponent<PlayableDirector>();
        director.SetGenericBinding(track, brain);
        // The timeline runs on real time, so the damping of its view has to use real time too.
        // With game time the view would stay at 0 forever.
        director.timeUpdateMode = DirectorUpdateMode.UnscaledGame;
        Time.timeScale = 0;
        director.Play(new TimelineAsset { tracks = [track] });
        TestEngine.Frame();
        view.follow.position = new Vector3(8, 0, 0);
        // Two seconds are enough for damping to finish, and the clip of 9 seconds is still
        // running.
        TestEngine.Frame(2);
        Assert.Equal(8, camera.transform.position.x, 0.01f);
    });

    [Fact]
    public void A_track_logs_missing_bindings_and_references_once() => TestEngine.Run(() =>
    {
        (_, Brain brain) = MakeCamera();
        static TimelineTrack Make(string title) => new CameraTrack
        {
            title = title, clips = [new TimelineClip { duration = 1, asset = new CameraTrackClip { camera = new ExposedReference { name = title } } }],
        };
        // "near" gets no binding, "far" is bound to an object instead of its Brain, and "high" has
        // a Brain but no reference to a view. The fourth is bound to null explicitly, which
        // differs from not being bound at all.
        TimelineTrack[] tracks = [Make("near"), Make("far"), Make("high"), Make("")];
        var director = new SceneObject("Film").AddComponent<PlayableDirector>();
        director.playableAsset = new TimelineAsset { tracks = tracks };
        foreach (string name in (string[])["near", "far"]) director.SetReferenceValue(name, MakeView(name, 1));
        director.SetGenericBinding(tracks[1], brain.sceneObject);
        director.SetGenericBinding(tracks[2], brain);
        director.SetGenericBinding(tracks[3], null); // unbound on purpose, so no fault is reported
        using var lines = new LogLines();
        // The second round meets the same faults again and may not repeat any message.
        for (int round = 0; round < 2; round++)
        {
            director.Play();
            TestEngine.Frame(0);
            // Two seconds take the timeline past the end of its clips, which last one second.
            TestEngine.Frame(2);
            director.Stop();
        }
        Assert.Equal(
            [
                "[Timeline] Film: there is no virtual camera \"high\" among its references",
                "[Timeline] Film: the track \"near\" needs a Brain, but nothing is bound to it",
                "[Timeline] Film: the track \"far\" needs a Brain, not a SceneObject",
            ], lines);
    });

    /// <summary>A timeline that has ended may still show its last shot. A new timeline must then take over the camera.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    public void The_timeline_that_started_last_controls_the_camera(double shot) => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        MakeView("game", 1, 50);
        // "next" is created before "first", so the order of creation can't be what lets it win
        // below.
        PlayableDirector next = Direct(brain, 20, 1), first = Direct(brain, 10, shot);
        first.Play();
        // The frames show 0, 1 and 2 seconds, so the first timeline has reached its end and holds
        // it.
        for (int i = 0; i < 3; i++) TestEngine.Frame(1);
        next.Play();
        TestEngine.Frame(0);
        Assert.Equal(20, camera.transform.position.x);
        TestEngine.Frame(2);
        // The shot of "next" lasted only one second, so it has no view to show at its end. If the
        // first timeline still holds a shot of two seconds, its view at 10 returns; otherwise that
        // has ended too and the game's view at 1 is used.
        Assert.Equal(shot < 2 ? 1 : 10, camera.transform.position.x);
    });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_timeline_that_continues_after_another_one_controls_the_camera_again(bool isPutBack) => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        PlayableDirector first = Direct(brain, 10, 2), next = Direct(brain, 20, 2);
        // The first timeline starts, gives way to the second and then has to win the camera back
        // while the second still holds its end.
        foreach ((PlayableDirector director, float x) in ((PlayableDirector, float)[])[(first, 10), (next, 20), (first, 10)])
        {
            // In this case the first timeline is never paused. Playing it again from 0 must count
            // as a new start all the same.
            if (isPutBack) director.time = 0;
            director.Play();
            // In the other case the first timeline waits in the middle of its shot and then
            // continues from there.
            if (!isPutBack && director == next) first.Pause();
            // The second timeline reaches its end, where it keeps showing its last shot.
            for (int i = 0; i < 3; i++) TestEngine.Frame(director == first ? 0.25f : 1);
            Assert.Equal(x, camera.transform.position.x);
        }
    });

    [Fact]
    public void Alternating_timelines_each_control_the_camera_again() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        PlayableDirector one = Direct(brain, 10, 2), other = Direct(brain, 20, 2);
        for (int i = 0; i < 5; i++)
        {
            // In the first pass, this pauses a timeline that was never played, which must have no
            // effect.
            other.Pause();
            one.Play();
            TestEngine.Frame(0.1f);
            // The variables swap their timelines after each pass, so the expected position
            // alternates between 10 and 20.
            Assert.Equal(i % 2 == 0 ? 10 : 20, camera.transform.position.x);
            (one, other) = (other, one);
        }
    });

    /// <summary>
    /// A game may pause all timelines while a menu is open. When they resume, the same timeline must control the camera as before.
    /// </summary>
    [Theory]
    [InlineData(false, false)]
    [InlineData(true, false)]
    [InlineData(true, true)]
    public void Pausing_all_timelines_does_not_change_which_one_controls_the_camera(bool hasMenu, bool hasGoneOn) => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        PlayableDirector first = Direct(brain, 10, 2), next = Direct(brain, 20, 2);
        first.Play();
        next.Play();
        // "next" was played last and has the camera. Setting the time of the other timeline may
        // not count as starting it.
        first.time = 1; // a script skips the first second of this timeline
        TestEngine.Frame();
        // Here the first timeline is resumed alone, while the other one runs. That does count as a
        // new start, so it takes the camera and must still have it after the common pause.
        if (hasGoneOn)
        {
            first.Pause();
            first.Resume();
            TestEngine.Frame();
        }
        first.Pause();
        next.Pause();
        // The menu's timeline uses a Brain of its own. Starting it during the pause may not
        // disturb the order remembered for this one.
        if (hasMenu) Direct(new SceneObject("menu").AddComponent<Brain>(), 0, 2).Play();
        TestEngine.Frame();
        // The order in which the timelines are resumed mustn't matter.
        next.Resume();
        // Resumed last, yet this timeline gets the camera only if it had it before the pause.
        first.Resume();
        TestEngine.Frame();
        Assert.Equal(hasGoneOn ? 10 : 20, camera.transform.position.x);
    });

    [Fact]
    public void A_looping_timeline_does_not_take_the_camera_from_a_later_one() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        // The idle timeline lasts two seconds but shows its view only during the first, so the
        // view vanishes and comes back with each repetition. Neither that nor the jump to the
        // start may count as a new start.
        PlayableDirector idle = Direct(brain, 10, 1), next = Direct(brain, 20, 2);
        idle.extrapolationMode = DirectorWrapMode.Loop;
        idle.Play();
        next.Play();
        // Six frames of half a second go past the two seconds after which the idle timeline
        // repeats.
        for (int i = 0; i < 6; i++)
        {
            TestEngine.Frame(0.5f);
            Assert.Equal(20, camera.transform.position.x);
        }
    });

    [Fact]
    public void A_timeline_evaluated_by_a_script_wins_over_one_that_holds_its_end() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        PlayableDirector held = Direct(brain, 10, 2), moved = Direct(brain, 20, 2);
        held.Play();
        TestEngine.Frame();
        moved.time = 1;
        // This timeline is never played. Evaluating it once at the chosen time must be enough to
        // claim the camera, and the claim must last through the next frame.
        moved.Evaluate();
        TestEngine.Frame();
        Assert.Equal(20, camera.transform.position.x);
    });

    [Fact]
    public void No_other_view_appears_between_two_consecutive_timelines() => TestEngine.Run(() =>
    {
        (Camera camera, Brain brain) = MakeCamera();
        MakeView("game", 1, 50);
        PlayableDirector next = Direct(brain, 20, 2), first = Direct(brain, 10, 2);
        first.extrapolationMode = DirectorWrapMode.None;
        // The next timeline starts inside the event, while the frame in which the first one ends
        // is still being processed.
        first.stopped += _ => next.Play();
        first.Play();
        TestEngine.Frame();
        TestEngine.Frame(2);
        // The game's view has priority 50 and would show x = 1 if the camera were updated between
        // the end of one timeline and the start of the other.
        Assert.Equal(20, camera.transform.position.x);
    });

    /// <summary>
    /// Creates a timeline that lasts two seconds and then holds its last frame.
    /// It shows a view from <paramref name="x"/> for <paramref name="shot"/> seconds.
    /// </summary>
    static PlayableDirector Direct(Brain brain, float x, double shot)
    {
        // A priority of 1 keeps this view below the game's views, which have 50, so that those
        // show as soon as no timeline has a claim.
        var clip = new CameraTrackClip { camera = new ExposedReference { fallback = MakeView("shot", x, 1) } };
        var track = new CameraTrack { clips = [new TimelineClip { duration = shot, asset = clip }] };
        // This clip has no content and only makes the timeline two seconds long, even if the shot
        // is shorter.
        var rest = new AnimationTrack { clips = [new TimelineClip { duration = 2 }] };
        var director = new SceneObject("director").AddComponent<PlayableDirector>();
        director.playableAsset = new TimelineAsset { tracks = [track, rest] };
        director.SetGenericBinding(track, brain);
        return director;
    }

    [Fact]
    public void A_storyboard_image_covers_the_screen_while_its_view_is_active() => TestEngine.Run(() =>
    {
        (_, Brain brain) = MakeCamera();
        VirtualCamera view = MakeView("view", 0);
        var board = view.sceneObject.AddComponent<Storyboard>();
        var red = new Texture2D(4, 4);
        red.GetPixels<Color32>().Fill(new Color32(255, 0, 0, 255));
        board.picture = red;
        TestEngine.Frame();
        // The pixel is read after a second frame, so a change of view has time to reach the
        // screen. The same holds for the checks below.
        TestEngine.Frame();
        Assert.Equal(255, TestEngine.Pixel(10, 10).r);
        MakeView("other", 1);
        TestEngine.Frame();
        TestEngine.Frame();
        Assert.NotEqual(255, TestEngine.Pixel(10, 10).r);

        // A timeline can show an inactive virtual camera. The camera's storyboard image is then visible until the timeline ends.
        view.sceneObject.SetActive(false);
        // The long blend time makes sure that the camera is still blending when the last check is
        // made. The image must disappear as soon as the timeline lets go of the view, not when the
        // blend ends.
        brain.blendTime = 9;
        brain.Choose(this, view);
        TestEngine.Frame();
        TestEngine.Frame();
        Assert.Equal(255, TestEngine.Pixel(10, 10).r);
        brain.Choose(this, null);
        TestEngine.Frame();
        TestEngine.Frame();
        Assert.True(brain.IsBlending);
        Assert.NotEqual(255, TestEngine.Pixel(10, 10).r);
    });

    [Fact]
    public void A_steady_view_makes_no_garbage() => TestEngine.Run(() =>
    {
        MakeCamera();
        VirtualCamera view = MakeView("view", 0);
        // The confiner has no volume here. Even with nothing to confine to, asking it in each
        // frame may not allocate memory.
        view.sceneObject.AddComponent<Confiner>();
        Assert.Equal(0, TestEngine.Garbage());
    });
}

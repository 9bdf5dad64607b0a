/*
 * Checks the ribbon that FixedPosTrailRenderer draws, and two helpers that control the engine's
 * own TrailRenderer. The ribbon collects points while its object moves and turns them into a mesh
 * for the camera that renders it, so most tests move an object, run a frame and compare corners,
 * points or pixels. TrailRendererResetHelper and CheckVaildOfTrailMove watch the movement of an
 * object instead, and hide, stop or clear a trail when it jumps.
 */
using System.Linq;
using Engine;
using Norq.Orvane;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Ribbons behind flying objects.</summary>
public class RibbonTests
{
    /// <summary>
    /// The camera looks at the origin, so its position must not be the origin itself.
    /// </summary>
    static Camera AddCamera(Vector3 position)
    {
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        camera.transform.position = position;
        camera.transform.rotation = Quaternion.LookRotation(-position);
        return camera;
    }

    static FixedPosTrailRenderer AddTrail() => new SceneObject("shot").AddComponent<FixedPosTrailRenderer>();

    /// <summary>
    /// Lists two corners for each point of the ribbon, beginning at the object and going back in
    /// time. The mesh must exist already, so a frame has to run first.
    /// </summary>
    static string Corners(FixedPosTrailRenderer trail) => string.Join(" ", trail.mesh!.vertices).Replace("-0.00", "0.00");

    [Fact]
    public void A_ribbon_faces_each_camera_that_draws_it() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera(new Vector3(0.5f, 10, 0));
        FixedPosTrailRenderer trail = AddTrail();
        TestEngine.Frame(0.125f);
        // One point alone makes no ribbon.
        Assert.Equal("", Corners(trail));
        trail.transform.position = Vector3.right;
        TestEngine.Frame(0.125f);
        // Seen from above, the width of 0.2 lies along z, with 0.1 on each side of the path.
        Assert.Equal("(1.00, 0.00, -0.10) (1.00, 0.00, 0.10) (0.00, 0.00, -0.10) (0.00, 0.00, 0.10)", Corners(trail));
        Assert.Equal([3, 1, 0, 0, 2, 3], trail.mesh!.triangles);
        // The first coordinate runs from 0 at the old end to 1 at the object, the second from 0 to
        // 1 across the ribbon.
        Assert.Equal((new Vector4(1, 0, 0, 1), new Vector4(0, 1, 0, 1)),
            (trail.mesh.GetCoordinates(0)[0], trail.mesh.GetCoordinates(0)[3]));

        camera.transform.position = new Vector3(0.5f, 0, -10);
        // No time passes and nothing is added, but the mesh is built anew: seen from the side, its
        // width lies along y.
        TestEngine.Frame(0);
        Assert.Equal("(1.00, -0.10, 0.00) (1.00, 0.10, 0.00) (0.00, -0.10, 0.00) (0.00, 0.10, 0.00)", Corners(trail));
        // A camera that doesn't draw the trail doesn't rebuild its mesh either. The four old
        // corners therefore survive Clear until the mask is restored.
        camera.cullingMask = 0;
        trail.Clear();
        TestEngine.Frame(0);
        Assert.Equal(4, trail.mesh.vertexCount);
        camera.cullingMask = -1;
        TestEngine.Frame(0);
        Assert.Equal(0, trail.mesh.vertexCount);
    });

    [Fact]
    public void A_ribbon_is_rendered_with_its_colour_and_width() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera(new Vector3(0, 0, -1));
        (camera.orthographic, camera.orthographicSize) = (true, 1);
        (camera.backgroundColor, camera.clearFlags) = (Color.black, CameraClearFlags.SolidColor);
        var parent = new SceneObject("ship");
        FixedPosTrailRenderer trail = AddTrail();
        // In Space.Self the points are kept relative to the parent, so moving the ship later
        // carries the whole ribbon along.
        trail.transform.SetParent(parent.transform, false);
        (trail.space, trail.thickness, trail.initialColor, trail.smoothness) = (Space.Self, 0.25f, Color.red, 4);
        trail.materials = [new Material(Shader.Find("Engine/UnlitTransparent"))];
        for (int i = -4; i <= 4; i++)
        {
            trail.transform.localPosition = new Vector3(i * 0.25f, 0, 0);
            TestEngine.Frame(0.0625f);
        }
        Color32 red = new(255, 0, 0, 255), black = new(0, 0, 0, 255);
        int x = TestEngine.WIDTH / 2, y = TestEngine.HEIGHT / 2;
        Assert.Equal((red, red, black), (TestEngine.Pixel(x, y), TestEngine.Pixel(x - 60, y + 20), TestEngine.Pixel(x, y + 30)));
        // The shift of 0.5 is twice the thickness, so the ribbon leaves the centre of the picture
        // and is found above it.
        parent.transform.position = Vector3.up * 0.5f;
        TestEngine.Frame(0);
        Assert.Equal((black, red), (TestEngine.Pixel(x, y), TestEngine.Pixel(x, y + 45)));
        Assert.Equal(0, TestEngine.Garbage());
    });

    [Fact]
    public void Ribbon_points_are_added_by_time_and_distance_and_expire() => TestEngine.Run(() =>
    {
        FixedPosTrailRenderer trail = AddTrail();
        int updates = 0;
        trail.onUpdatePoints += () => updates++;
        string Points() => string.Join(" ", trail.points.ToArray().Select(static point => point.position.x));
        string Fly(int frames, float step)
        {
            for (int i = 0; i < frames; i++)
            {
                trail.transform.position += new Vector3(step, 0, 0);
                TestEngine.Frame(1 / 64f);
            }
            return Points();
        }
        Assert.Equal("0 0", Fly(8, 0)); // a trail that doesn't move gets only two points
        trail.Clear();
        Assert.Equal("2 4 6", Fly(6, 1)); // every second frame, one point stays behind and a new one moves on with the object
        // One update for each of the 8 + 6 frames, whether the object moved or not.
        Assert.Equal(14, updates);
        trail.emit = false;
        trail.smoothness = 4;
        // Nothing new is emitted during these 126 / 64, or nearly 2, seconds, and the old points
        // expire.
        Fly(126, 0);
        Assert.Equal(0, trail.points.Length);

        trail.emit = true;
        Fly(4, 1);
        // Switching the trail off and on again drops its points at once, without a frame in
        // between.
        trail.enabled = false;
        trail.enabled = true;
        Assert.Equal("", Points());
    });

    [Fact]
    public void A_ribbon_can_keep_the_rotation_of_its_object() => TestEngine.Run(() =>
    {
        // The camera looks from an oblique angle, so a ribbon that turned to it would not have its
        // width exactly along y.
        AddCamera(new Vector3(3, 10, -5));
        FixedPosTrailRenderer trail = AddTrail();
        trail.alignment = FixedPosTrailRenderer.TrailAlignment.Local;
        TestEngine.Frame(0.125f);
        trail.transform.position = Vector3.forward;
        TestEngine.Frame(0.125f);
        Assert.Equal("(0.00, -0.10, 1.00) (0.00, 0.10, 1.00) (0.00, -0.10, 0.00) (0.00, 0.10, 0.00)", Corners(trail));
    });

    [Fact]
    public void A_trail_starts_hidden_and_is_cleared_when_its_object_jumps() => TestEngine.Run(() =>
    {
        var shot = new SceneObject("shot");
        // The object stays inactive until the helper has its values, so that it starts with them.
        shot.SetActive(false);
        TrailRenderer trail = shot.AddComponent<TrailRenderer>();
        TrailRendererResetHelper helper = shot.AddComponent<TrailRendererResetHelper>();
        (helper.waitFrame, helper.maxSpeed) = (2, 50);
        shot.SetActive(true);
        string seen = "";
        for (int i = 0; i < 4; i++)
        {
            TestEngine.Frame(1 / 64f);
            seen += trail.enabled ? "+" : "-";
        }
        Assert.Equal("--++", seen);
        int Fly(float x)
        {
            shot.transform.position = new Vector3(x, 0, 0);
            TestEngine.Frame(1 / 64f);
            return trail.positionCount;
        }
        // In 1/64 second, a step of 0.5 means a speed of 32, below the limit of 50. The step of 10
        // means 640, so the trail is cleared and starts over with one point.
        Assert.Equal((3, 4, 1), (Fly(0.5f), Fly(1), Fly(11)));
    });

    [Fact]
    public void A_trail_only_grows_at_low_height_and_speed() => TestEngine.Run(() =>
    {
        TrailRenderer trail = new SceneObject("trail").AddComponent<TrailRenderer>();
        // The check sits on the shot and watches its movement, while the trail it controls belongs
        // to another object.
        var shot = new SceneObject("shot");
        shot.SetActive(false);
        CheckVaildOfTrailMove check = shot.AddComponent<CheckVaildOfTrailMove>();
        (check.trail, check.maxSpeed, check.maxHeight) = (trail, 10, 5);
        shot.SetActive(true);
        string Move(float x, float y)
        {
            shot.transform.position = new Vector3(x, y, 0);
            TestEngine.Frame(0.125f);
            return $"{trail.emitting} {trail.positionCount}";
        }
        // The moves run in this order and build on each other. At height 5 the trail stops but
        // keeps its point, because the limit itself is already too high. From x = 1 to 9 the speed
        // is 8 / 0.125 = 64, above 10, so the trail is emptied; it grows again as soon as the shot
        // rests.
        Assert.Equal(["False 0", "True 1", "False 1", "True 2", "False 0", "True 1"],
            [Move(0, 4.5f), Move(1, 4.5f), Move(1, 5), Move(1, 4), Move(9, 4), Move(9, 4)]);
    });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_object_that_a_tween_moves_far_away_leaves_no_trail(bool isHelped) => TestEngine.Run(() =>
    {
        TrailRenderer trail = new SceneObject("cart").AddComponent<TrailRenderer>();
        if (isHelped) trail.sceneObject.AddComponent<TrailRendererResetHelper>().maxSpeed = 50;
        else
        {
            CheckVaildOfTrailMove check = trail.sceneObject.AddComponent<CheckVaildOfTrailMove>();
            (check.trail, check.maxSpeed, check.maxHeight) = (trail, 50, 5);
        }
        int Go(float x)
        {
            // The tween moves the object while the frame runs, not before it, so the helpers must
            // notice a jump that happens that late.
            Tweener.delayedCall(0, () => trail.transform.position = new Vector3(x, 0, 0));
            TestEngine.Frame();
            return trail.positionCount;
        }
        for (int i = 0; i < 8; i++) Go(i * 0.5f);
        Assert.True(trail.positionCount > 3);
        // The object jumps from 3.5 to -20. At most the point at its new place may remain, or a
        // line would cross the gap.
        Assert.InRange(Go(-20), 0, 1);
        // After the jump the trail must grow again with normal steps.
        for (int i = 0; i < 8; i++) Go(-20 + i * 0.5f);
        Assert.True(trail.positionCount > 3);
    });
}

/*
 * Checks camera extensions by building a small scene, advancing the engine with TestEngine.Frame
 * and reading the resulting camera. Make supplies a camera with a Brain and a virtual camera with
 * Noise, and the Brain carries the virtual camera's state over to the real camera during a frame.
 * Changes to a virtual camera therefore need a frame before the camera's position can be compared.
 * The last test calls the functions offered to scripts, which work on the camera stored in
 * Gameplay.
 */
using Engine;
using Engine.Playables;
using Engine.Timeline;
using Norq.Tests.App;
using Rig;
using Xunit;

namespace Norq.Tests.Stage;

/// <summary>The game's extensions of virtual cameras.</summary>
public class RigHelperTests
{
    /// <summary>
    /// The virtual camera comes with Noise because the shake tests need it. Tests that compare
    /// exact positions without a shake destroy it first.
    /// </summary>
    static (Camera camera, VirtualCamera view) Make()
    {
        var camera = new SceneObject("Camera", typeof(Camera)).AddComponent<Brain>().GetComponent<Camera>()!;
        return (camera, new SceneObject("View", typeof(Noise)).AddComponent<VirtualCamera>());
    }

    [Fact]
    public void The_offset_back_into_a_volume_is_measured_but_not_applied() => TestEngine.Run(() =>
    {
        (Camera camera, VirtualCamera view) = Make();
        Engine.Object.DestroyNow(view.GetComponent<Noise>()!);
        var measure = view.sceneObject.AddComponent<RigConfine3D>();
        var volume = new SceneObject("Volume").AddComponent<BoxCollider>();
        // The box is centred on the origin and reaches from -5 to 5 on each axis. A view at x = 8
        // is 3 units outside, hence the offset of -3.
        volume.size = new Vector3(10, 10, 10);
        measure.BoundingVolume = volume;
        TestEngine.Frame();
        Assert.Equal(Vector3.zero, measure.Offset);
        view.transform.position = new Vector3(8, 0, 0);
        TestEngine.Frame();
        // The camera itself stays at 8, as the component reports the way back but leaves the move
        // to its caller.
        Assert.Equal((new Vector3(-3, 0, 0), new Vector3(8, 0, 0)), (measure.Offset, camera.transform.position));
        // With the volume disabled, the offset keeps its last value of -3 even though the view is
        // back at the origin. Callers must look at IsValid before they use Offset.
        volume.enabled = false;
        view.transform.position = Vector3.zero;
        TestEngine.Frame();
        Assert.Equal((new Vector3(-3, 0, 0), false), (measure.Offset, measure.IsValid));
    });

    /// <summary>
    /// A <see cref="RigCameraOffsetInWorld"/> can only keep the target's position on the screen if it is applied after the Aim stage.
    /// </summary>
    [Theory]
    [InlineData(Rig.Stage.Body, true, false)]
    [InlineData(Rig.Stage.Aim, true, true)]
    [InlineData(Rig.Stage.Aim, false, false)]
    public void An_offset_can_keep_the_targets_screen_position(Rig.Stage stage, bool preserves, bool isKept) => TestEngine.Run(() =>
    {
        (Camera camera, VirtualCamera view) = Make();
        Engine.Object.DestroyNow(view.GetComponent<Noise>());
        Transform target = new SceneObject("Target").transform;
        target.position = new Vector3(0, 0, 20);
        view.lookAt = target;
        TestEngine.Frame();
        // The screen position is taken before the offset component exists, to have an undisturbed
        // value to compare with.
        Vector3 before = camera.WorldToScreenPoint(target.position);
        var offset = view.sceneObject.AddComponent<RigCameraOffsetInWorld>();
        (offset.m_Offset, offset.m_ApplyAfter, offset.m_PreserveComposition) = (new Vector3(3, 2, 0), stage, preserves);
        TestEngine.Frame();
        // The camera moves by the full offset in all three cases. Keeping the composition may
        // change where it looks, but not where it stands.
        Assert.Equal(new Vector3(3, 2, 0), camera.transform.position);
        Vector3 now = camera.WorldToScreenPoint(target.position);
        // The z of a screen point is its depth, which may change because the camera has moved: the
        // distance to the target grows from 20 to about 20.3. Adding the change in depth to the
        // limit leaves about half a pixel of tolerance for x and y.
        Assert.Equal(isKept, (now - before).magnitude < 0.5f + System.MathF.Abs(now.z - before.z));
    });

    /// <summary>A shake must also end if the virtual camera is inactive and only used by a timeline.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_shake_ends_after_its_duration(bool isOn) => TestEngine.Run(() =>
    {
        (Camera camera, VirtualCamera view) = Make();
        Noise noise = view.GetComponent<Noise>()!;
        view.sceneObject.SetActive(isOn);
        var effects = view.sceneObject.AddComponent<RigCameraEffects>();
        // The clip lasts 2 seconds, longer than all frames of this test together, so the timeline
        // uses the view until the end.
        var track = new CameraTrack { clips = [new() { duration = 2, asset = new CameraTrackClip { camera = new() { fallback = view } } }] };
        var director = new SceneObject("Director").AddComponent<PlayableDirector>();
        director.SetGenericBinding(track, camera.GetComponent<Brain>());
        director.Play(new TimelineAsset { tracks = [track] });
        TestEngine.Frame();
        Assert.Equal((0f, Vector3.zero), (noise.amplitudeGain, camera.transform.position));
        // The strength is 2 and the duration 0.5 seconds. After one frame of 0.25 the shake is at
        // its half, and after the second it must be over, with the gain and the camera back at
        // zero.
        effects.Shake(2, 0.5f);
        TestEngine.Frame(0.25f);
        Assert.Equal(2, noise.amplitudeGain);
        Assert.NotEqual(Vector3.zero, camera.transform.position);
        TestEngine.Frame(0.25f);
        Assert.Equal((0f, Vector3.zero), (noise.amplitudeGain, camera.transform.position));
    });

    [Fact]
    public void A_camera_can_be_chosen_before_its_list_is_active() => TestEngine.Run(() =>
    {
        var scene = new SceneObject("Scene");
        scene.SetActive(false);
        var cameras = scene.AddComponent<RigCameraList>();
        // The cameras are separate objects and not children of the scene, so their activeSelf
        // changes only if the list switches them.
        for (int i = 0; i < 2; i++) cameras.list.Add(new RigCameraList.Pair { vc = new SceneObject().AddComponent<VirtualCamera>() });
        // The index counts from zero, so 1 chooses the second camera. The choice must not be
        // overwritten when the list becomes active.
        cameras.Use(1);
        scene.SetActive(true);
        Assert.Equal([false, true], cameras.list.ConvertAll(pair => pair.vc!.sceneObject.activeSelf));
    });

    /// <summary>
    /// A timeline controls the camera that it is bound to. The map's camera only shakes if its virtual camera has RigCameraEffects.
    /// </summary>
    [Fact]
    public void Scripts_can_bind_copy_and_shake_virtual_cameras() => TestEngine.Run(() =>
    {
        Game.Start();
        (Camera camera, VirtualCamera view) = Make();
        (camera.fieldOfView, camera.farClipPlane) = (41, 900);
        camera.transform.position = new Vector3(1, 2, 3);
        LuaExtensions.SyncVirtualCamera(camera, view);
        Assert.Equal((41f, 900f, new Vector3(1, 2, 3)), (view.lens.fieldOfView, view.lens.farClipPlane, view.transform.position));

        Gameplay.Camera!.Camera = camera;
        Assert.False(LuaExtensions.RigTryShake(1, 1)); // the camera has no virtual camera yet
        // This frame lets the Brain pick up the virtual camera. The next shake still fails, but
        // now for the missing effects component, which is logged.
        TestEngine.Frame();
        using (LogLines log = new())
        {
            Assert.False(LuaExtensions.RigTryShake(1, 1));
            Assert.Contains("RigCameraEffects not found.", Assert.Single(log));
        }
        view.sceneObject.AddComponent<RigCameraEffects>();
        Assert.True(LuaExtensions.RigTryShake(1, 1));

        var director = new SceneObject("Director").AddComponent<PlayableDirector>();
        var track = new CameraTrack();
        // The camera track is second in the list, so the binding has to look for the right kind of
        // track instead of taking the first.
        director.playableAsset = new TimelineAsset { tracks = [new TransformTrack(), track] };
        Brain brain = camera.GetComponent<Brain>()!;
        LuaExtensions.BindingRigBrain(director, brain);
        Assert.Same(brain, director.GetGenericBinding(track));
    });
}

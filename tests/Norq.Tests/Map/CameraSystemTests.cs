/*
 * Checks the view of the map that follows the camera, picking on the terrain, and the quality
 * settings derived from both. A test passes its body to TestEngine.Run and usually builds a
 * TestMap there, aims its camera with Look, and lets Step carry the new position into map.view
 * before it asserts. Reading map.view without a Step after Look would show the previous state. The
 * tests of quality levels and frame rates create an AdaptiveQualitySystem directly and call
 * OnInitialize first. RenderPipeline.asset, the window size and the mouse are static state, so
 * some tests put them back at the end.
 */
using Engine;
using Engine.Entities;
using Engine.Rendering.Universal;
using Norq.Pack;
using Norq.Utils;
using Rig;
using Xunit;

namespace Norq.Tests.Terrain;

public class CameraSystemTests
{
    /// <summary>
    /// The heights are applied in turn to one map, so a result depends on the level before it.
    /// Rising from 50 to 50.1 enters level 1, 49.5 is still level 1, and 49.2 returns to level 0.
    /// Likewise, level 2 survives at 99 but not at 98. Without this margin, a camera hovering at a
    /// limit would switch levels constantly.
    /// </summary>
    [Theory]
    [InlineData(new[] { 50, 50.1f, 49.5f, 49.2f }, new[] { 0, 1, 1, 0 })]
    [InlineData(new[] { 150, 99, 98f }, new[] { 2, 2, 1 })]
    public void The_level_of_detail_follows_the_height_with_hysteresis(float[] heights, int[] levels) => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        for (int i = 0; i < heights.Length; i++)
        {
            map.Look(new Vector3(128, heights[i], 128), 90);
            map.Step();
            Assert.Equal(levels[i], (int)map.view.Lod);
        }
    });

    /// <summary>
    /// The height counts from the plane: 150 above a plane at 100 is 50, the very end of level 0,
    /// so the ratio is 1. Height 0.5 is a hundredth of those 50 units, which gives 0.01. A plane of
    /// NaN must still yield a finite ratio. At 3500, Lod stays at 4 while UnlimiteLod goes on to 5.
    /// </summary>
    [Theory]
    [InlineData(150, 0, 2, 0.5f, 2, 512)]
    [InlineData(150, 100, 0, 1, 0, 512)]
    [InlineData(150, float.NaN, 0, 0.08f, 0, 512)]
    [InlineData(1000, 0, 4, 1, 4, 512)]
    [InlineData(3500, 0, 4, 1, 5, 512)]
    [InlineData(0.5f, 0, 0, 0.01f, 0, 64)]
    public void The_position_between_two_levels_of_detail_is_known(
        float height, float plane, int level, float ratio, int unlimited, float far) => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        map.view.Plane = plane;
        map.Look(new Vector3(128, height, 128), 90);
        map.Step();
        Assert.Equal((level, unlimited, far), ((int)map.view.Lod, map.view.UnlimiteLod, map.camera.farClipPlane));
        Assert.Equal(ratio, map.view.CrossRatio, 3);
        // The camera hasn't moved, so the reset to ULTRA and zero ratios comes from the lock alone
        // and doesn't depend on the height.
        map.view.LockLod = true;
        map.Step();
        Assert.Equal((DetailsLevel.ULTRA, 0f, 0), (map.view.Lod, map.view.CrossRatio, map.view.UnlimiteLod));
    });

    /// <summary>The close-up in a cutscene may have much nearer clip planes than the view of the map before and after it.</summary>
    [Theory]
    [InlineData(true, 900)]
    [InlineData(false, 128)] // the height of the camera determines the far plane
    public void The_clip_planes_of_a_close_up_only_apply_while_it_is_shown(bool isCustom, float far) => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        // This flag on the map's own camera decides which far plane the ordinary view gets: 900
        // from the lens of the virtual camera if set, otherwise 128.
        map.camera.sceneObject.AddComponent<CameraBehaviour>().CustomClipPlane = isCustom;
        // The blend lasts 8 of the frames of 1/16 second used below, so 12 frames are enough to
        // finish it and a single frame covers an eighth.
        map.camera.sceneObject.AddComponent<Brain>().blendTime = 0.5f;
        VirtualCamera Add(float near, float far)
        {
            VirtualCamera view = new SceneObject("view").AddComponent<VirtualCamera>();
            view.transform.SetPositionAndRotation(map.camera.transform.position, map.camera.transform.rotation);
            (view.lens.nearClipPlane, view.lens.farClipPlane) = (near, far);
            return view;
        }
        Add(0.5f, 900);
        VirtualCamera closeUp = Add(0.01f, 30);
        // The close-up carries its own flag, so its lens applies in both cases of the theory, even
        // if the map's camera ignores the lens of the first view.
        closeUp.sceneObject.AddComponent<CameraBehaviour>().CustomClipPlane = true;
        (float, float) Show(bool isClose, int frames)
        {
            closeUp.sceneObject.SetActive(isClose);
            for (int i = 0; i < frames; i++)
            {
                // The frame advances the blend between the virtual cameras, and the step after it
                // lets the map settle the clip planes for the blended view.
                TestEngine.Frame(1 / 16f);
                map.Step();
            }
            return (map.camera.nearClipPlane, map.camera.farClipPlane);
        }
        Assert.Equal((0.5f, far), Show(false, 12));
        // Mixing 900 and 30 linearly would already give about 791 after an eighth of the blend,
        // which is below the limit of 810. The far plane therefore has to shrink more slowly at
        // first.
        Assert.InRange(Show(true, 1).Item2, 0.9f * far, far); // while the view is still far away, the map must stay visible
        Assert.Equal((0.01f, 30), Show(true, 12));
        Assert.Equal((0.5f, far), Show(false, 12));
    });

    [Fact]
    public void A_jump_over_several_levels_fades_from_the_adjacent_one_and_a_second_jump_continues_the_fade() => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        // Sixty steps let the initial fade end. The next five must leave the version alone,
        // because consumers can use it to detect a changed view.
        map.Step(60);
        int version = map.view.View.Version;
        map.Step(5);
        Assert.Equal((DetailsLevel.ULTRA, DetailsLevel.ULTRA, 1f, version),
            (map.view.Lod, map.view.LastLod, map.view.CrossFade, map.view.View.Version));
        map.Look(new Vector3(128, 150, 128), 90);
        map.Step();
        // From ULTRA to LOW the fade starts at MEDIUM, the neighbour of the target, and not at the
        // level that was really shown before.
        Assert.Equal((DetailsLevel.LOW, DetailsLevel.MEDIUM), (map.view.Lod, map.view.LastLod));
        map.Step(9);
        float half = map.view.CrossFade;
        map.Look(new Vector3(128, 300, 128), 90);
        map.Step();
        // The fade must go on from where the first jump left it. A restart would drop it to nearly
        // 0, whereas one step adds about a twentieth.
        Assert.InRange(map.view.CrossFade, half + 0.01f, half + 0.1f);
        map.Step(9);
        Assert.Equal(DetailsLevel.LOW, map.view.LastLod);
        // Both jumps together have taken 1 + 9 + 1 + 9 = 20 steps, the length of one complete
        // fade. LastLod still names the old level here and catches up within the next two steps.
        Assert.Equal(1, map.view.CrossFade, 1e-4f);
        map.Step(2);
        Assert.Equal(DetailsLevel.CANVAS, map.view.LastLod);

        map.Look(new Vector3(128, 150, 128), 90);
        map.Step(6);
        (DetailsLevel last, float fade) = (map.view.LastLod, map.view.CrossFade);
        map.view.LockLod = true;
        map.Step(30);
        // A fade needs about 20 steps, so 30 steps would have completed it if the lock didn't hold
        // it. The first pair also makes sure that the fade was still running when the lock was
        // set.
        Assert.Equal((DetailsLevel.CANVAS, last, fade), (last, map.view.LastLod, map.view.CrossFade));
        // LockLod pauses CameraSystem.CrossFade, but not CameraSystem.View.CrossFade, which still rises to 1.
        Assert.Equal((DetailsLevel.ULTRA, DetailsLevel.ULTRA), (map.view.View.Lod, map.view.View.LastLod));
        Assert.Equal(1, map.view.View.CrossFade);
    });

    [Fact]
    public void An_unmoved_view_changes_only_with_its_plane() => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        map.Look(new Vector3(128, 20, 128), 0); // looking at the horizon, the centre of the view isn't on the ground
        map.Step(2);
        int version = map.view.View.Version;
        map.Step(2);
        // A centre that can't be found on the ground must not count as a new one in each step, or
        // the version would rise although nothing moves.
        Assert.Equal(version, map.view.View.Version);

        map.Look(new Vector3(128, 20, 128), 90);
        map.Step(2);
        (version, float width) = (map.view.View.Version, map.view.VisibleRect.width);
        map.view.Plane = 10;
        map.Step(2);
        // Two steps follow the change of the plane, but the version rises by exactly one, since
        // the second step finds nothing new.
        Assert.Equal(version + 1, map.view.View.Version);
        // Looking straight down from 20, the distance to the plane shrinks from 20 to 10, and the
        // visible width shrinks in proportion.
        Assert.Equal(width / 2, map.view.VisibleRect.width, 0.01f);

        // Once the camera is destroyed, a step must drop the reference, and Pick must return a
        // default value instead of failing.
        Object.DestroyNow(map.camera.sceneObject);
        map.Step();
        Assert.Equal((null, default), (map.view.Camera, map.view.Pick(new Vector3(5, 5, 0), 1)));
    });

    [Fact]
    public void Entities_in_view_are_visible_and_follow_the_ground() => TestEngine.Run(() =>
    {
        // The ground rises by 1 per 32 units of x. It is about 4.06 high at x = 130 and 0.625 high
        // at x = 20, and the offset of 1 is added to that for the entities below.
        using var map = new TestMap(Maps.Make("Slope", 256, static (x, _) => x / 32, static (_, _) => true));
        Entity MakeEntity(float x, float z)
        {
            Archetype thing = map.world.Archetype(
                typeof(Visibility), typeof(VisibilityBounds), typeof(LocalTransform), typeof(LocalToWorld), typeof(Altitude));
            Entity entity = map.world.Create(thing);
            map.world.Set(entity, new VisibilityBounds(new Vector4(0, 0, 0, 1)));
            // All entities start at height 7, which matches the ground nowhere here, so a height
            // that is still 7 proves that the entity was left alone.
            map.world.Set(entity, new LocalTransform(new Vector3(x, 7, z), Quaternion.identity));
            map.world.Set(entity, new Altitude { offset = 1 });
            return entity;
        }
        Entity near = MakeEntity(130, 128), far = MakeEntity(20, 20), walker = MakeEntity(20, 20);
        // The walker stands exactly where the hidden entity does. This component is the only
        // difference between them, and it makes the walker follow the ground out of view.
        map.world.Add<SteeringVel>(walker);
        map.Step(2); // visibility uses the matrices of the previous step
        Assert.Equal((true, false), (map.world.Get<Visibility>(near).value, map.world.Get<Visibility>(far).value));
        Assert.InRange(map.world.Get<LocalTransform>(near).Position.y, 4.95f, 5.2f);
        Assert.Equal(7, map.world.Get<LocalTransform>(far).Position.y);
        Assert.InRange(map.world.Get<LocalTransform>(walker).Position.y, 1.5f, 1.8f); // on the ground even out of view

        // The ground is 4 high at the centre of the view.
        map.Look(new Vector3(128, 30, 100), 45);
        Vector3 hit = map.world.System<TerrainSystem>().Pick(map.camera, new Vector3(TestEngine.WIDTH / 2f, TestEngine.HEIGHT / 2f, 0));
        Assert.InRange(hit.y, 3.9f, 4.2f);
        // The ray starts 30 high at z = 100 and falls at 45 degrees. It drops 26 units to ground
        // that is 4 high and so travels 26 units forward, to z = 126.
        Assert.InRange(hit.z, 125.5f, 126.5f);
        Assert.Equal(default, map.world.System<TerrainSystem>().Pick(null, default));
        map.world.System<TerrainSystem>().Clear();
        Assert.Equal(0, map.world.System<TerrainSystem>().GetAltitude(new Vector2(128, 128)));
    });

    [Fact]
    public void The_nearest_hill_is_picked_and_not_the_first_in_the_tree() => TestEngine.Run(() =>
    {
        // Two walls across the view. The camera looks towards lower z, but Pick searches from low to high z: it finds the farther wall
        // first.
        using var map = new TestMap(Maps.Make("Walls", 256,
            static (_, z) => z is > 60 and < 66 or > 100 and < 106 ? 10 : 0, static (_, _) => true));
        // With a pitch of 1 degree the ray is still more than 4 high at both walls, below their
        // top of 10. It would hit either one, so the result depends on comparing distances.
        map.camera.transform.SetPositionAndRotation(new Vector3(128, 6, 140), Quaternion.Euler(1, 180, 0));
        Vector3 hit = map.world.System<TerrainSystem>().Pick(map.camera, new Vector3(TestEngine.WIDTH / 2f, TestEngine.HEIGHT / 2f, 0));
        Assert.InRange(hit.z, 100, 107);
    });

    [Fact]
    public void Clicks_on_an_edge_between_triangles_hit_the_ground() => TestEngine.Run(() =>
    {
        static float Height(float x, float z) => 3 + 2 * System.MathF.Sin(x * 0.3f) * System.MathF.Cos(z * 0.23f);
        using var map = new TestMap(Maps.Make("Hills", 256, Height, static (_, _) => true));
        var ground = map.world.System<TerrainAltitudeSystem>();
        // Each pitch tests a grid of 30 by 30 points, half a unit apart. The integer division i /
        // 30 happens before the halving, so both coordinates run from 100 to 114.5.
        foreach (float pitch in (float[])[90, 60, 45])
            for (int i = 0; i < 900; i++)
            {
                // The centre of the view is on a vertex, an edge or the diagonal of a cell.
                Vector3 at = new(100 + i % 30 / 2f, 0, 100 + i / 30 / 2f);
                at.y = ground.SampleAltitude(at.xz());
                Quaternion rotation = Quaternion.Euler(pitch, 0, 0);
                // Moving the camera 20 units back along its own direction makes the ray through
                // the centre of the screen pass exactly through the chosen point.
                map.camera.transform.SetPositionAndRotation(at - rotation * Vector3.forward * 20, rotation);
                var centre = new Vector3(TestEngine.WIDTH / 2f, TestEngine.HEIGHT / 2f, 0);
                bool isHit = ground.TryPick(map.camera, centre, out Vector3 hit) && (hit - at).magnitude < 0.3f;
                Assert.True(isHit, $"{at}, pitch {pitch}: {hit}");
            }
    });

    [Fact]
    public void Layer_cameras_are_sorted_by_their_order() => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        UniversalAdditionalCameraData data = map.camera.data;
        Assert.Equal((-1, true, 0), (map.camera.cullingMask, data.renderPostProcessing, data.cameraStack!.Count));
        RenderPipeline.asset.supportsCameraDepthTexture = true; // as another quality level may do
        Assert.True(data.requiresDepthTexture);
        // The higher order is created first on purpose, so the order in the stack below can't
        // simply be that of creation.
        Handle<CameraSystem.LayerCamera> above = map.view.CreateLayerCamera(1, [5]), below = map.view.CreateLayerCamera(-1, [8, 9]);
        Assert.Equal(
            ["Layer Camera [Terrain | TerrainMask0]", "Layer Camera [Main]", "Layer Camera [UI]"],
            data.cameraStack!.ConvertAll(static camera => camera.sceneObject.name));
        // Only the last camera applies post-processing, so the effects cover the finished image
        // once.
        Assert.Equal([false, false, true], data.cameraStack.ConvertAll(static camera => camera.data.renderPostProcessing));
        Assert.Equal((3 << 8, 1 << 5), (data.cameraStack[0].cullingMask, data.cameraStack[2].cullingMask));
        // The camera in the middle keeps the remaining layers. If it also had layers 5, 8 or 9,
        // their objects would be drawn twice.
        Assert.Equal(0, data.cameraStack[1].cullingMask & (3 << 8 | 1 << 5));
        Assert.Equal(map.camera.transform.position, data.cameraStack[0].transform.position);
        foreach (bool isParallel in (bool[])[true, false])
        {
            (map.camera.orthographic, map.camera.orthographicSize) = (isParallel, 40);
            map.Step();
            Assert.All(data.cameraStack, layer => Assert.Equal(map.camera.projectionMatrix, layer.projectionMatrix));
        }
        map.view.RemoveLayerCamera(above);
        // The second removal uses a handle that is no longer valid and must have no effect on the
        // other layer camera.
        map.view.RemoveLayerCamera(above);
        map.view.RemoveLayerCamera(below);
        // Removing the last layer camera also takes the one for the remaining layers off the
        // stack, and the main camera shows all layers again.
        Assert.Equal((-1, 0, null), (map.camera.cullingMask, data.cameraStack.Count, map.view.GetOrCreate<Light>(above)));
    });

    [Fact]
    public void Shadows_reach_as_far_as_the_view() => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        Framework.InitializeEntities();
        Framework.Camera.Camera = map.camera;
        map.quality.Advance();
        Assert.Equal(18.609562f, map.quality.ShadowDistance, 4);
        // A distance that was set explicitly has to survive Advance, which otherwise calculates it
        // from the view.
        map.quality.ShadowDistance = 7;
        map.quality.Advance();
        Assert.Equal(7, RenderPipeline.asset.shadowDistance);

        map.quality.OnReset().MoveNext();
        // The limit of 20 is above the calculated 18.6, so it changes nothing. The check below
        // also shows that the reset has discarded the explicit 7.
        map.quality.Attach(0, new AdaptiveQuality { lods = [new() { maxShadowDistance = 20 }] });
        map.quality.SetLevel(0);
        map.quality.Advance();
        Assert.Equal(18.609562f, map.quality.ShadowDistance, 4);
    });

    [Fact]
    public void Each_quality_level_has_its_own_copy_of_the_pipeline_asset() => TestEngine.Run(() =>
    {
        var quality = new AdaptiveQualitySystem();
        quality.OnInitialize();
        var ultra = new AdaptiveQuality
        {
            lods = [new() { maxUnitMeshes = 1 }, new() { maxUnitMeshes = 2 }],
            shaders = [new() { shader = Shader.Find("Engine/TextOutlined"), lod = 150 }, default],
        };
        quality.Attach(2, ultra);
        PipelineAsset first = RenderPipeline.asset, source = RenderPipeline.qualityLevels[2]!;
        // Packs both results into one number: a negative value means that no settings were found,
        // and its amount is the fallback, so -128 stands for false with 128 meshes.
        int Meshes(int lod)
        {
            bool isFound = quality.TryGetDetailsLevelSettings((DetailsLevel)lod, out AdaptiveQuality.DetailsLevelSettings settings);
            return isFound ? settings.maxUnitMeshes : -settings.maxUnitMeshes;
        }
        Assert.Equal(-128, Meshes(0));

        using var log = new LogLines();
        quality.SetLevel(2);
        PipelineAsset copy = RenderPipeline.asset;
        // Choosing the current level again must neither log a second time nor replace the copy,
        // which is compared with the active asset below.
        quality.SetLevel(2);
        quality.ShadowDistance = 7;
        Assert.Single(log, static line => line.Contains("SET QUALITY SETTINGS TO [2]Ultra"));
        Assert.Equal((7, 150, 150), (copy.shadowDistance, source.shadowDistance, ultra.shaders[0].shader!.maximumLOD));
        // Levels outside the list use its nearest entry: -1 gets the first and 7 the last.
        Assert.Equal((copy, 1, 2, 2), (RenderPipeline.asset, Meshes(-1), Meshes(1), Meshes(7)));
        quality.SetLevel(0);
        Assert.Equal((-1, -128), (ultra.shaders[0].shader!.maximumLOD, Meshes(0)));
        // The shadow distance belongs to the system and not to a level, so it is carried over to
        // the asset of level 0.
        Assert.Equal((7, 7), (quality.ShadowDistance, RenderPipeline.asset.shadowDistance));
        quality.OnReset().MoveNext();
        Assert.Equal((-1, null, RenderPipeline.qualityLevels[0]), (quality.GetLevel(), quality.Data, RenderPipeline.asset));
        // The asset is static, so the one that was active before the test is restored for the
        // tests that follow.
        RenderPipeline.asset = first;
    });

    [Fact]
    public void A_small_window_is_rendered_at_a_higher_scale() => TestEngine.Run(() =>
    {
        using var map = new TestMap();
        float Scale(int width, int height)
        {
            Window.SetSize(width, height);
            TestEngine.Frame();
            map.quality.Advance();
            return map.quality.RenderScale;
        }
        // The tuple is evaluated from left to right, so the scale first rises for the small window
        // and must then fall back to 1 for the large one.
        Assert.Equal((1.6875f, 1f), (Scale(640, 360), Scale(2560, 1440)));
        Scale(TestEngine.WIDTH, TestEngine.HEIGHT);
    });

    [Fact]
    public void The_frame_rate_rises_while_the_screen_is_touched() => TestEngine.Run(() =>
    {
        var quality = new AdaptiveQualitySystem();
        quality.OnInitialize();
        quality.SetLevel(0);
        int Rate()
        {
            quality.Advance();
            return Loop.targetFrameRate;
        }
        quality.SetTargetFrameRate(1);
        TestInput.Mouse(true, 5, 5);
        TestEngine.Frame();
        Assert.Equal(60, Rate());
        TestInput.Mouse(false, 5, 5);
        TestEngine.Frame();
        // The higher rate may outlast the touch for a moment, and this is real time, so simulated
        // frames wouldn't do.
        System.Threading.Thread.Sleep(600);
        Assert.Equal(30, Rate());
        quality.Boost();
        Assert.Equal(60, Rate());
        quality.SetTargetFrameRate(2);
        TestInput.Mouse(true, 5, 5);
        TestEngine.Frame();
        Assert.Equal(60, Rate());
        quality.SetTargetFrameRate(0);
        // The mouse button is still down here, so mode 0 keeps the low rate even during a touch.
        Assert.Equal(30, Rate());
    });
}

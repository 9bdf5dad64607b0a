/*
 * Checks the fog of war, from the mask painted on the processor up to the final pixels.
 * TerrainWarMask is tested alone: areas go into its lists, Paint applies them, and the texels are
 * compared. The other tests create a renderer with Fog, give it a map size with Init, and change
 * it through TerrainWarMaskProducer, revealers or TerrainWarMaskBits. Painting runs in the
 * background, so they wait with Until for an expected change, and use RunFrames before asserting
 * that something has not changed.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using System.Threading;
using Engine;
using Engine.Rendering.Universal;
using Norq.Pack;
using Norq.Tests.App;
using Xunit;

namespace Norq.Tests.Terrain;

public class FogTests
{
    /// <summary>
    /// Adds blue with an opacity of one half where the mask is 0 and leaves the image alone where
    /// it is 1. Over a white background, red falls in the fog while blue stays at 255.
    /// </summary>
    const string FOG = """
        #shader Test/Fog
        #pass Fog cull none depth always write off blend alpha
        #property _FogTex1 texture black
        #include Screen
        #ifdef FRAGMENT
        uniform sampler2D _FogTex1;
        in vec2 uv;
        out vec4 color;
        void main() { color = vec4(0, 0, 1, 0.5 * (1.0 - texture(_FogTex1, uv).r)); }
        #endif
        """;

    /// <summary>
    /// Draws white ground, so that the colour of a pixel tells how much fog lies over it.
    /// </summary>
    const string LAND = """
        #shader Test/Land
        #pass Forward
        #include Common
        #ifdef VERTEX
        void main() { gl_Position = _ViewProjection * objectToWorld() * vec4(vertexPosition, 1); }
        #else
        out vec4 color;
        void main() { color = vec4(1); }
        #endif
        """;

    [Fact]
    public void A_revealed_circle_has_a_soft_edge()
    {
        var mask = new TerrainWarMask(32, 0.5f);
        mask.revealed.Add(new Vector4(21.5f, 21.5f, 4, -1));
        mask.Paint();
        Assert.Equal(13, mask.newest.Count(static texel => texel == 255));
        // With 0.5 texels per unit, the centre is at 21.5 * 0.5 = 10.75 and the radius is 2
        // texels. In row 10, texels 9 to 12 have their centres within it. Texel 8 is 2.25 away and
        // gets 85, while texel 13 is 2.75 away and gets only 56.
        Assert.Equal([0, 85, 255, 255, 255, 255, 56, 0], mask.newest[(10 * 32 + 7)..(10 * 32 + 15)]);
    }

    [Fact]
    public void Painting_only_changes_gives_the_same_mask_as_painting_everything()
    {
        const int side = 256;
        // The fixed seed repeats the same areas in each run, so a failure can be reproduced.
        var random = new Random(5);
        var mask = new TerrainWarMask(side, 1);
        // Areas may lie partly or wholly outside the mask. About a third are rectangles with a
        // depth, and the others are circles, marked by -1.
        Vector4 RandomArea() => new(random.Next(-20, side + 20), random.Next(-20, side + 20),
            random.Next(30) + random.NextSingle(), random.Next(3) == 0 ? random.Next(30) : -1);
        List<Vector4> revealers = [.. Enumerable.Range(0, 60).Select(_ => RandomArea())];
        mask.revealed.AddRange(revealers);
        mask.Paint();
        for (int tick = 0; tick < 30; tick++)
        {
            // About three quarters of the areas stay and the others move. Each one is reported in
            // every tick, because a removed area may overlap one that stays, and the shared texels
            // must remain revealed.
            for (int i = 0; i < revealers.Count; i++)
                if (random.Next(4) > 0) mask.unchanged.Add(revealers[i]);
                else
                {
                    mask.removed.Add(revealers[i]);
                    mask.revealed.Add(revealers[i] = RandomArea());
                }
            mask.Paint();
        }
        var repainted = new TerrainWarMask(side, 1);
        repainted.revealed.AddRange(revealers);
        // Paints the final areas from scratch as the reference. After 30 rounds of partial
        // changes, even a single leftover texel would make the comparison fail.
        repainted.paintsAll = true;
        repainted.Paint();
        Assert.Equal(repainted.newest, mask.newest);
        Assert.Equal(repainted.smoothed, mask.smoothed);
    }

    [Theory]
    [InlineData(float.NaN, 5, 5, -1)]
    [InlineData(5, 5, float.NaN, -1)]
    [InlineData(float.PositiveInfinity, 5, 5, 5)]
    [InlineData(-1e30f, 5, 5, 5)]
    [InlineData(5, 5, -3, -1)]
    public void Invalid_areas_change_nothing(float x, float z, float width, float depth)
    {
        var mask = new TerrainWarMask(16, 1);
        mask.revealed.Add(new Vector4(x, z, width, depth));
        // The same area is also removed, so both ways through Paint meet the invalid numbers. The
        // value -1e30 is finite but far beyond the range of an int, so converting it without a
        // check would be unreliable.
        mask.removed.Add(new Vector4(x, z, width, depth));
        mask.Paint();
        Assert.All(mask.newest, static texel => Assert.Equal(0, texel));
    }

    [Fact]
    public void Fog_clears_around_revealers_and_returns_behind_them() => TestEngine.Run(() =>
    {
        Assert.True(TerrainWarMaskProducer.IsVisible(Vector3.zero)); // without a renderer there is no fog
        TerrainWarMaskRenderer fog = Fog();
        Assert.False(TerrainWarMaskProducer.IsVisible(Vector3.zero)); // without a map everything is hidden
        // No map size is known yet, so the renderer has to keep this area until Init.
        TerrainWarMaskProducer.Reveal(new Vector3(52, 0, 8), 6);
        TerrainWarMaskProducer.Init(new Vector2(64, 64), null);
        Until(() => IsVisible(52, 8)); // areas that were revealed before the map was set are visible, too

        TerrainWarMaskRenderer.Revealer scout = TerrainWarMaskRenderer.CreateRevealer(new Vector3(20, 0, 20), 4);
        Until(() => IsVisible(18, 21));
        // This point is only about 2.3 units from the scout, well within its radius of 4. The area
        // that counts as visible is therefore smaller than the nominal circle.
        Assert.False(IsVisible(17.9f, 21));
        // The height of 9 must not matter, since the mask only uses x and z.
        scout.Translation = new Vector3(40, 9, 40);
        Until(() => IsVisible(40, 40));
        Assert.False(IsVisible(20, 20));
        TerrainWarMaskProducer.Reveal(new Vector3(40, 0, 40), new Vector2(8, 8));
        // The point is 4.24 from the scout, outside its circle, but within 4 of the centre on both
        // axes. So it is the rectangle of 8 x 8 that uncovers it.
        Until(() => IsVisible(43, 43));
        TerrainWarMaskRenderer.RemoveRevealer(scout);
        RunFrames();
        Assert.True(IsVisible(40, 40)); // areas that Reveal has uncovered stay visible without a revealer

        TerrainWarMaskProducer.Clear();
        Assert.False(IsVisible(40, 40));
        fog.enabled = false;
        // Disabling the renderer shows everything, including places that were hidden a moment ago.
        Assert.True(IsVisible(5, 5));
    });

    [Fact]
    public void Areas_that_scripts_revealed_are_hidden_after_a_restart() => TestEngine.Run(() =>
    {
        Game.Start();
        Fog().Init(new Vector2(64, 64), null);
        Game.Run("Norq.TerrainWarMaskRenderer.CreateRevealer(Engine.Vector3(20, 0, 20), 4)");
        // Makes sure that the script's revealer worked, because otherwise the final check would
        // pass for the wrong reason.
        Until(() => IsVisible(20, 20));

        Framework.Restart();
        Game.Settle();
        Fog().Init(new Vector2(64, 64), null);
        RunFrames();
        Assert.False(IsVisible(20, 20));
    });

    [Fact]
    public void Fog_can_be_disabled_for_a_while_and_shows_new_bits_afterwards() => TestEngine.Run(() =>
    {
        TerrainWarMaskRenderer fog = Fog();
        var bits = new TerrainWarMaskBits([0, 0, 0, 0, 0, 0, 0, 0, 1], new Vector2Int(64, 64), 8);
        bits.Init();
        // Cells are 8 units wide and numbered along z first: cell 1 is at z = 8 to 16, cell 2
        // follows it, and cell 63 is the far corner.
        Assert.True(IsVisible(3, 3) && !IsVisible(3, 12));
        // The map has 8 x 8 cells, one of them unlocked. Despite its name, the value is a fraction
        // and not a percentage.
        Assert.Equal(1 / 64f, bits.UnlockPercents);

        // With reveal set to false, only the bits change. The fog shows the new cell after
        // UpdateBits.
        bits.Update(1, reveal: false);
        Assert.False(IsVisible(3, 12));
        TerrainWarMaskProducer.UpdateBits(bits);
        Until(() => IsVisible(3, 12));

        TerrainWarMaskProducer.SetRevealFlag(true);
        // The flag works at once, without waiting for the mask to be painted.
        Assert.True(IsVisible(60, 60));
        RunFrames();
        bits.Update(2, reveal: false);
        TerrainWarMaskProducer.UpdateBits(bits);
        RunFrames();
        TerrainWarMaskProducer.SetRevealFlag(false);
        Assert.False(IsVisible(60, 60) && IsVisible(3, 20));
        Until(() => IsVisible(3, 20));
        Assert.False(IsVisible(60, 60));

        TerrainWarMaskProducer.SetRevealFlag(true);
        RunFrames();
        bits.Update(63);
        RunFrames();
        TerrainWarMaskProducer.SetRevealFlag(false);
        // Nothing ever reveals this point, so its disappearance tells that the fog is back and the
        // mask can be checked.
        Until(() => !IsVisible(30, 30));
        Assert.True(IsVisible(60, 60)); // this area was revealed while the fog was disabled

        TerrainWarMaskProducer.SetRevealFlag(true);
        TerrainWarMaskProducer.Reveal(new Vector3(45, 0, 30), 4);
        RunFrames();
        TerrainWarMaskProducer.UpdateBits(bits);
        TerrainWarMaskProducer.SetRevealFlag(false);
        Until(() => !IsVisible(30, 30));
        Assert.False(IsVisible(45, 30)); // UpdateBits replaces all areas that Reveal has uncovered

        TerrainWarMaskProducer.SetRevealFlag(true);
        TerrainWarMaskProducer.Reveal(new Vector3(45, 0, 30), 4);
        RunFrames();
        // No frame runs between this call and Clear, so the request is still waiting. Clear has to
        // drop it as well as the area that is already painted.
        TerrainWarMaskProducer.Reveal(new Vector3(15, 0, 30), 4);
        bits.Clear();
        bits.Init();
        RunFrames();
        Assert.False(IsVisible(45, 30) || IsVisible(15, 30)); // areas revealed on the previous map are hidden on the next one

        TerrainWarMaskProducer.Reveal(new Vector3(15, 0, 30), 4);
        // There is no Clear before this Init, so the area requested just above must survive it.
        bits.Init(); // initialized again, for the same map
        Until(() => IsVisible(15, 30));

        new TerrainWarMaskBits([0, 0, 0, 0, 0, 0, 0, 0, 255], new Vector2Int(32, 16), 8).Init(); // an area that is wider than it is deep
        Assert.True(IsVisible(1, 1));
    });

    [Fact]
    public void Cells_to_reveal_next_are_close_together_in_allowed_countries() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        AreaOfInterestSystem areas = Framework.AreaOfInterest;
        var maker = new AreasMaker();
        foreach ((int id, int x) in (ReadOnlySpan<(int, int)>)[(3, 1), (1, 6), (2, 20)])
        {
            maker.Things.Add(new TerrainAreaOfInterests.MapObject
            {
                id = id, type = 7, chunk = -1, area = new RectInt(x, 2, 4, 4), position = new Vector3(x + 2, 0, 4),
            });
        }
        // Country 1 covers x below 32 and country 2 the rest, so each has four columns of eight
        // cells.
        areas.Init(maker.Make("Areas", 64,
            static (x, _) => (byte)(x < 32 ? 1 : 2), static (_, _) => 0, static (_, _) => true, static (_, _) => true));
        var bits = new TerrainWarMaskBits([0, 0, 0, 0, 0, 0, 0, 0, 1], new Vector2Int(64, 64), 8);

        // The result is a block of 3 x 3 cells, 24 units wide: columns 1 to 3 and, in each of
        // them, rows 1 to 3. The cell index is column * 8 + row, so 27 is column 3, row 3.
        Assert.Equal([27, 26, 25, 19, 18, 17, 11, 10, 9], bits.UnlockMaskArea(new Vector2(12, 20), 24, 1, 1, out int count));
        Assert.Equal(1, count);
        // Country 1 has 4 * 8 = 32 cells, of which one is already unlocked. With room for 100
        // areas, the other 31 must all be found, and none twice, although the search starts in the
        // other country.
        Assert.Equal(31, bits.UnlockMaskArea(new Vector2(60, 60), 24, 1, 100, out count).Distinct().Count());
        // One area holds at most nine cells, so 31 cells need at least four areas.
        Assert.InRange(count, 4, 31);
        // Neither a country of 0 nor, below, a limit of 0 areas may return cells.
        Assert.Equal([], bits.UnlockMaskArea(new Vector2(12, 20), 24, 0, 5, out _));
        Assert.Equal([], bits.UnlockMaskArea(new Vector2(12, 20), 24, 9, 0, out _));

        // Object 3 lies wholly in the unlocked cell, which ends at x = 8. Object 1 reaches from 6
        // to 10 and counts only if the required share is lowered to 0. Object 2 is far outside.
        Assert.Equal([3], bits.GetVisibleMapObjects(areas).Select(static key => key.id));
        Assert.Equal([3, 1], bits.GetVisibleMapObjects(areas, 0).Select(static key => key.id));
    });

    [Fact]
    public void Fog_is_drawn_once_per_camera_stack_and_never_on_the_interface() => TestEngine.Run(() =>
    {
        Camera baseCamera = MakeCamera("eye");
        Camera things = MakeCamera("things"), buttons = MakeCamera("buttons");
        foreach (Camera overlay in (Camera[])[things, buttons])
        {
            overlay.data.renderType = CameraRenderType.Overlay;
            baseCamera.data.cameraStack!.Add(overlay);
        }
        // The layer of the camera object, and not what it renders, marks it as the interface that
        // fog must spare.
        buttons.sceneObject.layer = GameLayers.UI;
        TerrainWarMaskRenderer fog = Fog();
        fog.Init(new Vector2(64, 64), null);
        TestEngine.Frame();
        Color32 veiled = TestEngine.Pixel(10, 10);
        // Half of the light is about 188 in sRGB. Fog drawn twice would leave a quarter, about
        // 137, and fail the check.
        Assert.InRange(veiled.r, 180, 195); // half as bright as without fog
        Assert.Equal(255, veiled.b);

        baseCamera.data.cameraStack!.Clear();
        baseCamera.sceneObject.layer = GameLayers.UI;
        TestEngine.Frame();
        Assert.Equal(255, TestEngine.Pixel(10, 10).r);

        baseCamera.sceneObject.layer = 0;
        TestEngine.Frame();
        // The frame before this has already drawn the fog again, so the measurement covers its
        // normal work.
        Assert.Equal(0, TestEngine.Garbage());
    });

    [Fact]
    public void Fog_covers_the_ground_even_if_overlay_cameras_clear_the_depth_or_look_elsewhere() => TestEngine.Run(() =>
    {
        Camera baseCamera = MakeCamera("eye"), things = MakeCamera("things"), more = MakeCamera("more"), cockpit = MakeCamera("cockpit");
        // The stack now mixes a camera that keeps the depth with others that don't have this
        // setting, and the fog needs the depth of the ground in both cases.
        more.data.SetClearDepth(false);
        foreach (Camera camera in (Camera[])[baseCamera, things, more, cockpit])
        {
            if (camera != baseCamera)
            {
                camera.data.renderType = CameraRenderType.Overlay;
                baseCamera.data.cameraStack!.Add(camera);
            }
            // From a height of 20 at 45 degrees, the view meets the ground at z = 12 + 20 = 32,
            // the middle of the map.
            camera.transform.SetPositionAndRotation(new Vector3(32, 20, 12), Quaternion.Euler(45, 0, 0));
            camera.data.requiresDepthTexture = true;
        }
        // This camera looks from far below the ground. If the fog were placed by its position, it
        // would miss the map.
        cockpit.transform.position = new Vector3(32, -200, 12);
        cockpit.sceneObject.layer = GameLayers.UI;
        TerrainWarMaskRenderer fog = Fog();
        fog.material = new Material(new Shader("Mist.glsl", Repository.MapShader("Mist")!, Repository.MapShader));
        fog.Init(new Vector2(64, 64), null);
        TestEngine.Frame();
        Assert.InRange(TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2).r, 0, 220);

        // Fog must also cover the ground if only an overlay camera sees it, and the base camera sees nothing but the sky.
        Framework.InitializeEntities();
        Framework.Camera.Camera = things;
        baseCamera.transform.position = new Vector3(0, -1000, 0);
        TestEngine.Frame();
        Assert.InRange(TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2).r, 0, 220);
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Fog_looks_the_same_with_and_without_perspective(bool isParallel) => TestEngine.Run(() =>
    {
        Camera camera = MakeCamera("eye");
        camera.transform.SetPositionAndRotation(new Vector3(64, 100, 64), Quaternion.Euler(90, 0, 0));
        (camera.orthographic, camera.orthographicSize) = (isParallel, 50);
        TerrainWarMaskRenderer fog = Fog();
        fog.material = new Material(new Shader("Mist.glsl", Repository.MapShader("Mist")!, Repository.MapShader));
        // Remembers land that was visible once, which the scout's area relies on after its
        // removal.
        fog.accumulateVisibilities = true;
        fog.Init(new Vector2(128, 128), null);
        fog.Reveal(new Vector3(64, 0, 64), 20);
        TerrainWarMaskRenderer.Revealer scout = TerrainWarMaskRenderer.CreateRevealer(new Vector3(24, 0, 64), 8);
        Until(() => IsVisible(64, 64));
        TerrainWarMaskRenderer.RemoveRevealer(scout);
        Until(() => !IsVisible(24, 64));
        RunFrames();
        int Brightness(float x)
        {
            Vector3 at = camera.WorldToScreenPoint(new Vector3(x, 0, 64));
            return TestEngine.Pixel((int)at.x, (int)at.y).r;
        }
        int veiled = Brightness(104);
        Assert.InRange(veiled, 100, 200);
        Assert.InRange(Brightness(24), veiled + 20, 250); // the fog is thinner over land that was visible before
        Assert.InRange(Brightness(64), 251, 255);
        // The rectangle is centred on x = 104 and z = 64, the point measured as veiled, which must
        // now be brighter.
        TerrainWarMaskProducer.Hightlight(new Rect(94, 54, 20, 20));
        TestEngine.Frame();
        Assert.InRange(Brightness(104), veiled + 10, 250);
    });

    [Fact]
    public void Fog_covers_the_ground_even_if_layer_cameras_are_one_frame_behind() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        Camera baseCamera = MakeCamera("eye");
        baseCamera.transform.SetPositionAndRotation(new Vector3(0, 100, 0), Quaternion.Euler(90, 0, 0));
        (Framework.Camera.CullingMask, Framework.Camera.Camera) = (-1, baseCamera);
        Framework.Camera.CreateLayerCamera(-1, [GameLayers.TERRAIN]);
        var land = new SceneObject("land");
        land.AddComponent<MeshFilter>().sharedMesh = StandardMeshes.cube;
        land.AddComponent<MeshRenderer>().sharedMaterial = new Material(new Shader("land.glsl", LAND));
        // The land reaches 4500 units to each side, so both cameras see it even after the base
        // camera moves by 900.
        land.transform.localScale = new Vector3(9000, 1, 9000);
        Fog().Init(new Vector2(64, 64), null);
        TestEngine.Frame();
        Color32 veiled = TestEngine.Pixel(10, 10);
        Assert.True(veiled.r < veiled.b);
        // Moves the base camera when rendering begins, after the layer cameras have taken their
        // position, so the two disagree for this frame. The fog must still match the image of the
        // layer camera.
        RenderPipeline.frameBeginning.Add(_ => baseCamera.transform.position = new Vector3(900, 100, 0));
        TestEngine.Frame();
        Assert.Equal(veiled, TestEngine.Pixel(10, 10));
    });

    [Fact]
    public void A_revealed_circle_grows_after_its_object_is_activated() => TestEngine.Run(() =>
    {
        TerrainWarMaskRenderer fog = Fog();
        fog.Init(new Vector2(64, 64), null);
        var lamp = new SceneObject("lamp");
        // Inactive while it is built, so the component gets its radius and duration before it is
        // enabled for the first time.
        lamp.SetActive(false);
        lamp.transform.position = new Vector3(30, 0, 30);
        TerrainWarMaskRevealer revealer = lamp.AddComponent<TerrainWarMaskRevealer>();
        (revealer.radius, revealer.duration) = (16, 1000);
        lamp.SetActive(true);
        RunFrames();
        // The frames so far make up 2 of 1000 seconds, so the circle has grown to only a tiny part
        // of its radius.
        Assert.False(IsVisible(30, 30));
        revealer.duration = 0;
        Until(() => IsVisible(42, 30));
        lamp.SetActive(false);
        Until(() => !IsVisible(30, 30));

        fog.updateFrequency = 1000;
        RunFrames();
        // With the update interval set to 1000, the new circle would come far too late. This flag
        // makes the renderer take it at once.
        revealer.forceUpdate = true;
        lamp.SetActive(true);
        Until(() => IsVisible(42, 30));
    });

    [Fact]
    public void A_revealed_rectangle_grows_and_follows_its_object() => TestEngine.Run(() =>
    {
        Fog().Init(new Vector2(64, 64), null);
        var gate = new SceneObject("gate");
        gate.SetActive(false);
        gate.transform.position = new Vector3(20, 0, 20);
        TerrainWarMaskRectRevealer revealer = gate.AddComponent<TerrainWarMaskRectRevealer>();
        (revealer.size, revealer.duration) = (new Vector2(24, 8), 1000);
        gate.SetActive(true);
        RunFrames();
        // Ten units from the centre is within half the width of 12, but the rectangle has hardly
        // begun to grow.
        Assert.False(IsVisible(30, 20));
        revealer.duration = 0;
        Until(() => IsVisible(30, 20));
        // The same distance along z is beyond half the depth of 4, which also shows that the two
        // sides aren't swapped.
        Assert.False(IsVisible(20, 30));
        gate.transform.position = new Vector3(20, 0, 50);
        // Both conditions are awaited together, since the old place may be cleared in a different
        // frame from the one that uncovers the new place.
        Until(() => IsVisible(30, 50) && !IsVisible(30, 20));
        gate.SetActive(false);
        Until(() => !IsVisible(30, 50));
    });

    /// <summary>
    /// The renderer has a material but no map yet, so callers must set the size through Init or
    /// through the bits before anything can become visible.
    /// </summary>
    static TerrainWarMaskRenderer Fog()
    {
        TerrainWarMaskRenderer fog = new SceneObject("fog").AddComponent<TerrainWarMaskRenderer>();
        fog.material = new Material(new Shader("fog.glsl", FOG));
        return fog;
    }

    static Camera MakeCamera(string name)
    {
        Camera camera = new SceneObject(name).AddComponent<Camera>();
        (camera.clearFlags, camera.backgroundColor) = (CameraClearFlags.SolidColor, Color.white);
        return camera;
    }

    static bool IsVisible(float x, float z) => TerrainWarMaskProducer.IsVisible(new Vector3(x, 0, z));

    /// <summary>Runs frames until the condition is true, because fog is painted in the background.</summary>
    static void Until(Func<bool> condition)
    {
        for (int i = 0; !condition(); i++)
        {
            // Fails after 2000 attempts, so a condition that never comes true doesn't hang the
            // test run.
            Assert.True(i < 2000);
            Thread.Sleep(1);
            TestEngine.Frame(0.1f);
        }
    }

    /// <summary>Runs enough frames for an unwanted change to become visible.</summary>
    static void RunFrames()
    {
        for (int i = 0; i < 20; i++)
        {
            // The pause gives the background work real time, at least 40 milliseconds in total,
            // while the frames advance the simulated time by 2 seconds.
            Thread.Sleep(2);
            TestEngine.Frame(0.1f);
        }
    }
}

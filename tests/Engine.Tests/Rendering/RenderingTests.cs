/*
 * Renders small scenes and checks the resulting pixels, to pin down how the renderer orders,
 * culls, lights, shadows and blends objects. Each test passes its whole body to TestEngine.Run,
 * builds a scene with the helpers of TestScene, renders it with TestEngine.Frame and compares
 * pixels read by At with expected colours. A change to the scene only shows up in At after another
 * frame. Many tests go on changing one scene between frames, so later assertions depend on the
 * state that earlier steps left. The tests of skinned meshes share the helper AddSkin at the end.
 */
using System;
using System.Collections.Generic;
using Engine.Rendering.Universal;
using Xunit;
using static Engine.Tests.TestScene;

namespace Engine.Tests;

/// <summary>
/// While the camera from AddCamera stays where it is, the coordinates passed to At match world x
/// and y. An object at x = 0.5 is checked at At(0.5f, 0), and a cube of size 1 at the origin ends
/// at 0.5.
/// </summary>
public class RenderingTests
{
    [Fact]
    public void An_unlit_colour_is_drawn_exactly() => TestEngine.Run(() =>
    {
        AddCamera();
        AddCube(Vector3.zero, Unlit(RED));
        TestEngine.Frame();
        // The cube reaches from -0.5 to 0.5 on both axes, so the centre hits it and the point at
        // 0.7 misses it.
        AssertNear(RED, At(0, 0));
        AssertNear(SKY, At(0.7f, 0.7f));
    });

    /// <summary>
    /// A flipped sprite, a negative scale and a mirrored view each reverse the winding of
    /// triangles. Unless the renderer swaps the culled side accordingly, these flat shapes would
    /// disappear, because they have no other side to show.
    /// </summary>
    [Fact]
    public void Mirrored_objects_and_cameras_show_the_front_sides() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        Material material = Unlit(RED);
        SpriteRenderer flipped = new SceneObject("flipped").AddComponent<SpriteRenderer>();
        // Four pixels at 16 per unit make the sprite 0.25 units wide. It covers -0.125 to 0.125
        // and so stays clear of the two quads, which begin 0.25 from the centre.
        flipped.sprite = Sprite.Create(Texture2D.white, new Rect(0, 0, 4, 4), new Vector2(0.5f, 0.5f), 16);
        (flipped.flipX, flipped.sharedMaterial) = (true, material);
        AddCube(new Vector3(-0.5f, 0, 0), material, 0.5f).GetComponent<MeshFilter>()!.mesh = StandardMeshes.quad;
        MeshRenderer mirrored = AddCube(new Vector3(0.5f, 0, 0), material);
        mirrored.GetComponent<MeshFilter>()!.mesh = StandardMeshes.quad;
        mirrored.transform.localScale = new Vector3(-0.5f, 0.5f, 0.5f);
        TestEngine.Frame();
        foreach (float x in (float[])[-0.5f, 0, 0.5f]) AssertNear(RED, At(x, 0));
        // Multiplying from the left mirrors x after the transformation into camera space. Now the
        // objects that were not mirrored appear mirrored and the others don't. The tested points
        // lie symmetrically, so they stay valid.
        camera.worldToCameraMatrix = Matrix4x4.Scale(new Vector3(-1, 1, 1)) * camera.worldToCameraMatrix;
        TestEngine.Frame();
        foreach (float x in (float[])[-0.5f, 0, 0.5f]) AssertNear(RED, At(x, 0));
    });

    /// <summary>Scrolled textures are, for example, clouds that a script or a clip moves, or a river that its shader moves.</summary>
    [Fact]
    public void A_repeating_texture_only_wraps_on_a_sprite_if_it_is_scrolled() => TestEngine.Run(() =>
    {
        AddCamera();
        // At 2 pixels per unit the sprite reaches from x = -0.5 to 0.5, with the red texel on the
        // left and the blue one on the right.
        var texture = new Texture2D(2, 1) { wrap = GpuWrap.Repeat };
        texture.SetPixels<Color32>([RED, BLUE]);
        var sprites = new SpriteRenderer[4];
        for (int i = 0; i < 4; i++)
        {
            sprites[i] = new SceneObject("sprite").AddComponent<SpriteRenderer>();
            sprites[i].sprite = Sprite.Create(texture, new Rect(0, 0, 2, 1), new Vector2(0.5f, 0.5f), 2);
            // The sprites are 0.5 units high and their centres are at y = -0.75, -0.25, 0.25 and
            // 0.75, so they touch without overlapping.
            sprites[i].transform.position = new Vector3(0, i * 0.5f - 0.75f, 0);
        }
        sprites[1].material!.mainTextureOffset = new Vector2(0.5f, 0);
        // The first two components scale the texture coordinates and the last two shift them, so
        // this has the same effect as the offset of 0.5 above, but is set on the renderer instead
        // of the material.
        sprites[2].SetProperty(Shader.PropertyToID("_MainTex_ST"), new Vector4(1, 1, 0.5f, 0));
        // The shader reads _Time but multiplies it by zero. The shift is therefore 0.5 in any
        // frame, and the expected colour doesn't depend on the clock.
        sprites[3].sharedMaterial = new Material(new Shader("River", """
            #shader River
            #include Common
            #ifdef VERTEX
            out vec2 uv;
            void main() { uv = vertexUV.xy + vec2(0.5 + 0.0 * _Time.x, 0); gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
            #else
            uniform sampler2D _MainTex;
            in vec2 uv;
            out vec4 color;
            void main() { color = texture(_MainTex, uv); }
            #endif
            """));
        TestEngine.Frame();
        // This sprite isn't scrolled. With wrapping, filtering at its left edge would mix in
        // nearly half of the blue texel from the opposite side.
        AssertNear(RED, At(-0.49f, -0.75f));
        // At x = 0.25 the unshifted u is 0.75. The shift makes it 1.25, which wraps to 0.25, the
        // centre of the red texel. Clamping would give blue instead.
        for (int i = 1; i < 4; i++) AssertNear(RED, At(0.25f, i * 0.5f - 0.75f));
    });

    [Fact]
    public void Edges_are_smooth_with_multisampling() => TestEngine.Run(() =>
    {
        AddCamera();
        // The rotation makes the edges slanted, so that they cut through pixels instead of running
        // along their borders.
        AddCube(Vector3.zero, Unlit(RED)).transform.eulerAngles = new Vector3(0, 0, 20);
        TestEngine.Frame();
        Assert.Equal(2, ColoursInTheCentre());
        RenderPipeline.asset.msaaSampleCount = 4;
        TestEngine.Frame();
        // With four samples, an edge pixel can be covered by one, two or three quarters. That
        // gives up to three mixed colours besides the two pure ones, and a single one of them is
        // enough to prove the smoothing.
        Assert.InRange(ColoursInTheCentre(), 3, 6);

        // Counts the different colours in the middle column of the screen, which crosses the upper
        // and the lower edge of the cube.
        static int ColoursInTheCentre()
        {
            var colors = new HashSet<Color32>();
            for (int y = 0; y < TestEngine.HEIGHT; y++) colors.Add(TestEngine.Pixel(TestEngine.WIDTH / 2, y));
            return colors.Count;
        }
    });

    /// <summary>
    /// The scene combines lit cubes, shadows, post-processing, a decal and instanced meshes with a
    /// property block, so that an allocation in any of these paths makes the test fail.
    /// </summary>
    [Fact]
    public void An_unchanged_scene_allocates_nothing() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        camera.data.renderPostProcessing = true;
        new SceneObject("sun", typeof(Light)).transform.forward = new Vector3(1, -1, 1);
        var lit = new Material(Shader.Find("Engine/Lit"));
        for (int i = 0; i < 10; i++)
        {
            MeshRenderer cube = AddCube(new Vector3(i * 0.1f, 0, 0), lit, 0.2f);
            // Alternating modes keep objects with and without shadows side by side among otherwise
            // equal cubes.
            cube.shadowCastingMode = i % 2 == 0 ? ShadowCastingMode.On : ShadowCastingMode.Off;
        }
        var decal = (DecalProjector)new SceneObject("decal").AddComponent(typeof(DecalProjector))!;
        decal.material = new Material(Shader.Find("Engine/Decal"));
        // The block and both arrays are created once and reused by the callback, which would
        // otherwise cause garbage itself.
        var block = new PropertyBlock();
        var matrices = new Matrix4x4[300];
        var fades = new float[300];
        int frame = 0;
        RenderPipeline.frameBeginning.Add(_ =>
        {
            // The remainder is taken before the subtraction, so the count runs from 300 down to
            // 294 and then starts at 300 again. The renderer thus has to cope with a changing
            // number of instances without allocating new buffers.
            int count = 300 - frame++ % 7;
            block.Clear();
            block.SetFloatArray("_CrossFade", fades.AsSpan(0, count));
            Graphics.DrawMeshes(StandardMeshes.cube, 0, lit, matrices.AsSpan(0, count), block);
        });
        // These frames let caches and buffers reach their final sizes before the measurement.
        // Twenty frames run through the seven instance counts more than twice.
        for (int i = 0; i < 20; i++) TestEngine.Frame();
        Assert.Equal(0, TestEngine.Garbage());
    });

    [Fact]
    public void Queue_sorting_order_and_depth_decide_what_is_drawn_on_top() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        Material red = Unlit(RED);
        Material glass = new(Shader.Find("Engine/UnlitTransparent")) { color = new Color(0, 0, 1, 0.5f) };
        Material late = new(Shader.Find("Engine/UnlitTransparent")) { color = GREEN };
        AddCube(new Vector3(0, 0, 2), red);
        AddCube(new Vector3(0.25f, 0, 0), Unlit(GREEN), 0.5f);
        // The glass covers x from -0.5 to -0.3 in front of the red cube, so the point at -0.45
        // shows a mixture of both.
        AddCube(new Vector3(-0.4f, 0, -2), glass, 0.2f).GetComponent<MeshFilter>()!.mesh = StandardMeshes.quad;
        // This cube is transparent too, but lies behind the red one. The depth test has to reject
        // it, or green would get into the mixture below the glass.
        AddCube(new Vector3(-0.4f, 0, 4), late, 0.1f);
        TestEngine.Frame();
        AssertNear(RED, At(-0.2f, 0.3f));
        AssertNear(GREEN, At(0.25f, 0));
        // Colours are blended as linear light, not as stored values.
        AssertNear(LinearLight.ToScreen((LinearLight.From(RED) + Color.blue) * 0.5f), At(-0.45f, 0));

        // Both cubes cover the same pixels and share a queue, so only their distance decides. The
        // farther one has to be drawn first, although the nearer one was added before it.
        MeshRenderer near = AddCube(new Vector3(0.7f, 0.7f, 0), new Material(late) { color = RED }, 0.2f);
        MeshRenderer far = AddCube(new Vector3(0.7f, 0.7f, 1), late, 0.2f);
        TestEngine.Frame();
        AssertNear(RED, At(0.7f, 0.7f));
        (camera.nearClipPlane, camera.transform.position) = (-100, new Vector3(0, 0, 10)); // all objects are behind the camera
        // The distances along the view are now negative, about -10 for the red cube and -9 for the
        // green one. The smaller value still has to count as nearer.
        TestEngine.Frame();
        AssertNear(RED, At(0.7f, 0.7f));
        // The two changes pull in opposite directions: the sorting order puts the green cube on
        // top, while the higher queue would put the red one there.
        far.sortingOrder = near.sortingOrder + 1;
        near.sharedMaterial!.renderQueue = late.renderQueue + 1; // the sorting order has priority over the queue
        TestEngine.Frame();
        AssertNear(GREEN, At(0.7f, 0.7f));
        near.enabled = false;
        TestEngine.Frame();
        AssertNear(GREEN, At(0.7f, 0.7f));
    });

    /// <summary>
    /// The figure has two submeshes and, in the end, three materials. The surplus material draws
    /// the last submesh once more. With the opaque shader, both layers have equal depths, so the
    /// second must pass the depth test and must come later, even though its material is older.
    /// </summary>
    [Theory]
    [InlineData("Engine/Unlit")]
    [InlineData("Engine/UnlitTransparent")]
    public void An_additional_material_is_drawn_over_the_last_submesh(string shader) => TestEngine.Run(() =>
    {
        AddCamera();
        Material frost = new(Shader.Find(shader)) { color = BLUE }; // created first, but drawn last
        MeshRenderer figure = AddCube(Vector3.zero, Unlit(RED));
        var halves = new Mesh { subMeshCount = 2 };
        // The two triangles meet at the vertex in the centre: the first one opens to the left and
        // the second to the right. The submeshes can therefore be told apart at x = -0.6 and 0.6.
        halves.SetVertices([new(-1, -1, 0), new(-1, 1, 0), new(0, 0, 0), new(1, 1, 0), new(1, -1, 0)]);
        halves.SetIndices([0, 1, 2], MeshTopology.Triangles, 0);
        halves.SetIndices([2, 3, 4], MeshTopology.Triangles, 1);
        figure.GetComponent<MeshFilter>()!.mesh = halves;
        figure.sharedMaterials = [figure.sharedMaterial, Unlit(GREEN)];
        TestEngine.Frame();
        AssertNear(RED, At(-0.6f, 0));
        AssertNear(GREEN, At(0.6f, 0));
        figure.sharedMaterials = [.. figure.sharedMaterials, frost];
        TestEngine.Frame();
        AssertNear(RED, At(-0.6f, 0));
        AssertNear(BLUE, At(0.6f, 0));
    });

    /// <summary>
    /// All these cubes are transparent and equally far away, so only the order in which they were
    /// added can decide. An unstable sort, or a removal that moves the last entry into the gap,
    /// could put a red cube on top of the green one.
    /// </summary>
    [Fact]
    public void Equally_distant_objects_keep_their_order_when_others_are_disabled() => TestEngine.Run(() =>
    {
        AddCamera();
        List<MeshRenderer> others = [];
        Material glass = new(Shader.Find("Engine/UnlitTransparent")) { color = RED };
        for (int i = 0; i < 20; i++) others.Add(AddCube(new Vector3(-1, 0, 0), glass, 0.1f));
        // The green cube is added last, after 19 red ones at the same place, and therefore has to
        // stay visible.
        for (int i = 0; i < 20; i++) AddCube(new Vector3(0.5f, 0, 0), i < 19 ? glass : new Material(glass) { color = GREEN }, 0.5f);
        TestEngine.Frame();
        AssertNear(GREEN, At(0.5f, 0));
        // Rendering after each step tests the order with every number of remaining cubes from 39
        // down to 20.
        foreach (MeshRenderer other in others)
        {
            other.enabled = false;
            TestEngine.Frame();
            AssertNear(GREEN, At(0.5f, 0));
        }
    });

    [Fact]
    public void Parts_of_a_sign_that_faces_the_camera_keep_their_order_despite_rounding() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        Transform cameraTransform = camera.transform, sign = new SceneObject("sign").transform;
        // Far from the origin and rotated, positions lose precision. Near 130, neighbouring float
        // values are about 1.5e-5 apart, so a few rounding errors come close to the offset of 8e-5
        // used below.
        sign.position = new Vector3(130, 60, 90);
        cameraTransform.rotation = sign.rotation = Quaternion.Euler(40, 25, 0);
        Material plate = new(Shader.Find("Engine/UnlitTransparent")) { color = RED }, icon = new(plate) { color = GREEN };
        // Positions are relative to the sign, because SetParent gets false and so keeps the local
        // values. The sign and the camera have the same rotation, so a positive z means farther
        // from the camera.
        void Add(float x, float z, Material material, float size = 0.2f) =>
            AddCube(new Vector3(x, 0, z), material, size).transform.SetParent(sign, false);
        Add(0, 0, plate, 1);
        // Rounding may place the icons slightly behind their plate. They still have to be drawn on top of it.
        Add(-0.3f, 8e-5f, icon);
        Add(0.3f, 8e-5f, icon);
        Add(0.8f, 1.6e-4f, plate); // another plate, as far behind the icons as these are behind the first plate
        // It lies exactly behind the right icon. If it were treated as equally distant, its later
        // creation would put it on top and turn the point at x = 0.3 red.
        Add(0.3f, 0.005f, plate); // a plate that was enabled last, but is too far behind the icons to be drawn on top of them
        // A distance of 200 makes rounding coarser. At 0 the camera is within the sign, so depths
        // lie around zero and the near plane must be negative to show anything.
        foreach ((float distance, float near) in ((float, float)[])[(10, 1), (200, 1), (0, -100)])
        {
            (cameraTransform.position, camera.nearClipPlane) = (sign.position - cameraTransform.forward * distance, near);
            TestEngine.Frame();
            AssertNear(GREEN, At(-0.3f, 0));
            AssertNear(GREEN, At(0.3f, 0));
        }
    });

    /// <summary>
    /// A renderer whose OnEnable throws without calling that of the base class, so it gets
    /// destroyed without ever having been enabled properly.
    /// </summary>
    sealed class Broken : Renderer
    {
        protected override Bounds GetLocalBounds() => default;
        protected internal override Mesh? GetMesh(Camera camera) => null;
        protected override void OnEnable() => throw new InvalidOperationException("not today");
    }

    [Fact]
    public void Destroying_a_renderer_that_failed_to_enable_removes_no_other() => TestEngine.Run(() =>
    {
        AddCamera();
        AddCube(Vector3.zero, Unlit(RED));
        // Collects the log during the rest of the test. The exception from OnEnable is expected
        // here as a log line, while AddComponent still returns the component, so that it can be
        // destroyed.
        using var log = new LogLines();
        Object.DestroyNow(new SceneObject("broken").AddComponent<Broken>());
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
        // Assert.Single also returns the only element, so this checks both that exactly one line
        // was logged and that it contains the message.
        Assert.Contains("not today", Assert.Single(log));
    });

    [Fact]
    public void Overlay_cameras_draw_their_layers_on_top() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera(), overlay = AddCamera("overlay");
        overlay.data.renderType = CameraRenderType.Overlay;
        // The two masks exclude each other: the overlay camera sees only layer 5, and the base
        // camera everything else.
        overlay.cullingMask = 1 << 5;
        camera.cullingMask = ~overlay.cullingMask;
        AddCube(new Vector3(0, 0, -5), Unlit(RED));
        AddCube(new Vector3(0, 0, 5), Unlit(GREEN), 0.5f).sceneObject.layer = 5;
        // The overlay camera isn't in the stack of a base camera yet, so the green cube on its
        // layer must not appear.
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
        // Once stacked, the overlay camera starts with cleared depth. The green cube then covers
        // the red one, although it is ten units farther away.
        camera.data.cameraStack!.Add(overlay);
        TestEngine.Frame();
        AssertNear(GREEN, At(0, 0));
        AssertNear(RED, At(0.4f, 0));
        AssertNear(SKY, At(0.8f, 0.8f));
        // Now the depth of the base camera remains, so the nearer red cube hides the green one
        // again.
        overlay.data.SetClearDepth(false);
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
    });

    /// <summary>
    /// The first frame shows how the object looks when the first camera draws it together with its
    /// background. Then the object moves to the layer of the second camera, which has to blend it
    /// with the finished picture in the same way.
    /// </summary>
    [Theory]
    [InlineData("Engine/Unlit")]
    [InlineData("Engine/UnlitTransparent")]
    [InlineData("Engine/UnlitAdditive")]
    public void Objects_look_the_same_whether_the_first_or_a_second_camera_draws_them(string shader) => TestEngine.Run(() =>
    {
        AddCamera();
        Camera second = AddCamera("second");
        (second.depth, second.clearFlags, second.cullingMask) = (1, CameraClearFlags.Depth, 1 << 5);
        // The alpha of 0.5 makes the transparent and additive variants depend on the colour behind
        // them.
        MeshRenderer cube = AddCube(Vector3.zero, new Material(Shader.Find(shader)) { color = new Color(1, 0.5f, 0, 0.5f) });
        TestEngine.Frame();
        Color32 alone = At(0, 0);
        cube.sceneObject.layer = 5;
        Camera.liveCameras[0].cullingMask = ~second.cullingMask;
        TestEngine.Frame();
        AssertNear(alone, At(0, 0));
        // The second camera clears only depth, so the background from the first one has to remain
        // beside the cube.
        AssertNear(SKY, At(0.8f, 0));
    });

    [Fact]
    public void Additive_light_in_a_transparent_render_target_is_visible_on_a_mesh() => TestEngine.Run(() =>
    {
        Camera main = AddCamera();
        main.cullingMask = ~(1 << 5);
        // Its depth of -1 makes this camera render before the main one, so the texture is complete
        // when the board shows it.
        Camera camera = AddCamera("glow");
        (camera.depth, camera.cullingMask) = (-1, 1 << 5);
        (camera.targetTexture, camera.backgroundColor) = (new RenderTexture(4, 4, 24), Color.clear);
        var glow = new Material(Shader.Find("Engine/UnlitAdditive")) { color = new Color(1, 0, 0) };
        // With a size of 2, the cube fills the square view of the 4 by 4 texture completely.
        AddCube(Vector3.zero, glow, 2).sceneObject.layer = 5;
        var board = new Material(Shader.Find("Engine/UnlitTransparent"));
        board.SetTexture("_MainTex", camera.targetTexture);
        AddCube(Vector3.zero, board);
        TestEngine.Frame();
        AssertNear(new Color32(255, 0, 0, 255), At(0, 0));
        (glow.color, main.backgroundColor) = (new Color(1, 1, 1, 0.1f), new Color32(188, 188, 188, 255));
        TestEngine.Frame();
        AssertNear(main.backgroundColor, At(0, 0), 4); // adding faint light mustn't darken the background
    });

    /// <summary>
    /// The second camera sees only layer 5, which is empty. Rendering it must leave each pixel
    /// exactly as it was, including the mixed colours along the slanted edges that multisampling
    /// has smoothed.
    /// </summary>
    [Fact]
    public void A_second_camera_does_not_change_pixels_that_it_does_not_cover() => TestEngine.Run(() =>
    {
        RenderPipeline.asset.msaaSampleCount = 4;
        Camera camera = AddCamera(), second = AddCamera("second");
        (second.depth, second.clearFlags, second.cullingMask, second.enabled) = (1, CameraClearFlags.Depth, 1 << 5, false);
        AddCube(Vector3.zero, Unlit(RED)).transform.eulerAngles = new Vector3(0, 0, 20);
        // Renders a frame and returns a copy of the whole screen.
        Color32[] Shown()
        {
            TestEngine.Frame();
            var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
            GraphicsDevice.screen.colors[0].Read<Color32>(pixels);
            return pixels;
        }
        Color32[] alone = Shown();
        second.enabled = true;
        Assert.Equal(alone, Shown());
        // The second camera must also keep pixels that are too bright for a screen.
        second.targetTexture = new RenderTexture(new RenderTextureDescriptor(1, 1, GraphicsFormat.R16G16B16A16_SFloat, 24));
        // The target is filled directly with 4, a value above the maximum of 1 that an ordinary
        // screen colour can hold.
        Graphics.SetTarget(second.targetTexture);
        Graphics.Clear(new Color(4, 4, 4));
        // One pixel in this format consists of four half-precision numbers, of which the first is
        // compared.
        var light = new Half[4];
        second.targetTexture.Read<Half>(light);
        (Half before, camera.enabled) = (light[0], false);
        // Only the second camera is still enabled, and it clears just the depth. If its picture
        // passed through a format limited to 1, the 4 would be lost.
        TestEngine.Frame();
        second.targetTexture.Read<Half>(light);
        Assert.Equal(before, light[0]);
    });

    [Fact]
    public void A_camera_can_draw_into_the_texture_of_a_material() => TestEngine.Run(() =>
    {
        // With antiAliasing, the samples have to be resolved into the texture before the material
        // can read it.
        var texture = new RenderTexture(32, 32, 24) { antiAliasing = 4 };
        Camera camera = AddCamera(), inner = AddCamera("inner");
        (inner.targetTexture, inner.backgroundColor) = (texture, GREEN);
        (inner.depth, inner.cullingMask) = (-1, 0);
        AddCube(Vector3.zero, new Material(Shader.Find("Engine/Unlit")) { mainTexture = texture });
        TestEngine.Frame();
        AssertNear(GREEN, At(0, 0));
        // The texture is released before its size changes and is used again afterwards. The
        // material keeps referring to the same object, so it has to show the new contents without
        // being assigned again.
        texture.Release();
        texture.width = 16;
        inner.enabled = false;
        inner.backgroundColor = RED;
        // A disabled camera is left out of the frame, but an explicit call still has to render it.
        inner.Render();
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
        // The texture is now 16 wide and 32 high, so the aspect has to be 0.5 and must not keep
        // its earlier value of 1.
        Assert.Equal(1, inner.aspect * 2);
    });

    /// <summary>
    /// The colour has an alpha of 0.5. Opaque shaders must ignore it and write 255, while the
    /// transparent one leaves 0.5 * 255, rounded to 128, over the clear background.
    /// </summary>
    [Theory]
    [InlineData("Engine/Unlit", 255)]
    [InlineData("Engine/Lit", 255)]
    [InlineData("Engine/UnlitTransparent", 128)]
    public void Opaque_objects_are_opaque_in_a_cameras_texture(string shader, byte alpha) => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        (camera.targetTexture, camera.backgroundColor) = (new RenderTexture(4, 4, 24), Color.clear);
        AddCube(Vector3.zero, new Material(Shader.Find(shader)) { color = new Color(1, 1, 1, 0.5f) }, 2)
            .GetComponent<MeshFilter>()!.mesh = StandardMeshes.quad;
        TestEngine.Frame();
        var pixels = new Color32[16];
        camera.targetTexture.Read<Color32>(pixels);
        // Index 5 is the second pixel of the second row, an inner pixel of the 4 by 4 texture.
        Assert.Equal(alpha, pixels[5].a);
    });

    /// <summary>
    /// The front of the wall is at z = 1. The light moves one unit to the right for each unit of
    /// depth, so the shadow of the blocker at x = -0.5, z = 0 falls on x = 0.5. The blocker is 0.3
    /// high, so the shadow ends at y = 0.15, well below the lit point at 0.6.
    /// </summary>
    [Fact]
    public void The_sun_casts_shadows_only_behind_objects() => TestEngine.Run(() =>
    {
        AddCamera();
        // Without light from the sky and the ground, a shadow is completely black and the sun
        // alone determines the lit colour.
        new SceneObject("sky").AddComponent<Sky>()!.skyLight = Color.black;
        var sun = (Light)new SceneObject("sun").AddComponent(typeof(Light))!;
        (sun.color, sun.intensity) = (Color.white, 1);
        sun.transform.forward = new Vector3(1, 0, 1);
        var white = new Material(Shader.Find("Engine/Lit"));
        Object.FindFirstObjectByType<Sky>()!.groundLight = Color.black;
        MeshRenderer wall = AddCube(new Vector3(0, 0, 2), white, 2);
        MeshRenderer blocker = AddCube(new Vector3(-0.5f, 0, 0), white, 0.3f);
        TestEngine.Frame();
        // The light falls on the wall at 45 degrees.
        Color32 lit = LinearLight.ToScreen(new Color(0.7071f, 0.7071f, 0.7071f));
        AssertNear(lit, At(0.5f, 0.6f), 3);
        AssertNear(Color.black, At(0.5f, 0), 3);
        // An object at a NaN position, for example after a script has divided 0 by 0, mustn't affect the shadow.
        MeshRenderer odd = AddCube(new Vector3(float.NaN, 0, 0), white);
        TestEngine.Frame();
        AssertNear(Color.black, At(0.5f, 0), 3);
        // An object with huge bounds makes the shadow coarser, but must not remove it.
        odd.bounds = new Bounds(Vector3.zero, new Vector3(float.MaxValue, float.MaxValue, float.MaxValue));
        TestEngine.Frame();
        AssertNear(Color.black, At(0.5f, 0), 100); // the shadow is coarser, because the shadow map has to cover more of the view
        // With an unlit material, the huge object receives no shadows. So it doesn't make the shadows on other objects coarser.
        odd.sharedMaterial = Unlit(RED);
        TestEngine.Frame();
        // This point is only 0.03 inside the shadow's upper edge, so a coarse shadow map would
        // brighten it.
        AssertNear(Color.black, At(0.5f, 0.12f), 3);
        odd.enabled = false;
        // The same wall, drawn by a direct call instead of a renderer.
        wall.enabled = false;
        Graphics.DrawMesh(StandardMeshes.cube, wall.transform.localToWorldMatrix, white);
        TestEngine.Frame();
        AssertNear(lit, At(0.5f, 0.6f), 3);
        AssertNear(Color.black, At(0.5f, 0), 3);
        wall.enabled = true;
        // The blocker remains visible in the scene, but the place where its shadow was has to be
        // fully lit.
        blocker.shadowCastingMode = ShadowCastingMode.Off;
        TestEngine.Frame();
        AssertNear(lit, At(0.5f, 0), 3);
        // A single-sided object with its back to the sun only casts a shadow in the mode TwoSided.
        blocker.GetComponent<MeshFilter>()!.mesh = StandardMeshes.quad;
        blocker.transform.eulerAngles = new Vector3(0, 180, 0);
        foreach ((ShadowCastingMode mode, Color32 expected) in ((ShadowCastingMode, Color32)[])
            [(ShadowCastingMode.On, lit), (ShadowCastingMode.TwoSided, Color.black)])
        {
            blocker.shadowCastingMode = mode;
            TestEngine.Frame();
            AssertNear(expected, At(0.5f, 0), 3);
        }
    });

    /// <summary>
    /// The sun shines straight down, at a right angle to the direction in which the sprite faces.
    /// Full brightness is expected nevertheless, and it must not change when the sprite turns in
    /// its plane.
    /// </summary>
    [Fact]
    public void Rotated_sprites_and_meshes_with_zero_normals_are_lit_evenly() => TestEngine.Run(() =>
    {
        AddCamera();
        var sky = new SceneObject("sky").AddComponent<Sky>()!;
        sky.skyLight = sky.groundLight = Color.black;
        var sun = new SceneObject("sun").AddComponent<Light>()!;
        (sun.color, sun.intensity, sun.transform.forward) = (Color.white, 1, Vector3.down);
        SpriteRenderer wheel = new SceneObject("wheel").AddComponent<SpriteRenderer>()!;
        wheel.sprite = Sprite.Create(Texture2D.white, new Rect(0, 0, 4, 4), new Vector2(0.5f, 0.5f), 4);
        wheel.sharedMaterial = new Material(Shader.Find("Engine/LitTransparent")) { color = RED };
        foreach (float angle in (float[])[0, 120])
        {
            wheel.transform.eulerAngles = new Vector3(0, 0, angle);
            TestEngine.Frame();
            AssertNear(RED, At(0, 0));
        }
        wheel.enabled = false;
        Mesh leaf = AddCube(Vector3.zero, wheel.sharedMaterial).GetComponent<MeshFilter>()!.TakeOwnMesh()!;
        // A new array holds zero vectors. Normalising one divides by zero, and the resulting NaN
        // could spoil the colour if the shader didn't handle this case.
        leaf.SetNormals(new Vector3[leaf.vertexCount]); // as for a leaf whose sides share their vertices, so that their normals cancel out
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
    });

    /// <summary>
    /// A scale of zero makes the object's matrix impossible to invert, so normals can't be derived
    /// from an inverse. The cube then is a flat card that still needs usable normals.
    /// </summary>
    [Fact]
    public void Objects_with_a_scale_of_zero_along_one_axis_are_lit_normally() => TestEngine.Run(() =>
    {
        AddCamera();
        var sky = new SceneObject("sky").AddComponent<Sky>()!;
        sky.skyLight = sky.groundLight = Color.white;
        Transform card = AddCube(Vector3.zero, new Material(Shader.Find("Engine/Lit")) { color = RED }).transform;
        // The constructor with two arguments leaves z at zero, so the first two cards are flat
        // along z, the second one also mirrored. The third is flat along y and gets turned by 90
        // degrees to face the camera.
        foreach ((Vector3 scale, float angle) in ((Vector3, float)[])[(new(1, 1), 0), (new(-1, 1), 0), (new(1, 0, 1), -90)])
        {
            (card.localScale, card.eulerAngles) = (scale, new Vector3(angle, 0, 0));
            TestEngine.Frame();
            AssertNear(RED, At(0, 0));
        }
        // The view is two units high, so a pixel measures 2 / HEIGHT and half a pixel is 1 /
        // HEIGHT. The card without width is placed exactly on this centre, where a line would be
        // most likely to leave a trace.
        float x = 1f / TestEngine.HEIGHT; // the centre of a pixel
        // A card without width, like an empty progress bar, must be invisible.
        (card.localScale, card.eulerAngles, card.position) = (new Vector3(0, 1, 1), default, new Vector3(x, 0, 0));
        TestEngine.Frame();
        AssertNear(SKY, At(x, 0));
    });

    /// <summary>
    /// The ground is about 0.95 below the camera. With a field of view of 90 degrees, a point at
    /// -0.1 on the screen is therefore about 9.5 units away.
    /// </summary>
    [Fact]
    public void Shadows_are_visible_from_within_the_scene() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        (camera.orthographic, camera.fieldOfView, camera.transform.position) = (false, 90, Vector3.up);
        Sky sky = new SceneObject("sky").AddComponent<Sky>()!;
        sky.skyLight = sky.groundLight = Color.black;
        Light sun = new SceneObject("sun").AddComponent<Light>()!;
        (sun.color, sun.intensity, sun.transform.forward) = (Color.white, 1, new Vector3(1, -1, 0));
        var white = new Material(Shader.Find("Engine/Lit"));
        AddCube(Vector3.zero, white).transform.localScale = new Vector3(100, 0.1f, 100);
        // The box covers x from -6 to -2 and z from 8 to 12, and its top is at y = 4. As the light
        // falls at 45 degrees, the shadow reaches to about x = 2. The tested points lie at about x
        // = 0, in the shadow, and x = 4.75, in the light.
        AddCube(new Vector3(-4, 2, 10), white, 4);
        TestEngine.Frame();
        AssertNear(Color.black, At(0, -0.1f), 3);
        AssertNear(LinearLight.ToScreen(new Color(0.7071f, 0.7071f, 0.7071f)), At(0.5f, -0.1f), 3);
        foreach (float distance in (float[])[float.PositiveInfinity, 10.5f]) // the second shadow distance ends just behind the tested point
        {
            RenderPipeline.asset.shadowDistance = distance;
            TestEngine.Frame();
            AssertNear(Color.black, At(0, -0.1f), 3);
        }
    });

    /// <summary>
    /// The weight blends between the plain picture and the settings of the volume. An exposure of 0
    /// turns everything black at full weight, so at half weight the brightness has to lie in
    /// between.
    /// </summary>
    [Fact]
    public void Post_processing_follows_the_weight_of_volumes() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        camera.data.renderPostProcessing = true;
        Volume volume = new SceneObject("volume").AddComponent<Volume>()!;
        volume.settings.exposure = 0;
        volume.weight = 0;
        TestEngine.Frame();
        Color32 plain = At(0, 0);
        // The background needs enough blue that the range tested next, from 1 to 10 below this
        // value, isn't empty.
        Assert.InRange(plain.b, 40, 120);
        volume.weight = 0.5f;
        TestEngine.Frame();
        Assert.InRange(At(0, 0).b, 1, plain.b - 10);
        volume.weight = 1;
        TestEngine.Frame();
        AssertNear(Color.black, At(0, 0));
        (volume.settings.exposure, volume.settings.vignette) = (1, 8);
        TestEngine.Frame();
        AssertNear(Color.black, At(0.95f, 0.95f));
        volume.settings.exposure = 0;

        // An overlay camera without post-processing draws its objects on top, unchanged.
        Camera overlay = AddCamera("overlay");
        overlay.data.renderType = CameraRenderType.Overlay;
        camera.data.cameraStack!.Add(overlay);
        // The base camera draws no objects any more, so the red cube can only come from the
        // overlay camera. The black beside it shows that the exposure still applies to the base
        // picture.
        camera.cullingMask = 0;
        AddCube(Vector3.zero, Unlit(RED));
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
        AssertNear(Color.black, At(0.8f, 0));
    });

    [Fact]
    public void Decals_are_drawn_on_their_rendering_layers() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        var sky = new SceneObject("sky").AddComponent<Sky>()!;
        (sky.skyLight, sky.groundLight) = (Color.white, Color.white);
        AddCube(new Vector3(-0.5f, 0, 0), Unlit(RED), 0.8f);
        // This cube is only on rendering layer 31, which the decal's initial mask doesn't contain,
        // so it has to stay red.
        AddCube(new Vector3(0.5f, 0, 0), Unlit(RED), 0.8f).renderingLayerMask = 1u << 31;
        var decal = (DecalProjector)new SceneObject("decal").AddComponent(typeof(DecalProjector))!;
        decal.material = new Material(Shader.Find("Engine/Decal")) { color = GREEN };
        // The box is 0.4 high and so reaches to y = 0.2. The point at 0.3 on the same cube lies
        // outside it.
        decal.size = new Vector3(4, 0.4f, 4);
        decal.pivot = Vector3.zero;
        TestEngine.Frame();
        AssertNear(GREEN, At(-0.5f, 0));
        AssertNear(RED, At(-0.5f, 0.3f));
        AssertNear(RED, At(0.5f, 0));
        // The cubes leave a gap from -0.1 to 0.1. The decal's box extends across it, but there is
        // no surface to paint, so the sky remains.
        AssertNear(SKY, At(0, 0));
        // The shift is evaluated before the bitwise or, so the mask contains layers 31 and 0 and
        // thus both cubes.
        decal.renderingLayerMask = 1u << 31 | 1;
        // With equal angles there is no range in which the decal fades, so the calculation of the
        // fade has to cope with a width of zero.
        decal.endAngleFade = decal.startAngleFade = 90;
        TestEngine.Frame();
        AssertNear(GREEN, At(0.5f, 0));
        decal.transform.eulerAngles = new Vector3(0, 180, 0); // now the decal faces the backs of the cubes
        TestEngine.Frame();
        AssertNear(RED, At(0.5f, 0));
        decal.transform.eulerAngles = Vector3.zero;
        decal.size = new Vector3(4, 0.4f, 40); // now the decal's box contains the camera, whose view is mirrored
        camera.worldToCameraMatrix = Matrix4x4.Scale(new Vector3(-1, 1, 1)) * camera.worldToCameraMatrix;
        // The mirrored view now shows the left cube at x = 0.5. Since the camera is inside the
        // box, drawing only the box's outer faces wouldn't produce any pixels.
        TestEngine.Frame();
        AssertNear(GREEN, At(0.5f, 0));
    });

    [Fact]
    public void Orthographic_cameras_show_decals_on_walls_close_to_them() => TestEngine.Run(() =>
    {
        AddCamera();
        var sky = new SceneObject("sky").AddComponent<Sky>()!;
        (sky.skyLight, sky.groundLight) = (Color.white, Color.white);
        // The rotation shows two faces that meet at about x = 0.67. The point at 0.5 is on one of
        // them, and the point at 0.77 on the other, which is turned 60 degrees away from the
        // camera.
        AddCube(new Vector3(0.6f, 0, -9.2f), Unlit(RED), 0.4f).transform.eulerAngles = new Vector3(0, 30, 0);
        var decal = new SceneObject("decal").AddComponent<DecalProjector>()!;
        decal.material = new Material(Shader.Find("Engine/Decal")) { color = GREEN };
        decal.size = new Vector3(4, 4, 40);
        decal.endAngleFade = decal.startAngleFade = 90;
        TestEngine.Frame();
        AssertNear(GREEN, At(0.5f, 0));
        AssertNear(GREEN, At(0.77f, 0));
    });

    /// <summary>
    /// Fog has to use the depth along the view, not the straight distance to the camera's position.
    /// At a depth of 9.8, a point at x = 0.9 would be about 9.84 away in a straight line and
    /// already beyond the end of the fog at 9.82.
    /// </summary>
    [Fact]
    public void Fog_is_equally_dense_across_the_frame_of_an_orthographic_camera() => TestEngine.Run(() =>
    {
        AddCamera();
        var sky = new SceneObject("sky").AddComponent<Sky>()!;
        (sky.skyLight, sky.groundLight, sky.fog, sky.fogStart, sky.fogEnd) = (Color.white, Color.white, GREEN, 9.81f, 9.82f);
        AddCube(Vector3.zero, new Material(Shader.Find("Engine/Lit")) { color = RED }).transform.localScale = new Vector3(4, 0.4f, 0.4f);
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
        AssertNear(RED, At(0.9f, 0));
        // Start and end coincide, so the fog has no range to interpolate over. Everything behind
        // this depth must still be fogged completely.
        sky.fogEnd = sky.fogStart = 9;
        TestEngine.Frame();
        AssertNear(GREEN, At(0.9f, 0));
    });

    /// <summary>
    /// From 9,000 units away, perspective is almost parallel, so both kinds of camera have to give
    /// nearly the same picture. This covers reflections, shadows, fog, decals and the sorting of
    /// transparent objects together.
    /// </summary>
    [Fact]
    public void Orthographic_cameras_show_the_same_as_a_perspective_one_from_far_away() => TestEngine.Run(() =>
    {
        const float SIZE = 5, FAR = 9_000; // the engine limits the shadow distance to 10,000
        // The field of view is chosen so that half the height of the view at the distance FAR is
        // SIZE, as for the orthographic camera.
        Camera camera = AddCamera();
        (camera.orthographicSize, camera.fieldOfView) = (SIZE, 2 * MathF.Atan(SIZE / FAR) * Maths.RAD_TO_DEG);
        camera.transform.eulerAngles = new Vector3(30, 45, 0);
        var sky = new SceneObject("sky").AddComponent<Sky>()!;
        (sky.skyLight, sky.groundLight, sky.fog) = (new Color(0.4f, 0.4f, 0.5f), Color.black, SKY);
        new SceneObject("sun", typeof(Light)).transform.forward = new Vector3(1, -1, 0.3f);
        Material glossy = new(Shader.Find("Engine/Lit")) { color = GREEN }, poster = new(Shader.Find("Engine/Decal")) { color = RED };
        glossy.SetFloat("_Shine", 0.5f);
        glossy.SetFloat("_Sharpness", 5);
        Material[] glass = [new(StandardMaterials.tinted) { color = RED }, new(StandardMaterials.tinted) { color = BLUE }];
        AddCube(new Vector3(0, -0.5f, 0), glossy).transform.localScale = new Vector3(40, 1, 40);
        for (int x = -12; x <= 12; x += 3)
            for (int z = -12; z <= 12; z += 3)
            {
                AddCube(new Vector3(x, 0.5f, z), glossy);
                // The two panes are 0.8 wide but only 0.5 apart on each axis, so they overlap and
                // a wrong drawing order would change the mixed colour.
                for (int i = 0; i < 2; i++)
                    AddCube(new Vector3(x - 1.5f + i * 0.5f, 0.4f, z - 1.5f + i * 0.5f), glass[i], 0.8f).shadowCastingMode = ShadowCastingMode.Off;
                // The draw distance is twice FAR, so that the decals aren't left out of the
                // picture taken from far away.
                DecalProjector decal = new SceneObject("decal").AddComponent<DecalProjector>();
                (decal.material, decal.drawDistance, decal.size) = (poster, FAR * 2, new Vector3(0.6f, 0.6f, 1));
                (decal.startAngleFade, decal.endAngleFade) = (60, 90);
                decal.transform.position = new Vector3(x, 0.5f, z - 1);
            }

        // This has to come first, because IsAround compares with the picture stored here.
        Color32[] expected = Look(FAR);
        foreach (float distance in (float[])[40, 0]) // at 0 the camera is in the midst of the objects
        {
            Color32[] pixels = Look(distance);
            int different = 0;
            // The first and last row, and one more pixel at each end, are left out, so that the
            // neighbours read by IsAround stay within the array.
            for (int i = TestEngine.WIDTH + 1; i < pixels.Length - TestEngine.WIDTH - 1; i++)
                if (!IsAround(i, pixels[i])) different++;
            // A few pixels may differ by more than the tolerance, as the perspective is only
            // nearly parallel.
            Assert.InRange(different, 0, 200);
        }

        // Renders the scene from the given distance, in perspective only at FAR. The clipping
        // planes, the fog and the shadow distance move along with the camera, so the objects get
        // the same fog and shadows each time. At a distance of 0, the near plane is at -60 and
        // includes objects behind the camera.
        Color32[] Look(float distance)
        {
            camera.orthographic = distance < FAR;
            camera.transform.position = camera.transform.forward * -distance;
            (camera.nearClipPlane, camera.farClipPlane) = (distance - 60, distance + 60);
            (sky.fogStart, sky.fogEnd, RenderPipeline.asset.shadowDistance) = (distance, distance + 12, distance + 9);
            TestEngine.Frame();
            var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
            GraphicsDevice.screen.colors[0].Read<Color32>(pixels);
            return pixels;
        }

        // Returns whether the expected image has a similar colour at this pixel or next to it, because edges may differ by one pixel.
        bool IsAround(int index, Color32 color)
        {
            for (int y = -TestEngine.WIDTH; y <= TestEngine.WIDTH; y += TestEngine.WIDTH)
                for (int x = -1; x <= 1; x++)
                {
                    Color32 other = expected[index + y + x];
                    // The differences of the three channels are added up, so a pixel counts as
                    // similar if together they stay below 20.
                    if (Math.Abs(color.r - other.r) + Math.Abs(color.g - other.g) + Math.Abs(color.b - other.b) < 20) return true;
                }
            return false;
        }
    });

    [Fact]
    public void The_newest_decal_is_drawn_on_top() => TestEngine.Run(() =>
    {
        AddCamera();
        AddCube(Vector3.forward, Unlit(RED));
        var sky = new SceneObject("sky").AddComponent<Sky>()!;
        (sky.skyLight, sky.groundLight) = (Color.white, Color.white);
        Material green = new(Shader.Find("Engine/Decal")) { color = GREEN }, blue = new(Shader.Find("Engine/Decal")) { color = BLUE };
        // The third decal has the same material as the first. Grouping decals by material would
        // draw it together with the first one, below the blue decal.
        foreach (Material paint in (Material[])[green, blue, green])
        {
            new SceneObject("decal").AddComponent<DecalProjector>()!.material = paint;
            TestEngine.Frame();
            AssertNear(paint.color, At(0, 0));
        }
    });

    /// <summary>
    /// The scale of 0.5 limits u to the left half of the texture, so both sides of the decal are
    /// green. The bias then shifts this range to 0.5 to 1, the blue half.
    /// </summary>
    [Fact]
    public void A_decal_can_show_a_part_of_its_texture() => TestEngine.Run(() =>
    {
        AddCamera();
        AddCube(Vector3.forward, Unlit(RED));
        var sky = new SceneObject("sky").AddComponent<Sky>()!;
        (sky.skyLight, sky.groundLight) = (Color.white, Color.white);
        var texture = new Texture2D(2, 1) { filter = GpuFilter.Point };
        texture.SetPixels<Color32>([GREEN, BLUE]);
        var decal = new SceneObject("decal").AddComponent<DecalProjector>()!;
        decal.material = new Material(Shader.Find("Engine/Decal")) { mainTexture = texture };
        decal.uvScale = new Vector2(0.5f, 1);
        TestEngine.Frame();
        foreach (float x in (float[])[-0.3f, 0.3f]) AssertNear(GREEN, At(x, 0));
        decal.uvBias = new Vector2(0.5f, 0);
        TestEngine.Frame();
        foreach (float x in (float[])[-0.3f, 0.3f]) AssertNear(BLUE, At(x, 0));
    });

    /// <summary>
    /// The shader leaves a 1 in the stencil buffer where the cube is drawn. Such marks must not
    /// keep the decal from being painted there.
    /// </summary>
    [Theory]
    [InlineData("always reference 1 pass replace")]
    [InlineData("notequal reference 1 pass replace blend alpha write off")]
    public void Decals_are_drawn_on_objects_whose_shaders_write_stencil_marks(string stencil) => TestEngine.Run(() =>
    {
        AddCamera();
        AddCube(new Vector3(0, 0, 2), Unlit(GREEN), 2);
        AddCube(Vector3.zero, new Material(new Shader("mark.glsl", $"""
            #shader Test/Mark
            #queue 2100
            #pass Forward stencil {stencil}
            #include UnlitSurface
            """)));
        var sky = new SceneObject("sky").AddComponent<Sky>()!;
        (sky.skyLight, sky.groundLight) = (Color.white, Color.white);
        var decal = (DecalProjector)new SceneObject("decal").AddComponent(typeof(DecalProjector))!;
        decal.material = new Material(Shader.Find("Engine/Decal")) { color = BLUE };
        decal.size = new Vector3(1, 1, 10);
        TestEngine.Frame();
        AssertNear(BLUE, At(0, 0));
    });

    /// <summary>
    /// The first pass marks the cube, and the second draws an enlarged cube only where there is no
    /// mark. One variant tests for a value other than 1 and the other for exactly 0, so drawing
    /// decals must not leave other values in the stencil buffer.
    /// </summary>
    [Theory]
    [InlineData("notequal reference 1")]
    [InlineData("equal reference 0")]
    public void Stencil_outlines_still_work_in_a_scene_with_decals(string test) => TestEngine.Run(() =>
    {
        AddCamera();
        AddCube(new Vector3(0, 0, 2), Unlit(GREEN), 2);
        // With two dollar signs, only double braces insert a value, so the single braces of the
        // shader code can stay as they are.
        AddCube(Vector3.zero, new Material(new Shader("rim.glsl", $$"""
            #shader Test/Rim
            #queue 2100
            #pass Inside stencil always reference 1 pass replace
            #pass Rim stencil {{test}}
            #include Common
            #ifdef VERTEX
            #ifdef Rim
            const float size = 1.4;
            #else
            const float size = 1.0;
            #endif
            void main() { gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition * size, 1)); }
            #else
            out vec4 color;
            void main() { color = vec4(1, 0, 0, 1); }
            #endif
            """)));
        var decal = (DecalProjector)new SceneObject("decal").AddComponent(typeof(DecalProjector))!;
        decal.material = new Material(Shader.Find("Engine/Decal"));
        decal.size = new Vector3(0.1f, 0.1f, 10);
        TestEngine.Frame();
        // The cube ends at 0.5 and the enlarged one at 0.7, so this point is on the rim, in front
        // of the green wall.
        AssertNear(Color.red, At(0.6f, 0));
    });

    [Fact]
    public void Stencil_windows_still_work_in_a_scene_with_decals() => TestEngine.Run(() =>
    {
        AddCamera();
        // Both materials share this shader. The names in brackets take the stencil test and
        // operation from material properties, so one material can write the mark and the other can
        // test for it.
        var shader = new Shader("room.glsl", """
            #shader Test/Room
            #pass Forward write off stencil [_Test] reference 1 pass [_Operation]
            #include UnlitSurface
            """);
        // The lower queue makes the window draw before the room, whose test depends on the marks
        // left by the window.
        var window = new Material(shader) { renderQueue = 1900 };
        window.SetFloat("_Operation", 2);
        AddCube(Vector3.zero, window);
        AddCube(new Vector3(0, 0, 2), Unlit(GREEN), 2); // a green wall, in which the stencil window shows a red room
        var room = new Material(shader) { renderQueue = 2100, color = RED };
        room.SetFloat("_Test", 3);
        AddCube(Vector3.zero, room, 1.8f);
        var decal = (DecalProjector)new SceneObject("decal").AddComponent(typeof(DecalProjector))!;
        decal.material = new Material(Shader.Find("Engine/Decal"));
        decal.size = new Vector3(0.1f, 0.1f, 10);
        TestEngine.Frame();
        // The window ends at 0.5 and the room at 0.9. At 0.3 both overlap and the room shows. At
        // 0.7 the mark is missing, so the wall has to remain.
        AssertNear(RED, At(0.3f, 0));
        AssertNear(GREEN, At(0.7f, 0));
    });

    [Fact]
    public void Sprites_keep_their_borders_at_any_size() => TestEngine.Run(() =>
    {
        AddCamera();
        // A red border of one texel around one green texel.
        var texture = new Texture2D(3, 3) { filter = GpuFilter.Point };
        texture.GetPixels<Color32>().Fill(RED);
        // Index 4 is the middle of the nine texels. The span gives direct access to the pixels, so
        // writing to it changes the texture.
        texture.GetPixels<Color32>()[4] = GREEN;
        SpriteRenderer sprite = new SceneObject("sprite").AddComponent<SpriteRenderer>()!;
        // At 10 pixels per unit, the sprite is 0.3 units wide. Green covers the middle up to 0.05,
        // and the border of one texel ends at 0.15.
        sprite.sprite = Sprite.Create(texture, new Rect(0, 0, 3, 3), new Vector2(0.5f, 0.5f), 10, Vector4.one);
        TestEngine.Frame();
        AssertNear(GREEN, At(0, 0));
        AssertNear(RED, At(0.1f, 0));
        AssertNear(SKY, At(0.2f, 0));
        (sprite.drawMode, sprite.size) = (SpriteDrawMode.Sliced, new Vector2(1, 1));
        TestEngine.Frame();
        // The borders keep their width of 0.1, so green now reaches to 0.4. If the whole sprite
        // were stretched evenly, the middle would already end at about 0.17.
        AssertNear(GREEN, At(0.35f, 0.35f));
        AssertNear(RED, At(0.45f, 0));
        sprite.color = Color.black;
        TestEngine.Frame();
        AssertNear(Color.black, At(0, 0));
    });

    /// <summary>
    /// The pivot is at the lower edge, so the sprite, one unit high, normally reaches from y = 0 to
    /// 1. Flipped, it reaches from 0 to -1, and the red texel stays next to the pivot.
    /// </summary>
    [Fact]
    public void Sprites_are_flipped_about_their_pivot() => TestEngine.Run(() =>
    {
        AddCamera();
        var texture = new Texture2D(1, 2) { filter = GpuFilter.Point };
        texture.SetPixels<Color32>([RED, GREEN]);
        SpriteRenderer sprite = new SceneObject("sprite").AddComponent<SpriteRenderer>()!;
        sprite.sprite = Sprite.Create(texture, new Rect(0, 0, 1, 2), new Vector2(0.5f, 0), 2);
        sprite.flipY = true;
        TestEngine.Frame();
        AssertNear(RED, At(0, -0.25f));
        AssertNear(GREEN, At(0, -0.75f));
    });

    [Fact]
    public void Normal_maps_get_tangents_on_a_mesh_that_has_none() => TestEngine.Run(() =>
    {
        AddCamera();
        // The shader shows the tangent as a colour. Pure red requires the tangent to point along
        // x, the direction in which the quads' texture coordinates increase, and the unassigned
        // bump texture to supply a z of 1.
        MeshFilter wall = AddCube(Vector3.zero, new Material(new Shader("rough.glsl", """
            #shader Test/Rough
            #property _Bumps texture bump
            #include Common
            #ifdef VERTEX
            out vec4 along;
            void main() { along = vertexTangent; gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
            #else
            uniform sampler2D _Bumps;
            in vec4 along;
            out vec4 color;
            void main() { color = vec4(along.x * texture(_Bumps, vec2(0)).z, along.yz, 1); }
            #endif
            """))).GetComponent<MeshFilter>()!;
        var stones = new QuadMesh("stones", facesUp: true);
        for (int count = 1; count < 3; count++) // the second time, the mesh has to grow
        {
            Show(count);
            // This is the centre of the last quad, so the second pass checks the one that was
            // added when the mesh grew.
            AssertNear(new Color32(255, 0, 0, 255), At(count - 0.5f, 0.5f));
        }
        Assert.Equal(0, Memory.Garbage(() => Show(2))); // the map rebuilds such meshes whenever the view moves
        stones.Destroy();

        // Rebuilds the mesh with a row of unit squares along x, assigns it and renders it.
        void Show(int count)
        {
            stones.Begin();
            for (int i = 0; i < count; i++)
                stones.AddQuad(new(i, 0, 0), new(i, 1, 0), new(i + 1, 1, 0), new(i + 1, 0, 0), Vector2.zero, Vector2.one, Color.white);
            wall.mesh = stones.End();
            TestEngine.Frame();
        }
    });

    [Fact]
    public void Cut_out_textures_keep_their_coverage_from_far_away() => TestEngine.Run(() =>
    {
        AddCamera();
        var leaves = new Texture2D(64, 64, hasLevels: true);
        Span<Color32> pixels = leaves.GetPixels<Color32>();
        // Two of five texels are opaque, so the smaller levels average to an alpha of about 0.4.
        // Comparing this with a higher fixed threshold would cut the whole surface away.
        for (int i = 0; i < pixels.Length; i++) pixels[i] = i % 5 < 2 ? Color.white : Color.clear;
        Material crown = new(Shader.Find("Engine/Lit")) { color = Color.black, mainTexture = leaves };
        // The base colour is black, so the red can only come from the glow and doesn't depend on
        // any light.
        crown.SetColor("_Glow", RED);
        crown.EnableKeyword("_HOLES_ON");
        AddCube(Vector3.zero, crown, 0.1f);
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
    });

    [Fact]
    public void Skinned_meshes_follow_their_bones() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        SceneObject foot = new("foot"), head = new("head");
        AddSkin(RED, foot.transform, head.transform);
        // The upper vertices sit at the origin of the second bone, so the upper edge of the square
        // moves to y = 0.6. That is why 0.5 is inside and 0.7 outside.
        head.transform.position = new Vector3(0, 0.6f, 0);
        TestEngine.Frame();
        AssertNear(RED, At(0, 0.5f));
        AssertNear(SKY, At(0, 0.7f));
        head.transform.position = new Vector3(0, 0.1f, 0);
        TestEngine.Frame();
        AssertNear(SKY, At(0, 0.5f));
        head.transform.position = new Vector3(0, 0.6f, 0);
        // A direct call has to use the current bones as well, not the ones from the last complete
        // frame.
        camera.Render();
        AssertNear(RED, At(0, 0.5f));
        // Mirroring both bones reverses the winding, though the renderer's own object isn't
        // mirrored. The square must not be culled.
        foot.transform.localScale = head.transform.localScale = new Vector3(-1, 1, 1);
        TestEngine.Frame();
        AssertNear(RED, At(0, 0.5f));
    });

    /// <summary>
    /// The upper vertices always refer to bone 1. It is missing from the array in the first case,
    /// null in the second, and lacks its matrix as well in the third. If those vertices collapsed
    /// to the origin, the square would end at y = 0 and the point at 0.07 would show the sky.
    /// </summary>
    [Theory]
    [InlineData(1, 2)]
    [InlineData(2, 2)]
    [InlineData(1, 1)]
    public void Vertices_of_a_missing_bone_stay_where_the_mesh_has_them(int boneCount, int matrixCount) => TestEngine.Run(() =>
    {
        AddCamera();
        var bones = new Transform[boneCount];
        bones[0] = new SceneObject("foot").transform;
        Mesh mesh = AddSkin(RED, bones).sharedMesh!;
        mesh.toBones = mesh.toBones[..matrixCount];
        TestEngine.Frame();
        AssertNear(RED, At(0, 0.07f));
    });

    [Fact]
    public void A_skinned_mesh_is_drawn_as_long_as_any_part_is_in_view() => TestEngine.Run(() =>
    {
        AddCamera();
        // The figure is one unit tall. Its root bone is in its centre and rotated by 90 degrees. The second bone stretches the neck.
        var mesh = new Mesh { vertices = [new(-0.1f, 0, 0), new(-0.1f, 1, 0), new(0.1f, 1, 0), new(0.1f, 0, 0)] };
        mesh.SetIndices([0, 1, 2, 3], MeshTopology.Quads);
        mesh.boneWeights = [new() { weight0 = 1 }, new() { bone0 = 1, weight0 = 1 }, new() { bone0 = 1, weight0 = 1 }, new() { weight0 = 1 }];
        Transform hips = new SceneObject("hips").transform, neck = new SceneObject("neck").transform;
        hips.SetPositionAndRotation(new Vector3(0, 0.5f, 0), Quaternion.Euler(90, 0, 0));
        // The matrices have to be taken now, while the bones are in the pose that fits the
        // vertices, and before they are moved below.
        mesh.toBones = [hips.worldToLocalMatrix, neck.worldToLocalMatrix];
        SkinnedMeshRenderer figure = new SceneObject("figure").AddComponent<SkinnedMeshRenderer>();
        (figure.sharedMesh, figure.bones, figure.rootBone, figure.sharedMaterial) = (mesh, [hips, neck], hips, Unlit(RED));
        (hips.position, neck.position) = (new Vector3(0, -3, 0), new Vector3(0, -1.7f, 0));
        // The lower vertices are now at y = -3.5, and the upper ones at 1 - 1.7 = -0.7, just
        // inside the view. Bounds that only followed the root bone would end at about -2.5, and
        // the figure would be culled wrongly.
        TestEngine.Frame();
        AssertNear(RED, At(0, -0.8f));
        // Bounds that were set explicitly are used even if the mesh has no bone weights.
        (mesh.boneWeights, figure.localBounds) = ([], new Bounds(Vector3.up, Vector3.one * 9));
        // The figure's own object was never moved, while its root bone is rotated and lies at y =
        // -3. Equal bounds show that the root bone doesn't shift them here.
        Assert.Equal(figure.localBounds, figure.bounds);
    });

    [Fact]
    public void Any_number_of_bones_can_be_drawn_in_a_frame() => TestEngine.Run(() =>
    {
        // The bones of all meshes together don't fit into the buffer on the graphics card.
        const int SKINS = 150;
        AddCamera();
        // With a second camera, the 150 * 256 = 38,400 bones have to be available for two views in
        // the same frame.
        AddCamera();
        for (int i = 0; i < SKINS; i++)
        {
            Transform bone = new SceneObject("bone").transform;
            // The first and the last skin get places and colours of their own, so the test notices
            // if refilling the buffer overwrites bones that are still needed or drops the last
            // ones.
            bone.position = new Vector3(i == 0 ? -0.5f : i == SKINS - 1 ? 0.5f : 0, 0, 0);
            // 256 bones make the last index 255, the highest one that fits into the byte used by
            // AddSkin.
            var bones = new Transform[256];
            Array.Fill(bones, bone);
            AddSkin(i == 0 ? RED : i == SKINS - 1 ? GREEN : BLUE, bones);
        }
        TestEngine.Frame();
        AssertNear(RED, At(-0.5f, -0.05f));
        AssertNear(BLUE, At(0, -0.05f));
        AssertNear(GREEN, At(0.5f, -0.05f));
    });

    /// <summary>Adds a small square. Its lower vertices follow the first bone, and the upper ones the last bone.</summary>
    static SkinnedMeshRenderer AddSkin(Color color, params Transform[] bones)
    {
        byte last = (byte)Math.Max(bones.Length - 1, 1); // if there is only one bone, this refers to a missing second one
        var mesh = new Mesh();
        mesh.SetVertices([new(-0.1f, -0.1f, 0), new(-0.1f, 0.1f, 0), new(0.1f, 0.1f, 0), new(0.1f, -0.1f, 0)]);
        mesh.SetIndices([0, 1, 2, 3], MeshTopology.Quads);
        mesh.SetBoneWeights(
            [new() { weight0 = 1 }, new() { bone0 = last, weight0 = 1 }, new() { bone0 = last, weight0 = 1 }, new() { weight0 = 1 }]);
        // The second matrix moves the upper vertices from y = 0.1 to the origin of their bone, so
        // the position of that bone is the position of the upper edge.
        mesh.toBones = [Matrix4x4.identity, Matrix4x4.Translate(new Vector3(0, -0.1f, 0))];
        SkinnedMeshRenderer skin = new SceneObject("skin").AddComponent<SkinnedMeshRenderer>();
        (skin.sharedMesh, skin.bones, skin.sharedMaterial) = (mesh, bones, Unlit(color));
        // These bounds reach 4.5 units in each direction, so moving the bones in a test doesn't
        // get the skin culled.
        skin.localBounds = new Bounds(Vector3.zero, Vector3.one * 9);
        return skin;
    }
}

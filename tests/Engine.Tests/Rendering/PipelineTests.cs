/*
 * Draws small scenes through the whole render pipeline and checks the resulting pixels, notes or
 * log lines. Most tests have the same course: set up cameras and objects inside TestEngine.Run,
 * request draws or register callbacks and features, call TestEngine.Frame, then read colours with
 * At. The nested passes and features are minimal ones that log, fail, draw a layer or borrow a
 * texture. Requests made with Graphics.DrawMesh and DrawMeshes count for the next frame, so they
 * must come before the call of Frame that should show them.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine.Rendering.Universal;
using Engine.UI;
using Xunit;
using static Engine.Tests.TestScene;

namespace Engine.Tests;

/// <summary>Tests what other systems add to the render pipeline: callbacks, features, passes and meshes.</summary>
public class PipelineTests
{
    sealed class LoggedPass(string name, int number, List<string> notes) : RenderPass
    {
        public override void Execute(RenderContext context) => notes.Add($"{context.camera.name} {name}");
        /// <summary>
        /// Sets the place in the frame and returns the pass, so that it can be created and added in
        /// one expression.
        /// </summary>
        public LoggedPass At() { renderPassEvent = number; return this; }
    }

    sealed class LoggingFeature(List<string> notes) : RenderFeature
    {
        public override void AddPasses(RenderContext context)
        {
            notes.Add($"{context.camera.name} of {context.baseCamera.name} asks");
            // The late pass is added before the early one, so the right order of the notes proves
            // that passes are sorted by their event. The second camera adds another pass at 500,
            // which shows that equal events keep the order in which they were added.
            context.AddPass(new LoggedPass("late", 500, notes).At());
            context.AddPass(new LoggedPass("early", 150, notes).At());
            if (context.camera.name == "second") context.AddPass(new LoggedPass("also late", 500, notes).At());
        }
    }

    [Fact]
    public void Callbacks_features_and_passes_run_in_order() => TestEngine.Run(() =>
    {
        var notes = new List<string>();
        // This camera is created first but has the greater depth, so it must be drawn last.
        AddCamera("second").depth = 1;
        Camera first = AddCamera("first"), overlay = AddCamera("overlay");
        overlay.data.renderType = CameraRenderType.Overlay;
        // The overlay is drawn as part of the first camera's stack, directly after it and before
        // the second camera. Its context names the first camera as the base camera.
        first.data.cameraStack!.Add(overlay);
        RenderPipeline.frameBeginning.Add(_ => notes.Add("frame"));
        RenderPipeline.cameraBeginning.Add(camera => notes.Add($"{camera.name} begins"));
        RenderPipeline.features.Add(new LoggingFeature(notes));
        TestEngine.Frame();
        Assert.Equal(
            ["frame",
                "first begins", "first of first asks", "first early", "first late",
                "overlay begins", "overlay of first asks", "overlay early", "overlay late",
                "second begins", "second of second asks", "second early", "second late", "second also late"],
            notes);
    });

    [Fact]
    public void A_listener_that_removes_itself_does_not_skip_the_next_one() => TestEngine.Run(() =>
    {
        var notes = new List<string>();
        void Once(int frame)
        {
            notes.Add("once");
            // The method is converted to a new delegate here, which still equals the added one
            // because target and method are the same. The removal happens while the listeners are
            // being called.
            RenderPipeline.frameBeginning.Remove(Once);
        }
        RenderPipeline.frameBeginning.Add(Once);
        RenderPipeline.frameBeginning.Add(_ => notes.Add("always"));
        TestEngine.Frame();
        TestEngine.Frame();
        // If the removal moved the second listener into the place of the first during the call,
        // the first frame would skip it and "always" would appear once instead of twice.
        Assert.Equal(["once", "always", "always"], notes);
    });

    sealed class FailingFeature : RenderFeature
    {
        public override void AddPasses(RenderContext context) => throw new System.InvalidOperationException("no passes today");
    }

    [Fact]
    public void A_frame_is_drawn_even_if_a_feature_fails() => TestEngine.Run(() =>
    {
        AddCamera();
        AddCube(Vector3.zero, Unlit(RED));
        RenderPipeline.features.Add(new FailingFeature());
        using var log = new LogLines();
        // The exception must end up in the log instead of leaving Frame, and the red cube must be
        // drawn all the same.
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
        Assert.Contains(log, line => line.Contains("no passes today"));
    });

    [Fact]
    public void A_camera_that_fails_leaks_no_graphics_resources() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera(), overlay = AddCamera("overlay");
        overlay.data.renderType = CameraRenderType.Overlay;
        camera.data.cameraStack!.Add(overlay);
        RenderPipeline.cameraBeginning.Add(_ => camera.data.cameraStack!.Add(overlay)); // changes the stack while it is drawn, which throws
        using var log = new LogLines();
        // The first frame may create resources that stay alive, so the count is taken after it.
        // Each frame fails again because the callback adds to the stack each time.
        TestEngine.Frame();
        int before = GpuResource.livingCount;
        // Several failing frames make even a single lost resource per frame visible in the count.
        for (int i = 0; i < 5; i++) TestEngine.Frame();
        Assert.Contains(log, line => line.Contains("Collection was modified"));
        Assert.Equal(before, GpuResource.livingCount);
    });

    sealed class LayerPass(int layerMask, Material material) : RenderPass
    {
        public override void Execute(RenderContext context)
        {
            // The target is set first, so that the renderers are drawn into the camera's image
            // whatever target was used before.
            context.SetCameraTarget();
            context.DrawRenderers(layerMask, material);
        }
    }

    sealed class LayerFeature(RenderPass pass) : RenderFeature
    {
        public override void AddPasses(RenderContext context) => context.AddPass(pass);
    }

    [Fact]
    public void A_pass_draws_one_layer_again_with_another_material() => TestEngine.Run(() =>
    {
        AddCamera();
        AddCube(new Vector3(-0.5f, 0, 0), Unlit(RED), 0.5f);
        AddCube(new Vector3(0.5f, 0, 0), Unlit(RED), 0.5f).sceneObject.layer = 3;
        // Both cubes are red by themselves. Green on the right can only come from the pass, and
        // red on the left shows that the mask 1 << 3 keeps out the cube on another layer.
        RenderPipeline.features.Add(new LayerFeature(new LayerPass(1 << 3, Unlit(GREEN))));
        TestEngine.Frame();
        AssertNear(RED, At(-0.5f, 0));
        AssertNear(GREEN, At(0.5f, 0));
    });

    [Fact]
    public void Meshes_requested_for_one_camera_are_only_visible_there() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        var texture = new RenderTexture(8, 8, 24);
        Camera other = AddCamera("other");
        other.targetTexture = texture;
        Material red = Unlit(RED);
        RenderPipeline.cameraBeginning.Add(current =>
        {
            // The mesh is requested anew whenever the other camera begins, and the camera argument
            // restricts it to that one.
            if (current == other) Graphics.DrawMesh(StandardMeshes.cube, Matrix4x4.identity, red, camera: current);
        });
        TestEngine.Frame();
        var pixels = new Color32[64];
        texture.Read<Color32>(pixels);
        // In the 8 by 8 image, 36 is 4 * 8 + 4, a pixel next to the centre, which the cube covers.
        AssertNear(RED, pixels[36]);
        Assert.NotEqual(RED, At(0, 0));
    });

    /// <summary>
    /// Draws small copies of a mesh. _Offset and _CrossFade can differ for each instance, while
    /// _Paint belongs to the whole draw. The offset is added before objectToWorld, so it adds up
    /// with a translation in the matrix. A fade of 0 turns the paint black, which makes a wrong
    /// value visible as a colour.
    /// </summary>
    const string TILES = """
        #shader Test/Tiles
        #pass Forward
        #instance vec4 _Offset
        #instance float _CrossFade
        #property _Paint color 1 1 1 1
        #include Common
        #ifdef VERTEX
        out float fade;
        void main() {
            fade = _CrossFade;
            gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition * 0.2 + _Offset.xyz, 1));
        }
        #else
        uniform vec4 _Paint;
        in float fade;
        out vec4 color;
        void main() { color = _Paint * fade; }
        #endif
        """;

    [Fact]
    public void Each_instance_of_a_draw_has_its_own_values() => TestEngine.Run(() =>
    {
        AddCamera();
        var material = new Material(new Shader("tiles.glsl", TILES));
        material.SetColor("_Paint", RED);
        var block = new PropertyBlock();
        block.SetVectorArray("_Offset", [new(-0.5f, 0, 0, 0), new(0.5f, 0, 0, 0)]);
        block.SetFloatArray("_CrossFade", [1, 0]);
        // Instance 0 is red at (-0.5, 0). Instance 1 takes x from its offset and y from its
        // matrix, so it is at (0.5, 0.5), and its fade of 0 makes it black.
        Graphics.DrawMeshes(StandardMeshes.cube, 0, material, [Matrix4x4.identity, Matrix4x4.Translate(new Vector3(0, 0.5f, 0))], block);
        block.Clear(); // the draw has its own copy of the values
        block.SetColor("_Paint", GREEN);
        block.SetFloat("_CrossFade", 1);
        // The cleared block has no _Offset, so this cube stays where its matrix puts it, at (0,
        // -0.5).
        Graphics.DrawMesh(StandardMeshes.cube, Matrix4x4.Translate(new Vector3(0, -0.5f, 0)), material, properties: block);
        TestEngine.Frame();
        AssertNear(RED, At(-0.5f, 0));
        AssertNear(Color.black, At(0.5f, 0.5f));
        AssertNear(GREEN, At(0, -0.5f));
        // An array of 1024 matrices is too long for one such draw and must be refused, not
        // shortened.
        Assert.Throws<ArgumentException>(() => Graphics.DrawMeshes(StandardMeshes.cube, 0, material, new Matrix4x4[1024]));
    });

    [Fact]
    public void An_instance_looks_like_the_same_mesh_drawn_alone() => TestEngine.Run(() =>
    {
        AddCamera();
        var texture = new Texture2D(2, 1) { filter = GpuFilter.Point };
        texture.SetPixels<Color32>([RED, GREEN]);
        // No property block is given, so the three instance values must be found elsewhere: _Tint
        // in the shader's default, _Haze in the global colour and _MainTex_ST in the texture's
        // scale and offset.
        var material = new Material(new Shader("standard.glsl", """
            #shader Test/Standard
            #property _MainTex texture white
            #property _Tint color 0.5 0.5 0.5 1
            #instance vec4 _MainTex_ST
            #instance vec4 _Tint
            #instance vec4 _Haze
            #include Common
            #ifdef VERTEX
            out vec2 uv;
            out vec4 tint;
            void main() {
                uv = vertexUV.xy * _MainTex_ST.xy + _MainTex_ST.zw;
                tint = _Tint + _Haze;
                gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1));
            }
            #else
            uniform sampler2D _MainTex;
            in vec2 uv;
            in vec4 tint;
            out vec4 color;
            void main() { color = texture(_MainTex, uv) * tint; }
            #endif
            """)) { mainTexture = texture };
        Shader.SetGlobalColor("_Haze", new Color(0, 0, 0.5f));
        Graphics.DrawMesh(StandardMeshes.quad, Matrix4x4.Translate(new Vector3(0, -0.5f, 0)), material);
        Graphics.DrawMeshes(StandardMeshes.quad, 0, material, [Matrix4x4.Translate(new Vector3(0, 0.5f, 0))]);
        TestEngine.Frame();
        // The samples at x = -0.3 and 0.3 lie on different texels, so wrong texture coordinates
        // would show as well as a wrong tint.
        foreach (float x in (float[])[-0.3f, 0.3f]) AssertNear(At(x, -0.5f), At(x, 0.5f));
        // Two missing quads would also look alike, so this makes sure that something was drawn.
        Assert.NotEqual(SKY, At(0, 0.5f));
    });

    /// <summary>The last values of such instances replace the mesh's second texture coordinates during the draw.</summary>
    [Fact]
    public void A_mesh_keeps_its_attributes_when_instances_have_eight_values() => TestEngine.Run(() =>
    {
        AddCamera();
        string[] names = [.. Enumerable.Range(0, 8).Select(i => $"_Value{i}")];
        // The doubled dollar sign leaves single braces to GLSL, and double ones insert C# values.
        // Both shaders declare all eight values and differ in what they show.
        Shader Show(string what) => new("values.glsl", $$"""
            #shader Test/Values
            {{string.Join("\n", names.Select(name => "#instance vec4 " + name))}}
            #include Common
            #ifdef VERTEX
            out vec4 shown;
            void main() { shown = {{what}}; gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
            #else
            in vec4 shown;
            out vec4 color;
            void main() { color = shown; }
            #endif
            """);
        // The coordinates are changed in a copy, so that the shared quad stays as it is for other
        // users.
        Mesh mesh = Object.Instantiate(StandardMeshes.quad)!;
        mesh.SetCoordinates(1, (ReadOnlySpan<Vector4>)[Color.red, Color.red, Color.red, Color.red]);
        var block = new PropertyBlock();
        block.SetVectorArray(names[7], [Color.green, Color.blue]);
        Matrix4x4 up = Matrix4x4.Translate(new Vector3(0, 1, 0)), down = Matrix4x4.Translate(new Vector3(0, -1, 0));
        // Adding up all names keeps the shader compiler from dropping unused values. Only the
        // eighth is set, so the sum is its colour: green for the upper instance and blue for the
        // lower one.
        Graphics.DrawMeshes(mesh, 0, new Material(Show(string.Join(" + ", names))), [up, down], block);
        // This draw reads the coordinates that the instance values have just replaced. Red shows
        // that the mesh's own data are back in use.
        Graphics.DrawMesh(mesh, Matrix4x4.identity, new Material(Show("vertexUV1")));
        TestEngine.Frame();
        AssertNear(Color.green, At(0, 0.8f));
        AssertNear(Color.red, At(0, 0));
        AssertNear(Color.blue, At(0, -0.8f));
    });

    [Fact]
    public void A_mesh_looks_the_same_after_it_was_drawn_with_instances() => TestEngine.Run(() =>
    {
        AddCamera();
        var texture = new Texture2D(1, 2) { filter = GpuFilter.Point };
        texture.SetPixels<Color32>([RED, GREEN]);
        Material material = Unlit(Color.white);
        material.mainTexture = texture;
        // Tilted by 80 degrees, the quad would look only about 0.17 high. If this matrix still had
        // an effect in the next frame, the sample at y = 0.25 would miss the quad.
        Graphics.DrawMeshes(StandardMeshes.quad, 0, material, [Matrix4x4.Rotate(Quaternion.Euler(-80, 0, 0))]);
        TestEngine.Frame();
        Graphics.DrawMesh(StandardMeshes.quad, Matrix4x4.identity, material);
        TestEngine.Frame();
        // The height 0.25 is in the upper half of the upright quad, which shows the second row of
        // the texture.
        AssertNear(GREEN, At(0, 0.25f));
    });

    [Fact]
    public void Instance_records_are_drawn_without_conversion() => TestEngine.Run(() =>
    {
        AddCamera();
        var material = new Material(new Shader("tiles.glsl", TILES));
        material.SetColor("_Paint", RED);
        // There are more instances than the 1024 matrices which the other overload refuses, and
        // each has five vectors.
        const int COUNT = 2000, STRIDE = 5;
        var records = new Vector4[COUNT * STRIDE];
        // Each record has the three rows of a matrix, _Offset and _CrossFade.
        // Half of the instances are red and on the left, the others are black and on the right.
        for (int i = 0; i < COUNT; i++)
        {
            Vector4[] record = [new(1, 0, 0, 0), new(0, 1, 0, 0), new(0, 0, 1, 0), new(i % 2 - 0.5f, 0, 0, 0), new(1 - i % 2, 0, 0, 0)];
            record.CopyTo(records, i * STRIDE);
        }
        Graphics.DrawMeshes(StandardMeshes.cube, 0, material, records, new Bounds(Vector3.zero, Vector3.one));
        TestEngine.Frame();
        AssertNear(RED, At(-0.5f, 0));
        AssertNear(Color.black, At(0.5f, 0));
        // No record has an offset of zero, so a cube in the middle would mean that the offsets
        // were not read.
        AssertNear(SKY, At(0, 0));

        // Now each instance has values for "_CrossFade" and for "_Other", which the shader ignores. "_Offset" comes from the material.
        material.SetVector("_Offset", new Vector4(0, 0.5f, 0, 0));
        // The names describe the vectors after the matrix in their order: vector 3 is now _Other
        // and vector 4 is _CrossFade. The old offsets are still in vector 3 but must no longer
        // move anything.
        int[] values = [Shader.PropertyToID("_Other"), Shader.PropertyToID("_CrossFade")];
        for (int i = 0; i < COUNT; i++) records[i * STRIDE + 4] = Vector4.one;
        Graphics.DrawMeshes(StandardMeshes.cube, 0, material, records, new Bounds(Vector3.zero, Vector3.one), values: values);
        TestEngine.Frame();
        // All instances now share the material's offset and a fade of 1, so they meet at (0, 0.5)
        // and the former place on the left is empty.
        AssertNear(RED, At(0, 0.5f));
        AssertNear(SKY, At(-0.5f, 0));
        // Nine vectors are not a multiple of five, so they cannot be split into whole records.
        string fault = Assert.Throws<ArgumentException>(() => Graphics.DrawMeshes(StandardMeshes.cube, 0, material, new Vector4[9], default)).Message;
        Assert.Contains("'Test/Tiles' reads 5 vectors for each instance", fault);
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Mirrored_instances_show_their_front_sides(bool isNow) => TestEngine.Run(() =>
    {
        AddCamera();
        // A negative x scale reverses the winding of the triangles, so culling would remove the
        // front side unless this is allowed for. This local function hides the one of TestScene,
        // which is therefore called with its class name below.
        Matrix4x4 At(float x, float side) => Matrix4x4.TRS(new Vector3(x, 0, 0), Quaternion.identity, new Vector3(side, 0.4f, 0.4f));
        // Mirrored and normal instances alternate, so one setting for the whole draw cannot be
        // right for all of them.
        Matrix4x4[] matrices = [At(-0.6f, -0.4f), At(0, 0.4f), At(0.6f, -0.4f)];
        if (isNow) RenderPipeline.screenDrawing.Add(_ => Graphics.DrawMeshesNow(StandardMeshes.quad, 0, Unlit(Color.white), 0, matrices));
        else Graphics.DrawMeshes(StandardMeshes.quad, 0, Unlit(Color.white), matrices);
        TestEngine.Frame();
        foreach (float x in (float[])[-0.6f, 0, 0.6f]) AssertNear(Color.white, TestScene.At(x, 0));
    });

    [Fact]
    public void Several_cameras_can_draw_the_same_instances_however_many() => TestEngine.Run(() =>
    {
        var texture = new RenderTexture(TestEngine.WIDTH, TestEngine.HEIGHT, 24);
        AddCamera("other").targetTexture = texture;
        AddCamera();
        // Two draws of 800 KB each don't fit into the instance buffer together.
        const int COUNT = 10_000, STRIDE = 5;
        // A single triangle keeps 10,000 instances cheap. It is the lower left half of a square,
        // so its long side runs through the centre.
        var point = new Mesh();
        point.SetVertices([new(-0.5f, -0.5f, 0), new(-0.5f, 0.5f, 0), new(0.5f, -0.5f, 0)]);
        point.SetIndices([0, 1, 2], MeshTopology.Triangles);
        var material = new Material(new Shader("tiles.glsl", TILES));
        material.SetColor("_Paint", RED);
        foreach (float x in (float[])[-0.5f, 0.5f])
        {
            var records = new Vector4[COUNT * STRIDE];
            Vector4[] record = [new(1, 0, 0, 0), new(0, 1, 0, 0), new(0, 0, 1, 0), new(x, 0, 0, 0), Vector4.one];
            // The last record alone is filled. The others have matrices of zeros, which collapse
            // the triangle to a point, so a visible triangle proves that the data were used up to
            // their end.
            record.CopyTo(records, records.Length - STRIDE);
            Graphics.DrawMeshes(point, 0, material, records, new Bounds(Vector3.zero, Vector3.one));
        }
        TestEngine.Frame();
        var pixels = new Color32[TestEngine.WIDTH * TestEngine.HEIGHT];
        texture.Read<Color32>(pixels);
        // Index of the middle column, two rows below the middle. The samples are also moved two
        // pixels to the left, because the centre of the triangle lies exactly on its edge.
        int centre = (TestEngine.HEIGHT / 2 - 2) * TestEngine.WIDTH + TestEngine.WIDTH / 2;
        // The image is two units high, so 0.5 units are a quarter of its height in pixels.
        foreach (int x in (int[])[-TestEngine.HEIGHT / 4 - 2, TestEngine.HEIGHT / 4 - 2])
        {
            AssertNear(RED, pixels[centre + x]);
            AssertNear(RED, TestEngine.Pixel(TestEngine.WIDTH / 2 + x, TestEngine.HEIGHT / 2 - 2));
        }
    });

    /// <summary>When the depth texture is disabled, shaders must not read the depth texture of an earlier frame.</summary>
    [Fact]
    public void Shaders_never_read_an_outdated_copy_of_the_scene() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        // The shader shows red if the depth in the middle is less than 1, which means that
        // something was drawn there, and black otherwise. Its queue of 3000 puts it after the
        // opaque cube whose depth it should find.
        AddCube(Vector3.zero, new Material(new Shader("depth.glsl", """
            #shader Test/Depth
            #queue 3000
            #include Common
            #ifdef VERTEX
            void main() { gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
            #else
            uniform sampler2D _SceneDepth;
            out vec4 color;
            void main() { color = vec4(texture(_SceneDepth, vec2(0.5)).r < 1.0, 0, 0, 1); }
            #endif
            """)));
        // This cube is hidden behind the other one and is there to leave a depth in the copy.
        AddCube(new Vector3(0, 0, 2), Unlit(GREEN));
        // The third round matters most: the copy of the second frame may still exist, but the
        // shader must read the empty value again.
        foreach (bool isCopied in (bool[])[false, true, false])
        {
            camera.data.requiresDepthTexture = isCopied;
            TestEngine.Frame();
            AssertNear(isCopied ? Color.red : Color.black, At(0, 0));
        }
    });

    sealed class BorrowingPass : RenderPass
    {
        public override void Execute(RenderContext context)
        {
            // With one sample and no depth buffer, the request resembles a colour copy of the
            // scene, so a texture that was given back too early could be handed out here. Clearing
            // it to black would then spoil the picture.
            Graphics.SetTarget(context.Borrow(context.cameraTarget.descriptor with { msaaSamples = 1, depthBufferBits = 0 }));
            Graphics.Clear(Color.black);
        }
    }

    /// <summary>For example, the second camera draws frosted glass, through which the first camera's image is visible.</summary>
    [Fact]
    public void Later_cameras_can_read_the_scene_copy_of_the_first_one() => TestEngine.Run(() =>
    {
        // This pass must not get the texture of the copy.
        RenderPipeline.features.Add(new LayerFeature(new BorrowingPass { renderPassEvent = RenderEvents.BEFORE_OPAQUES }));
        // Only the first camera asks for a copy. The second one draws just layer 5, the glass,
        // which the first leaves out, and clears only the depth, so that the first image stays.
        Camera game = AddCamera(), second = AddCamera("second");
        (game.cullingMask, game.data.requiresColorTexture, second.data.requiresColorTexture) = (~(1 << 5), true, false);
        AddCube(Vector3.zero, Unlit(GREEN));
        (second.depth, second.clearFlags, second.cullingMask) = (1, CameraClearFlags.Depth, 1 << 5);
        AddCube(Vector3.zero, new Material(new Shader("glass.glsl", """
            #shader Test/Glass
            #include Common
            #ifdef VERTEX
            void main() { gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
            #else
            uniform sampler2D _ScenePicture;
            out vec4 color;
            void main() { color = vec4(1, texture(_ScenePicture, vec2(0.5)).gb, 1); }
            #endif
            """))).sceneObject.layer = 5;
        TestEngine.Frame();
        // The glass writes 1 for red and takes green and blue from the copy. If the copy had been
        // cleared by the pass, the result would be plain red.
        AssertNear(Color.red + GREEN, At(0, 0));
    });

    [Fact]
    public void A_shaders_simple_pass_replaces_passes_above_the_level_of_detail() => TestEngine.Run(() =>
    {
        AddCamera();
        // Rich is for levels from 300 and Plain for those below. The name of the current pass is
        // defined in the shader, so #ifdef Rich chooses the colour.
        var shader = new Shader("levels.glsl", """
            #shader Test/Levels
            #pass Rich lod 300
            #pass Plain below 300
            #include Common
            #ifdef VERTEX
            void main() { gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
            #else
            out vec4 color;
            #ifdef Rich
            void main() { color = vec4(1, 0, 0, 1); }
            #else
            void main() { color = vec4(0, 1, 0, 1); }
            #endif
            #endif
            """);
        AddCube(Vector3.zero, new Material(shader));
        // The user interface uses the same shader through another material, so both ways of
        // drawing must choose the same pass.
        Screen.Add<Image>(Screen.Open(), 0, 0, 10, 10).material = new Material(shader);
        // A level of -1 sets no limit. 299 and 300 check both sides of the boundary, and 300
        // itself still allows the rich pass.
        foreach ((int level, Color expected) in ((int, Color)[])[(-1, Color.red), (299, Color.green), (300, Color.red)])
        {
            shader.maximumLOD = level;
            TestEngine.Frame();
            AssertNear(expected, At(0, 0));
            AssertNear(expected, TestEngine.Pixel(5, 5));
        }
    });

    [Fact]
    public void Meshes_requested_for_a_frame_that_is_not_drawn_are_in_no_later_one() => TestEngine.Run(() =>
    {
        AddCamera();
        var material = new Material(Shader.Find("Engine/Unlit")) { color = GREEN };
        // With an interval of 2, the first call of Frame draws nothing. The cube on the left was
        // requested for that frame and must be dropped, not kept for the next one.
        Loop.renderFrameInterval = 2;
        Graphics.DrawMesh(StandardMeshes.cube, Matrix4x4.Translate(new Vector3(-0.5f, 0, 0)), material);
        TestEngine.Frame();
        Graphics.DrawMesh(StandardMeshes.cube, Matrix4x4.Translate(new Vector3(0.5f, 0, 0)), material);
        TestEngine.Frame();
        AssertNear(SKY, At(-0.5f, 0));
        AssertNear(GREEN, At(0.5f, 0));
    });

    [Fact]
    public void Blits_can_fill_one_or_two_targets() => TestEngine.Run(() =>
    {
        const string SPLIT = """
            #shader Test/Split
            #pass Both depth always write off
            #pass Sum depth always write off blend add
            #include Screen
            #ifdef FRAGMENT
            uniform sampler2D _MainTex;
            in vec2 uv;
            layout(location = 0) out vec4 first;
            layout(location = 1) out vec4 second;
            void main() { first = texture(_MainTex, uv); second = 1.0 - first; }
            #endif
            """;
        var source = new Texture2D(2, 2, GpuFormat.RGBA8) { filter = GpuFilter.Point };
        // Both rows are equal, so the result does not depend on whether rows are counted from the
        // top or the bottom.
        source.SetPixels<Color32>([RED, GREEN, RED, GREEN]);
        // Linear targets store the shader's output without an sRGB conversion, so the bytes can be
        // compared exactly.
        RenderTexture first = new(4, 4, 0, RenderTextureFormat.ARGB32, RenderTextureReadWrite.Linear);
        RenderTexture second = new(4, 4, 0, RenderTextureFormat.ARGB32, RenderTextureReadWrite.Linear);
        var material = new Material(new Shader("split.glsl", SPLIT)) { mainTexture = source };
        Graphics.SetTargets(first, second);
        // The pass must be set after the targets and before DrawScreen, which takes the material's
        // state from it.
        Assert.True(material.SetPass(0));
        GraphicsDevice.DrawScreen();
        var pixels = new Color32[16];
        first.Read<Color32>(pixels);
        Assert.Equal((RED, GREEN), (pixels[0], pixels[3]));
        second.Read<Color32>(pixels);
        // RED is (200, 40, 30, 255), and each channel is subtracted from 255, alpha included.
        Assert.Equal(new Color32(55, 215, 225, 0), pixels[0]);
        Graphics.Blit(first, second);
        // The plain blit has put RED into the second target, and the Sum pass adds it once more:
        // 200 + 200 is cut off at 255, 40 becomes 80 and 30 becomes 60.
        Graphics.Blit(first, second, material, 1);
        second.Read<Color32>(pixels);
        Assert.Equal(new Color32(255, 80, 60, 255), pixels[0]);
        // The shader has the passes 0 and 1, so 2 is reported as missing by the result and not by
        // an exception.
        Assert.False(material.SetPass(2));
    });
}

using Engine;
using Xunit;

namespace Norq.Tests.Terrain;

public class SceneObjectsPassTests
{
    [Fact]
    public void A_material_is_drawn_over_a_layer_until_it_has_faded_in_and_replaces_it() => TestEngine.Run(() =>
    {
        var camera = (Camera)new SceneObject("camera").AddComponent(typeof(Camera))!;
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        camera.transform.position = new Vector3(0, 0, -2);
        int layer = Layers.Find("TerrainMask0");
        var red = new Material(Shader.Find("Engine/Unlit")) { color = Color.red };
        var light = new Material(Shader.Find("Engine/UnlitAdditive")) { color = new Color(0, 1, 0, 0.5f) };
        DynamicRenderFeature.Add(new TerrainSceneObjectsPass(1 << layer, light));

        Assert.Equal("red and green", Seen());
        light.color = Color.green;
        Assert.Equal("green", Seen());
        DynamicRenderFeature.Clear();
        Assert.Equal("red", Seen());

        string Seen()
        {
            Graphics.DrawMesh(StandardMeshes.cube, Matrix4x4.identity, red, layer);
            TestEngine.Frame();
            Color32 pixel = TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2);
            return pixel.r == 0 ? "green" : pixel.g == 0 ? "red" : "red and green";
        }
    });

    const string DEPTH = """
        #shader Test/Depth
        #pass Show cull none depth always write off
        #include Screen
        #ifdef FRAGMENT
        uniform sampler2D _SceneDepth;
        in vec2 uv;
        out vec4 color;
        void main() { color = vec4(vec3(texture(_SceneDepth, uv).r < 1.0), 1); }
        #endif
        """;

    sealed class ShowDepth : RenderPass
    {
        readonly Material _material = new(new Shader("depth.glsl", DEPTH));

        public ShowDepth() => renderPassEvent = RenderEvents.BEFORE_POST_PROCESSING;

        public override void Execute(RenderContext context) => Graphics.Blit(null, context.cameraTarget, _material);
    }

    [Fact]
    public void Objects_of_the_pass_are_in_the_cameras_depth_texture() => TestEngine.Run(() =>
    {
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        (camera.clearFlags, camera.data.requiresDepthTexture) = (CameraClearFlags.SolidColor, true);
        camera.transform.position = new Vector3(0, 0, -2);
        int layer = Layers.Find("TerrainMask1");
        var plain = new Material(Shader.Find("Engine/Unlit"));
        DynamicRenderFeature.Add(new TerrainSceneObjectsPass(1 << layer, plain) { renderPassEvent = RenderEvents.AFTER_TRANSPARENTS });
        DynamicRenderFeature.Add(new ShowDepth());
        Graphics.DrawMesh(StandardMeshes.cube, Matrix4x4.identity, new Material(Shader.Find("Engine/Unlit")), layer);
        TestEngine.Frame();
        DynamicRenderFeature.Clear();
        Assert.Equal((255, 0), (TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2).r, TestEngine.Pixel(5, 5).r));
    });
}

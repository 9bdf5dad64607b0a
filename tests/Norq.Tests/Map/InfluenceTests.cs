using System.Collections.Generic;
using Engine;
using Norq.Pack;
using Xunit;

namespace Norq.Tests.Terrain;

public class InfluenceTests
{
    const string DISC = """
        #shader Test/Disc
        #pass Disc cull none depth always write off blend max
        #instance mat4 _ObjectToInfluenceTex
        #instance vec4 _Color
        #include Common
        #ifdef VERTEX
        out vec4 tint;
        void main() { tint = _Color; gl_Position = _ObjectToInfluenceTex * vec4(vertexPosition, 1); }
        #else
        in vec4 tint;
        out vec4 color;
        void main() { color = tint; }
        #endif
        """, WASH = """
        #shader Test/Wash
        #pass Wash cull none depth always write off blend add
        #include Screen
        #ifdef FRAGMENT
        uniform sampler2D _InfluenceTex;
        uniform float _CrossFade;
        in vec2 uv;
        out vec4 color;
        void main() { color = texture(_InfluenceTex, uv) * _CrossFade; }
        #endif
        """;

    [Fact]
    public void A_disc_is_placed_relative_to_the_visible_area()
    {
        Matrix4x4 m = TerrainInfluenceRenderer.GetObjectToInfluenceTexMatrix(new Rect(4, -1, 12, 12), new Rect(-50, -30, 100, 60));
        Assert.Equal((0.12f, 0.2f, 0.2f, 0.1667f), (m.m00, m.m11, System.MathF.Round(m.m03, 4), System.MathF.Round(m.m13, 4)));
    }

    [Fact]
    public void Influence_is_visible_at_the_third_level_of_detail() => TestEngine.Run(() =>
    {
        using var test = new TestMap();
        var rendererData = new TerrainRendererData
        {
            influence = new Material(new Shader("wash.glsl", WASH)), drawInfluence = new Material(new Shader("disc.glsl", DISC)),
            sandtable = new Material(Shader.Find("Engine/Unlit")), influenceRadiusScalar = 2,
        };
        TerrainSystem terrain = test.world.System<TerrainSystem>();
        terrain.Init(Maps.Flat(TestMap.SIZE), rendererData);
        TerrainInfluenceRevealer revealer = TerrainInfluenceRenderer.CreateRevealer();
        (revealer.translation, revealer.radius, revealer.channel) = (new Vector3(128, 0, 128), 3, 1);
        for (int i = 0; i < 200; i++) TerrainInfluenceRenderer.CreateRevealer().translation = new Vector3(-1000, 0, 0); // out of sight

        List<int> greens = [];
        foreach (float height in (float[])[20, 150, 350, 150])
        {
            test.Look(new Vector3(128, height, 128), 90);
            test.Step(60);
            TestEngine.Frame();
            Color32 pixel = TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2);
            greens.Add(pixel.g > 200 && pixel.r == 0 ? 1 : 0);
        }
        // At camera heights of 20 and 350, influence is hidden. It appears again at 150, without new calls of CreateRevealer.
        Assert.Equal([0, 1, 0, 1], greens);

        test.Look(new Vector3(128, 150, 128), 5); // towards the horizon, where no influence is drawn
        test.Step();
        TestEngine.Frame();
        TerrainInfluenceRenderer.RemoveRevealer(revealer);
        terrain.Clear();
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Influence_covers_the_same_ground_with_and_without_perspective(bool isParallel) => TestEngine.Run(() =>
    {
        using var test = new TestMap();
        var rendererData = new TerrainRendererData
        {
            influence = new Material(new Shader("Realm.glsl", Repository.MapShader("Realm")!, Repository.MapShader)),
            drawInfluence = new Material(new Shader("disc.glsl", DISC.Replace("color = tint", "color = 0.5 * tint"))),
        };
        test.world.System<TerrainSystem>().Init(Maps.Flat(TestMap.SIZE), rendererData);
        TerrainInfluenceRevealer revealer = TerrainInfluenceRenderer.CreateRevealer();
        (revealer.translation, revealer.radius, revealer.channel) = (new Vector3(100, 0, 128), 9, 1);
        (test.camera.orthographic, test.camera.orthographicSize) = (isParallel, 60);
        test.Look(new Vector3(128, 150, 128), 90);
        test.Step(60);
        test.camera.backgroundColor = Color.white;
        TestEngine.Frame();
        int Red(float x)
        {
            Vector3 at = test.camera.WorldToScreenPoint(new Vector3(x, 0, 128));
            return TestEngine.Pixel((int)at.x, (int)at.y).r;
        }
        Assert.InRange(Red(100), 0, Red(180) - 8);
        Assert.InRange(Red(60), Red(180) - 4, 255);
    });
}

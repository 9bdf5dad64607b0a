using System;
using Engine;
using Norq.Pack;
using Xunit;

namespace Norq.Tests.Terrain;

/// <summary>The ground's virtual texture, in one colour for each half of a map.</summary>
public class PagesTests
{
    const string PAINT = """
        #shader Test/Coat
        #pass Paint cull none depth always write off
        #instance mat4 _ObjectToVirtualTexture
        #instance vec4 _UvToWorld
        #property _Color color 1 1 1 1
        #include Common
        #ifdef VERTEX
        out vec2 at;
        void main() { at = vertexUV.xy * _UvToWorld.xy + _UvToWorld.zw; gl_Position = _ObjectToVirtualTexture * vec4(vertexPosition, 1); }
        #else
        uniform vec4 _Color;
        in vec2 at;
        layout(location = 0) out vec4 color;
        layout(location = 1) out vec4 normal;
        void main() { color = at.x < 128.0 == _Color.r > 0.5 ? _Color : vec4(0, 0, 1, 1); normal = vec4(0.5, 0.5, 1, 1); }
        #endif
        """, GROUND = """
        #shader Test/PaintedGround
        #pass Forward
        #include Common
        #include Flat
        #ifdef FRAGMENT
        #include Pages
        out vec4 color;
        void main() { color = textureLod(_VTColor, pageAt(world.xz), 0.0); }
        #endif
        """;

    [Theory]
    [InlineData(6)]
    [InlineData(3)] // with 3 levels, the widest views need more pages than there are, and get coarser ones
    public void All_ground_in_view_is_painted_wherever_the_camera_goes(int levels) => TestEngine.Run(() =>
    {
        var holder = new SceneObject("pages");
        TerrainVirtualTextureRendererFeature.Init(holder);
        holder.GetComponent<TerrainVirtualTextureRenderer>()!.SetParams(
            new TerrainVirtualTextureData { chunkSize = 124, maxMipmapLevel = levels });
        TerrainRuntimeData map = Make();
        using var test = new TestMap(map);
        test.camera.backgroundColor = Color.black;
        test.world.System<TerrainSystem>().Init(map, null);
        (Vector3 at, float pitch)[] views =
        [
            (new(128, 20, 110), 60), (new(128, 20, 111), 60), (new(126, 90, 90), 60), (new(128, 20, 90), 12),
            (new(128, 300, 128), 90), (new(130, 8, 128), 70), (new(20, 40, 128), 89),
        ];
        foreach ((Vector3 at, float pitch) in views)
        {
            test.Look(at, pitch);
            test.Step();
            TestEngine.Frame();
            for (int y = 5; y < TestEngine.HEIGHT; y += 17)
                for (int x = 5; x < TestEngine.WIDTH; x += 31)
                {
                    Vector3 ground = test.camera.Pick(new Vector3(x + 0.5f, y + 0.5f, 0), 0);
                    bool isSky = test.camera.ScreenPointToRay(new Vector3(x, y, 0)).direction.y > -0.05f;
                    bool isOutside = ground.x is < 1 or > 255 || ground.z is < 1 or > 255;
                    if (isSky || isOutside || MathF.Abs(ground.x - 128) < 3) continue;
                    Color32 pixel = TestEngine.Pixel(x, y);
                    Assert.True(ground.x < 128 ? pixel.r > 200 && pixel.g < 50 : pixel.g > 200 && pixel.r < 50,
                        $"{pixel} at {ground} from {at}");
                }
        }
    });

    [Fact]
    public void The_sand_table_shows_its_own_ground_without_any_painted_pages() => TestEngine.Run(() =>
    {
        TerrainVirtualTextureRendererFeature.Init(new SceneObject("pages"));
        string source = GROUND.Replace("out vec4 color;", "uniform sampler2D _VTControl; out vec4 color;")
            .Replace("textureLod(_VTColor, pageAt(world.xz), 0.0)", "texture(_VTControl, vec2(0.5))");
        var print = new Material(new Shader("print.glsl", source, Repository.MapShader));
        using var test = new TestMap();
        test.Look(new Vector3(128, 450, 128), 90);
        foreach (Color32 cover in (Color32[])[new(255, 0, 0, 255), new(0, 255, 0, 255)])
        {
            var control = new Texture2D(1, 1, GpuFormat.RGBA8);
            control.SetPixels<Color32>([cover]);
            TerrainRuntimeData map = Make();
            map.surface.materials[0]!.SetTexture("_Control", control);
            test.world.System<TerrainSystem>().Init(map, new TerrainRendererData { sandtable = print });
            test.Step(60);
            TestEngine.Frame();
            Color32 pixel = TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2);
            Assert.Equal((cover.r > 200, cover.g > 200, false), (pixel.r > 200, pixel.g > 200, pixel.b > 50));
        }
    });

    [Fact]
    public void Moving_the_camera_paints_few_pages_and_an_unmoved_view_none() => TestEngine.Run(() =>
    {
        TerrainRuntimeData map = Make();
        using var pages = new GroundPages(map.size, map.surface, new TerrainVirtualTextureData { chunkSize = 28 });
        Camera camera = new SceneObject("eye").AddComponent<Camera>();
        int most = 0, sum = 0;
        for (int frame = 0; frame < 300; frame++)
        {
            camera.transform.SetPositionAndRotation(
                new Vector3(100 + frame * 0.15f, 40 + MathF.Sin(frame * 0.1f) * 0.4f, 60),
                Quaternion.Euler(55, 0, 0));
            pages.Draw(camera, FrustumPlanes.FromCamera(camera), 0);
            if (frame == 0) Assert.InRange(pages.painted, 4, 49);
            else (most, sum) = (Math.Max(most, pages.painted), sum + pages.painted);
        }
        Assert.InRange(most, 1, 8); // a new column of pages comes into view in one frame
        Assert.InRange(sum, 1, 2 * 300);
        pages.Draw(camera, FrustumPlanes.FromCamera(camera), 0);
        Assert.Equal(0, pages.painted);
        pages.Reset();
        pages.Draw(camera, FrustumPlanes.FromCamera(camera), 35); // less of the map is in view if the ground is higher
        pages.Draw(camera, FrustumPlanes.FromCamera(camera), 0);
        Assert.InRange(pages.painted, 1, 49);
    });

    static TerrainRuntimeData Make()
    {
        TerrainRuntimeData map = Maps.Flat(TestMap.SIZE);
        map.surface.nodes = QuadTreeMaker.Make<byte>(2, TestMap.SIZE / 2, static (x, _, side) => side > 1 ? null : (byte)x, static _ => (0, 0));
        var coat = new Shader("coat.glsl", PAINT);
        map.surface.materials = [new Material(coat) { color = Color.red }, new Material(coat) { color = Color.green }];
        map.surface.shaderVirtualTextureTable = new Shader("PageTable.glsl", Repository.MapShader("PageTable")!);
        map.surface.shaderVirtualTextureSurface = new Shader("ground.glsl", GROUND, Repository.MapShader);
        return map;
    }
}

/*
 * SetUp puts two grounds in the same place, a terrain with a virtual texture and a plain box, plus
 * a fog renderer. Each benchmark draws one frame through Draw, which picks the ground by the
 * camera's culling mask and switches the fog. Before measuring, SetUp runs some frames and checks
 * a pixel, so that the terrain is known to be painted.
 */
using System;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.Entities;
using Norq.Pack;

namespace Norq.Bench;

/// <summary>
/// Drawing ground that fills a frame of 1,280 x 720 pixels. The baseline draws it in a single colour. The targets below are for a software
/// driver.
/// </summary>
[InvocationCount(1), IterationCount(100), WarmupCount(20)]
public class GroundDraws
{
    const int SIZE = 256;

    /// <summary>
    /// The baseline still calculates sun light, sky light and distance fog for each pixel, with a
    /// normal that points straight up. It saves only the reading of ground textures.
    /// </summary>
    const string PLAIN = """
        #shader Bench/Plain
        #pass Forward
        #include Lighting
        #include Flat
        #ifdef FRAGMENT
        out vec4 color;
        void main() { color = vec4(withFog(vec3(0.3, 0.4, 0.2) * (sunLight(world, vec3(0, 1, 0)) + skyLight(vec3(0, 1, 0))), world), 1); }
        #endif
        """;

    Camera _camera = null!;
    TerrainWarMaskRenderer _fog = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 1280, 720, offscreen: true);
        // Without multisampling and shadows, the shading of the ground makes up more of the frame.
        RenderPipeline.asset = new PipelineAsset { msaaSampleCount = 1, shadowDistance = 0 };
        new AdaptiveQualitySystem().OnInitialize();
        new SceneObject("sun", typeof(Light)).transform.rotation = Quaternion.Euler(50, -60, 0);
        var world = new World("bench");
        world.AddSystems(typeof(Framework).Assembly);
        _camera = new SceneObject("camera").AddComponent<Camera>();
        _camera.clearFlags = CameraClearFlags.SolidColor;
        // At 55 degrees down from a height of 50, the middle of the view meets the ground 50 / tan
        // 55° = 35 units ahead, at z = 125, close to the centre of the map at 128.
        _camera.transform.SetPositionAndRotation(new Vector3(128, 50, 90), Quaternion.Euler(55, 0, 0));
        CameraSystem view = world.System<CameraSystem>();
        (view.CullingMask, view.Camera) = (-1, _camera);

        TerrainRuntimeData map = Maps.Flat(SIZE);
        map.surface.materials = [new Material(Load("IslandPaint"))];
        (map.surface.shaderVirtualTextureTable, map.surface.shaderVirtualTextureSurface) = (Load("PageTable"), Load("Ground"));
        TerrainVirtualTextureRendererFeature.Init(new SceneObject("pages"));
        world.System<TerrainSystem>().Init(map);

        var plain = new SceneObject("plain", typeof(MeshFilter), typeof(MeshRenderer));
        // A box of height 1 with its centre at -0.5 has its top at height 0.
        plain.transform.position = new Vector3(SIZE / 2, -0.5f, SIZE / 2);
        plain.transform.localScale = new Vector3(SIZE, 1, SIZE);
        plain.GetComponent<MeshFilter>()!.mesh = StandardMeshes.cube;
        plain.GetComponent<MeshRenderer>()!.sharedMaterial = new Material(new Shader("plain", PLAIN, Repository.MapShader));

        _fog = new SceneObject("fog").AddComponent<TerrainWarMaskRenderer>();
        _fog.material = new Material(Load("Mist"));
        _fog.Init(new Vector2(SIZE, SIZE), new TerrainWarMaskBits([0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255], new Vector2Int(SIZE, SIZE), 32));
        // Simulates two seconds in steps of 0.1, to give the terrain time to prepare its pages
        // before the check.
        for (int i = 0; i < 20; i++)
        {
            world.Update(0.1f);
            Loop.Frame(0.1f);
        }
        // Draws the terrain alone and without fog, so the pixel in the middle of the frame can't
        // come from the plain box. A green value below 20 of 255 counts as unpainted and stops the
        // benchmark.
        Pages();
        Span<Color32> pixel = stackalloc Color32[1];
        GraphicsDevice.screen.colors[0].Read(pixel, area: new RectInt(640, 360, 1, 1));
        if (pixel[0].g < 20) throw new InvalidOperationException($"The ground isn't painted: {pixel[0]}");
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void PlainColour() => Draw(1, hasFog: false);

    /// <summary>Draws the ground with its virtual texture. Target: at most 1.6 times as long as the baseline.</summary>
    [Benchmark]
    public void Pages() => Draw(1 << GameLayers.TERRAIN, hasFog: false);

    /// <summary>
    /// Draws the ground in a single colour, with fog over about half of the frame. Target: at most 1.35 times as long as the baseline.
    /// </summary>
    [Benchmark]
    public void PlainColourAndFog() => Draw(1, hasFog: true);

    void Draw(int layers, bool hasFog)
    {
        _camera.cullingMask = layers;
        // Writes only a change, so repeated draws of one benchmark don't pay for switching the
        // fog.
        if (_fog.enabled != hasFog) _fog.enabled = hasFog;
        RenderPipeline.DrawFrame();
        // Waits until OpenGL has finished the frame. Without it, only the time for issuing the
        // commands would be certain to count.
        GraphicsDevice.gl.Finish();
    }

    static Shader Load(string name) => new(name, Repository.MapShader(name)!, Repository.MapShader);
}

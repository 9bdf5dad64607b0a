/*
 * Holds the two surface renderers of the current map and draws them for cameras that show the
 * terrain layer. Init replaces the map and also fills the altitude system, which then answers
 * GetAltitude and the ground part of Pick. While the system runs, the pipeline calls
 * OnRenderCamera for a camera that begins to render; nothing is drawn before Init or after Clear.
 */
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Draws the map from its baked data.</summary>
[InGroup<PresentationGroup>]
public sealed partial class TerrainSystem : GameSystem
{
    static readonly int s_layer = Layers.Find("Terrain"), s_cityPlot = Layers.Find("CityPlot");

    TerrainRuntimeData? _data;
    TerrainSurfaceRenderer? _surfaceRenderer;
    TerrainSpecialSurfaceRenderer? _specialSurfaceRenderer;
    Vector2 _size;

    /// <summary>A map takes the place of the last one.</summary>
    public void Init(TerrainRuntimeData data, TerrainRendererData? renderer)
    {
        // Has to come first: it disposes the last map's renderers, whose references are
        // overwritten below.
        Clear();
        (_size, _data) = (data.size, data);
        _surfaceRenderer = new TerrainSurfaceRenderer();
        _surfaceRenderer.SetData(data.surface);
        _specialSurfaceRenderer = new TerrainSpecialSurfaceRenderer(null);
        _specialSurfaceRenderer.SetData(data.specialSurface);
        World.System<TerrainAltitudeSystem>().Init(data.size, data.navs);
        TerrainVirtualTextureRendererFeature.SetTerrainData(data.size, data.surface);
    }

    public void Clear()
    {
        World.System<TerrainAltitudeSystem>().Clear();
        Devitalize();
    }

    public Vector2 GetSize() => _size;
    public float GetAltitude(Vector2 position) => World.System<TerrainAltitudeSystem>().SampleAltitude(position);

    /// <summary>What lies under a screen position: a building plot, else the ground, else height 0. Zero without a camera.</summary>
    public Vector3 Pick(Camera? camera, Vector3 screen)
    {
        if (camera == null) return default;
        // A camera that draws into a texture takes the position as one on the screen.
        Vector3 point = camera.targetTexture is { } texture
            ? new Vector3(screen.x * ((float)texture.width / Window.width), screen.y * ((float)texture.height / Window.height), screen.z) : screen;
        // The layer number becomes a one-bit mask, so the ray meets only city plots. They are
        // tried before the ground, so a plot wins even where the ground is nearer.
        if (Physics.Raycast(camera.ScreenPointToRay(point), out RaycastHit hit, float.PositiveInfinity, 1 << s_cityPlot)) return hit.point;
        return World.System<TerrainAltitudeSystem>().TryPick(camera, point, out Vector3 ground) ? ground : camera.Pick(screen, 0);
    }

    protected override void OnStartRunning() => RenderPipeline.cameraBeginning.Add(OnRenderCamera);
    protected override void OnStopRunning() => RenderPipeline.cameraBeginning.Remove(OnRenderCamera);
    protected override void OnDestroy() => Devitalize();

    void OnRenderCamera(Camera camera)
    {
        // Moves the layer's bit down to bit 0: for layer 8, a mask of 256 gives 1 and the camera
        // is served. The null check covers both renderers too, since Devitalize clears the three
        // fields together.
        if (_data is null || (camera.cullingMask >> s_layer & 1) == 0) return;
        FrustumPlanes frustum = FrustumPlanes.FromCamera(camera);
        _specialSurfaceRenderer!.OnRender(camera, frustum, null, s_layer);
        _surfaceRenderer!.OnRender(camera, frustum, null, s_layer);
    }

    /// <summary>
    /// Can run repeatedly, as when OnDestroy follows Clear: the fields are null by then, so nothing
    /// is disposed twice.
    /// </summary>
    void Devitalize()
    {
        _surfaceRenderer?.Dispose();
        _specialSurfaceRenderer?.Dispose();
        (_data, _surfaceRenderer, _specialSurfaceRenderer) = (null, null, null);
    }
}

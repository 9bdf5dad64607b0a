using System;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using System.Runtime.InteropServices;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Draws the map from its baked data: ground, water, and the objects on it. TerrainSystem.Looks.cs explains how the map changes with the
/// level of detail.
/// </summary>
[InGroup<PresentationGroup>]
public sealed partial class TerrainSystem : GameSystem
{
    /// <summary>Null until the first map is loaded.</summary>
    HandlePool<TerrainDrawableObstacle>? _handles;
    /// <summary>Spheres in which trees and other drawables are hidden, indexed by handle. The radius of free slots is 0.</summary>
    readonly List<TerrainDrawableObstacle> _obstacles = [];
    /// <summary>Placed objects that scripts have reserved with <see cref="TryTakeUserdata"/>.</summary>
    readonly HandlePool<TerrainUserdataBase> _claims = new();

    TerrainRuntimeData? _data;
    TerrainSurfaceRenderer? _surfaceRenderer;
    TerrainSpecialSurfaceRenderer? _specialSurfaceRenderer;
    /// <summary>
    /// <see cref="_surfaceMeshRenderer"/> draws ground meshes that are only visible from afar. It is null if the map has no such meshes.
    /// </summary>
    TerrainDrawablesRenderer? _drawableRenderer, _terraceRenderer, _surfaceMeshRenderer;
    TerrainSceneObjectsRenderer? _sceneObjectRenderer;
    CameraSystem _camera = null!;
    Vector2 _size;

    /// <summary>Replaces the current map. Null removes the current map and then throws a <see cref="NullReferenceException"/>.</summary>
    public void Init([NotNull] TerrainRuntimeData? data, TerrainRendererData? renderer = null)
    {
        Clear();
        _size = data!.size;
        _data = data;
        _handles ??= new();
        InitSandtable(renderer);
        _surfaceRenderer = new TerrainSurfaceRenderer();
        if (data.surface is not null) _surfaceRenderer.SetData(data.surface);
        _specialSurfaceRenderer = new TerrainSpecialSurfaceRenderer(null);
        if (data.specialSurface is not null) _specialSurfaceRenderer.SetData(data.specialSurface);
        _sceneObjectRenderer =
            new TerrainSceneObjectsRenderer(data.sceneObjects ?? new(), _camera, World.System<AreaOfInterestSystem>(), _claims);
        if (data.drawables is not null) _drawableRenderer = new TerrainDrawablesRenderer(data.wind, data.drawables);
        if (data.terraces is not null) _terraceRenderer = new TerrainDrawablesRenderer(data.wind, data.terraces);
        if (data.surfaceGround?.data is { Length: > 0 }) _surfaceMeshRenderer = new TerrainDrawablesRenderer(data.wind, data.surfaceGround);
        if (data.navs is not null) World.System<TerrainAltitudeSystem>().Init(data.size, data.navs);
        if (data.surface is not null) TerrainVirtualTextureRendererFeature.SetTerrainData(data.size, data.surface);
    }

    public void Clear()
    {
        TerrainVirtualTextureRendererFeature.Clear();
        World.System<TerrainAltitudeSystem>().Clear();
        World.System<NavigationSystem>().Clear();
        TerrainInfluenceRenderer.ClearRevealers();
        Devitalize();
    }

    public Vector2 GetSize() => _size;
    public float GetAltitude(Vector2 position) => World.System<TerrainAltitudeSystem>().SampleAltitude(position);
    public void SetViewBasePlane(float height) => TerrainVirtualTextureRendererFeature.SetViewBasePlane(height);

    /// <summary>Hides trees and other drawables within a sphere.</summary>
    public Handle CreateObstacle(Vector3 position, float radius)
    {
        Handle<TerrainDrawableObstacle> handle = _handles!.Create();
        while (_obstacles.Count <= handle.Index) _obstacles.Add(default);
        _obstacles[handle.Index] = new TerrainDrawableObstacle { position = position, radius = radius };
        _drawableRenderer?.Invalidate();
        return handle;
    }

    public void RemoveObstacle(Handle handle)
    {
        if (!_handles!.Free(new Handle<TerrainDrawableObstacle>(handle.Index, handle.Version))) return;
        _obstacles[handle.Index] = default;
        _drawableRenderer?.Invalidate();
    }

    /// <summary>
    /// Reserves a component of a placed object for a script: see <see cref="TerrainSceneObjectsRenderer.TryTakeUserdata"/>.
    /// </summary>
    public bool TryTakeUserdata(Type type, Vector2 position, float nearest, out Handle handle, out Object? userdata) =>
        _sceneObjectRenderer!.TryTakeUserdata(type, position, nearest, out handle, out userdata);

    public void ReleaseUserdata(Handle handle) => _sceneObjectRenderer!.ReleaseUserdata(handle);

    /// <summary>
    /// Returns the point under a screen position: on a building plot,
    /// otherwise on the ground, otherwise at height 0. Zero without a camera.
    /// </summary>
    public Vector3 Pick(Camera? camera, Vector3 screen)
    {
        if (camera == null) return default;
        Vector3 point = ToTargetPixel(camera, screen);
        if (Physics.Raycast(camera.ScreenPointToRay(point), out RaycastHit hit, float.PositiveInfinity, 1 << GameLayers.CITY_PLOT))
            return hit.point;
        return World.System<TerrainAltitudeSystem>().TryPick(camera, point, out Vector3 ground) ? ground : camera.Pick(screen, 0);
    }

    /// <summary>Converts a screen position to a pixel of the texture that the camera draws into, if there is one.</summary>
    internal static Vector3 ToTargetPixel(Camera camera, Vector3 screen)
    {
        if (camera.targetTexture is not { } texture) return screen;
        return new Vector3(screen.x * ((float)texture.width / Window.width), screen.y * ((float)texture.height / Window.height), screen.z);
    }

    protected override void OnCreate() => _camera = World.System<CameraSystem>();
    protected override void OnStartRunning() => RenderPipeline.cameraBeginning.Add(OnRenderCamera);
    protected override void OnStopRunning() => RenderPipeline.cameraBeginning.Remove(OnRenderCamera);
    protected override void OnDestroy() => Devitalize();

    protected override void OnUpdate()
    {
        if (_data is null) return;
        ref readonly MapView view = ref _camera.View;
        bool isPainted = view.Lod < DetailsLevel.CANVAS || view.LastLod < DetailsLevel.CANVAS || _sandtable == null;
        TerrainVirtualTextureRendererFeature.SetEnabled(isPainted);
        if (isPainted) _drawableRenderer?.Update(view, view.Version, CollectionsMarshal.AsSpan(_obstacles));
        else _drawableRenderer?.Clear();
        _terraceRenderer?.Update(view, view.Version, []);
        bool showsSandtable = view.Lod == DetailsLevel.CANVAS || view.LastLod == DetailsLevel.CANVAS;
        if (_sandtable != null && showsSandtable) _surfaceMeshRenderer?.Update(view, view.Version, []);
        else _surfaceMeshRenderer?.Clear();
        UpdateMasks(view, isPainted);
        _sceneObjectRenderer!.Update(SandtableScale(view.Lod, _camera.CrossRatio));
    }

    void Devitalize()
    {
        IDisposable?[] renderers =
            [_surfaceRenderer, _specialSurfaceRenderer, _sceneObjectRenderer, _drawableRenderer, _terraceRenderer, _surfaceMeshRenderer];
        foreach (IDisposable? renderer in renderers) renderer?.Dispose();
        _data = null;
        _surfaceRenderer = null;
        _specialSurfaceRenderer = null;
        _sceneObjectRenderer = null;
        _drawableRenderer = null;
        _terraceRenderer = null;
        _surfaceMeshRenderer = null;
        HideInfluence();
        ClearSandtable();
        _handles?.FreeAll();
        _obstacles.Clear();
    }
}

/// <summary>Loads a map without any script.</summary>
[Stored]
public sealed partial class TerrainSetup : FrameworkCustomSetup
{
    public TerrainRuntimeData? data;

    public override void Setup() => Framework.Terrain.Init(data, null);
}

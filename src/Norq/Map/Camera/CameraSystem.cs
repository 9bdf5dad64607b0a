using System;
using Engine;
using Engine.Entities;
using Rig;

namespace Norq;

/// <summary>
/// Determines what the map's camera sees, and at which level of detail. Other systems read the results from <see cref="View"/> and
/// <see cref="Visibility"/>.
/// </summary>
[InGroup<MapGroup>]
public sealed partial class CameraSystem : GameSystem
{
    /// <summary>Seconds that a fade between two levels of detail takes.</summary>
    const float FADE = 1 / 3f;

    Query _cullables = null!;
    Camera? _camera;
    MapView _view;

    /// <summary>What the camera sees. Updated at least once per frame while there is a camera.</summary>
    public ref readonly MapView View => ref _view;

    public Camera? Camera
    {
        get => _camera == null ? null : _camera;
        set => UpdateCamera(value, force: false);
    }

    /// <summary>Bit mask of the layers to draw. Set it before <see cref="Camera"/>: later changes aren't applied immediately.</summary>
    public int CullingMask { get; set; }
    /// <summary>Height of the ground that the camera looks at.</summary>
    public float Plane { get; set; }
    /// <summary>Whether the finest level of detail is used at any height.</summary>
    public bool LockLod { get; set; }

    public Rect VisibleRect => _view.VisibleRect;
    public Vector2 Center => _view.Center;
    public FrustumPlanes Frustum => _view.Frustum;

    public bool IsOutside(Bounds bounds) => FrustumPlanes.IsOutside(_view.Frustum, bounds);
    public bool IsOutside(Vector3 center, float radius) => FrustumPlanes.IsOutside(_view.Frustum, center, radius);

    /// <summary>Returns the point at height h under a screen position; zero without a camera.</summary>
    public Vector3 Pick(Vector3 position, float h) => Camera?.Pick(position, h) ?? default;

    /// <summary>Shakes the active virtual camera. Returns false if there is none, or if it has no <see cref="RigCameraEffects"/>.</summary>
    public bool Shake(float amplitude, float duration)
    {
        if (ActiveView is not VirtualCamera view) return false;
        if (view.GetComponent<RigCameraEffects>() is { } effects)
        {
            effects.Shake(amplitude, duration);
            return true;
        }
        Log.Warning("CameraSystem", "RigCameraEffects not found.");
        return false;
    }

    /// <summary>The virtual camera that controls the map's camera.</summary>
    VirtualCameraBase? ActiveView => Camera?.GetComponent<Brain>()?.ActiveVirtualCamera;

    protected override void OnCreate()
    {
        UpdateData();
        _cullables = World.Query().All<Visibility, VisibilityBounds, LocalToWorld>().Build();
    }

    protected override void OnUpdate()
    {
        UpdateData();
        Dependency = _cullables.ScheduleParallel(new Cull { frustum = _view.Frustum });
    }

    protected override void OnDestroy() => RemoveLayers();

    public void UpdateData()
    {
        if (Camera is not { } camera) return;
        SetFarPlane(camera);
        FollowLayers(camera);
        float height = camera.transform.position.y, plane = PlaneBelow(height);
        UpdateLevels(Maths.Max(height - plane, 0));
        Vector3 center = GeometryUtils.IntersectXZPlane(camera.ViewportPointToRay(new Vector3(0.5f, 0.5f, 0)), plane);
        Vector3 sun = Light.sun is { } light ? light.transform.forward : default;
        // The view needs its own fade, because this system's CrossFade doesn't change while LockLod is true.
        (int last, float fade) = Fade((int)Lod, (int)_view.Lod, (int)_view.LastLod, _view.CrossFade);
        _view.Update(FrustumPlanes.FromCamera(camera), camera.GetVisibleRect(plane), new Vector2(center.x, center.z),
            Lod, (DetailsLevel)last, fade, sun);
    }

    /// <summary>
    /// Returns the ground height that is used for a camera at this height. This is usually <see cref="Plane"/>, but can be less if the
    /// camera is low.
    /// </summary>
    internal float PlaneBelow(float height) => Maths.Max(Maths.Min(Plane, height - 4), 0);

    /// <summary>
    /// Adapts the far clip plane to the camera's height, unless the camera or its active virtual camera has custom clip planes.
    /// </summary>
    void SetFarPlane(Camera camera)
    {
        if (camera.GetComponent<CameraBehaviour>() is { CustomClipPlane: true }) return;
        var view = ActiveView as VirtualCamera;
        if (view?.GetComponent<CameraBehaviour>() is { CustomClipPlane: true }) return;
        int height = Numbers.ToInt32(MathF.Round(camera.transform.position.y));
        camera.farClipPlane = Math.Clamp(TerrainRuntimeData.GetNextNearestPower2(4 * height), 64, 512);
        if (view is not null) view.lens.farClipPlane = camera.farClipPlane; // blends to another virtual camera start with this value
    }

    struct Cull : IChunkJob
    {
        public FrustumPlanes frustum;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<VisibilityBounds> bounds = chunk.Read<VisibilityBounds>();
            ReadOnlySpan<LocalToWorld> transforms = chunk.Read<LocalToWorld>();
            Span<Visibility> visibilities = chunk.Write<Visibility>();
            foreach (int i in chunk)
            {
                Vector3 center = transforms[i].Value.MultiplyPoint3x4(bounds[i].translation);
                visibilities[i].value = !FrustumPlanes.IsOutside(frustum, center, bounds[i].visibleRadius);
            }
        }
    }
}

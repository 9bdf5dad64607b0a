using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Manages lightweight objects that scripts place on the map. Determines for each object how high the ground below it is, and whether the
/// object is in view.
/// </summary>
[InGroup<MapGroup>]
public sealed partial class TerrainObjectSystem : GameSystem
{
    public struct TerrainObject
    {
        /// <summary>Position at which the object is shown.</summary>
        public float x, z;
        /// <summary>The object's position according to the game server.</summary>
        public float serverX, serverZ;
        public float radius;
    }

    NativeHandlePool<TerrainObject> _handles = new(Allocator.Persistent);
    /// <summary>Indexed by handle. Free slots keep their last values.</summary>
    NativeList<TerrainObject> _objects = new(Allocator.Persistent);
    NativeList<(float Altitude, bool IsVisible)> _states = new(Allocator.Persistent);
    CameraSystem _camera = null!;
    TerrainSystem _terrain = null!;
    TerrainAltitudeSystem _ground = null!;
    /// <summary>Versions of the camera's view and of the map when the objects' heights and visibility were last updated.</summary>
    (int View, int Map) _lastVersions;
    bool _isMoved;

    public Handle Create(float x, float z, float radius)
    {
        Handle<TerrainObject> handle = _handles.Create();
        if (handle.Index == _objects.Length)
        {
            _objects.Add(default);
            _states.Add(default);
        }
        _objects[handle.Index] = new TerrainObject { x = x, z = z, serverX = x, serverZ = z, radius = radius };
        Refresh(handle.Index);
        return new Handle(handle.Index, handle.Version);
    }

    public void Remove(Handle handle) => _handles.Free(Typed(handle));
    public void Clear() => _handles.Clear();

    /// <param name="server">Whether to only store this as the server's position for the object, without moving the object itself.</param>
    public void UpdatePosition(Handle handle, float x, float z, bool server = false)
    {
        if (!_handles.IsAlive(Typed(handle))) return;
        ref TerrainObject item = ref _objects[handle.Index];
        if (server)
        {
            item.serverX = x;
            item.serverZ = z;
        }
        else
        {
            item.x = x;
            item.z = z;
            _isMoved = true;
        }
    }

    /// <summary>Updates height and visibility immediately, without waiting for the system's next update.</summary>
    public void RefreshVisibleImmdiate(Handle handle)
    {
        if (_handles.IsAlive(Typed(handle))) Refresh(handle.Index);
    }

    /// <summary>Returns 0 if the object was removed.</summary>
    public float GetAltitude(Handle handle) => _handles.IsAlive(Typed(handle)) ? _states[handle.Index].Altitude : 0;
    public bool GetVisible(Handle handle) => _handles.IsAlive(Typed(handle)) && _states[handle.Index].IsVisible;

    protected override void OnCreate()
    {
        _camera = World.System<CameraSystem>();
        _terrain = World.System<TerrainSystem>();
        _ground = World.System<TerrainAltitudeSystem>();
    }

    protected override void OnUpdate()
    {
        if (_handles.Count == 0 || !World.HasSingleton<TerrainAltitude>()) return;
        (int, int) versions = (_camera.View.Version, _ground.Version);
        if (versions == _lastVersions && !_isMoved) return;
        _lastVersions = versions;
        _isMoved = false;
        TerrainAltitude ground = World.Singleton<TerrainAltitude>();
        Dependency = new Process { objects = _objects, states = _states, ground = ground, frustum = _camera.Frustum }
            .ScheduleParallel(_objects.Length, 256);
    }

    protected override void OnDestroy()
    {
        _handles.Dispose();
        _objects.Dispose();
        _states.Dispose();
    }

    void Refresh(int index)
    {
        TerrainObject item = _objects[index];
        float altitude = _terrain.GetAltitude(new Vector2(item.x, item.z));
        _states[index] = (altitude, !_camera.IsOutside(new Vector3(item.x, altitude, item.z), item.radius));
    }

    static Handle<TerrainObject> Typed(Handle handle) => new(handle.Index, handle.Version);

    /// <summary>Updates height and visibility of all objects. Free slots are updated, too, but not used.</summary>
    struct Process : IParallelJob
    {
        public NativeList<TerrainObject> objects;
        public NativeList<(float Altitude, bool IsVisible)> states;
        public TerrainAltitude ground;
        public FrustumPlanes frustum;

        public readonly void Execute(int index)
        {
            ref TerrainObject item = ref objects[index];
            float altitude = ground.SampleAltitude(item.x, item.z);
            states[index] = (altitude, !FrustumPlanes.IsOutside(frustum, new Vector3(item.x, altitude, item.z), item.radius));
        }
    }
}

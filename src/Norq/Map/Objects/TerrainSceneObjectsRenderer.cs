using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Norq.Archive;
using Norq.TerrainEditor;
using Norq.Utils;
using static Norq.TerrainRuntimeData;

namespace Norq;

/// <summary>
/// Creates the map's scene objects that the current view needs, and returns others to the pool.
/// Objects that a script has reserved are kept.
/// </summary>
public sealed class TerrainSceneObjectsRenderer : IDisposable
{
    readonly TerrainSceneObjects _data;
    readonly CameraSystem _camera;
    readonly AreaOfInterestSystem _areas;
    readonly Template[] _templates;
    /// <summary>
    /// Objects that the view or a script needs, by the offset of their record in the map's data.
    /// Several chunks can refer to the same record.
    /// </summary>
    readonly Dictionary<int, PlacedObject> _objects = [];
    readonly HandlePool<TerrainUserdataBase> _claims;
    readonly List<(SceneObjectNode Chunk, int First)> _chunks = [];
    NativeArray<byte> _records;
    NativeArray<SceneObjectTemplateExtraData> _extras;
    /// <summary>Version of the view for which objects were last collected.</summary>
    int _version = -1;

    internal TerrainSceneObjectsRenderer(
        TerrainSceneObjects data, CameraSystem camera, AreaOfInterestSystem areas, HandlePool<TerrainUserdataBase> claims)
    {
        (_data, _camera, _areas, _claims) = (data, camera, areas, claims);
        _templates = Array.ConvertAll(data.templates, static template => new Template(template));
        _records = new(data.data ?? [], Allocator.Persistent);
        _extras = new(data.extras, Allocator.Persistent);
    }

    /// <param name="scale">Factor for the objects' own scale.</param>
    public void Update(float scale)
    {
        ref readonly MapView view = ref _camera.View;
        if (view.Version != _version) Find(view);
        foreach ((int key, PlacedObject placed) in _objects)
        {
            if (placed.version == _version || placed.instance != null && _claims.IsAlive(placed.claim)) Show(placed, view.Lod, scale);
            else ReturnToPool(key, placed);
        }
    }

    /// <summary>
    /// Reserves the nearest component of exactly this type that isn't reserved yet. Returns false if there is none in view.
    /// The component's scene object is kept until <see cref="ReleaseUserdata"/> is called.
    /// </summary>
    /// <param name="nearest">Square of the maximum distance.</param>
    public bool TryTakeUserdata(Type type, Vector2 position, float nearest, out Handle handle, out Object? userdata)
    {
        PlacedObject? best = null;
        foreach (PlacedObject placed in _objects.Values)
        {
            if (_claims.IsAlive(placed.claim) || placed.userdata == null || placed.userdata!.GetType() != type) continue;
            float distance = (placed.userdata.transform.position.xz() - position).sqrMagnitude;
            if (distance < nearest)
            {
                best = placed;
                nearest = distance;
            }
        }
        handle = Handle.INVALID;
        userdata = best?.userdata;
        if (best is null) return false;
        handle = best.claim = _claims.Create();
        return true;
    }

    public void ReleaseUserdata(Handle handle) => _claims.Free(handle);

    public void Dispose()
    {
        foreach ((int key, PlacedObject placed) in _objects) ReturnToPool(key, placed);
        _claims.FreeAll();
        _records.Dispose();
        _extras.Dispose();
    }

    /// <summary>Finds the objects that the view needs, so that <see cref="Update"/> shows them.</summary>
    void Find(in MapView view)
    {
        _version = view.Version;
        _chunks.Clear();
        int slots = 0;
        LinearKdTree<SceneObjectNode> tree = _data.GetTree((int)view.Lod);
        foreach (int leaf in tree.Search(view.ShadowFrustum))
        {
            _chunks.Add((tree.userdata![leaf], slots));
            slots += tree.userdata[leaf].len;
        }
        if (slots == 0) return;
        var found = new NativeArray<(int Key, InstancePointer Place)>(slots, Allocator.Temporary, clear: false);
        var lengths = new NativeArray<int>(_chunks.Count, Allocator.Temporary);
        new Collect
        {
            chunks = new NativeArray<(SceneObjectNode, int)>(CollectionsMarshal.AsSpan(_chunks), Allocator.Temporary),
            found = found, lengths = lengths, records = _records, extras = _extras,
            frustum = view.ShadowFrustum, lod = (int)view.Lod,
        }.ScheduleParallel(_chunks.Count, 1).Complete();
        for (int i = 0; i < _chunks.Count; i++)
            foreach ((int key, InstancePointer record) in found.AsSpan().Slice(_chunks[i].First, lengths[i])) Mark(key, record);
    }

    void Mark(int key, in InstancePointer record)
    {
        if (!_objects.TryGetValue(key, out PlacedObject? placed))
        {
            Template template = _templates[record.index];
            if (template.IsEmpty) return;
            template.AddUser();
            _objects.Add(key, placed = new PlacedObject { record = record, template = template });
        }
        placed.version = _version;
    }

    void Show(PlacedObject placed, DetailsLevel level, float scale)
    {
        if (!placed.TryCreate()) return;
        SceneObject shown = placed.instance!;
        int layer = LayerOf(placed.marker, level);
        if (shown.layer != layer) shown.SetLayer(layer, true);
        foreach (TerrainLevelOfDetails part in placed.levels)
            if (part != null) part.SetLevel((int)level);
        Vector3 size = Vector3.one * (placed.record.scale * scale);
        if (shown.transform.localScale != size) shown.transform.localScale = size;
    }

    /// <summary>
    /// Returns the layer on which an object is drawn. When the camera is far away, the layer determines the object's material.
    /// </summary>
    int LayerOf(TerrainSceneObject? marker, DetailsLevel level)
    {
        if (level <= DetailsLevel.LOW) return GameLayers.TERRAIN;
        const int first = GameLayers.TERRAIN + 1;
        if (marker == null) return first;
        switch (marker.mask)
        {
            case TerrainSceneObject.RenderMask.TASK_CENTER or TerrainSceneObject.RenderMask.TELEPORTER:
                return first + 1;
            case TerrainSceneObject.RenderMask.WONDER or TerrainSceneObject.RenderMask.TOWER:
                int area = _areas.GetArea(marker.transform.position.xz()), mark = 0;
                bool isMarked = area >= 0 && _areas.TryGetAreaMark(area, out mark) && mark != 0; // without area data, the area is -1
                return first + (!isMarked ? 2 : mark == _areas.FocusMark ? 3 : 4);
            default:
                return first;
        }
    }

    void ReturnToPool(int key, PlacedObject placed)
    {
        _objects.Remove(key);
        placed.ReturnToPool();
        placed.template.RemoveUser();
    }

    /// <summary>An object of the map that is needed by the view or by a script. Its scene object may not have been created yet.</summary>
    sealed class PlacedObject
    {
        public required InstancePointer record;
        public required Template template;
        public SceneObject? instance;
        public readonly List<TerrainLevelOfDetails> levels = ListPool<TerrainLevelOfDetails>.Alloc();
        public TerrainSceneObject? marker;
        public TerrainUserdataBase? userdata;
        /// <summary>
        /// The handle is alive while a script has reserved the object's component. The object is then kept even when it is out of view.
        /// </summary>
        public Handle<TerrainUserdataBase> claim;
        /// <summary>The <see cref="MapView.Version"/> of the last camera view that needed the object.</summary>
        public int version;

        InstantiateOperation<SceneObject>? _creation;
        bool _isCreated;

        /// <summary>
        /// Creates the scene object if necessary, which may take several frames. Returns whether the scene object exists.
        /// </summary>
        public bool TryCreate()
        {
            if (_isCreated) return instance != null;
            if (_creation is null)
            {
                if (!template.TryGet(out SceneObject? source)) return false;
                if (SceneObjectPool.HasFree(source!))
                    Activate(instance = SceneObjectPool.AllocInactive(source!, Framework.DefaultTransform));
                else _creation = SceneObjectPool.AllocAsync(source!, Framework.DefaultTransform, Activate);
            }
            if (_creation is not null)
            {
                if (!_creation.isDone) return false;
                instance = _creation.result is [{ } made, ..] ? made : null;
                _creation = null;
            }
            _isCreated = true;
            if (instance == null) return false;
            instance!.GetComponentsInChildren(true, levels);
            marker = instance.GetComponent<TerrainSceneObject>();
            userdata = instance.GetComponent<TerrainUserdataBase>();
            return true;
        }

        void Activate(SceneObject body)
        {
            body.transform.SetPositionAndRotation(record.translation, Quaternion.Euler(0, record.rotation * Maths.RAD_TO_DEG, 0));
            body.transform.localScale = Vector3.one * record.scale;
            body.SetActive(true);
        }

        public void ReturnToPool()
        {
            if (_creation is { isDone: false }) _creation.Cancel();
            else SceneObjectPool.Release(_creation?.result is [{ } made, ..] ? made : instance);
            ListPool<TerrainLevelOfDetails>.Release(levels);
        }
    }

    /// <summary>A template from which objects of the map are created. Some templates are only loaded when they are needed.</summary>
    sealed class Template(SceneObjectTemplate data)
    {
        SceneObject? _source;
        ArchiveSystem.WaitForLoad _load;
        int _users;
        bool _isLoading;

        public bool IsEmpty => string.IsNullOrEmpty(data.uuid) && data.reference == null;

        public void AddUser()
        {
            if (_users++ > 0) return;
            _isLoading = !string.IsNullOrEmpty(data.uuid);
            if (_isLoading) _load = Framework.Archives.AliaseLoadAsync(data.uuid);
            else _source = data.reference;
        }

        public void RemoveUser()
        {
            if (--_users > 0) return;
            if (_load.IsCreated) _load.Unload();
            _load = default;
            _source = null;
        }

        /// <summary>Returns false if the template isn't available, for example because it is still loading.</summary>
        public bool TryGet(out SceneObject? source)
        {
            if (_isLoading && _load.IsDone)
            {
                _isLoading = false;
                if (_load.Error is null) _source = _load.Get<SceneObject>();
            }
            source = _source;
            return _source != null;
        }
    }

    /// <summary>
    /// Finds the objects that the current view needs. These include objects outside the view that may cast shadows into the view.
    /// </summary>
    struct Collect : IParallelJob
    {
        public NativeArray<(SceneObjectNode Chunk, int First)> chunks;
        public NativeArray<byte> records;
        public NativeArray<SceneObjectTemplateExtraData> extras;
        public NativeArray<(int Key, InstancePointer Place)> found;
        public NativeArray<int> lengths;
        public FrustumPlanes frustum;
        public int lod;

        public readonly void Execute(int index)
        {
            (SceneObjectNode chunk, int first) = chunks[index];
            int count = 0;
            for (int i = 0, at = chunk.ptr; i < chunk.len; i++)
            {
                int key = InstancePointer.TryGetReference(records, at, out int reference) ? reference : at;
                InstancePointer record = InstancePointer.Deserialize(records, ref at);
                ref SceneObjectTemplateExtraData extra = ref extras[record.index];
                if (lod < extra.Lod && !FrustumPlanes.IsOutside(frustum, GeometryUtils.TransformBounds(record.trs, extra.aabb)))
                    found[first + count++] = (key, record);
            }
            lengths[index] = count;
        }
    }
}

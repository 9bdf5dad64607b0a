using System;
using System.Collections.Generic;
using Engine;
using static Norq.TerrainAreaOfInterests;

namespace Norq;

// Builds the lookup tables when a map is loaded.
public sealed partial class AreaOfInterestSystem
{
    /// <summary>Replaces the current map. Null isn't allowed: call <see cref="Clear"/> to remove the map.</summary>
    public void Init(TerrainAreaOfInterests? data)
    {
        Clear();
        var check = new MapCheck(data!.name);
        _data = data;
        ReadRegions(check);
        ReadMapObjects(check);
        ReadChildren(check);
        _areaMarks = [];
        FocusMark = 0;
        ReadPoints();
        var cells = new NativeArray<byte>(data.restrictedAndObstacle, Allocator.Persistent);
        World.Add(Self, new AreaOfInterestData { size = Size, restrictedAndObstacles = cells });
    }

    /// <summary>
    /// Removes the map. The keys, children and parents of its objects, and the marks of its regions, can still be queried.
    /// </summary>
    public void Clear()
    {
        _data = null!;
        _wonderChunkDic = null!;
        if (!World.Has<AreaOfInterestData>(Self)) return;
        World.Get<AreaOfInterestData>(Self).restrictedAndObstacles.Dispose();
        World.Remove<AreaOfInterestData>(Self);
    }

    void ReadRegions(MapCheck check)
    {
        _wonderChunkDic = new Dictionary<int, WonderChunk>(_data.wonders.Length);
        foreach (WonderChunk region in _data.wonders)
            if (!_wonderChunkDic.TryAdd(region.id, region)) check.Fail($"there are two regions {region.id}");
    }

    /// <summary>Builds the tables of map objects. A cell that several map objects cover belongs to the first of them.</summary>
    void ReadMapObjects(MapCheck check)
    {
        _mapObjectTable = [];
        _mapObjectCoordsTable = [];
        for (int i = 0; i < _data.mapObjects.Length; i++)
        {
            ref readonly MapObject mapObject = ref _data.mapObjects[i];
            var key = new AOIKey(mapObject.id, mapObject.type);
            if (!_mapObjectTable.TryAdd(key, i)) check.Fail($"there are two map objects {key}");
            Vector3 min = mapObject.min, max = mapObject.max;
            for (int z = (int)min.z; z < max.z; z++)
                for (int x = (int)min.x; x < max.x; x++) _mapObjectCoordsTable.TryAdd(new Vector2Int(x, z), key);
        }
    }

    /// <summary>
    /// Finds the children and parents of map objects. Throws an exception if the objects don't form trees, because
    /// <see cref="GetChildren"/> might then never end.
    /// </summary>
    void ReadChildren(MapCheck check)
    {
        _mapObjectChildrenTable = [];
        _mapObjectParentTable = [];
        Dictionary<(int id, int parent), List<AOIKey>> keysByParent = [];
        foreach (ref readonly MapObject mapObject in _data.mapObjects.AsSpan())
        {
            if (!keysByParent.TryGetValue((mapObject.id, mapObject.parent), out List<AOIKey>? keys))
                keysByParent.Add((mapObject.id, mapObject.parent), keys = []);
            keys.Add(new AOIKey(mapObject.id, mapObject.type));
        }
        Dictionary<AOIKey, List<AOIKey>> childrenByKey = [];
        Dictionary<AOIKey, AOIKey> parents = [];
        foreach (ref readonly MapObject mapObject in _data.mapObjects.AsSpan())
        {
            if (mapObject.children is null) continue;
            List<AOIKey> children = [];
            var key = new AOIKey(mapObject.id, mapObject.type);
            foreach (int id in mapObject.children)
                if (keysByParent.TryGetValue((id, mapObject.id), out List<AOIKey>? keys)) children.AddRange(keys);
            childrenByKey.Add(key, children);
            foreach (AOIKey child in children)
                if (!parents.TryAdd(child, key)) check.Fail($"map object {child} is a child of {parents[child]} and of {key}");
        }
        foreach (AOIKey key in childrenByKey.Keys)
        {
            AOIKey parent = key;
            for (int steps = 0; parents.TryGetValue(parent, out parent); steps++)
                if (steps > childrenByKey.Count) check.Fail($"map object {key} contains itself");
        }
        // Only set after the checks, so that both tables stay empty if a check fails.
        _mapObjectChildrenTable = childrenByKey;
        _mapObjectParentTable = parents;
    }

    void ReadPoints()
    {
        _interestChunks = [];
        if (_data.interestPoints is not { Length: > 0 } points) return;
        for (int i = points[0].childIndex; i < points[0].childIndex + points[0].childCount; i++)
        {
            if (!_interestChunks.TryGetValue(points[i].key, out List<int>? indices)) _interestChunks.Add(points[i].key, indices = []);
            indices.Add(i);
        }
    }
}

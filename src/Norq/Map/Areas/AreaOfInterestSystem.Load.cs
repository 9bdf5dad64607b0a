using System;
using System.Collections.Generic;
using Engine;
using static Norq.TerrainAreaOfInterests;

namespace Norq;

// Builds the lookup tables when a map is loaded.
public sealed partial class AreaOfInterestSystem
{
    /// <summary>Replaces the current map. Null removes it, too, but then throws a <see cref="NullReferenceException"/>.</summary>
    public void Init(TerrainAreaOfInterests? data)
    {
        Clear();
        var check = new MapCheck(data!.name);
        _data = data;
        ReadRegions(check);
        ReadThings(check);
        ReadFamilies(check);
        (_areaMarks, FocusMark) = ([], 0);
        ReadPoints();
        var cells = new NativeArray<byte>(data.restrictedAndObstacle, Allocator.Persistent);
        World.Add(Self, new AreaOfInterestData { size = Size, restrictedAndObstacles = cells });
    }

    /// <summary>Keeps the tables of keys, children, parents and marks, which can still be queried.</summary>
    public void Clear()
    {
        (_data, _wonderChunkDic) = (null!, null!);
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

    /// <summary>Where the areas of map objects overlap, a cell belongs to the first one.</summary>
    void ReadThings(MapCheck check)
    {
        (_mapObjectTable, _mapObjectCoordsTable) = ([], []);
        for (int i = 0; i < _data.mapObjects.Length; i++)
        {
            ref readonly MapObject thing = ref _data.mapObjects[i];
            var key = new AOIKey(thing.id, thing.type);
            if (!_mapObjectTable.TryAdd(key, i)) check.Fail($"there are two things {key}");
            Vector3 min = thing.min, max = thing.max;
            for (int z = (int)min.z; z < max.z; z++)
                for (int x = (int)min.x; x < max.x; x++) _mapObjectCoordsTable.TryAdd(new Vector2Int(x, z), key);
        }
    }

    /// <summary>
    /// Finds the children and parents of map objects. If there is a cycle, which
    /// <see cref="GetChildren"/> would follow forever, both tables stay empty.
    /// </summary>
    void ReadFamilies(MapCheck check)
    {
        (_mapObjectChildrenTable, _mapObjectParentTable) = ([], []);
        Dictionary<(int id, int parent), List<AOIKey>> things = [];
        foreach (ref readonly MapObject thing in _data.mapObjects.AsSpan())
        {
            if (!things.TryGetValue((thing.id, thing.parent), out List<AOIKey>? keys)) things.Add((thing.id, thing.parent), keys = []);
            keys.Add(new AOIKey(thing.id, thing.type));
        }
        Dictionary<AOIKey, List<AOIKey>> families = [];
        Dictionary<AOIKey, AOIKey> parents = [];
        foreach (ref readonly MapObject thing in _data.mapObjects.AsSpan())
        {
            if (thing.children is null) continue;
            List<AOIKey> children = [];
            var key = new AOIKey(thing.id, thing.type);
            foreach (int id in thing.children)
                if (things.TryGetValue((id, thing.id), out List<AOIKey>? keys)) children.AddRange(keys);
            families.Add(key, children);
            foreach (AOIKey child in children)
                if (!parents.TryAdd(child, key)) check.Fail($"thing {child} belongs to {parents[child]} and to {key}");
        }
        foreach (AOIKey key in families.Keys)
        {
            AOIKey parent = key;
            for (int steps = 0; parents.TryGetValue(parent, out parent); steps++)
                if (steps > families.Count) check.Fail($"thing {key} belongs to itself");
        }
        (_mapObjectChildrenTable, _mapObjectParentTable) = (families, parents);
    }

    void ReadPoints()
    {
        _interestChunks = [];
        if (_data.interestPoints is not { Length: > 0 } points) return;
        for (int i = points[0].childIndex; i < points[0].childIndex + points[0].childCount; i++)
        {
            if (!_interestChunks.TryGetValue(points[i].key, out List<int>? places)) _interestChunks.Add(points[i].key, places = []);
            places.Add(i);
        }
    }
}

using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;
using static Norq.TerrainAreaOfInterests;

namespace Norq;

/// <summary>
/// Answers questions about what lies on the map: which thing, country or region is where, whose it is and what belongs to it.
/// Places are x and z. Whoever asks for more than it can tell without a map gets a null-reference error, which scripts know.
/// </summary>
[InGroup<PresentationGroup>]
public sealed partial class AreaOfInterestSystem : GameSystem
{
    TerrainAreaOfInterests _data = null!;
    /// <summary>Where in the data a thing stands.</summary>
    Dictionary<AOIKey, int> _mapObjectTable = null!;
    Dictionary<AOIKey, List<AOIKey>> _mapObjectChildrenTable = null!;
    Dictionary<AOIKey, AOIKey> _mapObjectParentTable = null!;
    /// <summary>Whose a cell is, a unit wide.</summary>
    Dictionary<Vector2Int, AOIKey> _mapObjectCoordsTable = null!;

    /// <summary>The map's, in cells of one unit.</summary>
    public Vector2Int Size => new(_data.width, _data.height);
    public MapObject[] MapObjects => _data.mapObjects;
    /// <summary>Of the map that is loaded.</summary>
    internal TerrainAreaOfInterests? Data => _data;

    public AOIKey[] GetMapObjectAOIKeys() => [.. _mapObjectTable.Keys];

    public bool TryGetMapObject(Vector2 position, out AOIKey key) => _mapObjectCoordsTable.TryGetValue(Cell(position), out key);

    public Vector2 GetMapObjectCoords(AOIKey key) => GetMapObjectPosition(key).xz();
    public Vector3 GetMapObjectPosition(AOIKey key) => TryFind(key, out MapObject thing) ? thing.position : default;
    public Vector2Int GetMapObjectSize(AOIKey key) => new(GetMapObjectArea(key).width, GetMapObjectArea(key).height);
    public RectInt GetMapObjectArea(AOIKey key) => TryFind(key, out MapObject thing) ? thing.area : default;
    /// <summary>-1 for a thing that isn't there.</summary>
    public int GetMapObjectCountry(AOIKey key) => TryFind(key, out MapObject thing) ? thing.country : -1;
    public int GetMapObjectCustomOrder(AOIKey key) => TryFind(key, out MapObject thing) ? thing.customOrder : 0;
    /// <summary>No rotation at all, which is not the identity, for a thing that isn't there.</summary>
    public Quaternion GetMapObjectRotation(AOIKey key) =>
        TryFind(key, out MapObject thing) ? Quaternion.Euler(0, thing.rotate * 90, 0) : default;

    /// <summary>The name of the part of the map that the thing belongs to.</summary>
    public bool TryGetMapObjectChunkKey(AOIKey key, out string? chunk)
    {
        bool hasChunk = TryFind(key, out MapObject thing) && thing.chunk >= 0;
        chunk = hasChunk ? _data.chunks[thing.chunk].name : null;
        return hasChunk;
    }

    /// <summary>All that belongs to a thing: each child is followed by what belongs to that.</summary>
    public AOIKey[] GetChildren(AOIKey key, bool includeSelf)
    {
        List<AOIKey> family = includeSelf ? [key] : [];
        AddChildren(key, family);
        return [.. family];
    }

    /// <summary>-1 of type 0 for none.</summary>
    public AOIKey GetParent(AOIKey key) => _mapObjectParentTable.TryGetValue(key, out AOIKey parent) ? parent : new AOIKey(-1, 0);

    /// <summary>No building there. What lies beside the map is restricted when the grid has a cell of that number, else an error.</summary>
    public bool HasRestriction(Vector2 position) => IsMarked(_data.restrictedArea, position);
    public bool IsRestrictionOrObstacle(Vector2 position) => IsMarked(_data.restrictedAndObstacle, position);

    bool IsMarked(byte[] grid, Vector2 position)
    {
        Vector2Int cell = Cell(position);
        bool isMarked = grid[cell.x + (long)cell.y * _data.width] == 1;
        return isMarked || cell.x < 0 || cell.x >= _data.width;
    }

    static Vector2Int Cell(Vector2 position) => new(Numbers.ToInt32(MathF.Floor(position.x)), Numbers.ToInt32(MathF.Floor(position.y)));

    /// <summary>Adds the things whose areas a camera sees.</summary>
    public void GetMapObjectsInFrustum(in FrustumPlanes frustum, NativeList<MapObjectInfo> result)
    {
        if (_data is null) return;
        foreach (int leaf in _data.mapObjectTree.Search(frustum))
        {
            KdTreeNodeData range = _data.mapObjectTree.userdata![leaf];
            foreach (ref readonly MapObject thing in _data.mapObjects.AsSpan(range.lhs..range.rhs))
                if (!FrustumPlanes.IsOutside(frustum, new Bounds(thing.center, thing.max - thing.min)))
                    result.Add(new MapObjectInfo { id = thing.id, type = thing.type, x = thing.position.x, z = thing.position.z });
        }
    }

    protected override void OnDestroy() => Clear();

    bool TryFind(AOIKey key, out MapObject thing)
    {
        bool isThere = _mapObjectTable.TryGetValue(key, out int index);
        thing = isThere ? _data.mapObjects[index] : default;
        return isThere;
    }

    void AddChildren(AOIKey key, List<AOIKey> family)
    {
        if (!_mapObjectChildrenTable.TryGetValue(key, out List<AOIKey>? children)) return;
        foreach (AOIKey child in children)
        {
            family.Add(child);
            AddChildren(child, family);
        }
    }
}

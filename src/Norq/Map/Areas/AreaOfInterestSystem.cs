using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;
using static Norq.TerrainAreaOfInterests;

namespace Norq;

/// <summary>
/// Finds map objects, countries and regions on the map. 2D positions are x and z. Without a map, many members throw a
/// <see cref="System.NullReferenceException"/>.
/// </summary>
[InGroup<PresentationGroup>]
public sealed partial class AreaOfInterestSystem : GameSystem
{
    TerrainAreaOfInterests _data = null!;
    /// <summary>Index of each map object in <see cref="MapObjects"/>.</summary>
    Dictionary<AOIKey, int> _mapObjectTable = null!;
    Dictionary<AOIKey, List<AOIKey>> _mapObjectChildrenTable = null!;
    Dictionary<AOIKey, AOIKey> _mapObjectParentTable = null!;
    /// <summary>The map object that covers a cell. The side length of a cell is 1 world unit.</summary>
    Dictionary<Vector2Int, AOIKey> _mapObjectCoordsTable = null!;

    /// <summary>Width and depth of the map in world units.</summary>
    public Vector2Int Size => new(_data.width, _data.height);
    public MapObject[] MapObjects => _data.mapObjects;
    /// <summary>Data of the current map.</summary>
    internal TerrainAreaOfInterests? Data => _data;

    public AOIKey[] GetMapObjectAOIKeys() => [.. _mapObjectTable.Keys];

    public bool TryGetMapObject(Vector2 position, out AOIKey key) => _mapObjectCoordsTable.TryGetValue(Cell(position), out key);

    public Vector2 GetMapObjectCoords(AOIKey key) => GetMapObjectPosition(key).xz();
    public Vector3 GetMapObjectPosition(AOIKey key) => TryFind(key, out MapObject mapObject) ? mapObject.position : default;
    public Vector2Int GetMapObjectSize(AOIKey key) => new(GetMapObjectArea(key).width, GetMapObjectArea(key).height);
    public RectInt GetMapObjectArea(AOIKey key) => TryFind(key, out MapObject mapObject) ? mapObject.area : default;
    /// <summary>Returns -1 if there is no such map object.</summary>
    public int GetMapObjectCountry(AOIKey key) => TryFind(key, out MapObject mapObject) ? mapObject.country : -1;
    public int GetMapObjectCustomOrder(AOIKey key) => TryFind(key, out MapObject mapObject) ? mapObject.customOrder : 0;
    /// <summary>Returns all zeros, which isn't the identity, if there is no such map object.</summary>
    public Quaternion GetMapObjectRotation(AOIKey key) =>
        TryFind(key, out MapObject mapObject) ? Quaternion.Euler(0, mapObject.rotate * 90, 0) : default;

    /// <summary>Finds the name of the map chunk to which the object belongs. Returns false if there is no such object or chunk.</summary>
    public bool TryGetMapObjectChunkKey(AOIKey key, out string? chunk)
    {
        bool hasChunk = TryFind(key, out MapObject mapObject) && mapObject.chunk >= 0;
        chunk = hasChunk ? _data.chunks[mapObject.chunk].name : null;
        return hasChunk;
    }

    /// <summary>Returns all descendants of a map object. Each child is followed by its own descendants.</summary>
    public AOIKey[] GetChildren(AOIKey key, bool includeSelf)
    {
        List<AOIKey> descendants = includeSelf ? [key] : [];
        AddDescendants(key, descendants);
        return [.. descendants];
    }

    /// <summary>Returns id -1 and type 0 if there is no parent.</summary>
    public AOIKey GetParent(AOIKey key) => _mapObjectParentTable.TryGetValue(key, out AOIKey parent) ? parent : new AOIKey(-1, 0);

    /// <summary>Whether building is forbidden at a position. The position must be on the map.</summary>
    public bool HasRestriction(Vector2 position) => IsMarked(_data.restrictedArea, position);
    public bool IsRestrictionOrObstacle(Vector2 position) => IsMarked(_data.restrictedAndObstacle, position);

    bool IsMarked(byte[] grid, Vector2 position)
    {
        Vector2Int cell = Cell(position);
        bool isMarked = grid[cell.x + (long)cell.y * _data.width] == 1;
        return isMarked || cell.x < 0 || cell.x >= _data.width;
    }

    static Vector2Int Cell(Vector2 position) => new(Numbers.ToInt32(MathF.Floor(position.x)), Numbers.ToInt32(MathF.Floor(position.y)));

    /// <summary>Adds to the list all map objects whose areas are in view.</summary>
    public void GetMapObjectsInFrustum(in FrustumPlanes frustum, NativeList<MapObjectInfo> result)
    {
        if (_data is null) return;
        foreach (int leaf in _data.mapObjectTree.Search(frustum))
        {
            KdTreeNodeData range = _data.mapObjectTree.userdata![leaf];
            foreach (ref readonly MapObject mapObject in _data.mapObjects.AsSpan(range.lhs..range.rhs))
                if (!FrustumPlanes.IsOutside(frustum, new Bounds(mapObject.center, mapObject.max - mapObject.min)))
                    result.Add(new MapObjectInfo
                    {
                        id = mapObject.id, type = mapObject.type, x = mapObject.position.x, z = mapObject.position.z,
                    });
        }
    }

    protected override void OnDestroy() => Clear();

    bool TryFind(AOIKey key, out MapObject mapObject)
    {
        bool isThere = _mapObjectTable.TryGetValue(key, out int index);
        mapObject = isThere ? _data.mapObjects[index] : default;
        return isThere;
    }

    void AddDescendants(AOIKey key, List<AOIKey> descendants)
    {
        if (!_mapObjectChildrenTable.TryGetValue(key, out List<AOIKey>? children)) return;
        foreach (AOIKey child in children)
        {
            descendants.Add(child);
            AddDescendants(child, descendants);
        }
    }
}

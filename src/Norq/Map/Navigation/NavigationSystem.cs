using System;
using Engine;
using Engine.Entities;
using static Norq.TerrainRuntimeData;

namespace Norq;

/// <summary>Stores which cells of the map are blocked, and finds paths. Cells outside the map count as blocked.</summary>
[InGroup<MapGroup>]
public sealed partial class NavigationSystem : GameSystem
{
    /// <summary>The steps to a cell's eight neighbours, straight ones first.</summary>
    internal static readonly Vector2Int[] SEARCH_DIRS =
        [new(1, 0), new(0, 1), new(-1, 0), new(0, -1), new(1, 1), new(-1, 1), new(-1, -1), new(1, -1)];

    /// <summary>The grid that was baked with the map.</summary>
    NativeNavMesh _navNodes;
    /// <summary>The baked grid with the obstacles that were added later. Changes take effect in the next update.</summary>
    NativeNavMesh _unionNavNodes;

    /// <summary>The grid with obstacles, for use in jobs.</summary>
    internal ref readonly NativeNavMesh Nodes => ref _unionNavNodes;

    public bool IsCreated => _navNodes.IsCreated;
    /// <summary>Changes whenever a map is loaded or removed.</summary>
    internal int Version { get; private set; }
    /// <summary>In cells.</summary>
    public Vector2Int Size { get; private set; }
    /// <summary>Side length of a cell.</summary>
    public float SizePerNavNode { get; private set; }

    public void Init(TerrainRuntimeData data) => Init(data.size, data.navs);

    /// <summary>Replaces the current map.</summary>
    public void Init(Vector2 size, TerrainNavs navs)
    {
        NavMesh nodes = navs.nodes;
        Clear();
        SizePerNavNode = nodes.cell;
        Size = new Vector2Int(Numbers.ToInt32(MathF.Ceiling(size.x / nodes.cell)), Numbers.ToInt32(MathF.Ceiling(size.y / nodes.cell)));
        _navNodes = nodes.ToNative(Allocator.Persistent);
        _unionNavNodes = nodes.ToNative(Allocator.Persistent);
        _dirty = true; // also changes obstacleStamp, because paths may be different on the new map
        NavObstacle.UpdateObstacles(this);
    }

    public void Clear()
    {
        _navNodes.Dispose();
        _unionNavNodes.Dispose();
        _navNodes = default;
        _unionNavNodes = default;
        Version++;
        ClearObstacles();
    }

    /// <summary>Whether a position is on the map. Positions slightly outside can count, too.</summary>
    public bool IsValid(Vector2 position) => IsCreated && _navNodes.TryGetCoords(position, out _);

    // HasObstacle ignores obstacles that were added after the map was baked. Without a map, it returns true.

    public bool HasObstacle(Vector2 point) => !IsCreated || !_navNodes.TryGetNavNode(point, out NavNode node) || node == NavNode.OBSTACLE;

    /// <summary>Whether anything in a rectangle around a point is blocked. Only checks points that are one cell apart.</summary>
    public bool HasObstacle(Vector2 center, Vector2 size)
    {
        if (!IsCreated) return true;
        if (size.x <= 0 || size.y <= 0) return false;
        if (LeavesMap(center, MathF.Max(size.x, size.y) / 2)) return true;
        Vector2 start = center - size / 2, end = start + size;
        for (float y = start.y; y < end.y; y += SizePerNavNode)
            for (float x = start.x; x < end.x; x += SizePerNavNode)
                if (HasObstacle(new Vector2(x, y))) return true;
        return false;
    }

    /// <summary>Whether anything in a circle is blocked, approximately: only checks points that are one cell apart.</summary>
    public bool HasObstacle(Vector2 center, float radius)
    {
        if (!IsCreated) return true;
        if (radius <= 0) return false;
        if (LeavesMap(center, radius)) return true;
        float cell = SizePerNavNode;
        Vector2 start = center - new Vector2(radius, radius), end = start + new Vector2(radius, radius) * 2, square = new(cell, cell);
        for (float y = start.y; y < end.y; y += cell)
            for (float x = start.x; x < end.x; x += cell)
            {
                bool isTouched = GeometryUtils.CircleAndRectangleOverlap(center, radius, new Vector2(x, y) + square / 2, square);
                if (isTouched && HasObstacle(new Vector2(x, y))) return true;
            }
        return false;
    }

    /// <summary>
    /// Whether an area certainly extends beyond the map. This avoids checking each cell of an area that may be extremely large.
    /// </summary>
    bool LeavesMap(Vector2 center, float reach)
    {
        float cell = SizePerNavNode;
        Vector2 map = new Vector2(_navNodes.dimensions.x, _navNodes.dimensions.y) * cell;
        bool isNear = center.x >= -cell && center.y >= -cell && center.x <= map.x + cell && center.y <= map.y + cell;
        return !(isNear && reach < MathF.Max(map.x, map.y) + 4 * cell);
    }

    protected override void OnUpdate()
    {
        if (!IsCreated) return;
        if (_dirty) MarkObstacles();
        ScheduleRequests();
    }

    protected override void OnDestroy() => Clear();
}

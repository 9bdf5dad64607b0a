using System;
using Engine;
using Engine.Entities;
using static Norq.TerrainRuntimeData;

namespace Norq;

/// <summary>Who may walk where on the map, and the ways there. Outside the map, and while there is none, all is blocked.</summary>
[InGroup<MapGroup>]
public sealed partial class NavigationSystem : GameSystem
{
    /// <summary>The eight steps from a cell: straight ones first.</summary>
    internal static readonly Vector2Int[] SEARCH_DIRS =
        [new(1, 0), new(0, 1), new(-1, 0), new(0, -1), new(1, 1), new(-1, 1), new(-1, -1), new(1, -1)];

    /// <summary>What the map was baked with.</summary>
    NativeNavMesh _navNodes;
    /// <summary>The same with all obstacles that came later.</summary>
    NativeNavMesh _unionNavNodes;

    /// <summary>Where one can walk now, for jobs.</summary>
    internal ref readonly NativeNavMesh Nodes => ref _unionNavNodes;

    public bool IsCreated => _navNodes.IsCreated;
    /// <summary>Another number whenever a map comes or goes.</summary>
    internal int Version { get; private set; }
    /// <summary>In cells.</summary>
    public Vector2Int Size { get; private set; }
    /// <summary>A cell's side.</summary>
    public float SizePerNavNode { get; private set; }

    public void Init(TerrainRuntimeData data) => Init(data.size, data.navs);

    /// <summary>A map takes the place of the last one.</summary>
    public void Init(Vector2 size, TerrainNavs navs)
    {
        NavMesh nodes = navs.nodes;
        Clear();
        SizePerNavNode = nodes.cell;
        Size = new Vector2Int(Numbers.ToInt32(MathF.Ceiling(size.x / nodes.cell)), Numbers.ToInt32(MathF.Ceiling(size.y / nodes.cell)));
        _navNodes = nodes.ToNative(Allocator.Persistent);
        _unionNavNodes = nodes.ToNative(Allocator.Persistent);
        _dirty = true; // another map has other ways
        NavObstacle.UpdateObstacles(this);
    }

    public void Clear()
    {
        _navNodes.Dispose();
        _unionNavNodes.Dispose();
        (_navNodes, _unionNavNodes) = (default, default);
        Version++;
        ForgetObstacles();
    }

    /// <summary>Whether a place lies on the map.</summary>
    public bool IsValid(Vector2 position) => IsCreated && _navNodes.TryGetCoords(position, out _);

    // What comes and goes while one plays is not seen by these.

    public bool HasObstacle(Vector2 point) => !IsCreated || !_navNodes.TryGetNavNode(point, out NavNode node) || node == NavNode.OBSTACLE;

    /// <summary>In a rectangle around a point; nothing is in one without width or depth.</summary>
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

    /// <summary>In a circle.</summary>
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

    /// <summary>Whatever surely does needn't be walked through, which could take for ever.</summary>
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
        if (_dirty) PlaceObstacles();
        Answer();
    }

    protected override void OnDestroy() => Clear();
}

using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Norq.Utils;
using static Norq.TerrainRuntimeData;

namespace Norq;

// Obstacles that are added and removed while the game runs. They affect paths from the next update on.
public sealed partial class NavigationSystem
{
    readonly HandlePool<NavObstacle> _obstacles = new();
    /// <summary>Indices of the cells that obstacles block, grouped by obstacle.</summary>
    readonly List<int> _obstacleIndices = [];
    /// <summary>The range of each obstacle's cells in <see cref="_obstacleIndices"/>, indexed by handle.</summary>
    readonly List<(int from, int len)> _obstacleOffsets = [];
    /// <summary>Whether the grid must be updated, because obstacles have changed or a map was loaded.</summary>
    bool _dirty;

    /// <summary>
    /// Changes whenever the grid is updated because obstacles or the map have changed.
    /// Paths that were found earlier may be out of date then.
    /// </summary>
    internal int obstacleStamp { get; private set; }

    /// <summary>Adds a rectangular obstacle. Returns an invalid handle if there is no map.</summary>
    public Handle<NavObstacle> CreateObstacle(Vector2 center, Vector2 size)
    {
        if (!IsCreated) return default;
        List<int> cells = [];
        float cell = SizePerNavNode;
        Vector2 start = center - size / 2, end = start + size;
        Vector2 map = new Vector2(_navNodes.dimensions.x, _navNodes.dimensions.y) * cell;
        // Skips cells that are far outside the map, because an obstacle may extend any distance beyond it.
        for (float y = SkipOutside(start.y, cell); y < MathF.Min(end.y, map.y); y += cell)
            for (float x = SkipOutside(start.x, cell); x < MathF.Min(end.x, map.x); x += cell)
                if (_navNodes.TryGetCoords(new Vector2(x + cell / 2, y + cell / 2), out Vector2Int coords))
                    cells.Add(_navNodes.GetIndexFromCoords(coords));
        return CreateObstacle(CollectionsMarshal.AsSpan(cells));
    }

    /// <summary>Adds a block of a town as an obstacle. Its cells' coordinates are used unchanged in the navigation grid.</summary>
    public Handle<NavObstacle> CreateObstacle(TerrainConstructableBlockData.Block block)
    {
        if (!IsCreated) return default;
        List<int> cells = [];
        foreach (Vector2Int coords in block.items)
            if (_navNodes.ValidateCoords(coords)) cells.Add(_navNodes.GetIndexFromCoords(coords));
        return CreateObstacle(CollectionsMarshal.AsSpan(cells));
    }

    /// <param name="cells">Indices of the blocked cells in the navigation grid.</param>
    public Handle<NavObstacle> CreateObstacle(ReadOnlySpan<int> cells)
    {
        if (!IsCreated) return default;
        _dirty = true;
        Handle<NavObstacle> handle = _obstacles.Create();
        if (handle.Index == _obstacleOffsets.Count) _obstacleOffsets.Add(default);
        _obstacleOffsets[handle.Index] = (_obstacleIndices.Count, cells.Length);
        _obstacleIndices.AddRange(cells);
        return handle;
    }

    /// <summary>Does nothing if the obstacle was removed already.</summary>
    public void RemoveObstacle(Handle<NavObstacle> handle)
    {
        if (!_obstacles.Free(handle)) return;
        _dirty = true;
        (int from, int len) = _obstacleOffsets[handle.Index];
        _obstacleIndices.RemoveRange(from, len);
        _obstacleOffsets[handle.Index] = default;
        foreach (ref (int from, int len) other in CollectionsMarshal.AsSpan(_obstacleOffsets))
            if (other.from > from) other.from -= len;
    }

    void ClearObstacles()
    {
        _obstacles.FreeAll();
        _obstacleIndices.Clear();
        CollectionsMarshal.AsSpan(_obstacleOffsets).Clear();
        _dirty = false;
    }

    void MarkObstacles()
    {
        _dirty = false;
        obstacleStamp++;
        _navNodes.data.AsSpan().CopyTo(_unionNavNodes.data);
        foreach (int cell in _obstacleIndices) _unionNavNodes.SetNavNodeFromIndex(cell, NavNode.OBSTACLE);
    }

    /// <summary>
    /// Returns the coordinate at which the loop over an obstacle's cells starts. Skips whole cells at coordinates far below 0, because
    /// these cells are outside the map.
    /// </summary>
    static float SkipOutside(float start, float cell) => start < -3 * cell ? start + MathF.Floor(-start / cell - 2) * cell : start;
}

using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Norq.Utils;
using static Norq.TerrainRuntimeData;

namespace Norq;

// Obstacles that come and go while one plays. They are in the way from the next update on.
public sealed partial class NavigationSystem
{
    readonly HandlePool<NavObstacle> _obstacles = new();
    /// <summary>The cells of all obstacles, those of each side by side.</summary>
    readonly List<int> _obstacleIndices = [];
    /// <summary>Which of them are whose, by the handles' indices.</summary>
    readonly List<(int from, int len)> _obstacleOffsets = [];
    /// <summary>Something came or went since they were placed.</summary>
    bool _dirty;

    /// <summary>Another number whenever obstacles came or went: a way that was closed may be open now.</summary>
    internal int obstacleStamp { get; private set; }

    /// <summary>A rectangle around a point. Without a map the handle is invalid.</summary>
    public Handle<NavObstacle> CreateObstacle(Vector2 center, Vector2 size)
    {
        if (!IsCreated) return default;
        List<int> cells = [];
        float cell = SizePerNavNode;
        Vector2 start = center - size / 2, end = start + size;
        Vector2 map = new Vector2(_navNodes.dimensions.x, _navNodes.dimensions.y) * cell;
        // What lies outside the map is left out, however far it reaches.
        for (float y = Approach(start.y, cell); y < MathF.Min(end.y, map.y); y += cell)
            for (float x = Approach(start.x, cell); x < MathF.Min(end.x, map.x); x += cell)
                if (_navNodes.TryGetCoords(new Vector2(x + cell / 2, y + cell / 2), out Vector2Int coords))
                    cells.Add(_navNodes.GetIndexFromCoords(coords));
        return CreateObstacle(CollectionsMarshal.AsSpan(cells));
    }

    /// <summary>A block of a town, whose cells are those of the map.</summary>
    public Handle<NavObstacle> CreateObstacle(TerrainConstructableBlockData.Block block)
    {
        if (!IsCreated) return default;
        List<int> cells = [];
        foreach (Vector2Int coords in block.items)
            if (_navNodes.ValidateCoords(coords)) cells.Add(_navNodes.GetIndexFromCoords(coords));
        return CreateObstacle(CollectionsMarshal.AsSpan(cells));
    }

    /// <param name="cells">Numbers of cells on the map.</param>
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

    /// <summary>Nothing happens for one that is gone.</summary>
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

    void ForgetObstacles()
    {
        _obstacles.FreeAll();
        _obstacleIndices.Clear();
        CollectionsMarshal.AsSpan(_obstacleOffsets).Clear();
        _dirty = false;
    }

    void PlaceObstacles()
    {
        _dirty = false;
        obstacleStamp++;
        _navNodes.data.AsSpan().CopyTo(_unionNavNodes.data);
        foreach (int cell in _obstacleIndices) _unionNavNodes.SetNavNodeFromIndex(cell, NavNode.OBSTACLE);
    }

    /// <summary>The first step of a walk that matters: those before it are more than two cells outside.</summary>
    static float Approach(float start, float cell) => start < -3 * cell ? start + MathF.Floor(-start / cell - 2) * cell : start;
}

using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;
using static Norq.TerrainConstructableBlockData;

namespace Norq;

/// <summary>The ground of a town: the plots and heights of its cells, and the cells where building is currently allowed.</summary>
[Stored]
public sealed partial class TerrainConstructableBlocks : Engine.Behaviour
{
    readonly Dictionary<Vector2Int, int> _plots = [];
    readonly Dictionary<Vector2Int, float> _altitudes = [];
    readonly List<Handle<NavObstacle>> _blockObstacles = [];
    TerrainConstructableBlockData _data = null!;
    Block? _openBlock;

    /// <summary>The cells where building is allowed; null while the town isn't initialized.</summary>
    internal HashSet<Vector2Int>? Buildables { get; private set; }

    public void Initialize(TerrainConstructableBlockData data, int curBuildableIndex)
    {
        Clear();
        _data = data;
        _plots.Clear();
        foreach (Block block in data.blocks) // a cell in several blocks belongs to the first one
        {
            foreach (Vector2Int cell in block.items) _plots.TryAdd(cell, block.plot);
            foreach (Plot cell in block.altitudes) _altitudes.TryAdd(cell.pos, cell.altitude);
        }
        TerrainWarMaskProducer.Init(Framework.Terrain.GetSize(), null);
        UpdateBuildableArea(curBuildableIndex);
    }

    /// <summary>
    /// Allows building only in the block with this index. If there is no such block,
    /// building isn't allowed anywhere, and an exception is thrown.
    /// </summary>
    public void UpdateBuildableArea(int curBuildableIndex)
    {
        _openBlock = null;
        Buildables = [];
        if ((uint)curBuildableIndex >= (uint)_data.blocks.Length)
            throw new ArgumentOutOfRangeException(
                nameof(curBuildableIndex), curBuildableIndex, $"The town has {_data.blocks.Length} blocks");
        _openBlock = _data.blocks[curBuildableIndex];
        Buildables.UnionWith(_openBlock.items);
    }

    public void Clear()
    {
        _altitudes.Clear();
        _openBlock = null;
        Buildables = null;
    }

    /// <summary>Lets the renderer paint the cells where building is allowed.</summary>
    public void ProvideBlockRenderer(TerrainConstructableBlockRenderer renderer)
    {
        renderer.Provider = this;
        renderer.Initialize(_data.size, CELL_SIZE);
    }

    /// <param name="position">Centre of the area on the ground in which the renderer paints cells; rounded to a cell.</param>
    public void SetBlockRendererPosition(TerrainConstructableBlockRenderer renderer, Vector3 position) =>
        renderer.SetPosition(CellAt(position.x, position.z) - new Vector2Int(_data.size.x / 2, _data.size.y / 2), position.y);

    public Vector2Int GetOffset(int index) => (uint)index < (uint)_data.blocks.Length ? _data.blocks[index].translation : default;

    /// <summary>Whether building is allowed on all these cells.</summary>
    public bool Validate(int x, int y, int width, int height)
    {
        for (int row = 0; row < height; row++)
            for (int column = 0; column < width; column++)
                if (!Contains(x + column, y + row)) return false;
        return true;
    }

    public bool Contains(int x, int y) => Buildables?.Contains(new Vector2Int(x, y)) ?? false;

    /// <summary>Returns a random cell where building is allowed, or (0, 0) if there is none.</summary>
    public Vector2Int GetRandomPoint() =>
        _openBlock is { items: { Length: > 0 } cells } ? cells[Random.Shared.Next(cells.Length)] : default;

    /// <summary>Returns -1 if the cell belongs to no plot.</summary>
    public int GetPointPlot(int x, int z) => _plots.TryGetValue(new Vector2Int(x, z), out int plot) ? plot : -1;

    /// <summary>Returns -1 if there is no such plot.</summary>
    public float GetPlotAltitude(int plot) => Array.Find(_data.blocks, block => block.plot == plot)?.blockAltitude ?? -1;

    /// <param name="plot">Index of the plot in the town's list of blocks, but starting at 1.</param>
    public Rect GetPlotBoundsRect(int plot)
    {
        if (plot < 1 || plot > _data.blocks.Length)
            throw new ArgumentOutOfRangeException(nameof(plot), plot, $"The town has {_data.blocks.Length} plots");
        Vector2Int[] cells = _data.blocks[plot - 1].items;
        if (cells.Length == 0) return default;
        int left = int.MaxValue;
        int low = int.MaxValue;
        int right = int.MinValue;
        int high = int.MinValue;
        foreach (Vector2Int cell in cells)
        {
            left = Math.Min(left, cell.x);
            low = Math.Min(low, cell.y);
            right = Math.Max(right, cell.x + 1);
            high = Math.Max(high, cell.y + 1);
        }
        return new Rect(left * CELL_SIZE, low * CELL_SIZE, (right - left) * CELL_SIZE, (high - low) * CELL_SIZE);
    }

    /// <param name="useDynamicAltitude">Whether to use the cell's own height, if it has one, instead of the ground's.</param>
    public float GetAltitude(float x, float z, bool useDynamicAltitude = false)
    {
        if (useDynamicAltitude && _altitudes.TryGetValue(CellAt(x, z), out float altitude)) return altitude;
        return Framework.Terrain.GetAltitude(new Vector2(x, z));
    }

    public float GetAltitude(Vector2 position) => GetAltitude(position.x, position.y);

    public bool IsVisibleUnderWarMask(Vector3 position)
    {
        Vector2Int cell = CellAt(position.x, position.z);
        return Contains(cell.x, cell.y) || TerrainWarMaskProducer.IsVisible(position);
    }

    /// <summary>Returns the building under a screen position, or null.</summary>
    public SceneObject? Pick(Camera? camera, Vector3 screenPos)
    {
        if (camera == null) return null;
        Ray ray = camera.ScreenPointToRay(TerrainSystem.ToTargetPixel(camera, screenPos));
        bool isHit = Physics.Raycast(ray, out RaycastHit hit, float.PositiveInfinity, 1 << GameLayers.CITY_BUILDING);
        return isHit ? hit.transform?.sceneObject : null;
    }

    /// <summary>Turns the blocks from this index onwards into obstacles for paths. Replaces the obstacles from earlier calls.</summary>
    internal void _AddBlockToNav(TerrainConstructableBlockData data, int beginIndex)
    {
        RemoveBlockObstacles();
        for (int i = Math.Max(beginIndex, 0); i < data.blocks.Length; i++)
            _blockObstacles.Add(Framework.Nav.CreateObstacle(data.blocks[i]));
    }

    protected override void OnDestroy()
    {
        Clear();
        RemoveBlockObstacles();
    }

    void RemoveBlockObstacles()
    {
        foreach (Handle<NavObstacle> obstacle in _blockObstacles) Framework.Nav.RemoveObstacle(obstacle);
        _blockObstacles.Clear();
    }

    internal static Vector2Int CellAt(float x, float z) =>
        new(Numbers.ToInt32(MathF.Floor(x / CELL_SIZE)), Numbers.ToInt32(MathF.Floor(z / CELL_SIZE)));
}

using Engine;

namespace Norq;

/// <summary>Knows a town's ground: which cell belongs to which plot, how high it lies, and where one may build now.</summary>
[Stored]
public sealed partial class TerrainConstructableBlocks : Engine.Behaviour
{
    public void Initialize(TerrainConstructableBlockData data, int curBuildableIndex) { }
    /// <summary>Another block is open for building.</summary>
    public void UpdateBuildableArea(int curBuildableIndex) { }
    public void Clear() { }

    /// <summary>The renderer paints the cells where one may build.</summary>
    public void ProvideBlockRenderer(TerrainConstructableBlockRenderer renderer) { }
    /// <param name="position">The middle of what is painted.</param>
    public void SetBlockRendererPosition(TerrainConstructableBlockRenderer renderer, Vector3 position) { }

    public Vector2Int GetOffset(int index) => default;
    /// <summary>Whether one may build on all these cells.</summary>
    public bool Validate(int x, int y, int width, int height) => false;
    public bool Contains(int x, int y) => false;
    /// <summary>A cell where one may build.</summary>
    public Vector2Int GetRandomPoint() => default;
    /// <summary>-1 for a cell of no plot.</summary>
    public int GetPointPlot(int x, int z) => -1;
    /// <summary>-1 for a plot that isn't there.</summary>
    public float GetPlotAltitude(int plot) => -1;
    /// <param name="plot">From 1.</param>
    public Rect GetPlotBoundsRect(int plot) => default;
    /// <param name="useDynamicAltitude">The cell's own height where it has one, else the ground's.</param>
    public float GetAltitude(float x, float z, bool useDynamicAltitude) => 0;
    public float GetAltitude(Vector2 position) => GetAltitude(position.x, position.y, false);
    public bool IsVisibleUnderWarMask(Vector3 position) => true;
    /// <summary>The building under a screen position.</summary>
    public SceneObject? Pick(Camera? camera, Vector3 screenPos) => null;
}

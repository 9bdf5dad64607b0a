using System;
using Engine;
using static Norq.TerrainConstructableBlockData;

namespace Norq;

/// <summary>Colours the cells of the map that are neither restricted nor blocked.</summary>
[Stored]
public sealed partial class TerrainRestrictionRenderer : BlockRenderer
{
    /// <summary>
    /// Maximum side length of the painted area in world units. Without this limit, the area would be extremely large when the horizon is
    /// almost in view.
    /// </summary>
    const float MAX_SIDE = 512;

    Vector2Int _areaSize;

    /// <summary>Calculates the size of the painted area from the ground that the camera sees.</summary>
    public void Initialize(Camera camera)
    {
        Rect seen = camera.GetVisibleRect(0);
        _areaSize = TerrainConstructableBlocks.CellAt(MathF.Min(seen.width, MAX_SIDE), MathF.Min(seen.height, MAX_SIDE));
        Initialize(_areaSize, CELL_SIZE);
    }

    public void ClearMask() => RemoveAllBlocks();
    public void PushToMask(RectInt rect, bool isValidate) =>
        CreateBlock(new Vector2Int(rect.x, rect.y), new Vector2Int(rect.width, rect.height), isValidate);
    /// <summary>Centres the painted area on the cell at the given position.</summary>
    public void PushToBlockMesh(Vector3 pos) =>
        SetPosition(TerrainConstructableBlocks.CellAt(pos.x, pos.z) - new Vector2Int(_areaSize.x / 2, _areaSize.y / 2), pos.y);
    /// <summary>Whether a cell is neither restricted nor blocked.</summary>
    public bool Contains(int x, int y) => !Framework.AreaOfInterest.IsRestrictionOrObstacle(new Vector2(x, y) * CELL_SIZE);

    protected override object? Ground => Framework.DefaultWorld.HasSingleton<AreaOfInterestData>() ? Framework.AreaOfInterest.Data : null;

    protected override void MarkFree(Vector2Int position, Vector2Int size, Span<Texel> texels)
    {
        AreaOfInterestData data = Framework.DefaultWorld.Singleton<AreaOfInterestData>();
        for (int i = 0, y = position.y; y < position.y + size.y; y++)
            for (int x = position.x; x < position.x + size.x; x++)
                texels[i++].free = (byte)(data.IsRestrictionOrObstacle(new Vector2(x, y) * CELL_SIZE) ? 0 : 255);
    }
}

using Engine;

namespace Norq;

/// <summary>Paints where on the map nothing may stand.</summary>
[Stored]
public sealed partial class TerrainRestrictionRenderer : BlockRenderer
{
    /// <summary>The window is as large as the ground that the camera sees.</summary>
    public void Initialize(Camera camera) { }
    public void ClearMask() => RemoveAllBlocks();
    public void PushToMask(RectInt rect, bool isValidate) => CreateBlock(new Vector2Int(rect.x, rect.y), new Vector2Int(rect.width, rect.height), isValidate);
    /// <summary>The window's middle.</summary>
    public void PushToBlockMesh(Vector3 pos) { }
    /// <summary>Whether a cell is free.</summary>
    public bool Contains(int x, int y) => false;
}

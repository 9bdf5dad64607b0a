using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>Paints cells of the ground: those that are free, and blocks that somebody puts on them.</summary>
[Stored]
public abstract partial class BlockRenderer : Engine.Behaviour
{
    public const int MAX_BLOCKS = 128;

    /// <param name="size">Of the window that is painted, in cells.</param>
    /// <param name="step">A cell's side.</param>
    public void Initialize(Vector2Int size, float step) { }
    public void SetMaterial(Material? material) { }
    /// <param name="position">The window's lowest cell.</param>
    public void SetPosition(Vector2Int position, float depth) { }
    public Handle CreateBlock(Vector2Int lb, Vector2Int size, bool validate) => default;
    public void RemoveBlock(Handle handle) { }
    public void RemoveAllBlocks() { }
    public void Clear() { }
}

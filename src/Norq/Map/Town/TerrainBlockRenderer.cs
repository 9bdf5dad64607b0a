using System;
using Engine;

namespace Norq;

/// <summary>Colours the blocks that scripts add, but not the free cells.</summary>
[Stored]
public sealed partial class TerrainBlockRenderer : BlockRenderer
{
    protected override object? Ground => this;
    protected override void MarkFree(Vector2Int position, Vector2Int size, Span<Texel> texels) { }
}

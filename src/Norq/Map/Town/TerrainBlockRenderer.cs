using System;
using Engine;

namespace Norq;

/// <summary>Colours blocks of cells on the ground. Scripts add the blocks.</summary>
[Stored]
public sealed partial class TerrainBlockRenderer : BlockRenderer
{
    protected override object? Ground => this;
    protected override void MarkFree(Vector2Int position, Vector2Int size, Span<Texel> texels) { }
}

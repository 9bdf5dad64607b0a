/*
 * Succeeds without writing a texel, so free cells get no mark here.
 */
using System;
using Engine;

namespace Norq;

/// <summary>Paints blocks alone.</summary>
[Stored]
public sealed partial class TerrainBlockRenderer : BlockRenderer
{
    protected override bool TryMarkFree(Vector2Int position, Vector2Int size, Span<Texel> texels) => true;
}

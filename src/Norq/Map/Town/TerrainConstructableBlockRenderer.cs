using System;
using Engine;

namespace Norq;

/// <summary>
/// Colours the cells of a town where building is allowed.
/// Connected to the town by <see cref="TerrainConstructableBlocks.ProvideBlockRenderer"/>.
/// </summary>
[Stored]
public sealed partial class TerrainConstructableBlockRenderer : BlockRenderer
{
    internal TerrainConstructableBlocks? Provider { get; set; }

    protected override object? Ground => Provider?.Buildables;

    protected override void MarkFree(Vector2Int position, Vector2Int size, Span<Texel> texels)
    {
        foreach (Vector2Int cell in Provider!.Buildables!)
        {
            Vector2Int at = cell - position;
            if ((uint)at.x < (uint)size.x && (uint)at.y < (uint)size.y) texels[at.x + at.y * size.x].free = 255;
        }
    }
}

/*
 * Marks each asked cell 255 if the provider's buildable set contains it, else 0.
 */
using System;
using Engine;

namespace Norq;

/// <summary>Paints where a town has room: see <see cref="TerrainConstructableBlocks.ProvideBlockRenderer"/>.</summary>
[Stored]
public sealed partial class TerrainConstructableBlockRenderer : BlockRenderer
{
    internal TerrainConstructableBlocks? Provider { get; set; }

    protected override bool TryMarkFree(Vector2Int position, Vector2Int size, Span<Texel> texels)
    {
        // Without a provider or its set, the texels stay untouched.
        if (Provider?.Buildables is not { } buildables) return false;
        // Rows follow y, with x fastest: at size.x 4, offset (1, 2) is texel 9.
        for (int i = 0, y = position.y; y < position.y + size.y; y++)
            for (int x = position.x; x < position.x + size.x; x++) texels[i++].free = (byte)(buildables.Contains(new Vector2Int(x, y)) ? 255 : 0);
        return true;
    }
}

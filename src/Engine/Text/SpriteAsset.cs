using System;
using System.Collections.Generic;
using Engine;

namespace Text;

/// <summary>
/// Sprites that texts show between their letters, by name or index. A single text can show sprites from at most four textures.
/// </summary>
[Stored]
public sealed partial class SpriteAsset : Object
{
    /// <summary>Used by texts that don't set a sprite asset. It is initially empty; the game adds a fallback with its sprites.</summary>
    public static SpriteAsset standard { get; private set; } = new() { name = "Standard" };

    public Sprite?[] sprites = [];
    [Stored] List<SpriteAsset> _fallbacks = [];

    /// <summary>
    /// Assets that are searched after this one. The indices of their sprites continue after those of this asset's own sprites.
    /// </summary>
    public IReadOnlyList<SpriteAsset> fallbacks => _fallbacks;

    public void AddFallback(SpriteAsset asset)
    {
        ArgumentNullException.ThrowIfNull(asset);
        _fallbacks.Add(asset);
        FontAsset.MarkChanged();
    }

    public void ClearFallbacks()
    {
        if (_fallbacks.Count == 0) return;
        _fallbacks.Clear();
        FontAsset.MarkChanged();
    }

    internal static void ResetStandard() => standard = new SpriteAsset { name = "Standard" };

    public int IndexOf(ReadOnlySpan<char> name)
    {
        int first = 0;
        for (int i = -1; i < _fallbacks.Count; i++)
        {
            SpriteAsset asset = i < 0 ? this : _fallbacks[i];
            if (asset == null) continue;
            for (int j = 0; j < asset.sprites.Length; j++)
                if (asset.sprites[j] is { isDestroyed: false } sprite && name.SequenceEqual(sprite.name)) return first + j;
            first += asset.sprites.Length;
        }
        return -1;
    }

    public Sprite? Get(int number)
    {
        for (int i = -1; i < _fallbacks.Count && number >= 0; i++)
        {
            SpriteAsset asset = i < 0 ? this : _fallbacks[i];
            if (asset == null) continue;
            if (number < asset.sprites.Length) return asset.sprites[number] is { isDestroyed: false } found ? found : null;
            number -= asset.sprites.Length;
        }
        return null;
    }
}

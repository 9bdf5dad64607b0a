using System;

namespace Engine.U2D;

/// <summary>Sprites that share one texture, found by their names.</summary>
[Stored]
public sealed partial class SpriteAtlas : Object
{
    public Sprite[] sprites = [];

    /// <summary>Null when there is none of that name.</summary>
    public Sprite? GetSprite(string? name) => Array.Find(sprites, sprite => sprite != null && sprite.name == name);
}

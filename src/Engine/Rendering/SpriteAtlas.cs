using System;

namespace Engine.U2D;

/// <summary>Sprites that can be found by name. They usually share one texture.</summary>
[Stored]
public sealed partial class SpriteAtlas : Object
{
    public Sprite[] sprites = [];

    /// <summary>Returns null if there is no sprite with that name.</summary>
    public Sprite? GetSprite(string? name) => Array.Find(sprites, sprite => sprite != null && sprite.name == name);
}

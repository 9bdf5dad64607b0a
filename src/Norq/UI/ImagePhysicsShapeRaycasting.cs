using System.Collections.Generic;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// An image that receives pointer events only inside the outline of its sprite. The outline isn't updated if the sprite changes later.
/// </summary>
[Stored]
public sealed partial class ImagePhysicsShapeRaycasting : Image
{
    /// <summary>Half the size of a pixel in a sprite's units, for sprites with 100 pixels per unit.</summary>
    const float HALF_PIXEL = 0.005f;

    /// <summary>The sprite's outline. <see cref="OnStart"/> converts it to the local space of the image's rectangle.</summary>
    public List<Vector2> physicsShape = [];

    protected override void OnStart()
    {
        base.OnStart();
        if (sprite is not { } own) return;
        physicsShape.Clear();
        physicsShape.AddRange(own.physicsShape);
        if (shownSprite?.texture is not { } texture) return;
        Vector2 size = rectTransform.rect.size, half = new Vector2(texture.width, texture.height) * HALF_PIXEL;
        for (int i = 0; i < physicsShape.Count; i++)
            physicsShape[i] = size * (new Vector2(0.5f, 0.5f) - rectTransform.pivot) + size * 0.5f * physicsShape[i] / half;
    }

    public override bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) => shownSprite is null
        || RectTransformUtility.ScreenPointToLocalPointInRectangle(rectTransform, screenPoint, eventCamera, out Vector2 point)
        && GeometryUtils.PolygonContains(physicsShape, point);
}

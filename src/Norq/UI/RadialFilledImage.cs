using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// Fills the graphic on the same object along an arc. The material needs the arc in world coordinates, so the arc is updated when the image
/// moves or is resized.
/// </summary>
[Stored]
public sealed partial class RadialFilledImage : Behaviour
{
    public enum FilledLayout
    {
        LeftTop, RightTop,
    }

    /// <summary>
    /// Radius of the arc along which the image is filled. The arc connects two opposite corners of the image, so its radius is at least
    /// half the diagonal.
    /// </summary>
    public float Radius;
    public FilledLayout Layout;

    /// <summary>
    /// The size, position and scale for which the material's arc was calculated; null until <see cref="SetFill"/> is called.
    /// </summary>
    (Vector2 size, Vector2 center, Vector3 scale)? _arcArea;

    /// <param name="fill">0 to 1.</param>
    public void SetFill(float fill)
    {
        GetComponent<Graphic>()?.material?.SetFloat("_Fill", Maths.Clamp01(fill));
        UpdateArc();
    }

    protected override void OnLateUpdate()
    {
        if (_arcArea is { } area && area != GetArea()) UpdateArc();
    }

    (Vector2, Vector2, Vector3) GetArea() =>
        (((RectTransform)transform).GetWorldRect().size, transform.position.xy(), transform.lossyScale);

    void UpdateArc()
    {
        (Vector2 size, Vector2 center, Vector3 scale) = GetArea();
        _arcArea = (size, center, scale);
        if (GetComponent<Graphic>()?.material is not { } material) return;
        // The arc belongs to a circle through two opposite corners of the image. The circle's centre is on or above the image's diagonal.
        float diagonal = size.magnitude, radius = MathF.Max(Radius * (scale.x + scale.y + scale.z) / 3, diagonal / 2);
        float half = radius > 0 ? MathF.Acos(MathF.Min(diagonal / (2 * radius), 1)) : 0, slope = MathF.Atan2(size.y, size.x);
        bool isLeft = Layout == FilledLayout.LeftTop;
        Vector2 left = center - size / 2, top = center + size / 2;
        Vector2 corner = isLeft ? new Vector2(left.x, top.y) : left, start = isLeft ? corner : top;
        (float sine, float cosine) = MathF.SinCos(isLeft ? half - slope : half + slope);
        material.SetVector("_Center", (corner + radius * new Vector2(cosine, sine)).xy().xyzw(0));
        material.SetVector("_Start", start.xy().xyzw(0));
        material.SetFloat("_AngleRadian", MathF.PI - 2 * half);
    }
}

using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Anchors the element's edges at fractions of its parent's size.</summary>
[Stored]
public sealed partial class RectTransformSizePercent : InterfaceBehaviour
{
    const float MIN = 0.002f, MAX = 0.998f;
    /// <summary>
    /// Anchors snap to CENTER if they differ from it by less than NEAR_CENTER. CENTER isn't exactly 0.5, but correcting it would move
    /// existing elements.
    /// </summary>
    const float CENTER = 0.502f, NEAR_CENTER = 0.01f;

    public Vector2 min = new(MIN, MIN), max = new(MAX, MAX);

    protected override void OnCreate() => rectTransform.anchoredPosition = rectTransform.sizeDelta = default;

    protected override void OnUpdate()
    {
        if (rectTransform.anchorMin.Equals(min) && rectTransform.anchorMax.Equals(max)) return;
        rectTransform.anchorMin = min = new Vector2(LimitValue(min.x), LimitValue(min.y));
        rectTransform.anchorMax = max = new Vector2(LimitValue(max.x), LimitValue(max.y));
        rectTransform.anchoredPosition = rectTransform.sizeDelta = default;
    }

    public static float LimitValue(float value) =>
        Math.Abs(value - CENTER) < NEAR_CENTER ? CENTER : value < MIN ? MIN : value > MAX ? MAX : value;
}

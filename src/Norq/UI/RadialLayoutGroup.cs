using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Arranges its children on a circle. Angle 0 points down, and angles increase counter-clockwise.</summary>
[Stored]
public sealed partial class RadialLayoutGroup : LayoutGroup
{
    /// <summary>Radius of the circle.</summary>
    public float fDistance;
    /// <summary>In degrees. PaddingAngle is the angle between two neighbours.</summary>
    public float PaddingAngle, StartAngle;

    protected override void OnEnable()
    {
        base.OnEnable();
        CalculateRadial();
    }

    public override void MeasureHorizontal()
    {
        base.MeasureHorizontal();
        CalculateRadial();
    }

    public override void MeasureVertical() => CalculateRadial();
    public override void SetLayoutHorizontal() { }
    public override void SetLayoutVertical() { }

    void CalculateRadial()
    {
        switch (GetAlignment(0))
        {
            case 0:
                CalculateSide(-1);
                break;
            case 1:
                CalculateSide(1);
                break;
            default:
                CalculateCenter();
                break;
        }
    }

    /// <summary>Arranges all children, including inactive ones, around a point that is offset from the group's position.</summary>
    void CalculateSide(int side)
    {
        Vector2 size = rectTransform.rect.size;
        Vector3 center = transform.localPosition + new Vector3(side * size.x, size.y, 0);
        for (int i = 0; i < transform.childCount; i++) Place(transform.GetChild(i), center, StartAngle - side * PaddingAngle * i);
    }

    /// <summary>Arranges the active children around the group itself, half of them on each side of the start angle.</summary>
    void CalculateCenter()
    {
        int count = 0, next = 0;
        for (int i = 0; i < transform.childCount; i++)
            if (transform.GetChild(i).sceneObject.activeSelf) count++;
        for (int i = 0; i < transform.childCount; i++)
        {
            Transform child = transform.GetChild(i);
            if (!child.sceneObject.activeSelf) continue;
            float steps = next++ - (count - 1) / 2f;
            if (steps == 0 && child is RectTransform center) center.pivot = center.anchorMin = center.anchorMax = new Vector2(0.5f, 0.5f);
            Place(child, default, StartAngle + steps * PaddingAngle);
        }
    }

    void Place(Transform child, Vector3 center, float angle)
    {
        (float sine, float cosine) = System.MathF.SinCos(angle * Maths.DEG_TO_RAD);
        if (child is RectTransform rect) Drive(rect);
        child.localPosition = center + fDistance * new Vector3(sine, -cosine, 0);
    }
}

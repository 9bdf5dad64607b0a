using System;

namespace Engine.UI;

/// <summary>Changes the material of the graphic on its object: all modifiers there get it in turn.</summary>
public interface IMaterialModifier
{
    /// <summary>Returns what to draw with, which may be the same; none draws nothing.</summary>
    Material? ModifyMaterial(Material? material);
}

/// <summary>Changes what the graphic on its object draws.</summary>
public interface IMeshModifier
{
    void ModifyMesh(VertexList mesh);
}

/// <summary>
/// Decides whether a point that lies in a graphic's rectangle hits the object.
/// It also speaks for all objects below its own.
/// </summary>
public interface IRaycastFilter
{
    /// <param name="eventCamera">Null where the canvas lies on the screen.</param>
    bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera);
}

/// <summary>Something that a <see cref="RectMask2D"/> cuts off at its edges.</summary>
public interface IClippable
{
    RectTransform rectTransform { get; }
    void SetClip(in ClipArea area);
}

/// <summary>What is left to see, in the canvas's space; the default cuts nothing.</summary>
public struct ClipArea
{
    public bool isOn;
    public Rect rect;
    /// <summary>How far in from the left, bottom, right and top edge things fade.</summary>
    public Vector4 softness;

    public readonly bool Equals(in ClipArea other) =>
        isOn == other.isOn && (!isOn || rect.Equals(other.rect) && softness.Equals(other.softness));

    /// <summary>What both leave to see. Things fade on until they would be whole in either.</summary>
    public readonly ClipArea Within(in ClipArea around)
    {
        Rect both = GeometryUtils.Intersect(rect, around.rect);
        return new ClipArea
        {
            isOn = true, rect = both,
            softness = new Vector4(
                Math.Max(rect.x + softness.x, around.rect.x + around.softness.x) - both.x,
                Math.Max(rect.y + softness.y, around.rect.y + around.softness.y) - both.y,
                both.xMax - Math.Min(rect.xMax - softness.z, around.rect.xMax - around.softness.z),
                both.yMax - Math.Min(rect.yMax - softness.w, around.rect.yMax - around.softness.w)),
        };
    }
}

using System;

namespace Engine.UI;

/// <summary>Changes the material of the graphic on the same object. Several modifiers are applied one after another.</summary>
public interface IMaterialModifier
{
    /// <summary>Returns the material to draw with, which may be the given one. Without a material, the graphic isn't drawn.</summary>
    Material? ModifyMaterial(Material? material);
}

/// <summary>Changes the mesh of the graphic on the same object.</summary>
public interface IMeshModifier
{
    void ModifyMesh(VertexList mesh);
}

/// <summary>
/// Decides whether a point inside a graphic's rectangle hits the graphic.
/// Normally applies to the graphics on the filter's object and below it. A filter that is a graphic itself only applies to that graphic.
/// </summary>
public interface IRaycastFilter
{
    /// <param name="eventCamera">Null if the canvas is flat on the screen.</param>
    bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera);
}

/// <summary>An object that a <see cref="RectMask2D"/> can clip.</summary>
public interface IClippable
{
    RectTransform rectTransform { get; }
    void SetClip(in ClipArea area);
}

/// <summary>The area in which a clipped graphic is visible, in the canvas's space. The default value clips nothing.</summary>
public struct ClipArea
{
    public bool isOn;
    public Rect rect;
    /// <summary>Width of the fade at the left, bottom, right and top edge, inside the area.</summary>
    public Vector4 softness;

    public readonly bool Equals(in ClipArea other) =>
        isOn == other.isOn && (!isOn || rect.Equals(other.rect) && softness.Equals(other.softness));

    /// <summary>Returns the intersection of both areas. It is fully opaque only where both areas are.</summary>
    public readonly ClipArea Intersect(in ClipArea other)
    {
        Rect intersection = GeometryUtils.Intersect(rect, other.rect);
        return new ClipArea
        {
            isOn = true, rect = intersection,
            softness = new Vector4(
                Math.Max(rect.x + softness.x, other.rect.x + other.softness.x) - intersection.x,
                Math.Max(rect.y + softness.y, other.rect.y + other.softness.y) - intersection.y,
                intersection.xMax - Math.Min(rect.xMax - softness.z, other.rect.xMax - other.softness.z),
                intersection.yMax - Math.Min(rect.yMax - softness.w, other.rect.yMax - other.softness.w)),
        };
    }
}

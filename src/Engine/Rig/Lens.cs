using Engine;

namespace Rig;

/// <summary>Camera settings of a virtual camera's view.</summary>
[Stored]
public partial struct Lens
{
    public float fieldOfView, nearClipPlane, farClipPlane;
    /// <summary>Half the height of an orthographic view.</summary>
    public float orthographicSize;

    /// <summary>Whether the view is orthographic. Copied from the real camera that shows the view.</summary>
    [NotStored] public bool orthographic;
    /// <summary>Width of the camera's image, divided by its height.</summary>
    [NotStored] public float aspect;

    public static Lens Lerp(in Lens a, in Lens b, float t) => b with
    {
        fieldOfView = Maths.Lerp(a.fieldOfView, b.fieldOfView, t),
        nearClipPlane = Maths.Lerp(a.nearClipPlane, b.nearClipPlane, t),
        farClipPlane = Maths.Lerp(a.farClipPlane, b.farClipPlane, t),
        orthographicSize = Maths.Lerp(a.orthographicSize, b.orthographicSize, t),
    };
}

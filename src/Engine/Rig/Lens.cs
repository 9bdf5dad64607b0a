using Engine;

namespace Rig;

/// <summary>What a camera takes over from the virtual one that it shows.</summary>
[Stored]
public partial struct Lens
{
    public float fieldOfView, nearClipPlane, farClipPlane;
    /// <summary>Half the height of what a camera without perspective sees.</summary>
    public float orthographicSize;

    /// <summary>How the camera is that shows it, and its width for a height of 1.</summary>
    [NotStored] public bool orthographic;
    [NotStored] public float aspect;

    public static Lens Lerp(in Lens a, in Lens b, float t) => b with
    {
        fieldOfView = Maths.Lerp(a.fieldOfView, b.fieldOfView, t),
        nearClipPlane = Maths.Lerp(a.nearClipPlane, b.nearClipPlane, t),
        farClipPlane = Maths.Lerp(a.farClipPlane, b.farClipPlane, t),
        orthographicSize = Maths.Lerp(a.orthographicSize, b.orthographicSize, t),
    };
}

using Engine;

namespace Rig;

/// <summary>
/// A virtual camera's view while it is made. Body and aim set position and orientation; what comes after them changes the corrections, so that the next frame
/// starts from what the camera itself wants.
/// </summary>
public struct CameraState
{
    public Lens lens;
    public Vector3 position, positionCorrection;
    public Quaternion orientation, orientationCorrection;
    /// <summary>What it looks at, if it does.</summary>
    public Vector3 lookAt;
    public bool hasLookAt;
    public Vector3 up;

    public readonly Vector3 correctedPosition => position + positionCorrection;
    public readonly Quaternion correctedOrientation => orientation * orientationCorrection;

    /// <summary>A part of the way from one view to another.</summary>
    public static CameraState Lerp(in CameraState a, in CameraState b, float t) => b with
    {
        lens = Lens.Lerp(a.lens, b.lens, t),
        position = Vector3.Lerp(a.correctedPosition, b.correctedPosition, t), positionCorrection = Vector3.zero,
        orientation = Quaternion.Slerp(a.correctedOrientation, b.correctedOrientation, t), orientationCorrection = Quaternion.identity,
    };
}

using Engine;

namespace Rig;

/// <summary>
/// A virtual camera's view while it is made.
/// Body and aim set position and orientation; what comes after them changes the corrections,
/// so that the next frame starts from what the camera itself wants.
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
        orientation = Turn(a.correctedOrientation, b.correctedOrientation, b.up, t), orientationCorrection = Quaternion.identity,
    };

    /// <summary>
    /// The shortest way would tilt the horizon where both views are level.
    /// Only a view straight up or down has none to keep.
    /// </summary>
    static Quaternion Turn(Quaternion a, Quaternion b, Vector3 up, float t)
    {
        Quaternion shortest = Quaternion.Slerp(a, b, t);
        Vector3 forward = shortest * Vector3.forward;
        float steepness = Maths.Clamp01((System.MathF.Abs(Vector3.Dot(forward, up)) - 0.9f) * 10);
        Quaternion level = Quaternion.LookRotation(forward, up) * Quaternion.Slerp(TiltOf(a, up), TiltOf(b, up), t);
        return Quaternion.Slerp(level, shortest, steepness);
    }

    static Quaternion TiltOf(Quaternion view, Vector3 up) => Quaternion.Inverse(Quaternion.LookRotation(view * Vector3.forward, up)) * view;
}

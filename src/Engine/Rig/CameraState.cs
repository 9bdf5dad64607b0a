using System;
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

    /// <summary>The shortest way, but it would tilt the horizon where both views are level.</summary>
    static Quaternion Turn(Quaternion a, Quaternion b, Vector3 up, float t) => Level(Quaternion.Slerp(a, b, t), up)
        * Quaternion.Slerp(Quaternion.Inverse(Level(a, up)) * a, Quaternion.Inverse(Level(b, up)) * b, t);

    /// <summary>The same view with a level horizon. What is ahead of a view straight down is what it has on top.</summary>
    static Quaternion Level(Quaternion view, Vector3 up)
    {
        Vector3 forward = view * Vector3.forward, top = view * Vector3.up;
        float down = -Vector3.Dot(forward, up), flat = MathF.Sqrt(MathF.Max(1 - down * down, 0));
        Vector3 ahead = forward * flat + top * down;
        ahead = (ahead - up * Vector3.Dot(ahead, up)).normalized;
        return Quaternion.LookRotation(ahead * flat - up * down, ahead * down + up * flat);
    }
}

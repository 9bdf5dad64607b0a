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
    /// <param name="turn">Degrees round from the one to the other, as in the frame before; at first 0, for the shorter way.</param>
    public static CameraState Lerp(in CameraState a, in CameraState b, float t, ref float turn) => b with
    {
        lens = Lens.Lerp(a.lens, b.lens, t),
        position = Vector3.Lerp(a.correctedPosition, b.correctedPosition, t), positionCorrection = Vector3.zero,
        orientation = Turn(a.correctedOrientation, b.correctedOrientation, b.up, t, ref turn), orientationCorrection = Quaternion.identity,
    };

    /// <summary>Turning round and leaning go on apart. The straight way would tilt the horizon where both views are level.</summary>
    static Quaternion Turn(Quaternion a, Quaternion b, Vector3 up, float t, ref float turn)
    {
        Quaternion from = Ahead(a, up), to = Ahead(b, up);
        // While the views move, the other way round may become shorter. Changing over to it would throw the picture about.
        turn += Maths.DeltaAngle(turn, Vector3.SignedAngle(from * Vector3.forward, to * Vector3.forward, up));
        return Quaternion.AngleAxis(turn * t, up) * from * Quaternion.Slerp(Quaternion.Inverse(from) * a, Quaternion.Inverse(to) * b, t);
    }

    /// <summary>Upright, the same way along the ground. What is ahead of a view straight down is what it has on top.</summary>
    static Quaternion Ahead(Quaternion view, Vector3 up)
    {
        Vector3 forward = view * Vector3.forward, ahead = forward - view * Vector3.up * Vector3.Dot(forward, up);
        return Quaternion.LookRotation(ahead - up * Vector3.Dot(ahead, up), up);
    }
}

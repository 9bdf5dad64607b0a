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
    /// <param name="turn">From the one to the other, as it was in the frame before; at first the identity, for the shorter way.</param>
    public static CameraState Lerp(in CameraState a, in CameraState b, float t, ref Quaternion turn) => b with
    {
        lens = Lens.Lerp(a.lens, b.lens, t),
        position = Vector3.Lerp(a.correctedPosition, b.correctedPosition, t), positionCorrection = Vector3.zero,
        orientation = Turn(a.correctedOrientation, b.correctedOrientation, b.up, t, ref turn), orientationCorrection = Quaternion.identity,
    };

    /// <summary>The straight way would tilt the horizon where both views are level.</summary>
    static Quaternion Turn(Quaternion a, Quaternion b, Vector3 up, float t, ref Quaternion turn)
    {
        // While the views move, the other way round may become shorter. Changing over to it would throw the picture about.
        Quaternion last = turn;
        turn = Quaternion.Inverse(a) * b;
        if (Quaternion.Dot(turn, last) < 0) turn = new Quaternion(-turn.x, -turn.y, -turn.z, -turn.w);
        Quaternion middle = a * new Quaternion(turn.x, turn.y, turn.z, turn.w + 1).normalized;
        Quaternion view = Quaternion.Slerp(Quaternion.Slerp(a, middle, t), Quaternion.Slerp(middle, b, t), t);
        return Level(view, up) * Quaternion.Slerp(Quaternion.Inverse(Level(a, up)) * a, Quaternion.Inverse(Level(b, up)) * b, t);
    }

    /// <summary>The same view with a level horizon. What is ahead of a view straight down is what it has on top.</summary>
    static Quaternion Level(Quaternion view, Vector3 up)
    {
        Vector3 forward = view * Vector3.forward, top = view * Vector3.up;
        float down = -Vector3.Dot(forward, up), flat = (forward + up * down).magnitude;
        Vector3 ahead = forward * flat + top * down;
        ahead = (ahead - up * Vector3.Dot(ahead, up)).normalized;
        return Quaternion.LookRotation(ahead * flat - up * down, ahead * down + up * flat);
    }
}

using Engine;

namespace Rig;

/// <summary>
/// The view of a virtual camera, or a mix of two views.
/// Temporary changes, such as noise, belong in positionCorrection and orientationCorrection, which are reset in each frame.
/// </summary>
public struct CameraState
{
    public Lens lens;
    public Vector3 position, positionCorrection;
    public Quaternion orientation, orientationCorrection;
    /// <summary>The position that the camera looks at, if <see cref="hasLookAt"/>.</summary>
    public Vector3 lookAt;
    public bool hasLookAt;
    public Vector3 up;

    public readonly Vector3 correctedPosition => position + positionCorrection;
    public readonly Quaternion correctedOrientation => orientation * orientationCorrection;

    /// <summary>Interpolates between two views.</summary>
    /// <param name="turn">
    /// Horizontal angle between the two views in degrees. Pass 0 in a blend's first frame, and then the updated value, so that the rotation
    /// keeps its direction.
    /// </param>
    public static CameraState Lerp(in CameraState a, in CameraState b, float t, ref float turn) => b with
    {
        lens = Lens.Lerp(a.lens, b.lens, t),
        position = Vector3.Lerp(a.correctedPosition, b.correctedPosition, t), positionCorrection = Vector3.zero,
        orientation = Turn(a.correctedOrientation, b.correctedOrientation, b.up, t, ref turn), orientationCorrection = Quaternion.identity,
    };

    /// <summary>Interpolates heading and tilt separately. Otherwise the horizon would tilt even between views where it is level.</summary>
    static Quaternion Turn(Quaternion a, Quaternion b, Vector3 up, float t, ref float turn)
    {
        Quaternion from = Heading(a, up), to = Heading(b, up);
        // Keeps rotating in the same direction, even if the other direction becomes shorter while the views move.
        // Otherwise, the image would jump.
        turn += Maths.DeltaAngle(turn, Vector3.SignedAngle(from * Vector3.forward, to * Vector3.forward, up));
        return Quaternion.AngleAxis(turn * t, up) * from * Quaternion.Slerp(Quaternion.Inverse(from) * a, Quaternion.Inverse(to) * b, t);
    }

    /// <summary>
    /// Returns only the heading of a view, without its tilt.
    /// For a view straight down, this is the direction in which the top of the image points.
    /// </summary>
    static Quaternion Heading(Quaternion view, Vector3 up)
    {
        Vector3 forward = view * Vector3.forward, ahead = forward - view * Vector3.up * Vector3.Dot(forward, up);
        return Quaternion.LookRotation(ahead - up * Vector3.Dot(ahead, up), up);
    }
}

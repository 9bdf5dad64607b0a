using System;
using Engine;
using Rig;

namespace Norq;

/// <summary>Moves a virtual camera by an offset in world space.</summary>
[Stored]
public sealed partial class RigCameraOffsetInWorld : Extension
{
    public Vector3 m_Offset;
    public Rig.Stage m_ApplyAfter = Rig.Stage.Aim;
    /// <summary>
    /// Whether the camera is rotated to keep its target at the same position on the screen.
    /// Ignored if <see cref="m_ApplyAfter"/> is <see cref="Rig.Stage.Body"/>.
    /// </summary>
    public bool m_PreserveComposition;

    protected override void Apply(VirtualCameraBase camera, Rig.Stage stage, ref CameraState state, float seconds)
    {
        if (stage != m_ApplyAfter) return;
        bool isKept = m_PreserveComposition && state.hasLookAt && stage > Rig.Stage.Body;
        (float side, float down) = isKept ? AnglesTo(state) : default;
        state.positionCorrection += m_Offset;
        if (!isKept)
        {
            state.lookAt += m_Offset;
            return;
        }
        Quaternion straight = Quaternion.LookRotation(state.lookAt - state.correctedPosition, state.up);
        state.orientation = Quaternion.AngleAxis(-side, state.up) * straight * Quaternion.AngleAxis(-down, Vector3.right);
    }

    /// <summary>Returns how many degrees the camera must rotate to face its target: about the vertical axis, then downwards.</summary>
    static (float side, float down) AnglesTo(in CameraState state)
    {
        Vector3 forward = state.orientation * Vector3.forward, target = (state.lookAt - state.correctedPosition).normalized, up = state.up;
        Vector3 flatForward = forward - up * Vector3.Dot(forward, up), flatTarget = target - up * Vector3.Dot(target, up);
        float side = MathF.Atan2(Vector3.Dot(Vector3.Cross(flatForward, flatTarget), up), Vector3.Dot(flatForward, flatTarget));
        float down = MathF.Asin(Maths.Clamp(Vector3.Dot(forward, up), -1, 1)) - MathF.Asin(Maths.Clamp(Vector3.Dot(target, up), -1, 1));
        return (side * 180 / MathF.PI, down * 180 / MathF.PI);
    }
}

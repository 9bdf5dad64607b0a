using System.Collections.Generic;
using Engine;

namespace Rig;

/// <summary>Keeps a virtual camera inside a 2D outline or a 3D volume.</summary>
[Stored]
public sealed partial class Confiner : Boundary
{
    public enum Mode { Confine2D, Confine3D }

    public FlatCollider? m_BoundingShape2D;
    public Collider? m_BoundingVolume;
    public Mode m_ConfineMode;
    /// <summary>Whether the corners of an orthographic camera's view have to stay inside, not only its position.</summary>
    public bool m_ConfineScreenEdges = true;
    /// <summary>Seconds that it takes to correct the camera's position; 0 for immediately.</summary>
    public float m_Damping;

    /// <summary>How far each camera is currently displaced to keep it inside.</summary>
    readonly Dictionary<VirtualCameraBase, Vector3> _displacements = [];

    /// <summary>Whether there is an active shape to stay in.</summary>
    public bool IsValid => m_ConfineMode == Mode.Confine3D
        ? m_BoundingVolume is { isDestroyed: false, enabled: true } volume && volume.sceneObject.activeInHierarchy
        : m_ConfineMode == Mode.Confine2D && m_BoundingShape2D is { isDestroyed: false, isActiveAndEnabled: true };

    public bool CameraWasDisplaced(VirtualCameraBase? vcam) => GetCameraDisplacementDistance(vcam) > 0;
    public float GetCameraDisplacementDistance(VirtualCameraBase? vcam) =>
        vcam == null ? 0 : _displacements.GetValueOrDefault(vcam!).magnitude;
    public float GetMaxDampTime() => m_Damping;

    /// <summary>Notifies the 2D outline that its points have changed.</summary>
    public void InvalidatePathCache()
    {
        if (m_BoundingShape2D != null) m_BoundingShape2D.MarkChanged();
    }

    public override Vector3 ConfinePoint(Vector3 point)
    {
        if (m_ConfineMode == Mode.Confine3D) return m_BoundingVolume!.ClosestPoint(point) - point;
        Vector2 inside = m_BoundingShape2D!.ClosestPoint(new Vector2(point.x, point.y));
        return new Vector3(inside.x - point.x, inside.y - point.y, 0);
    }

    protected internal override void Apply(VirtualCameraBase camera, Stage stage, ref CameraState state, float seconds)
    {
        if (stage != Stage.Body) return;
        Vector3 wanted = !IsValid ? Vector3.zero
            : m_ConfineScreenEdges && state.lens.orthographic ? ConfineScreenEdges(state)
            : ConfinePoint(state.correctedPosition);
        Vector3 displacement = Vector3.Lerp(wanted, _displacements.GetValueOrDefault(camera), VirtualCameraBase.Left(m_Damping, seconds));
        if (IsNothing(displacement)) displacement = Vector3.zero;
        _displacements[camera] = displacement;
        state.positionCorrection += displacement;
    }

    protected internal override void Forget(VirtualCameraBase camera) => _displacements.Remove(camera);
}

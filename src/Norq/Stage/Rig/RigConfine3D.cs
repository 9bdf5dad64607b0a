using Engine;
using Rig;

namespace Norq;

/// <summary>Measures how far a virtual camera is outside a collider, but doesn't move the camera.</summary>
[Stored]
public sealed partial class RigConfine3D : Boundary
{
    public Collider? BoundingVolume;

    /// <summary>
    /// The movement that would bring the camera back into the collider; zero if none is needed.
    /// Not updated while <see cref="IsValid"/> is false.
    /// </summary>
    public Vector3 Offset { get; private set; }
    public bool IsValid => BoundingVolume != null && BoundingVolume!.enabled && BoundingVolume.sceneObject.activeInHierarchy;

    public override Vector3 ConfinePoint(Vector3 camPos) => BoundingVolume!.ClosestPoint(camPos) - camPos;

    protected override void Apply(VirtualCameraBase camera, Rig.Stage stage, ref CameraState state, float seconds)
    {
        if (stage == Rig.Stage.Body && IsValid)
            Offset = state.lens.orthographic ? ConfineScreenEdges(state) : ConfinePoint(state.correctedPosition);
        if (IsNothing(Offset)) Offset = Vector3.zero;
    }
}

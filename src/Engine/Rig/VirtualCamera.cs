using System;
using Engine;

namespace Rig;

/// <summary>
/// A virtual camera that can follow one object and look at another. Without these objects, its own transform determines the view.
/// </summary>
[Stored]
public sealed partial class VirtualCamera : VirtualCameraBase
{
    public Lens lens = new() { fieldOfView = 60, nearClipPlane = 0.1f, farClipPlane = 5000, orthographicSize = 10 };
    public Transform? follow, lookAt;
    /// <summary>Offset from the followed object, in world space.</summary>
    public Vector3 followOffset = new(0, 0, -10);
    /// <summary>Seconds that the camera takes to catch up with the followed object, and to turn towards <see cref="lookAt"/>.</summary>
    public float followDamping = 1, lookDamping = 0.5f;

    /// <summary>
    /// The camera's transform after its last update. _localPose is in local space.
    /// _worldPose is in world space, except that its position is relative to the parent's position.
    /// </summary>
    (Vector3 position, Quaternion rotation) _localPose, _worldPose;

    protected override CameraState Begin(float seconds)
    {
        Vector3 position = transform.position;
        Quaternion rotation = transform.rotation;
        // Prevents a camera that follows an object from swinging around when the camera's parent rotates.
        // Changes that scripts have made to the camera are kept.
        if (follow != null && transform.parent is { } parent)
        {
            if (transform.localPosition.Equals(_localPose.position)) position = parent.position + _worldPose.position;
            if (lookAt != null && transform.localRotation == _localPose.rotation) rotation = _worldPose.rotation;
        }
        return new CameraState
        {
            lens = lens, position = position, orientation = rotation, orientationCorrection = Quaternion.identity, up = Vector3.up,
            hasLookAt = lookAt != null, lookAt = lookAt != null ? lookAt!.position : Vector3.zero,
        };
    }

    protected override void Step(Stage stage, ref CameraState state, float seconds)
    {
        if (stage == Stage.Body) Move(ref state, seconds);
        else if (stage == Stage.Aim)
        {
            if (state.hasLookAt) Turn(ref state, seconds);
            if (transform.parent is not { } parent) return;
            _localPose = (transform.localPosition, transform.localRotation);
            _worldPose = (state.position - parent.position, state.orientation);
        }
        else if (stage == Stage.Noise && GetComponent<Noise>() is { enabled: true } noise) noise.Shake(ref state, seconds);
    }

    void Move(ref CameraState state, float seconds)
    {
        if (GetComponent<Dolly>() is { enabled: true, path: { isDestroyed: false } } dolly)
            state.position = dolly.Move(follow == null ? null : follow, seconds);
        else if (follow != null)
            state.position = Vector3.Lerp(follow.position + followOffset, state.position, Left(followDamping, seconds));
        else return;
        transform.position = state.position;
    }

    void Turn(ref CameraState state, float seconds)
    {
        Vector3 direction = state.lookAt - state.correctedPosition;
        if (direction.sqrMagnitude < 1e-8f) return;
        // When the camera looks almost straight up or down, followOffset determines where the top of the image points.
        // Without this, a small movement could rotate the image by half a turn.
        Vector3 top = Quaternion.LookRotation(-followOffset, state.up) * Vector3.up;
        float steepness = Maths.Clamp01((MathF.Abs(Vector3.Dot(direction.normalized, state.up)) - 0.9f) * 10);
        Quaternion wanted = Quaternion.LookRotation(direction, Vector3.Lerp(state.up, top, steepness));
        transform.rotation = state.orientation = Quaternion.Slerp(wanted, state.orientation, Left(lookDamping, seconds));
    }
}

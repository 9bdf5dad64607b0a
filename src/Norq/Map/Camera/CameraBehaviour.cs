using Engine;

namespace Norq;

/// <summary>
/// If <see cref="CustomClipPlane"/> is true, <see cref="CameraSystem"/> doesn't change the far clip plane of the camera or virtual camera
/// on this object.
/// </summary>
[Stored]
public sealed partial class CameraBehaviour : Component
{
    public bool CustomClipPlane;
}

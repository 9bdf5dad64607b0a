using Engine;

namespace Norq;

/// <summary>
/// Lets the camera or virtual camera on its object keep its own clip planes, which <see cref="CameraSystem"/> sets otherwise.
/// </summary>
[Stored]
public sealed partial class CameraBehaviour : Component
{
    public bool CustomClipPlane;
}

using Engine;

namespace Norq;

/// <summary>Excludes the camera or virtual camera on its object from the automatic clip planes of <see cref="CameraSystem"/>.</summary>
[Stored]
public sealed partial class CameraBehaviour : Component
{
    public bool CustomClipPlane;
}

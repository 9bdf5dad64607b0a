using Engine;

namespace Rig;

/// <summary>A view with a lens of its own that may follow one object and look at another.</summary>
[Stored]
public sealed partial class VirtualCamera : VirtualCameraBase
{
    public Lens lens = new() { fieldOfView = 60, nearClipPlane = 0.1f, farClipPlane = 5000 };
    public Transform? follow, lookAt;
}

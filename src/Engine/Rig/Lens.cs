using Engine;

namespace Rig;

/// <summary>What a camera takes over from the virtual one that it shows.</summary>
[Stored]
public partial struct Lens
{
    public float fieldOfView, nearClipPlane, farClipPlane;
}

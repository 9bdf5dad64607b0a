using Engine;

namespace Norq;

/// <summary>Tells the map to leave a camera's far clip plane alone, or to take those of a virtual one.</summary>
[Stored]
public sealed partial class CameraBehaviour : Component
{
    public bool CustomClipPlane;
}

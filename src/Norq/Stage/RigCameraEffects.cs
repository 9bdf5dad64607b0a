using Engine;

namespace Norq;

/// <summary>Shakes the virtual camera beside it.</summary>
[Stored]
public sealed partial class RigCameraEffects : Behaviour
{
    public void Shake(float amplitude, float times) { }
}

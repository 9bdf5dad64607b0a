using Engine;

namespace Norq;

/// <summary>On the template of a beam.</summary>
[Stored]
public sealed partial class UnitEffectLaser : Component
{
    public UnitEffectAtkLaserInfo info = new();
}

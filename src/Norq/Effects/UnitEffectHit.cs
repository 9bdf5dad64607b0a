using Engine;

namespace Norq;

/// <summary>On the template of what is seen where a blow lands.</summary>
[Stored]
public sealed partial class UnitEffectHit : Component
{
    public UnitEffectAtkHitInfo info = new();
}

using Engine;

namespace Norq;

/// <summary>On the template of a shot that flies in a curve.</summary>
[Stored]
public sealed partial class UnitEffectProjectile : Component
{
    public UnitEffectAtkProjectileInfo info = new();
}

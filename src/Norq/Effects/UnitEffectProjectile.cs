using Engine;

namespace Norq;

/// <summary>On the template of a shot that flies in a curve.</summary>
[Stored]
public sealed partial class UnitEffectProjectile : TrajectoryView
{
    public UnitEffectAtkProjectileInfo info = new();

    protected override void OnCreate() => Bind(info.hideImmediatelyWhenHited);
}

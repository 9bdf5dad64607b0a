using Engine;

namespace Norq;

/// <summary>On the template of a shot that follows its target.</summary>
[Stored]
public sealed partial class UnitEffectTracker : TrajectoryView
{
    public UnitEffectAtkTrackerInfo info = new();

    protected override void OnCreate() => Bind(info.hideImmediatelyWhenHited);
}

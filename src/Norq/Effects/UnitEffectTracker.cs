using Engine;

namespace Norq;

/// <summary>On the template of a shot that follows its target.</summary>
[Stored]
public sealed partial class UnitEffectTracker : Component
{
    public UnitEffectAtkTrackerInfo info = new();
}

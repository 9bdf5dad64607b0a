using Engine;

namespace Norq;

/// <summary>On the template of an effect that units show.</summary>
[Stored]
public sealed partial class UnitEffect : Component
{
    public UnitEffectInfo info = new();
}

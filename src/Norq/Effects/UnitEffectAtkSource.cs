using Engine;

namespace Norq;

/// <summary>On the template of what is seen where a shot leaves.</summary>
[Stored]
public sealed partial class UnitEffectAtkSource : Component
{
    public UnitEffectAtkSourceInfo info = new();
}

using Engine;

namespace Norq;

/// <summary>Heals burnt land in a circle around its object.</summary>
[Stored]
public sealed partial class WastelandRevealer : Engine.Behaviour
{
    public float radius;
}

using Engine;

namespace Norq;

/// <summary>On the template of an effect that units show.</summary>
[Stored]
public sealed partial class UnitEffect : Component
{
    public UnitEffectInfo info = new();
}

/// <summary>On the template of a shot: how it flies, and how long it stays after the hit.</summary>
[Stored]
public sealed partial class UnitEffectTrajectory : Component
{
    public BulletType trajectoryType;
    public float fadeTime;
}

using Engine;

namespace Norq;

/// <summary>Describes an effect of a unit. Belongs on the effect's template.</summary>
[Stored]
public sealed partial class UnitEffect : Component
{
    public UnitEffectInfo info = new();
}

/// <summary>Defines a shot's type and its fade time in seconds. Belongs on the shot's template.</summary>
[Stored]
public sealed partial class UnitEffectTrajectory : Component
{
    public BulletType trajectoryType;
    public float fadeTime;
}

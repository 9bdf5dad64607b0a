using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>
/// Templates of a unit's effects. Each template needs a <see cref="UnitEffect"/> component, except those in <see cref="beHurtFxs"/>.
/// </summary>
[Stored]
public sealed partial class UnitEffectData : DataAsset
{
    public SceneObject? persistent;
    /// <summary>Effects of attacks and skills: one collection for each variant of the animation, in order.</summary>
    public AttackEffectCollection[] atkEffects = [], staticAtkEffects = [], skillEffects = [], skillPreCastEffects = [];
    public float fixedHitDelay, bulletSpeed;
    public SceneObject?[] beHurtFxs = [];
    public float[] showBeHurtHpPercents = [];
    public SceneObject? deathFx;
    public float deathFxTime;
    public SceneObject? enterFx;
    public float enterFxTime;
}

/// <summary>All effects of one attack. Each combination has the effects of one shot, such as its muzzle effect and hit effect.</summary>
[Stored]
public sealed partial class AttackEffectCollection
{
    public List<AttackEffectCombination> combinations = [];
}

[Stored]
public sealed partial class AttackEffectCombination
{
    public SceneObject? trajectory, source, hit, shieldHit;
}

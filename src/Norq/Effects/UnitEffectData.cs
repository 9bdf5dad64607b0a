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
    /// <summary>
    /// Effects of attacks and skills. Each animation has its own collection: for example, atkEffects[0] is for ATTACK, and atkEffects[1]
    /// for ATTACK_2.
    /// </summary>
    public AttackEffectCollection[] atkEffects = [], staticAtkEffects = [], skillEffects = [], skillPreCastEffects = [];
    public float fixedHitDelay, bulletSpeed;
    public SceneObject?[] beHurtFxs = [];
    public float[] showBeHurtHpPercents = [];
    public SceneObject? deathFx;
    public float deathFxTime;
    public SceneObject? enterFx;
    public float enterFxTime;
}

/// <summary>The effects of one attack, with an entry in <see cref="combinations"/> for each shot.</summary>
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

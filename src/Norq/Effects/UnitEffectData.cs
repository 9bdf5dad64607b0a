using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>What is seen of a unit's deeds. Each effect is a template with a <see cref="UnitEffectInfo"/>.</summary>
[Stored]
public sealed partial class UnitEffectData : DataAsset
{
    public SceneObject? persistent;
    /// <summary>One collection for each variant of the animation.</summary>
    public AttackEffectCollection[] atkEffects = [], staticAtkEffects = [], skillEffects = [], skillPreCastEffects = [];
    public float fixedHitDelay, bulletSpeed;
    public SceneObject?[] beHurtFxs = [];
    public float[] showBeHurtHpPercents = [];
    public SceneObject? deathFx;
    public float deathFxTime;
    public SceneObject? enterFx;
    public float enterFxTime;
}

/// <summary>All that one blow sends out.</summary>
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

using System;
using Engine;

namespace Norq;

/// <summary>Weights for the random choice between variants of an animation, and speeds of animations.</summary>
[Stored]
public partial struct UnitAnimationData
{
    [Stored]
    public partial struct Weight
    {
        public UnitData.Animation animation;
        public int value;
    }

    [Stored]
    public partial struct Speed
    {
        public UnitData.Animation animation;
        public float value;
    }

    public Weight[]? weights;
    public Speed[]? speeds;
    /// <summary>The animation that the unit attacks with. Ignored unless it is in <see cref="Attacks"/> or <see cref="Skills"/>.</summary>
    public UnitData.Animation attack;

    // Each array lists the variants of one animation, in the order of their numbers.
    public static readonly UnitData.Animation[] Idles = [UnitData.Animation.IDLE, UnitData.Animation.IDLE_2];
    public static readonly UnitData.Animation[] Attacks =
        [UnitData.Animation.ATTACK, UnitData.Animation.ATTACK_2, UnitData.Animation.ATTACK_3];
    public static readonly UnitData.Animation[] AttackUps =
        [UnitData.Animation.ATTACK_UP, UnitData.Animation.ATTACK_UP_2, UnitData.Animation.ATTACK_UP_3];
    public static readonly UnitData.Animation[] AttackDowns =
        [UnitData.Animation.ATTACK_DOWN, UnitData.Animation.ATTACK_DOWN_2, UnitData.Animation.ATTACK_DOWN_3];
    public static readonly UnitData.Animation[] Skills =
        [UnitData.Animation.SKILL, UnitData.Animation.SKILL_2, UnitData.Animation.SKILL_3, UnitData.Animation.SKILL_4];
    public static readonly UnitData.Animation[] SkillPreCasts =
    [
        UnitData.Animation.SKILL_PRECAST, UnitData.Animation.SKILL_2_PRECAST,
        UnitData.Animation.SKILL_3_PRECAST, UnitData.Animation.SKILL_4_PRECAST,
    ];
    public static readonly UnitData.Animation[] Dies =
        [UnitData.Animation.DIE, UnitData.Animation.DIE_2, UnitData.Animation.DIE_3, UnitData.Animation.DIE_4];

    public static bool IsIdle(UnitData.Animation animation) => Array.IndexOf(Idles, animation) >= 0;
    public static bool IsAttack(UnitData.Animation animation) => Array.IndexOf(Attacks, animation) >= 0;
    public static bool IsDie(UnitData.Animation animation) => Array.IndexOf(Dies, animation) >= 0;
    public static bool IsSkill(UnitData.Animation animation) => Array.IndexOf(Skills, animation) >= 0;
    public static bool IsSkillPreCast(UnitData.Animation animation) => Array.IndexOf(SkillPreCasts, animation) >= 0;
}

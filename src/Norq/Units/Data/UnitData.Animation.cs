/*
 * Numbers the animations and ties each one to a clip name and a loop setting.
 * UnitAnimatorBlob.Create walks the values from 0 up to MAX and finds the figure's clip by the
 * name listed here. Looping comes from LoopAnimations, not from the figure. A new animation
 * therefore needs a value before MAX and a name, or the name lookup throws.
 */
using System.Collections.Generic;

namespace Norq;

// The animations of units and their clips.
public sealed partial class UnitData
{
    /// <summary>
    /// The values serve as array indices, so they must stay contiguous from 0.
    /// </summary>
    public enum Animation : byte
    {
        /// <summary>
        /// IDLE is 0, so an attack setting left at its default is IDLE. CopySettings ignores that,
        /// and the unit attacks with ATTACK.
        /// </summary>
        IDLE, IDLE_2,
        ATTACK, ATTACK_2, ATTACK_3, ATTACK_UP, ATTACK_UP_2, ATTACK_UP_3, ATTACK_DOWN, ATTACK_DOWN_2, ATTACK_DOWN_3,
        ATTACK_IDLE, ATTACK_IDLE_UP, ATTACK_IDLE_DOWN,
        ATTACK_STATIC, ATTACK_STATIC_IDLE, ATTACK_STATIC_PRELUDE, ATTACK_STATIC_CONCLUDE,
        /// <summary>
        /// Skills and their precasts must keep the same order, because HasPreCast adds a fixed
        /// distance: SKILL_PRECAST - SKILL is 26 - 18 = 8, so SKILL_2 (19) leads to SKILL_2_PRECAST
        /// (27).
        /// </summary>
        SKILL, SKILL_2, SKILL_3, SKILL_4,
        SKILL_CAST, SKILL_2_CAST, SKILL_3_CAST, SKILL_4_CAST,
        SKILL_PRECAST, SKILL_2_PRECAST, SKILL_3_PRECAST, SKILL_4_PRECAST,
        RUN, RUN_LEFT, RUN_RIGHT,
        ENTER,
        /// <summary>
        /// Variants count only up to the first gap: with clips for DIE and DIE_3 but not DIE_2,
        /// GetRandomDieIndex can only return DIE.
        /// </summary>
        DIE, DIE_2, DIE_3, DIE_4,
        WALK,
        /// <summary>
        /// Must stay last, as it is the length of the arrays indexed by animation. ClipOf returns
        /// an empty clip for it.
        /// </summary>
        MAX,
    }

    public enum AnimationMode : byte
    {
        NONE, ONCE, HOLD, LOOP, JUMP_HOLD,
    }

    /// <summary>The name of each animation's clip.</summary>
    public static readonly IReadOnlyDictionary<Animation, string> AnimationNames = new Dictionary<Animation, string>
    {
        [Animation.IDLE] = "Idle", [Animation.IDLE_2] = "Idle_2",
        [Animation.ATTACK] = "Attack", [Animation.ATTACK_2] = "Attack_2", [Animation.ATTACK_3] = "Attack_3",
        [Animation.ATTACK_UP] = "Attack_Up", [Animation.ATTACK_UP_2] = "Attack_Up_2", [Animation.ATTACK_UP_3] = "Attack_Up_3",
        [Animation.ATTACK_DOWN] = "Attack_Down", [Animation.ATTACK_DOWN_2] = "Attack_Down_2", [Animation.ATTACK_DOWN_3] = "Attack_Down_3",
        [Animation.ATTACK_IDLE] = "Attack_Idle",
        [Animation.ATTACK_IDLE_UP] = "Attack_Idle_Up", [Animation.ATTACK_IDLE_DOWN] = "Attack_Idle_Down",
        [Animation.ATTACK_STATIC] = "Attack_Static", [Animation.ATTACK_STATIC_IDLE] = "Attack_Static_Idle",
        [Animation.ATTACK_STATIC_PRELUDE] = "Attack_Static_Prelude", [Animation.ATTACK_STATIC_CONCLUDE] = "Attack_Static_Conclude",
        [Animation.SKILL] = "Skill", [Animation.SKILL_2] = "Skill_2", [Animation.SKILL_3] = "Skill_3", [Animation.SKILL_4] = "Skill_4",
        [Animation.SKILL_CAST] = "Skill_Cast", [Animation.SKILL_2_CAST] = "Skill_2_Cast",
        [Animation.SKILL_3_CAST] = "Skill_3_Cast", [Animation.SKILL_4_CAST] = "Skill_4_Cast",
        [Animation.SKILL_PRECAST] = "Skill_PreCast", [Animation.SKILL_2_PRECAST] = "Skill_2_PreCast",
        [Animation.SKILL_3_PRECAST] = "Skill_3_PreCast", [Animation.SKILL_4_PRECAST] = "Skill_4_PreCast",
        [Animation.RUN] = "Run", [Animation.RUN_LEFT] = "Run_Left", [Animation.RUN_RIGHT] = "Run_Right",
        [Animation.ENTER] = "Enter",
        [Animation.DIE] = "Die", [Animation.DIE_2] = "Die_2", [Animation.DIE_3] = "Die_3", [Animation.DIE_4] = "Die_4",
        [Animation.WALK] = "Walk",
    };

    /// <summary>Animations whose clips loop.</summary>
    public static readonly IReadOnlySet<Animation> LoopAnimations = new HashSet<Animation>
    {
        Animation.IDLE, Animation.IDLE_2,
        Animation.ATTACK_IDLE, Animation.ATTACK_IDLE_UP, Animation.ATTACK_IDLE_DOWN, Animation.ATTACK_STATIC_IDLE,
        Animation.SKILL_CAST, Animation.SKILL_2_CAST, Animation.SKILL_3_CAST, Animation.SKILL_4_CAST,
        Animation.RUN, Animation.RUN_LEFT, Animation.RUN_RIGHT, Animation.WALK,
    };
}

/*
 * Flattens unit data and the clips of an already built UnitAnimatorBlob into plain numbers. Create
 * reads the animator's clips and variant counts, so that blob has to be filled first.
 * LongestDuration then reduces each group of variants to a single time.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Values from a unit's data that jobs can read, such as its size, its speed and the durations of its animations in seconds.
/// </summary>
public sealed class UnitBehaviourBlob : IEmptyWhenFreed
{
    public float radius, scale, terrainClearance, speed;
    public float hitPointRadius;
    public Vector3 hitPointOffset;
    /// <summary>
    /// Taken from clip lengths alone; the animator's playback speeds are not applied.
    /// </summary>
    public float attackAnimationTime, attackStaticAnimationTime, attackStaticPreludeAnimationTime, attackStaticConcludeAnimationTime;
    public float deathEffectIdleDuration;
    public UnitHitbackData hitback;

    public static UnitBehaviourBlob Create(UnitData? data, UnitAnimatorBlob animator)
    {
        // Here even the death duration is 0, although with data it is at least 0.5.
        if (data == null) return new UnitBehaviourBlob();
        return new UnitBehaviourBlob
        {
            radius = data.Radius, scale = data.scale, terrainClearance = data.terrainClearance, speed = data.maxSpeed,
            hitPointRadius = data.hitPointRadius, hitPointOffset = data.hitPointOffset, hitback = data.hitback,
            attackAnimationTime = LongestDuration(UnitAnimationData.Attacks, animator.attacks, animator, 0),
            attackStaticAnimationTime = animator.clips[(int)UnitData.Animation.ATTACK_STATIC].duration,
            attackStaticPreludeAnimationTime = animator.clips[(int)UnitData.Animation.ATTACK_STATIC_PRELUDE].duration,
            attackStaticConcludeAnimationTime = animator.clips[(int)UnitData.Animation.ATTACK_STATIC_CONCLUDE].duration,
            deathEffectIdleDuration = LongestDuration(UnitAnimationData.Dies, animator.dies, animator, 0.5f),
        };
    }

    /// <summary>
    /// The minimum doubles as the running maximum, so it is returned unchanged if count is 0. With
    /// 0.5 and death clips of 0.3 and 0.8 seconds, it stays 0.5 and then becomes 0.8.
    /// </summary>
    static float LongestDuration(UnitData.Animation[] variants, int count, UnitAnimatorBlob animator, float minimum)
    {
        for (int i = 0; i < count; i++) minimum = Math.Max(minimum, animator.clips[(int)variants[i]].duration);
        return minimum;
    }
}

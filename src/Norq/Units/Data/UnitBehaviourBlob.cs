using Engine;

namespace Norq;

/// <summary>What jobs know of a unit's size and pace. Times are in seconds.</summary>
public sealed class UnitBehaviourBlob
{
    public float radius, scale, terrainClearance, speed;
    public float hitPointRadius;
    public Vector3 hitPointOffset;
    public float attackAnimationTime, attackStaticAnimationTime, attackStaticPreludeAnimationTime, attackStaticConcludeAnimationTime;
    public float deathEffectIdleDuration;
    public UnitHitbackData hitback;
}

using Engine;

namespace Norq;

/// <summary>The authored data of a kind of unit.</summary>
[Stored]
public sealed partial class UnitData : DataAsset
{
    public UnitAudioData? audio;
    public GPUAnimationData? animation;
    public UnitAnimationData animator;
    public float scale = 1;
    /// <summary>Radius of the footprint as a fraction of the radius of the figure's bounds.</summary>
    public float radiusScale = 1;
    /// <summary>Average height above the ground.</summary>
    public float terrainClearance;
    public bool lookAtTargetDuringAnimation;
    /// <summary>Angles at which attack animations aim fully down and fully up, in degrees.</summary>
    public float attackPitchMin = -45, attackPitchMax = 45;
    public UnitHitPointData? hitPoint;
    /// <summary>
    /// If the unit has no <see cref="hitPoint"/>, shots are aimed at a sphere with this radius. <see cref="hitPointOffset"/> is its centre
    /// relative to the unit.
    /// </summary>
    public float hitPointRadius = 0.25f;
    public Vector3 hitPointOffset = new(0, 0.25f, 0);
    /// <summary>
    /// In world units and seconds; maxTurnSpeed in degrees per second. If it is 0, the unit can't turn towards a target to attack it.
    /// </summary>
    public float maxSpeed, maxAcceleration, maxTurnSpeed;
    public float avoidance, separation, priority;
    public int layer;
    public UnitEffectData? effect;
    public float shieldOffset = 0.3f, shieldScale = 1;
    /// <summary>
    /// Ranges from which siege units get random values: attack distance, hits until death (without the maximum), and lifetime in seconds.
    /// </summary>
    public Vector2 performAtkRadius = new(1, 3);
    public Vector2Int performBeHurtTimes = new(1, 3);
    public Vector2 performLiveTime = new(3, 6);
    public UnitHitbackData hitback;

    /// <summary>Cached resources for the most recently used world.</summary>
    internal UnitResources? resources;

    /// <summary>Radius of the unit's footprint; 0 without an <see cref="animation"/>.</summary>
    public float Radius => animation != null ? animation.bounds.w * scale * radiusScale : 0;
}

[Stored]
public partial struct UnitHitbackData
{
    public float attack, attackResistance, skill, skill2, skill3, skillResistance;
}

using Engine;

namespace Norq;

/// <summary>A kind of unit as its author describes it.</summary>
[Stored]
public sealed partial class UnitData : DataAsset
{
    public UnitAudioData? audio;
    public GPUAnimationData? animation;
    public UnitAnimationData animator;
    public float scale = 1;
    /// <summary>The footprint as a share of the figure's bounds.</summary>
    public float radiusScale = 1;
    /// <summary>How high above the ground it hovers.</summary>
    public float terrainClearance;
    public bool lookAtTargetDuringAnimation;
    /// <summary>Degrees that it can aim down and up.</summary>
    public float attackPitchMin = -45, attackPitchMax = 45;
    public UnitHitPointData? hitPoint;
    /// <summary>Where hits land when there are no points for them.</summary>
    public float hitPointRadius = 0.25f;
    public Vector3 hitPointOffset = new(0, 0.25f, 0);
    /// <summary>In units and degrees. Who can't turn strikes only those who stand straight ahead.</summary>
    public float maxSpeed, maxAcceleration, maxTurnSpeed;
    public float avoidance, separation, priority;
    public int layer;
    public UnitEffectData? effect;
    public float shieldOffset = 0.3f, shieldScale = 1;
    /// <summary>
    /// For siege units, each drawn between the two: how near they strike, how many hits they stand, how many seconds they live.
    /// </summary>
    public Vector2 performAtkRadius = new(1, 3);
    public Vector2Int performBeHurtTimes = new(1, 3);
    public Vector2 performLiveTime = new(3, 6);
    public UnitHitbackData hitback;

    /// <summary>What was made of it for the world that asked last.</summary>
    internal UnitResources? resources;

    /// <summary>The footprint. 0 without a figure.</summary>
    public float Radius => animation != null ? animation.bounds.w * scale * radiusScale : 0;
}

[Stored]
public partial struct UnitHitbackData
{
    public float attack, attackResistance, skill, skill2, skill3, skillResistance;
}

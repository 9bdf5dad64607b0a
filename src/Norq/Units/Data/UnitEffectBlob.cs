using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>What jobs know of a unit's effects.</summary>
public sealed class UnitEffectBlob
{
    public UnitEffectTemplateBlob presistentFx = new(), deathFx = new(), enterFx = new();
    /// <summary>One for each <see cref="UnitData.Animation"/>.</summary>
    public readonly UnitAtkEffectCombinationBlob[] animationFxs = new UnitAtkEffectCombinationBlob[(int)UnitData.Animation.MAX];
    public Entity[] beHurtFxs = [];
    public float[] showBeHurtHpPercents = [];
    /// <summary>At foot, body and head.</summary>
    public readonly float[] buffHeights = new float[3];
    public float shieldOffset, buffScale;

    public UnitEffectBlob()
    {
        for (int i = 0; i < animationFxs.Length; i++) animationFxs[i] = new UnitAtkEffectCombinationBlob();
    }
}

/// <summary>An effect that units show. Without a template there is none.</summary>
public sealed class UnitEffectTemplateBlob
{
    public Entity template;
    public float delay, duration;
    public UnitEffectTranslateType translateType;
    public UnitEffectNodeBlob[] nodes = [];
}

public struct UnitEffectNodeBlob
{
    /// <summary>Negative for none.</summary>
    public int boneIndex;
    public Matrix4x4 localToParent;
    /// <summary>1 on the turret.</summary>
    public int mesh;
    public bool ignoreScale;
}

/// <summary>All that one animation sends out.</summary>
public sealed class UnitAtkEffectCombinationBlob
{
    public bool init;
    public UnitAtkEffectBlob[] atks = [];
}

public sealed class UnitAtkEffectBlob
{
    public bool init;
    public UnitEffectTemplateBlob source = new(), trajectory = new(), hit = new(), shieldHit = new();
    public float trajectoryFadeTime;
    public BulletType trajectoryType;
    public ProjectilePhysics projectilePhysics;
    /// <summary>The nearest first.</summary>
    public ProjectileCurve[] projectileCurves = [];
    public LaserConfiguration laserConfig;
    public TrackerConfiguration trackerConfig;
    public bool hitApplyRot;
}

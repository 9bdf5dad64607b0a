using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>The effects of a unit, in a form that jobs can read.</summary>
public sealed class UnitEffectBlob : IEmptyWhenFreed
{
    public UnitEffectTemplateBlob presistentFx = new(), deathFx = new(), enterFx = new();
    /// <summary>The effects of each animation, indexed by <see cref="UnitData.Animation"/>.</summary>
    public readonly UnitAtkEffectCombinationBlob[] animationFxs = new UnitAtkEffectCombinationBlob[(int)UnitData.Animation.MAX];
    public Entity[] beHurtFxs = [];
    public float[] showBeHurtHpPercents = [];
    /// <summary>Heights of buff effects at the foot, body and head.</summary>
    public readonly float[] buffHeights = new float[3];
    public float shieldOffset = 0.3f, buffScale = 1;

    public UnitEffectBlob()
    {
        for (int i = 0; i < animationFxs.Length; i++) animationFxs[i] = new UnitAtkEffectCombinationBlob();
    }

    /// <param name="world">The world in which each effect template is represented by an entity.</param>
    public static UnitEffectBlob Create(World world, UnitData? data, UnitAnimatorBlob animator)
    {
        if (data == null) return new UnitEffectBlob();
        var blob = new UnitEffectBlob { shieldOffset = data.shieldOffset, buffScale = data.shieldScale };
        if (data.effect == null) return blob;
        UnitEffectData effects = data.effect;
        blob.presistentFx = UnitEffectTemplateBlob.Convert(world, data, effects.persistent);
        blob.deathFx = UnitEffectTemplateBlob.Convert(world, data, effects.deathFx, effects.deathFxTime);
        blob.enterFx = UnitEffectTemplateBlob.Convert(world, data, effects.enterFx, effects.enterFxTime);
        blob.Fill(UnitData.Animation.ATTACK, effects.atkEffects, world, data);
        blob.Fill(UnitData.Animation.ATTACK_STATIC, effects.staticAtkEffects, world, data);
        blob.Fill(UnitData.Animation.SKILL, effects.skillEffects, world, data);
        blob.Fill(UnitData.Animation.SKILL_PRECAST, effects.skillPreCastEffects, world, data);
        for (UnitData.Animation animation = 0; animation < UnitData.Animation.MAX; animation++)
            if (blob.animationFxs[(int)animation] is { init: true, atks: var shots } && !Array.Exists(shots, static one => one.Flies)
                && (animation == animator.attackAnimation || Array.Exists(shots, static one => one.hit.template != Entity.Null)))
                Log.Warning(nameof(UnitEffectData), $"{data.name} can't hit with {animation}: none of its effects has a trajectory.");
        blob.beHurtFxs = Array.ConvertAll(effects.beHurtFxs, template => TemplateEntitySystem.GetEntity(world, template));
        blob.showBeHurtHpPercents = [.. effects.showBeHurtHpPercents];
        if (data.hitPoint != null && data.hitPoint.buffHeights is { } heights)
            heights.AsSpan(0, Math.Min(heights.Length, 3)).CopyTo(blob.buffHeights);
        return blob;
    }

    /// <summary>
    /// Returns a random attack animation that has effects, or the first attack animation if none has. Animations with effects must come
    /// first in <see cref="UnitAnimationData.Attacks"/>.
    /// </summary>
    public UnitData.Animation GetRandomAttackIndex(ref RandomState random)
    {
        int count = 0;
        foreach (UnitData.Animation attack in UnitAnimationData.Attacks)
            if (animationFxs[(int)attack].init) count++;
        return UnitAnimationData.Attacks[random.NextInt(0, count)];
    }

    /// <summary>Assigns the collections to consecutive animations, starting with <paramref name="first"/>.</summary>
    void Fill(UnitData.Animation first, AttackEffectCollection[] collections, World world, UnitData data)
    {
        for (int i = 0; i < collections.Length && (int)first + i < animationFxs.Length; i++)
        {
            UnitAtkEffectCombinationBlob blob = animationFxs[(int)first + i];
            blob.init = true;
            blob.atks = [.. collections[i].combinations.ConvertAll(combination => UnitAtkEffectBlob.Convert(world, data, combination))];
        }
    }
}

/// <summary>An effect of a unit, such as a death effect. If <see cref="template"/> is the null entity, the unit lacks the effect.</summary>
public sealed class UnitEffectTemplateBlob
{
    public Entity template;
    public float delay, duration;
    public UnitEffectTranslateType translateType;
    public UnitEffectNodeBlob[] nodes = [];

    /// <param name="atLeast">Minimum duration in seconds. Replaces the authored duration if that is shorter.</param>
    public static UnitEffectTemplateBlob Convert(World world, UnitData unit, SceneObject? template, float atLeast = 0)
    {
        if (template == null) return new UnitEffectTemplateBlob();
        if (template.GetComponent<UnitEffect>() is not { info: var info })
        {
            Log.Warning(nameof(UnitEffect), $"{template.name} is never shown: it has no UnitEffect.");
            return new UnitEffectTemplateBlob();
        }
        string[] bones = unit.animation != null ? unit.animation.bonePaths : [];
        int lost = info.type == UnitEffectTranslateType.None || bones.Length == 0 ? -1 : info.nodes.FindIndex(node =>
            !string.IsNullOrEmpty(node.bonePath) && node.localToRoot == Matrix4x4.identity && Array.IndexOf(bones, node.bonePath) < 0);
        if (lost >= 0)
        {
            string path = info.nodes[lost].bonePath;
            Log.Warning(nameof(UnitEffect), $"{template.name} starts at the feet of {unit.name}, which has no bone {path}{Spelling.Nearest(path, bones)}.");
        }
        return new UnitEffectTemplateBlob
        {
            template = TemplateEntitySystem.GetEntity(world, template),
            delay = info.delay, duration = atLeast > info.duration ? atLeast : info.duration,
            translateType = info.type, nodes = [.. info.nodes.ConvertAll(node => UnitEffectNodeBlob.Convert(node, info.type, bones))],
        };
    }
}

/// <summary>A node of an effect: a part that can follow a bone of the unit.</summary>
public struct UnitEffectNodeBlob
{
    /// <summary>Index of the bone that the node follows; negative if it follows none.</summary>
    public int boneIndex;
    public Matrix4x4 localToParent;
    /// <summary>1 if the node is attached to the unit's turret, 0 if it is attached to the body.</summary>
    public int mesh;
    public bool ignoreScale;

    public static UnitEffectNodeBlob Convert(in UnitEffectNodeInfo node, UnitEffectTranslateType type, string[] bones)
    {
        string path = node.bonePath ?? "";
        int bone = type != UnitEffectTranslateType.None && path != "" ? Array.IndexOf(bones, path) : -1;
        return new UnitEffectNodeBlob
        {
            boneIndex = bone, localToParent = bone >= 0 ? node.localToParent : node.localToRoot,
            mesh = path.Contains("_Turret") ? 1 : 0, ignoreScale = node.ignoreScale,
        };
    }
}

/// <summary>The effects of one animation: an entry for each shot.</summary>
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
    /// <summary>Shapes of the projectile's path for different distances, shortest distance first.</summary>
    public ProjectileCurve[] projectileCurves = [];
    public LaserConfiguration laserConfig;
    public TrackerConfiguration trackerConfig;
    public bool hitApplyRot;

    /// <summary>Whether there is a trajectory. An effect without one never hits.</summary>
    public bool Flies => trajectory.template != Entity.Null;

    public static UnitAtkEffectBlob Convert(World world, UnitData unit, AttackEffectCombination authored)
    {
        var blob = new UnitAtkEffectBlob
        {
            init = true,
            source = UnitEffectTemplateBlob.Convert(world, unit, authored.source),
            trajectory = UnitEffectTemplateBlob.Convert(world, unit, authored.trajectory),
            hit = UnitEffectTemplateBlob.Convert(world, unit, authored.hit),
            shieldHit = UnitEffectTemplateBlob.Convert(world, unit, authored.shieldHit),
        };
        if (authored.trajectory != null) blob.ReadTrajectory(authored.trajectory);
        if (authored.hit != null && authored.hit.GetComponent<UnitEffectHit>() is { } hit) blob.hitApplyRot = hit.info.hitApplyRotation;
        return blob;
    }

    void ReadTrajectory(SceneObject template)
    {
        if (template.GetComponent<UnitEffectTrajectory>() is { } trajectory)
        {
            trajectoryType = trajectory.trajectoryType;
            trajectoryFadeTime = trajectory.fadeTime;
        }
        if (template.GetComponent<UnitEffectProjectile>() is { } projectile)
        {
            projectilePhysics = projectile.info.physics;
            projectileCurves = [.. projectile.info.curves];
        }
        if (template.GetComponent<UnitEffectLaser>() is { } laser) laserConfig = laser.info.config;
        if (template.GetComponent<UnitEffectTracker>() is { } tracker) trackerConfig = tracker.info.config;
    }
}

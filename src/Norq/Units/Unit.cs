using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

// Begin with UnitFrame.cs: it names all that happens to units and groups in a frame, in order.

/// <summary>A member of a group: what it belongs to and what its kind is like. Every animated figure on the map has one.</summary>
public partial struct Unit : IComponent
{
    /// <summary>Whose slot this unit fills.</summary>
    public Entity leader;
    /// <summary>Where it last stood among its leader's placements. Only a guess: who uses it looks whether it still holds.</summary>
    public int slot;
    /// <summary>The label that owns the unit data and the four blobs.</summary>
    public Handle<AssetLabel> data;
    public Blob<UnitBehaviourBlob> behaviour;
    public Blob<UnitAnimatorBlob> animation;
    public Blob<UnitEffectBlob> effect;
    public Blob<UnitHitPointCollectionBlob> hitPoint;

    public Unit(Entity leader, Handle<AssetLabel> data, Blob<UnitBehaviourBlob> behaviour, Blob<UnitAnimatorBlob> animation,
        Blob<UnitEffectBlob> effect, Blob<UnitHitPointCollectionBlob> hitPoint)
    {
        this.leader = leader;
        this.data = data;
        this.behaviour = behaviour;
        this.animation = animation;
        this.effect = effect;
        this.hitPoint = hitPoint;
    }

    /// <summary>Ranks of avoidance: so many for each step of priority, and one more for who strikes.</summary>
    public const int COLLISION_PRIOTIY_STEP = 100, COLLISION_ATTACKING_PRIORITY_BONUS = 1;
    public const float MAX_SAFE_AVOIDANCE_RATIO_TO_LEADER = 2;

    /// <summary>Where effects stand in their unit's container: those of an attack from these on, one number for each.</summary>
    public const int EFFECT_ATTACK_SOURCE = 0, EFFECT_ATTACK_TRAJECTORY = 100, EFFECT_ATTACK_HIT = 200;
    public const int EFFECT_HURT = 1000, EFFECT_PERSISTENT = 2000;
    public const int EFFECT_SAME_ATTACK_MULTI_COUNT = 4;

    /// <summary>Seconds that a struck unit is tinted.</summary>
    public const float UNDER_ATTACK_TINT_TIME = 0.33f;
    public const int CALCULATE_HIT_POINT_COUNT = 6;
    /// <summary>By so much a unit counts as seen before its own outline is.</summary>
    public const float EXPAND_VISIBLE_RADIUS = 3;

    /// <summary>The mesh that turns by itself.</summary>
    public const int ATTACHMENT_TURRET = 1;
    public const float ATTACHMENT_TURRET_TURNSPEED_RATIO = 0.33f, ATTACHMENT_TURRET_REACT_RATIO = 8;

    /// <summary>Who is drawn first when not all can be, and who gives way.</summary>
    public struct Priority : IComponent
    {
        public byte value;
    }

    /// <summary>The unit it fights, or none.</summary>
    public struct Attack : IComponent
    {
        public Entity tar;
    }

    /// <summary>How a unit flies that was knocked back.</summary>
    public struct Knockback : IComponent
    {
        public Vector3 vel;
    }
}

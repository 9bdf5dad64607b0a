using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

// Start with UnitFrame.cs: it lists the systems that update units and groups, in order.

/// <summary>Connects a unit with the leader of its group and the data of its kind. Townspeople and aircraft have no group.</summary>
public partial struct Unit : IComponent
{
    /// <summary>Leader of the unit's group; the null entity without one.</summary>
    public Entity leader;
    /// <summary>
    /// Cached index of the unit's placement in its leader's buffer. It may be
    /// out of date: <see cref="UnitGroup.FindSlot"/> checks and corrects it.
    /// </summary>
    public int slot;
    /// <summary>Asset label of the unit data. The four blobs below are freed with the label.</summary>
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

    /// <summary>
    /// A unit's avoidance priority is normally its <see cref="Priority"/> times <see cref="COLLISION_PRIOTIY_STEP"/>. In the state
    /// <see cref="State.ATTACK"/>, <see cref="COLLISION_ATTACKING_PRIORITY_BONUS"/> is added.
    /// </summary>
    public const int COLLISION_PRIOTIY_STEP = 100, COLLISION_ATTACKING_PRIORITY_BONUS = 1;
    public const float MAX_SAFE_AVOIDANCE_RATIO_TO_LEADER = 2;

    /// <summary>The id of an attack's effect in the unit's <see cref="EffectContainer"/> is one of these plus the shot's index.</summary>
    public const int EFFECT_ATTACK_SOURCE = 0, EFFECT_ATTACK_TRAJECTORY = 100, EFFECT_ATTACK_HIT = 200;
    public const int EFFECT_HURT = 1000, EFFECT_PERSISTENT = 2000;
    public const int EFFECT_SAME_ATTACK_MULTI_COUNT = 4;

    /// <summary>Seconds for which a unit is tinted after a hit.</summary>
    public const float UNDER_ATTACK_TINT_TIME = 0.33f;
    public const int CALCULATE_HIT_POINT_COUNT = 6;
    /// <summary>Added to a unit's radius in the visibility test, so that it counts as visible before its body enters the view.</summary>
    public const float EXPAND_VISIBLE_RADIUS = 3;

    /// <summary>Index of the mesh that turns independently of the body.</summary>
    public const int ATTACHMENT_TURRET = 1;
    public const float ATTACHMENT_TURRET_TURNSPEED_RATIO = 0.33f, ATTACHMENT_TURRET_REACT_RATIO = 8;

    /// <summary>Units with higher values are preferred when not all can be drawn, and have the right of way.</summary>
    public struct Priority : IComponent
    {
        public byte value;
    }

    /// <summary>The unit's current or last target, or the null entity.</summary>
    public struct Attack : IComponent
    {
        public Entity tar;
    }

    /// <summary>Velocity of a unit that was knocked back.</summary>
    public struct Knockback : IComponent
    {
        public Vector3 vel;
    }
}

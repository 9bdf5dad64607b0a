using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Those who fight whomever their team is at war with.</summary>
public partial struct PveBattleUnit : IComponent
{
    public const float DEFAULT_ATTACK_RANGE = 2, DEFAULT_ATTACK_INTERVAL = 2;
    public const int MASK_BUFF_STUN = 1, MASK_BUFF_STUN_SHIFT = 0;

    public ArcadeTeam Team;
    /// <summary>Beyond both radii.</summary>
    public float AttackRange;
    /// <summary>Seconds.</summary>
    public float AttackInterval;
    /// <summary>On whom an ordered skill is to be used, or none.</summary>
    public Entity ActionTarget;
    public float ActionRange;
    public UnitData.Animation ActionAnimation;
    public int Mask;

    public bool IsStun
    {
        readonly get => (Mask & MASK_BUFF_STUN) != 0;
        set => Mask = value ? Mask | MASK_BUFF_STUN : Mask & ~MASK_BUFF_STUN;
    }

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits()).Add(new UnitSteeringBehaviourTraits()).Add(new UnitGPUAnimationRendererTraits()).Add<PveBattleUnit>();
    }

    public static Entity Create(Entity leader, ArcadeTeam team, UnitData? data, Color color, int batch = 0, byte priority = 0, float scale = 1) => Entity.Null;
    public static void InitAttackData(Entity entity, float attackRange, float attackInterval) { }
    public static void Animate(Entity entity, Entity target, UnitData.Animation animation, float range) { }
    public static void Die(Entity entity) { }
    public static void Knockback(Entity entity, float duration, Vector3 distance, bool fly) { }
    public static void Stun(Entity entity, bool value) { }
    public static void Remove(Entity entity) { }
}

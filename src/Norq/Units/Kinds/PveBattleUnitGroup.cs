using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>A group that looks for its enemies by itself.</summary>
[Stored]
public sealed partial class PveBattleUnitGroup : Component
{
    public enum State : byte
    {
        IDLE, MARCH, ATTACK, ATTACK_MARCH, PATROL, FOLLOW, HOLD,
    }

    public enum ActionState : byte
    {
        IDLE, MARCH, ATTACK,
    }

    public struct BattleUnitGroupData
    {
        public ArcadeTeam team;
        /// <summary>How near enemies are before it attacks, and how far it follows them.</summary>
        public float searchDistance, chaseDistance;
        public float attackRadius, radius;
        public bool moveable;
    }

    public BattleUnitGroupData data { get; private set; }
    public State state { get; private set; }
    public Entity handle { get; private set; }
    public Vector3 position => transform.position;

    public static PveBattleUnitGroup? Bake(BattleUnitGroupAuthoring authoring) => null;

    public Entity Create(ArcadeTeam team) => Entity.Null;
    public Entity CreateUnit(UnitData? unitData, byte priority = 0, float scale = 1, float attackRange = 2, float attackInterval = 2) => Entity.Null;
    public Entity[] CreateUnits(int n, UnitData? unitData, byte priority = 0, float scale = 1, float attackRange = 2, float attackInterval = 2) => new Entity[n];
    public void IncBatch() { }
    public void UpdatePlacements(bool immediate = false) { }
    public Entity GetHandle() => handle;

    public bool IsIdle() => state == State.IDLE;
    public void Idle() { }
    public void March(Vector3 destination, float waitTimes = 0) { }
    public void Attack(Entity tar) { }
    public void AttackMarch(Vector3 destination, float waitTimes = 0) { }
    public void Patrol(Vector3[] points, float minIdleTime = 0, float maxIdleTime = 0, bool randomize = false) { }
    public void Follow(Entity tar) { }
    public void Hold() { }
}

/// <summary>Says in a scene what such a group consists of.</summary>
[Stored]
public sealed partial class BattleUnitGroupAuthoring : Component
{
    public ArcadeTeam team;
    public BattleUnitPlatoon[] platoons = [];
    public float angle;
    public int priority;
}

[Stored]
public partial struct BattleUnitPlatoon
{
    public UnitData? data;
    public float attackRange, attackInterval;
    public int count;
}

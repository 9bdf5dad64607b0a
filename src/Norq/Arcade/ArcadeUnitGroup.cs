using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>A group of an authored battle. It finds its enemies by itself and follows orders.</summary>
[Stored]
public sealed partial class ArcadeUnitGroup : Behaviour
{
    public enum State : byte
    {
        IDLE, MARCH, ATTACK, ATTACK_MARCH, PATROL, FOLLOW, HOLD,
    }

    public struct ArcadeUnitGroupData
    {
        public ArcadeTeam team;
        /// <summary>How near enemies are before it attacks, and how far it follows them.</summary>
        public float searchDistance, chaseDistance;
        public float attackRadius, radius;
        public bool moveable;
    }

    ArcadeUnitGroupData _data;

    public ref ArcadeUnitGroupData data => ref _data;
    public State state { get; private set; }
    public Entity handle { get; private set; }
    public Vector3 position => transform.position;

    /// <param name="hit">Between leaders of groups.</param>
    public static void OnHitEvent(HitEvent hit) { }

    public static ArcadeUnitGroup? Bake(ArcadeUnitGroupAuthoring authoring, int team) => null;
    public static ArcadeUnitGroup? Bake(ArcadeBuildingAuthoring authoring, int team) => null;

    public Entity Create(int team) => Entity.Null;
    public Entity CreateUnit(UnitData? data, ArcadePveTroopData arcade, byte priority = 0, float scale = 1) => Entity.Null;
    public Entity[] CreateUnits(int n, UnitData? data, ArcadePveTroopData arcade, byte priority = 0, float scale = 1) => new Entity[n];
    public void CreateTowerGuns(ArcadePveTroopData arcade) { }
    public void UpdatePlacements(bool immediate = false) { }

    public Entity GetHandle() => handle;
    public Entity GetLeader() => Entity.Null;
    public float GetHealthRatio() => 1;
    public bool IsAlive() => GetHealthRatio() > 0;
    public bool IsIdle() => state == State.IDLE;
    public void HealUnitToPercent(float percent) { }
    public void SetSpeed(float speed) { }
    public void SetMinHealth(float health) { }
    public void SetPosition(Vector3 position) { }

    public void Idle() { }
    public void March(Vector3 destination, float waitTimes = 0) { }
    public void Attack(Entity tar) { }
    public void AttackMarch(Vector3 destination, float waitTimes = 0) { }
    public void Patrol(Vector3[] points, float minIdleTime = 0, float maxIdleTime = 0, bool randomize = false) { }
    public void Follow(Entity tar) { }
    public void Hold() { }
}

using Engine;
using Engine.Entities;

namespace Norq;

public enum ArcadeBattleEventType
{
    HEALTH, KNOCKBACK, ADD_EN, BUFF_ADD_ATTACK, BUFF_ADD_SPEED,
}

/// <summary>What happens to all of a team who stand at a place.</summary>
public static class ArcadeBattleField
{
    public static void CreateBattleEvent(Entity emitter, ArcadeBattleEventType type, ArcadeTeam team, Vector3 translation, float radius, float duration, float value) { }
    public static void CreateDamageEvent(ArcadeTeam team, Vector3 translation, float radius, float value) { }
    public static void CreateTargetUnitDamageEvent(Entity target, float value) { }
}

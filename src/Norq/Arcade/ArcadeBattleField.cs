using Engine;
using Engine.Entities;

namespace Norq;

public enum ArcadeBattleEventType
{
    HEALTH, KNOCKBACK, ADD_EN, BUFF_ADD_ATTACK, BUFF_ADD_SPEED,
}

/// <summary>What happens to all of a team who stand at a place, or to one unit.</summary>
public static partial class ArcadeBattleField
{
    public struct BattleEvent
    {
        /// <summary>Who caused it, or none.</summary>
        public Entity emitter;
        /// <summary>Only this one's health changes.</summary>
        public Entity receiver;
        public ArcadeBattleEventType type;
        public ArcadeTeam team;
        public float radius;
        public Vector3 translation;
        /// <summary>Seconds in the air, or of a buff.</summary>
        public float duration;
        public float value;
    }

    // All wait for the system's next run.

    /// <param name="value">Health or energy that is added, speed of a knockback, or strength of a buff. Nothing happens for 0.</param>
    public static void CreateBattleEvent(Entity emitter, ArcadeBattleEventType type, ArcadeTeam team, Vector3 translation,
        float radius, float duration, float value) =>
        Add(new BattleEvent
        {
            emitter = emitter, type = type, team = team, translation = translation,
            radius = radius, duration = duration, value = value,
        });

    /// <param name="value">Below 0 to hurt.</param>
    public static void CreateDamageEvent(ArcadeTeam team, Vector3 translation, float radius, float value) =>
        Add(new BattleEvent
        {
            type = ArcadeBattleEventType.HEALTH, team = team, translation = translation, radius = radius, value = value,
        });

    public static void CreateTargetUnitDamageEvent(Entity target, float value) =>
        Add(new BattleEvent { receiver = target, type = ArcadeBattleEventType.HEALTH, value = value });

    static void Add(in BattleEvent happening) => Framework.DefaultWorld.System<BattleEventSystem>().events.Add(happening);
}

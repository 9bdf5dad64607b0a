using Engine;
using Engine.Entities;

namespace Norq;

public enum ArcadeBattleEventType
{
    HEALTH, KNOCKBACK, ADD_EN, BUFF_ADD_ATTACK, BUFF_ADD_SPEED,
}

/// <summary>Applies damage, buffs and the like to all units of a team in an area, or to a single unit.</summary>
public static partial class ArcadeBattleField
{
    public struct BattleEvent
    {
        /// <summary>The unit that caused the event; can be the null entity.</summary>
        public Entity emitter;
        /// <summary>The only unit that is affected; the null entity if the event affects an area.</summary>
        public Entity receiver;
        public ArcadeBattleEventType type;
        public ArcadeTeam team;
        public float radius;
        public Vector3 translation;
        /// <summary>Seconds in the air for a knockback, or seconds that a buff lasts.</summary>
        public float duration;
        public float value;
    }

    // The following methods only record an event, which BattleEventSystem applies in its next update.

    /// <param name="value">Health or energy that is added, speed of a knockback, or strength of a buff. 0 has no effect.</param>
    public static void CreateBattleEvent(Entity emitter, ArcadeBattleEventType type, ArcadeTeam team, Vector3 translation,
        float radius, float duration, float value) =>
        Add(new BattleEvent
        {
            emitter = emitter, type = type, team = team, translation = translation,
            radius = radius, duration = duration, value = value,
        });

    /// <param name="value">Health that is added; negative for damage.</param>
    public static void CreateDamageEvent(ArcadeTeam team, Vector3 translation, float radius, float value) =>
        Add(new BattleEvent
        {
            type = ArcadeBattleEventType.HEALTH, team = team, translation = translation, radius = radius, value = value,
        });

    public static void CreateTargetUnitDamageEvent(Entity target, float value) =>
        Add(new BattleEvent { receiver = target, type = ArcadeBattleEventType.HEALTH, value = value });

    static void Add(in BattleEvent battleEvent) => Framework.DefaultWorld.System<BattleEventSystem>().events.Add(battleEvent);
}

using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Those who march in ranks and fight the members of another group.</summary>
public static partial class SoldierUnit
{
    public struct Behaviour : IComponent;

    public static Entity Create(Entity leader, UnitData? data, Color color, bool invincible, byte batch = 0, float scale = 1) => Entity.Null;
    /// <param name="duration">Seconds.</param>
    public static void Knockback(Entity leader, float duration, Vector3 distance, bool fly) { }
}

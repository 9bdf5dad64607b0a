using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Aircraft that cross the map.</summary>
public partial class TerrainAircraftUnit
{
    public enum MoveMode
    {
        Once, Loop, PingPong, Static,
    }

    /// <summary>Aircraft fade out while they are in one.</summary>
    public struct BattleField : IComponent
    {
        public float radius;
    }

    /// <summary>What every aircraft is made of.</summary>
    public struct Archetype : IComponent
    {
        public Engine.Entities.Archetype value;

        public static Archetype Create(World world) => new() { value = world.Archetype() };
    }

    public static Entity CreateBattleField(Vector3 position, float radius) => Entity.Null;
    public static void RemoveBattleField(Entity entity) { }
}

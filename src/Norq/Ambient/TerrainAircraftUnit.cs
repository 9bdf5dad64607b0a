using Engine.Entities;

namespace Norq;

/// <summary>Aircraft that cross the map.</summary>
public partial class TerrainAircraftUnit
{
    /// <summary>What every aircraft is made of.</summary>
    public struct Archetype : IComponent
    {
        public Engine.Entities.Archetype value;

        public static Archetype Create(World world) => new() { value = world.Archetype() };
    }
}

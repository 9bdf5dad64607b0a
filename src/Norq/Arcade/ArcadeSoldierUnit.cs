using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>A fighter of an authored battle.</summary>
public static class ArcadeSoldierUnit
{
    public static Entity Create(Entity leader, UnitData? data, ArcadeUnitData arcadeData, Color color, byte priority = 0, float scale = 1) => Entity.Null;
}

/// <summary>Stands for something that isn't drawn as a unit but can be hit.</summary>
public static class ArcadePlaceholderUnit
{
    public static Entity Create(Entity leader, UnitData? data, ArcadeUnitData arcade) => Entity.Null;
}

using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Creates and controls soldiers in battles that designers have set up in a scene.</summary>
public static partial class ArcadeSoldierUnit
{
    const float RADIUS_WITHOUT_FIGURE = 0.125f;

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits())
            .Add(new UnitSteeringBehaviourTraits()).Add(new UnitGPUAnimationRendererTraits()).Add(new ArcadeUnitTraits());
    }

    /// <summary>Returns the null entity if the group is full.</summary>
    public static Entity Create(Entity leader, UnitData? data, ArcadeUnitData arcadeData, Color color, byte priority = 0, float scale = 1)
    {
        World world = Framework.DefaultWorld;
        Entity unit = new UnitBuilder(world, ArchetypeContext.Get<Archetype>(world), data, scale)
            .InitializeSteeringBehaviour(collisionAvoidance: true).InitializeRenderer(color, drawBehind: true).InitializePriority(priority)
            .SetCustomRadius(data!.animation == null ? RADIUS_WITHOUT_FIGURE : 0)
            .SetCustomSpeed(arcadeData.speed > 0 ? arcadeData.speed : null)
            .Build(leader, new UnitGroup.Placement(default, 0), nameof(ArcadeSoldierUnit));
        if (unit != Entity.Null) world.Set(unit, new ArcadeUnit.Behaviour { health = arcadeData.health, data = arcadeData });
        return unit;
    }
}

/// <summary>Units for things that aren't drawn as units but can be hit, such as buildings.</summary>
public static class ArcadePlaceholderUnit
{
    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts =>
            new ArchetypeBuilder().Add(new UnitTraits()).Add(new PlaceholderUnit.Traits()).Add(new ArcadeUnitTraits());
    }

    /// <summary>Returns the null entity if the group is full.</summary>
    public static Entity Create(Entity leader, UnitData? data, ArcadeUnitData arcade)
    {
        World world = Framework.DefaultWorld;
        Entity unit = new UnitBuilder(world, ArchetypeContext.Get<Archetype>(world), data, 1).InitializePriority(254)
            .Build(leader, new UnitGroup.Placement(default, 0).SetIsStatic(true), nameof(ArcadePlaceholderUnit));
        if (unit != Entity.Null) world.Set(unit, new ArcadeUnit.Behaviour { health = arcade.health, data = arcade });
        return unit;
    }
}

using Engine.Entities;

namespace Norq;

/// <summary>Invisible units for attacks that scripts start.</summary>
public static partial class ShadowUnit
{
    public struct Behaviour : IComponent;

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits()).Add<Behaviour>();
    }

    /// <summary>Creates a shadow unit at the leader's position. Returns the null entity if the group is full.</summary>
    public static Entity Create(Entity leader, UnitData? data)
    {
        World world = Framework.DefaultWorld;
        return new UnitBuilder(world, ArchetypeContext.Get<Archetype>(world), data, 1)
            .Build(leader, new UnitGroup.Placement(default, 0).SetIsShadow(true).SetIsStatic(true).SetIsInvincible(true));
    }
}

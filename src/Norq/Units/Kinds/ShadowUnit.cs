using Engine.Entities;

namespace Norq;

/// <summary>Those who strike without being seen.</summary>
public static partial class ShadowUnit
{
    public struct Behaviour : IComponent;

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits()).Add<Behaviour>();
    }

    public static Entity Create(Entity leader, UnitData? data) => Entity.Null;
}

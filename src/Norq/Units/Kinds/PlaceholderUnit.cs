using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Units in the place of scene objects, so that these can be fought.</summary>
public static partial class PlaceholderUnit
{
    public struct Behaviour : IComponent;

    public struct Traits : IArchetypeTrait
    {
        public readonly Type[] GetComponents() => [typeof(Behaviour)];
    }

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits()).Add(new Traits());
    }

    public struct SteeringBehaviourArchetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits()).Add(new UnitSteeringBehaviourTraits()).Add(new Traits());
    }

    /// <param name="customRadius">The unit data's own where this is 0.</param>
    public static Entity Create(Entity leader, UnitData? data, Vector3 relative, float customRadius = 0) => Entity.Null;
    public static Entity CreateSteeringBehaviour(Entity leader, UnitData? data, Vector3 relative, float customRadius = 0) => Entity.Null;

    /// <summary>Keeps the unit and the placeholder on the transform's object together.</summary>
    public static Entity Bind(Entity entity, Transform transform, bool translation = false, bool rotation = false) => entity;
    public static void SetSelector(Entity entity, Color color) { }
    public static void FollowGOInstancePosition(Entity entity, Transform transform) { }
    public static void CancelFollowGOInstancePosition(Entity entity) { }
    public static void LookAt(Entity entity, Vector3 position) { }
    public static Vector3 GetTranslation(Entity entity) => default;
    public static Quaternion GetRotation(Entity entity) => Quaternion.identity;
}

using System;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;

namespace Norq;

/// <summary>Units that stand for scene objects, so that these can be attacked.</summary>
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
        public static ArchetypeBuilder Parts =>
            new ArchetypeBuilder().Add(new UnitTraits()).Add(new UnitSteeringBehaviourTraits()).Add(new Traits());
    }

    /// <summary>The scene object that shows the unit's state.</summary>
    sealed class PlaceholderBinder : IManagedComponent
    {
        public required TerrainPlaceholder value;
        /// <summary>The state that the object shows.</summary>
        public Unit.State state;
        /// <summary>
        /// translation: whether the object gets the unit's position. rotation: whether the object gets the unit's rotation.
        /// </summary>
        public bool translation, rotation;
    }

    /// <summary>Creates a placeholder for a scene object. Returns the null entity if the group is full.</summary>
    /// <param name="customRadius">0 for the radius from the unit data.</param>
    public static Entity Create(Entity leader, UnitData? data, Vector3 relative, float customRadius = 0) =>
        Build<Archetype>(leader, data, relative, customRadius, steers: false);

    /// <summary>Creates a placeholder that can turn.</summary>
    public static Entity CreateSteeringBehaviour(Entity leader, UnitData? data, Vector3 relative, float customRadius = 0) =>
        Build<SteeringBehaviourArchetype>(leader, data, relative, customRadius, steers: true);

    static Entity Build<T>(Entity leader, UnitData? data, Vector3 relative, float customRadius, bool steers) where T : struct, IArchetype
    {
        World world = Framework.DefaultWorld;
        UnitBuilder builder = new UnitBuilder(world, ArchetypeContext.Get<T>(world), data, 1)
            .InitializePriority(254).SetCustomRadius(customRadius);
        if (steers) builder.InitializeSteeringBehaviour(collisionAvoidance: true);
        return builder.Build(leader, new UnitGroup.Placement(relative, 0).SetIsStatic(true).SetIsInvincible(true));
    }

    /// <summary>Connects the unit to the <see cref="TerrainPlaceholder"/> on the transform's object, if there is one.</summary>
    public static Entity Bind(Entity entity, Transform transform, bool translation = false, bool rotation = false)
    {
        TerrainPlaceholder? placeholder = transform.GetComponent<TerrainPlaceholder>();
        if (placeholder != null)
            Framework.DefaultWorld.Add(
                entity, new PlaceholderBinder { value = placeholder, translation = translation, rotation = rotation });
        return entity;
    }

    public static void SetSelector(Entity entity, Color color) =>
        Framework.DefaultWorld.Add(entity, new GPUAnimationColorPalette { value = color.ToColor32() });

    /// <summary>Makes the unit follow the transform's position. With null, it stops following.</summary>
    public static void FollowGOInstancePosition(Entity entity, Transform? transform) => TowerGunUnit.FollowSceneObject(entity, transform);
    public static void CancelFollowGOInstancePosition(Entity entity) => TowerGunUnit.FollowSceneObject(entity, null);

    /// <summary>Turns the unit towards the position for one frame. Has no effect on units without steering.</summary>
    public static void LookAt(Entity entity, Vector3 position)
    {
        EntityRow unit = Framework.DefaultWorld.Entities[entity];
        if (unit.Has<SteeringBehaviour>() && unit.TryGet(out LocalTransform pose))
            unit.Get<SteeringBehaviour>().LookAt(pose.Position, position, 1);
    }

    public static Vector3 GetTranslation(Entity entity) => TowerGunUnit.GetTranslation(entity);
    public static Quaternion GetRotation(Entity entity) => TowerGunUnit.GetRotation(entity);
}

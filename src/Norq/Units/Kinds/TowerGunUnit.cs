using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Guns that turn on buildings.</summary>
public static partial class TowerGunUnit
{
    public struct TowerGun : IComponent, IEnableable
    {
        public enum Mask : byte
        {
            /// <summary>It looks somewhere because nobody is there to shoot at.</summary>
            WANDER = 4,
        }

        public Mask mask;
        public float wanderWaitTime;
        public Vector3 wander;
        public float attackWaitTime, attackFinishWaitTime, attackAnimationTime;
        public float attackTurnSpeed;
        /// <summary>How far it turns, seen from the building, and how far its barrel tilts.</summary>
        public Vector2 attackRangeRadian, verticalRadRange;
        public float curVerticalRad, tempRad;

        public readonly bool Has(Mask value) => (mask & value) == value;
        public void Add(Mask value) => mask |= value;
        public void Remove(Mask value) => mask &= ~value;
    }

    public struct TowerGunInfo : IComponent
    {
        public Matrix4x4 rootLTW;
        public Vector3 gunPointPosition, baseForward;
    }

    public struct TowerGunUnitTraits : IArchetypeTrait
    {
        public readonly Type[] GetComponents() => [typeof(TowerGunInfo), typeof(TowerGun)];
    }

    public struct Archetype : IArchetype
    {
        public static ArchetypeBuilder Parts => new ArchetypeBuilder().Add(new UnitTraits()).Add(new UnitSteeringBehaviourTraits()).Add(new TowerGunUnitTraits());
    }

    /// <param name="attackAnimationTime">Seconds of a blow.</param>
    public static Entity Create(Entity leader, UnitData? data, Vector3 relative, Transform transform, float attackAnimationTime, bool virtualGunPoint = false) => Entity.Null;
    public static void Arcade(Entity entity, ArcadeUnitData data) { }
    /// <param name="transform">Null ends it.</param>
    public static void FollowSceneObject(Entity entity, Transform? transform) { }
    public static void SetTowerGunEnabled(Entity entity, bool enabled) { }
    public static Vector3 GetTranslation(Entity entity) => default;
    public static Quaternion GetRotation(Entity entity) => Quaternion.identity;
}

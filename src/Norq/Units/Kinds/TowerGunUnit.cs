using System;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;

namespace Norq;

/// <summary>Guns on buildings. Each gun is a unit that turns towards its target and shoots.</summary>
public static partial class TowerGunUnit
{
    public struct TowerGun : IComponent, IEnableable
    {
        public enum Mask : byte
        {
            /// <summary>The gun looks around because it has no target.</summary>
            WANDER = 4,
        }

        public Mask mask;
        public float wanderWaitTime;
        public Vector3 wander;
        public float attackWaitTime, attackFinishWaitTime, attackAnimationTime;
        public float attackTurnSpeed;
        /// <summary>
        /// attackRangeRadian: sector in which the gun finds targets, relative to its building's front. verticalRadRange: limits of the
        /// barrel's tilt. Both consist of the smallest and the largest angle, in radians.
        /// </summary>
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
        public static ArchetypeBuilder Parts =>
            new ArchetypeBuilder().Add(new UnitTraits()).Add(new UnitSteeringBehaviourTraits()).Add(new TowerGunUnitTraits());
    }

    /// <summary>Connects a gun unit to the gun's model in the scene.</summary>
    sealed class TowerGunBinder : IManagedComponent
    {
        public required TerrainTowerGun value;
        /// <summary>The state that the model shows. Starts as dead, so that the first frame resets the model of a living gun.</summary>
        public Unit.State state = Unit.State.DIE;
    }

    /// <summary>Keeps the unit at the transform's position.</summary>
    internal sealed class SyncTransformFromSceneObject : IManagedComponent
    {
        public required Transform transform;
    }

    internal const byte PRIORITY = 254;

    /// <param name="transform">The building's transform, with a <see cref="TerrainTowerGun"/>.</param>
    /// <param name="attackAnimationTime">Duration of an attack in seconds.</param>
    /// <param name="virtualGunPoint">If true, the gun can't be attacked.</param>
    public static Entity Create(Entity leader, UnitData? data, Vector3 relative, Transform transform, float attackAnimationTime,
        bool virtualGunPoint = false)
    {
        ArgumentNullException.ThrowIfNull(transform);
        World world = Framework.DefaultWorld;
        UnitGroup.Placement placement = new UnitGroup.Placement(relative, 0)
            .SetIsStatic(true).SetIsShadow(virtualGunPoint).SetIsInvincible(virtualGunPoint);
        Entity unit = new UnitBuilder(world, ArchetypeContext.Get<Archetype>(world), data, 1)
            .InitializeSteeringBehaviour(collisionAvoidance: false).InitializePriority(PRIORITY)
            .Build(leader, placement, "TowerGunUnit");
        if (unit == Entity.Null) return unit;
        world.SetEnabled<Altitude>(unit, false);
        // The gun can't leave its tower, so units on its layer have to avoid it.
        if (!virtualGunPoint) world.Set(unit, new SteeringCollisionAvoidance { priority = PRIORITY * Unit.COLLISION_PRIOTIY_STEP });
        TerrainTowerGun? gun = transform.GetComponent<TerrainTowerGun>();
        if (gun == null) Log.Error(nameof(TowerGunUnit), "AsTowerGun: transform has no TerrainTowerGun component");
        else if (gun.rotationRoot == null) Log.Error(nameof(TowerGunUnit), "AsTowerGun: verticalRotationRoot is null");
        else Mount(world, unit, gun, attackAnimationTime);
        return unit;
    }

    static void Mount(World world, Entity unit, TerrainTowerGun gun, float attackAnimationTime)
    {
        Transform tower = gun.transform;
        world.Set(unit, new LocalTransform(tower.position, Quaternion.Euler(0, MainRandom.Range(0, 360), 0), tower.lossyScale.x));
        world.Set(unit, GetInfo(gun));
        bool isFullCircle = !(gun.maxRotationYInLocal - gun.minRotationYInLocal < 360);
        world.Set(unit, new TowerGun
        {
            attackAnimationTime = attackAnimationTime,
            attackTurnSpeed = world.Get<SteeringAgent>(unit).turnspeed,
            attackRangeRadian = isFullCircle
                ? new Vector2(0, MathF.Tau) : new Vector2(gun.minRotationYInLocal, gun.maxRotationYInLocal) * Maths.DEG_TO_RAD,
            verticalRadRange = new Vector2(gun.minRotationXInLocal, gun.maxRotationXInLocal) * Maths.DEG_TO_RAD,
        });
        world.Add(unit, new TowerGunBinder { value = gun });
    }

    /// <summary>Returns the building's current transform and the current position of the gun's muzzle.</summary>
    static TowerGunInfo GetInfo(TerrainTowerGun gun)
    {
        Transform muzzle = gun.gunPoint != null ? gun.gunPoint.transform : gun.transform;
        return new TowerGunInfo { rootLTW = gun.transform.localToWorldMatrix, gunPointPosition = muzzle.position };
    }

    public static void Arcade(Entity entity, ArcadeUnitData data) =>
        Framework.DefaultWorld.Add(entity, new ArcadeUnit.Behaviour { health = data.health, data = data });

    /// <param name="transform">The transform whose position is copied to the unit in each frame; null to stop copying.</param>
    public static void FollowSceneObject(Entity entity, Transform? transform)
    {
        if (transform != null) Framework.DefaultWorld.Add(entity, new SyncTransformFromSceneObject { transform = transform! });
        else Framework.DefaultWorld.Remove<SyncTransformFromSceneObject>(entity);
    }

    /// <summary>A disabled gun doesn't choose targets, and doesn't die when its slot is marked as dead.</summary>
    public static void SetTowerGunEnabled(Entity entity, bool enabled)
    {
        if (Framework.DefaultWorld.Has<TowerGun>(entity)) Framework.DefaultWorld.SetEnabled<TowerGun>(entity, enabled);
    }

    public static Vector3 GetTranslation(Entity entity) =>
        Framework.DefaultWorld.TryGet(entity, out LocalTransform pose) ? pose.Position : default;
    public static Quaternion GetRotation(Entity entity) =>
        Framework.DefaultWorld.TryGet(entity, out LocalTransform pose) ? pose.Rotation : Quaternion.identity;
}

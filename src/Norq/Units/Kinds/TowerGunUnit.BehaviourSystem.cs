/*
 * Runs tower guns in two steps per update. On the main thread, OnUpdate refreshes TowerGunInfo
 * from the building models, shows on them the tilt and state that earlier jobs left, and moves
 * units after the scene objects they follow. It then schedules Die, which kills guns with dead
 * slots, and after it Aim, which picks targets, tilts barrels, starts attacks and looks around.
 * Both steps share TowerGun and Unit.StateMachine: when Aim sees that an attack has reached
 * ANIMATE, it fills attackWaitTime, and Show turns that into the model's attack in a later update.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class TowerGunUnit
{
    /// <summary>Makes guns aim, shoot and look around, and shows this on the gun models of their buildings.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class TowerGunBehaviourSystem : GameSystem
    {
        Query _mounted = null!, _followers = null!, _mortal = null!, _guns = null!;

        protected override void OnCreate()
        {
            World.System<ThreadRandomSystem>();
            _mounted = World.Query().All<TowerGunBinder, TowerGun, TowerGunInfo>().All<LocalTransform, Unit.StateMachine>().Build();
            _followers = World.Query().All<SyncTransformFromSceneObject, LocalTransform>().Build();
            // Guns with ArcadeUnit are left out, so the Die job doesn't kill them when their slot
            // is dead, though Aim can still handle them.
            _mortal = World.Query().All<TowerGun, Unit, Unit.StateMachine>().Absent<ArcadeUnit>().Build();
            _guns = World.Query().All<TowerGun, TowerGunInfo, LocalTransform>().All<Unit, Unit.StateMachine, Unit.Attack>()
                .All<SteeringAgent, SteeringBehaviour>().Build();
        }

        protected override void OnUpdate()
        {
            foreach (Entity unit in _mounted.OneByOne())
            {
                TowerGunBinder binder = World.Get<TowerGunBinder>(unit);
                if (binder.value == null)
                {
                    // Without the binder, the unit no longer matches this query. Aim doesn't need
                    // a binder and goes on with the last TowerGunInfo.
                    World.Remove<TowerGunBinder>(unit);
                    continue;
                }
                World.Set(unit, GetInfo(binder.value));
                TowerGun gun = World.Get<TowerGun>(unit);
                // The tilt applies first, around the unit's own x axis, and the unit's rotation
                // then turns the result. A curVerticalRad of -pi/6 becomes -30 degrees and raises
                // the barrel by 30 degrees.
                Quaternion tilt = Quaternion.AngleAxis(gun.curVerticalRad * Maths.RAD_TO_DEG, Vector3.right);
                binder.value.SetForward(World.Get<LocalTransform>(unit).Rotation * tilt * Vector3.forward);
                Show(binder, World.Get<Unit.StateMachine>(unit).state, gun);
            }
            // Only the position is copied; the rotation stays the unit's own. If the scene object
            // is gone, the last position remains.
            foreach (Chunk chunk in _followers)
                foreach (int i in chunk)
                    if (chunk.Managed<SyncTransformFromSceneObject>(i).transform is var followed && followed != null)
                        chunk.Write<LocalTransform>()[i].Position = followed.position;
            // Aim has to wait for this handle, because both jobs write Unit.StateMachine, and this
            // one also writes the Unit data that Aim reads.
            JobHandle dead = _mortal.ScheduleParallel(new Die { entities = World.Entities });
            Dependency = _guns.ScheduleParallel(new Aim
            {
                entities = World.Entities, randoms = World.Singleton<GlobalThreadRandom>().Value, deltaTime = DeltaTime,
            }, dead);
        }

        static void Show(TowerGunBinder binder, Unit.State state, in TowerGun gun)
        {
            // A model that shows death has to pass through IDLE, so that Alive is called before
            // the next Attack. From DIE with attackWaitTime 0.4, a living gun gives IDLE now, and
            // ATTACK in the next update if the time is still above 0.
            Unit.State next = state == Unit.State.DIE ? Unit.State.DIE
                : gun.attackWaitTime > 0 && binder.state != Unit.State.DIE ? Unit.State.ATTACK : Unit.State.IDLE;
            // The model is called only on a change, so a second Attack call needs an update in
            // between that finds another state.
            if (next == binder.state) return;
            binder.state = next;
            if (next == Unit.State.DIE) binder.value.Death();
            else if (next == Unit.State.ATTACK) binder.value.Attack(gun.attackAnimationTime);
            else binder.value.Alive();
        }

        /// <summary>Kills guns whose slot is marked as dead.</summary>
        struct Die : IChunkJob
        {
            public EntityRows entities;

            public readonly void Execute(in Chunk chunk)
            {
                Span<Unit> units = chunk.Write<Unit>();
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                foreach (int i in chunk)
                    if (machines[i].state != Unit.State.DIE
                        && Unit.TryGetSlot(entities, chunk.Entities[i], ref units[i], out UnitGroup.Placement slot) && !slot.IsAlive)
                    {
                        machines[i].Die(slot.IsImmediateRemove);
                    }
            }
        }

        struct Aim : IChunkJob
        {
            /// <summary>
            /// How guns without a target look around. IDLE_TURN_SPEED: degrees per second. MIN_LOOK_ANGLE, MAX_LOOK_ANGLE: range of the
            /// random directions in which they look, in degrees from the building's front.
            /// </summary>
            const float IDLE_TURN_SPEED = 45, MIN_LOOK_ANGLE = 30, MAX_LOOK_ANGLE = 70;
            /// <summary>
            /// In seconds. HOLD_TIME: minimum time between losing a target and looking around. MIN_LOOK_TIME, MAX_LOOK_TIME: how long the
            /// gun then looks in each direction.
            /// </summary>
            const float HOLD_TIME = 1, MIN_LOOK_TIME = 4, MAX_LOOK_TIME = 8;

            public EntityRows entities;
            public ThreadRandom randoms;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<TowerGunInfo> infos = chunk.Read<TowerGunInfo>();
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                Span<TowerGun> guns = chunk.Write<TowerGun>();
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                Span<Unit.Attack> attacks = chunk.Write<Unit.Attack>();
                Span<SteeringAgent> agents = chunk.Write<SteeringAgent>();
                Span<SteeringBehaviour> steerings = chunk.Write<SteeringBehaviour>();
                ref RandomState random = ref randoms.GetRandomRef();
                foreach (int i in chunk)
                {
                    ref TowerGun gun = ref guns[i];
                    ref Unit.StateMachine machine = ref machines[i];
                    if (machine.state == Unit.State.DIE) continue;
                    gun.attackWaitTime -= deltaTime;
                    gun.attackFinishWaitTime -= deltaTime;
                    if (machine.state == Unit.State.ANIMATE)
                    {
                        // The attack has begun. The gun's model shows the attack while attackWaitTime is above 0.
                        gun.attackWaitTime = gun.attackAnimationTime;
                        // Leaving ANIMATE at once makes this branch run once per shot. Otherwise
                        // attackWaitTime would be refilled in each update and wouldn't run out.
                        machine.Idle();
                        continue;
                    }
                    // Without a list of enemies, the gun keeps its target, state and turn speed;
                    // only the timers have moved on.
                    if (!entities[units[i].leader].TryGet(out Buffer<UnitGroup.AttackRelationMember> enemies)) continue;
                    ChooseTarget(ref attacks[i].tar, enemies, gun, infos[i], poses[i].Position, ref random);
                    if (entities[attacks[i].tar].TryGet(out LocalTransform target))
                    {
                        agents[i].turnspeed = gun.attackTurnSpeed;
                        // Without this flag, the next Wander call picks a new direction, even if
                        // wanderWaitTime is left over from before the fight.
                        gun.Remove(TowerGun.Mask.WANDER);
                        Tilt(ref gun, target.Position - infos[i].gunPointPosition);
                        // Refilled as long as there is a target, so it counts from the loss. With
                        // deltaTime 0.25, the following updates see 0.75, 0.5, 0.25 and 0, and the
                        // fourth may look around.
                        gun.attackFinishWaitTime = HOLD_TIME;
                        if (gun.attackWaitTime <= 0 && machine.state != Unit.State.ATTACK) machine.Attack(0);
                        continue;
                    }
                    agents[i].turnspeed = IDLE_TURN_SPEED;
                    // Also reached if the target entity has no LocalTransform, so a stale target
                    // is cleared here.
                    attacks[i].tar = Entity.Null;
                    machine.HasAttack = false;
                    if (machine.state != Unit.State.IDLE) machine.Idle();
                    if (gun.attackWaitTime > 0 || gun.attackFinishWaitTime > 0) continue;
                    Wander(ref gun, infos[i], poses[i], ref random);
                    steerings[i].LookAt(poses[i].Position, gun.wander, 1);
                }
            }

            /// <summary>
            /// Keeps the current target or chooses a random enemy in the gun's sector. If no enemy is in the sector, the gun has no target.
            /// </summary>
            static void ChooseTarget(ref Entity target, Buffer<UnitGroup.AttackRelationMember> enemies, in TowerGun gun,
                in TowerGunInfo info, Vector3 position, ref RandomState random)
            {
                UnitGroup.AttackRelationQuery any = UnitGroup.AttackRelationQuery.Create();
                UnitGroup.AttackRelationQuery attacked = UnitGroup.AttackRelationQuery.Create()
                    .With(UnitGroup.AttackRelationMask.ATTACK_TARGET);
                // The search works on a copy, because the old target is still needed for the test
                // below. Say A, of the attacked group, is outside the sector and B is inside: the
                // search succeeds, but A stays. Once B has gone, the search fails and A is given
                // up.
                Entity chosen = target;
                bool isFound = UnitGroup.TryGetRandomAttackRelationMemberWithinAttackAngle(enemies, any, ref random, ref chosen, position,
                    GetWorldDir(info, gun.attackRangeRadian.x), GetWorldDir(info, gun.attackRangeRadian.y));
                // The gun may keep a target outside its sector if the target belongs to the group that the gun's group attacks.
                if (!isFound || !UnitGroup.IsAttackRelationMember(enemies, attacked, target)) target = chosen;
            }

            /// <param name="angle">Radians clockwise from the building's front.</param>
            static Vector3 GetWorldDir(in TowerGunInfo info, float angle) =>
                info.rootLTW.MultiplyVector(new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)));

            /// <summary>Tilts the barrel towards the target, within its limits. Positive angles point down.</summary>
            readonly void Tilt(ref TowerGun gun, Vector3 toTarget)
            {
                // Atan2 is positive for a target above the gun, hence the minus sign. A target 3
                // up and 3 away gives -pi/4, about -0.79, which a range of -0.5 to 0.2 limits to
                // -0.5.
                float targetAngle = Maths.Clamp(
                    -MathF.Atan2(toTarget.y, toTarget.xz().magnitude), gun.verticalRadRange.x, gun.verticalRadRange.y);
                // The speed is in degrees per second, hence the conversion: at 90 and deltaTime
                // 0.02, the barrel moves by at most 1.8 degrees per update.
                gun.curVerticalRad = Maths.MoveTowards(gun.curVerticalRad, targetAngle, gun.attackTurnSpeed * Maths.DEG_TO_RAD * deltaTime);
            }

            readonly void Wander(ref TowerGun gun, in TowerGunInfo info, in LocalTransform pose, ref RandomState random)
            {
                const float SPEED = IDLE_TURN_SPEED * Maths.DEG_TO_RAD;
                if (gun.wanderWaitTime <= 0 || !gun.Has(TowerGun.Mask.WANDER))
                {
                    float angle = random.NextFloat(MIN_LOOK_ANGLE, MAX_LOOK_ANGLE) * Maths.DEG_TO_RAD;
                    gun.Add(TowerGun.Mask.WANDER);
                    gun.wanderWaitTime = MathF.Abs(angle - pose.Rotation.GetEulerY()) / SPEED
                        + random.NextFloat(MIN_LOOK_TIME, MAX_LOOK_TIME);
                    Vector3 direction = GetWorldDir(info, angle);
                    // Leaving out the y of the direction keeps the point level with the gun, even
                    // if the building is tilted.
                    gun.wander = pose.Position + new Vector3(direction.x, 0, direction.z);
                }
                gun.curVerticalRad = Maths.MoveTowards(gun.curVerticalRad, 0, SPEED * deltaTime);
                // Counts only in updates that call Wander, so it stands still while the gun has a
                // target or holds after losing one.
                gun.wanderWaitTime -= deltaTime;
            }
        }
    }
}

using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>Sets the desired velocities of units, depending on their states and their slots.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class MovementSystem : GameSystem
    {
        Query _members = null!, _arcade = null!, _walkers = null!, _fixtures = null!;
        NavigationSystem _navigation = null!;
        ReciprocalCollisionAvoidanceSystem _steering = null!;

        protected override void OnCreate()
        {
            _navigation = World.System<NavigationSystem>();
            _steering = World.System<ReciprocalCollisionAvoidanceSystem>();
            _members = World.Query().All<Unit, SteeringAgent>().Absent<ArcadeUnit.Behaviour, PveBattleUnit>().Build();
            _arcade = World.Query().All<ArcadeUnit.Behaviour, ArcadeUnit.Buff, SteeringAgent>().Build();
            _walkers = World.Query().All<LocalTransform, Unit, StateMachine, Attack>()
                .All<Knockback, Animator, GPUAnimationAttachment>().All<SteeringAgent, SteeringBehaviour>().Build();
            _fixtures = World.Query().All<Unit, LocalTransform>()
                .Absent<SteeringAgent, TowerGunUnit.SyncTransformFromSceneObject>().Build();
        }

        protected override void OnUpdate()
        {
            EntityRows entities = World.Entities;
            Dependency = _members.ScheduleParallel(new KeepUp { entities = entities }, Dependency);
            Dependency = _arcade.ScheduleParallel(new SetArcadeSpeed(), Dependency);
            var obstacles = new PathToLeader.Obstacles(_navigation, _steering);
            Dependency = _walkers.ScheduleParallel(
                new SetDesiredVelocity { entities = entities, obstacles = obstacles, deltaTime = DeltaTime }, Dependency);
            Dependency = _fixtures.ScheduleParallel(new MoveToSlots { entities = entities }, Dependency);
        }

        /// <summary>
        /// Sets the maximum speed of members to 1.5 times their group's speed, so that they can catch up. Members of very slow groups can
        /// still move their own diameter per second.
        /// </summary>
        struct KeepUp : IChunkJob
        {
            public EntityRows entities;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                Span<SteeringAgent> agents = chunk.Write<SteeringAgent>();
                foreach (int i in chunk)
                    if (entities[units[i].leader].TryGet(out UnitGroup group))
                        agents[i].speed = MathF.Max(2 * agents[i].radius, 1.5f * group.speed);
            }
        }

        struct SetArcadeSpeed : IChunkJob
        {
            const float SPEED_BONUS = 0.125f;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<ArcadeUnit.Behaviour> fighters = chunk.Read<ArcadeUnit.Behaviour>();
                Span<SteeringAgent> agents = chunk.Write<SteeringAgent>();
                foreach (int i in chunk)
                {
                    float bonus = SPEED_BONUS;
                    foreach (ref ArcadeUnit.Buff buff in chunk.Buffer<ArcadeUnit.Buff>(i))
                        if (buff.type == ArcadeUnit.Buff.Type.SPEED) bonus += buff.value;
                    agents[i].speed = agents[i].normalSpeed = MathF.Max(fighters[i].GetSpeed() * (1 + bonus), 0);
                }
            }
        }

        struct SetDesiredVelocity : IChunkJob
        {
            public EntityRows entities;
            public PathToLeader.Obstacles obstacles;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> ids = chunk.Entities;
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<StateMachine> machines = chunk.Read<StateMachine>();
                ReadOnlySpan<Attack> attacks = chunk.Read<Attack>();
                ReadOnlySpan<Animator> animators = chunk.Read<Animator>();
                ReadOnlySpan<Knockback> knockbacks = chunk.Read<Knockback>();
                ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
                Span<Unit> units = chunk.Write<Unit>();
                Span<GPUAnimationAttachment> turrets = chunk.Write<GPUAnimationAttachment>();
                Span<SteeringBehaviour> steerings = chunk.Write<SteeringBehaviour>();
                bool isCarried = chunk.Has<TowerGunUnit.SyncTransformFromSceneObject>(); // follows a scene object
                bool isMounted = chunk.Has<TowerGunUnit.TowerGun>(); // a gun on a tower, which turns as a whole
                bool isSoldier = chunk.Has<SoldierUnit.Behaviour>();
                foreach (int i in chunk)
                {
                    if (machines[i].state == State.DIE) continue;
                    bool hasTarget = TryGetAttackInfo(machines[i], attacks[i], animators[i], entities, out _, out LocalTransform target);
                    UnitAnimatorBlob animator = units[i].animation.Value;
                    bool hasTurret = animator.HasMesh(ATTACHMENT_TURRET);
                    if (hasTurret)
                        turrets[i].rotation = isMounted ? poses[i].Rotation : Aim(
                            turrets[i].rotation, poses[i], machines[i].state, hasTarget, target.Position, agents[i].turnspeed);
                    if (!TryGetGroup(ids[i], ref units[i], out Leader leader)) continue;

                    Vector3 position = poses[i].Position;
                    ref SteeringBehaviour steering = ref steerings[i];
                    switch (machines[i].Movement)
                    {
                        case Movement.NONE:
                            bool mayLook = machines[i].state != State.ANIMATE || animator.lookAtTargetDuringAnimation;
                            if (hasTarget && (!hasTurret || isMounted) && mayLook) steering.LookAt(position, target.Position, 1);
                            break;
                        case Movement.ARRIVE_LEADER:
                            // Soldiers near their leader walk straight to it. With a path, a soldier that touches a wall could take a
                            // needless detour around that wall.
                            bool isInRank = isSoldier && (leader.pose.Position - position).xz().magnitude < 2 * leader.group.radius;
                            if (isInRank || !AvoidObstacles(ref steering, ids[i], agents[i], position, leader))
                                steering.Arrive(agents[i], position, leader.pose.Position, 1, deltaTime);
                            break;
                        case Movement.ARRIVE_ATACK_TARGET:
                            if (hasTarget) steering.Arrive(agents[i], position, target.Position, 1, deltaTime);
                            break;
                        case Movement.ARRIVE_PLACEMENT when !isCarried:
                            Vector3 slot = UnitGroup.GetDestination(leader.pose, leader.placements, leader.redirects, units[i].slot);
                            if (PathToLeader.TryGetNextPointToSlot(entities[ids[i]], leader.row, obstacles, slot.xz(), out Vector2 next))
                                slot = new Vector3(next.x, position.y, next.y);
                            steering.Arrive(agents[i], position, slot, 1, deltaTime);
                            bool isBuilding = leader.placements[units[i].slot].IsStatic; // keeps the rotation that scripts gave it
                            if (!isBuilding && (slot - position).xz().magnitude < agents[i].radius)
                                LookAhead(ref steering, position, leader);
                            break;
                        case Movement.ARRIVE_TARGET:
                            March(ref steering, ids[i], agents[i], position, leader);
                            break;
                        case Movement.KNOCKBACK:
                            steering.LookAt(position, poses[i].TransformPoint(Vector3.forward), 1);
                            steering.Apply(knockbacks[i].vel, 1);
                            break;
                    }
                }
            }

            /// <summary>
            /// Turns the turret towards the target while the target is near, or while the unit is about to attack. Otherwise, turns the
            /// turret straight ahead. Attacks only begin when the turret faces the target.
            /// </summary>
            readonly Quaternion Aim(
                Quaternion turret, in LocalTransform pose, State state, bool hasTarget, Vector3 target, float turnspeed)
            {
                const float REACT_SQ = ATTACHMENT_TURRET_REACT_RATIO * ATTACHMENT_TURRET_REACT_RATIO;
                Vector3 toTarget = target - pose.Position;
                turnspeed *= ATTACHMENT_TURRET_TURNSPEED_RATIO;
                return hasTarget && (state == State.ATTACK || toTarget.sqrMagnitude < REACT_SQ)
                    ? SteeringBehaviour.SmoothRotateTo(turret, new Vector3(toTarget.x, 0, toTarget.z), turnspeed, deltaTime)
                    : SteeringBehaviour.SmoothRotateTo(turret, pose.Rotation, turnspeed, deltaTime);
            }

            ref struct Leader
            {
                public EntityRow row;
                public LocalTransform pose;
                public UnitGroup group;
                public UnitGroup.March march;
                public Buffer<UnitGroup.MarchPathCorner> corners;
                public Buffer<UnitGroup.Placement> placements;
                public Buffer<UnitGroup.PlacementRedirectIndex> redirects;
            }

            /// <summary>
            /// Finds the unit's group. Returns false if the unit has no slot in a group. This system then doesn't move the unit.
            /// </summary>
            readonly bool TryGetGroup(Entity id, ref Unit unit, out Leader leader)
            {
                EntityRow found = entities[unit.leader];
                leader = new Leader { row = found };
                return found.TryGet(out leader.pose) && found.TryGet(out leader.group)
                    && found.TryGet(out leader.march) && found.TryGet(out leader.corners)
                    && found.TryGet(out leader.placements) && found.TryGet(out leader.redirects)
                    && UnitGroup.FindSlot(leader.placements, id, ref unit.slot);
            }

            /// <summary>
            /// Follows the group's path. The farther the unit is from its leader, the more it heads for the leader, so that the group stays
            /// together.
            /// </summary>
            readonly void March(ref SteeringBehaviour steering, Entity id, in SteeringAgent agent, Vector3 position, in Leader leader)
            {
                Vector3 leaderPosition = leader.pose.Position;
                float radius = leader.group.radius, beyond = (leaderPosition - position).xz().magnitude - radius, pull = 1;
                if (beyond > 0 && AvoidObstacles(ref steering, id, agent, position, leader)) return;
                if (leader.march.IsRunning && leader.march.waypoint < leader.corners.Length)
                {
                    steering.Arrive(agent, position, leader.corners[leader.march.waypoint].value, 1, deltaTime);
                    pull = 2 * beyond / MathF.Max(2 * radius, 0.125f);
                }
                else if (beyond < 0.25f * radius) LookAhead(ref steering, position, leader); // margin for the corners of square groups
                steering.Arrive(agent, position, leaderPosition, pull, deltaTime);
            }

            /// <summary>
            /// Makes a unit look in its group's direction at the end of a march. Without this, it would look in the direction of its last
            /// steps, which is often random.
            /// </summary>
            static void LookAhead(ref SteeringBehaviour steering, Vector3 position, in Leader leader)
            {
                bool isFree = steering.desireDir.sqrMagnitude == 0; // the unit has nothing else to look at
                if (isFree && !leader.march.IsRunning) steering.LookAt(position, position + leader.pose.Rotation * Vector3.forward, 1);
            }

            /// <summary>
            /// Walks around obstacles between the unit and its leader. Returns false if there are none, or no path around them is known.
            /// </summary>
            readonly bool AvoidObstacles(
                ref SteeringBehaviour steering, Entity id, in SteeringAgent agent, Vector3 position, in Leader leader)
            {
                if (!PathToLeader.TryGetNextPoint(entities[id], leader.row, obstacles, leader.pose.Position.xz(), out Vector2 next))
                    return false;
                steering.Arrive(agent, position, new Vector3(next.x, position.y, next.y), 1, deltaTime);
                return true;
            }
        }

        /// <summary>Puts units without steering into their slots, unless they follow a scene object.</summary>
        struct MoveToSlots : IChunkJob
        {
            public EntityRows entities;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> ids = chunk.Entities;
                Span<Unit> units = chunk.Write<Unit>();
                Span<LocalTransform> poses = chunk.Write<LocalTransform>();
                foreach (int i in chunk)
                {
                    EntityRow leader = entities[units[i].leader];
                    if (!leader.TryGet(out LocalTransform pose) || !leader.TryGet(out Buffer<UnitGroup.Placement> placements)
                        || !leader.TryGet(out Buffer<UnitGroup.PlacementRedirectIndex> redirects)
                        || !UnitGroup.FindSlot(placements, ids[i], ref units[i].slot)) continue;
                    poses[i].Position = UnitGroup.GetDestination(pose, placements, redirects, units[i].slot);
                    poses[i].Rotation = pose.Rotation;
                }
            }
        }
    }
}

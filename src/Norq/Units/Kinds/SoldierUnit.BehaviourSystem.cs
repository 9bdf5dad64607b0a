using System;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class SoldierUnit
{
    /// <summary>Makes soldiers follow their group, or fight the group that it attacks.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        Query _soldiers = null!;
        NavigationSystem _navigation = null!;
        ReciprocalCollisionAvoidanceSystem _steering = null!;

        protected override void OnCreate()
        {
            World.System<ThreadRandomSystem>();
            _navigation = World.System<NavigationSystem>();
            _steering = World.System<ReciprocalCollisionAvoidanceSystem>();
            _soldiers = World.Query().All<Behaviour, LocalTransform, Unit>().All<Unit.StateMachine, Unit.Animator, Unit.Attack>().Build();
            RunWhileAny(_soldiers);
        }

        protected override void OnUpdate() => Dependency = _soldiers.ScheduleParallel(new Decide
        {
            entities = World.Entities, obstacles = new PathToLeader.Obstacles(_navigation, _steering),
            randoms = World.Singleton<GlobalThreadRandom>().Value,
        });

        struct Decide : IChunkJob
        {
            public EntityRows entities;
            public PathToLeader.Obstacles obstacles;
            public ThreadRandom randoms;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> ids = chunk.Entities;
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Unit.Animator> animators = chunk.Read<Unit.Animator>();
                Span<Unit> units = chunk.Write<Unit>();
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                Span<Unit.Attack> attacks = chunk.Write<Unit.Attack>();
                ref RandomState random = ref randoms.GetRandomRef();
                foreach (int i in chunk)
                {
                    ref Unit.StateMachine machine = ref machines[i];
                    if (machine.state == Unit.State.DIE || !TryGetGroup(ids[i], ref units[i], out Group group)) continue;
                    UnitGroup.Placement slot = group.placements[units[i].slot];
                    if (!slot.IsAlive)
                    {
                        machine.Die(slot.IsImmediateRemove);
                        continue;
                    }
                    if (machine.state == Unit.State.KNOCKBACK) continue;

                    Vector2 offset = poses[i].Position.xz() - group.position;
                    bool isEngaged = ChooseTarget(group.enemies, ref random, ref attacks[i].tar);
                    if (machine.state == Unit.State.ANIMATE)
                    {
                        // During an animation, the soldier can't walk to its slot, so it has to go there afterwards.
                        if (group.isMarching || machine.prev is Unit.State.ARRIVE_PLACEMENT or Unit.State.ARRIVE_LEADER)
                            machine.HasArriveWait = true;
                        if (IsSkill(animators[i].animation)
                            || offset.sqrMagnitude < Square(group.radius * MAX_SAFE_ANIMATION_RATIO_TO_LEADER)) continue;
                        machine.Idle();
                    }
                    if (isEngaged && !group.isMarching) Fight(ref machine, units[i], attacks[i].tar, offset, group, ref random);
                    else Follow(ref machine, ids[i], group, ref random);
                }
            }

            /// <summary>What a soldier needs to know about its group. The group's position is that of its leader.</summary>
            ref struct Group
            {
                public Vector2 position;
                public float radius;
                public bool isMarching;
                public Buffer<UnitGroup.Placement> placements;
                public Buffer<UnitGroup.AttackRelationMember> enemies;
            }

            /// <summary>
            /// Finds the soldier's group. Returns false if the soldier has no slot in a group. The soldier then continues as before.
            /// </summary>
            readonly bool TryGetGroup(Entity id, ref Unit unit, out Group group)
            {
                group = default;
                EntityRow leader = entities[unit.leader];
                if (!leader.TryGet(out LocalTransform pose) || !leader.TryGet(out UnitGroup unitGroup)
                    || !leader.TryGet(out UnitGroup.March march)
                    || !leader.TryGet(out group.placements) || !leader.TryGet(out group.enemies)
                    || !UnitGroup.FindSlot(group.placements, id, ref unit.slot)) return false;
                group.position = pose.Position.xz();
                group.isMarching = march.IsRunning;
                float unitRadius = unit.behaviour.Value.radius;
                group.radius = MathF.Max(unitGroup.radius >= unitRadius ? unitGroup.radius : unitRadius, MIN_LEADER_RADIUS);
                return true;
            }

            /// <summary>
            /// Keeps the target if it is still valid, otherwise chooses another one at random. Returns false and doesn't change the target
            /// if there are no valid targets.
            /// </summary>
            static bool ChooseTarget(Buffer<UnitGroup.AttackRelationMember> enemies, ref RandomState random, ref Entity target)
            {
                UnitGroup.AttackRelationQuery query = UnitGroup.AttackRelationQuery.Create()
                    .With(UnitGroup.AttackRelationMask.ATTACK_TARGET).Exclude(UnitGroup.AttackRelationMask.VIRTUAL);
                Entity chosen = target;
                if (!UnitGroup.TryGetRandomAttackRelationMember(enemies, query, ref random, ref chosen)) return false;
                target = chosen;
                return true;
            }

            readonly void Fight(ref Unit.StateMachine machine, in Unit unit, Entity target, Vector2 offset, in Group group,
                ref RandomState random)
            {
                if (offset.sqrMagnitude >= Square(group.radius * MAX_SAFE_ATTACK_RATIO_TO_LEADER)) machine.ArriveLeader(0);
                else if (group.placements.Length > 3 && IsInRear(unit, target, offset, group)) machine.ArriveAttackTarget(0);
                else if (machine.state != Unit.State.ATTACK) machine.Attack(ChooseDelay(ref machine, unit, ref random));
            }

            /// <summary>Whether the soldier is in the rear part of its group, on the side away from the enemy's group.</summary>
            readonly bool IsInRear(in Unit unit, Entity target, Vector2 offset, in Group group)
            {
                if (offset.sqrMagnitude >= Square(group.radius * MAX_SAFE_ARRIVE_ATTACK_RATIO_TO_LEADER)) return false;
                EntityRow row = entities[target];
                if (!row.Has<Unit>()) return false;
                ref readonly Unit enemy = ref row.Get<Unit>(); // a copy would also read Unit.slot, which another thread may be writing
                if (!entities[enemy.leader].TryGet(out LocalTransform pose)) return false;
                Vector2 toEnemyLeader = pose.Position.xz() - group.position;
                if ((toEnemyLeader - offset).sqrMagnitude
                    <= Square(unit.behaviour.Value.radius + enemy.behaviour.Value.radius)) return false;
                return Vector2.Dot(SteeringBehaviour.Direction(toEnemyLeader), offset) < -0.125f * group.radius;
            }

            /// <summary>
            /// Returns the seconds until the next attack: 0 if the group's first member begins a fight, otherwise random.
            /// </summary>
            static float ChooseDelay(ref Unit.StateMachine machine, in Unit unit, ref RandomState random)
            {
                if (machine.HasAttack) return random.NextFloat(0.25f, 0.75f);
                machine.HasAttack = true;
                if (unit.slot == 0) return 0;
                return MathF.Max(unit.animation.Value.clips[(int)UnitData.Animation.ATTACK].duration, 0.5f) * random.NextFloat();
            }

            readonly void Follow(ref Unit.StateMachine machine, Entity id, in Group group, ref RandomState random)
            {
                machine.HasAttack = false;
                bool isArriving = machine.state == Unit.State.ARRIVE_PLACEMENT;
                if (group.isMarching)
                {
                    if (!isArriving) machine.ArrivePlacement(random.NextFloat(0, 0.125f));
                }
                else if (IsLate(machine)) machine.ArrivePlacement(0.125f);
                else if (!isArriving || machine.HasArrived && !IsApproachingSlot(entities[id], group)) machine.Idle();
                // HasArrived only means that the time for walking is over. This soldier is still walking to its slot, so it gets more time.
                else if (machine.HasArrived)
                {
                    machine.HasArrived = false;
                    machine.time = random.NextFloat(0.25f, 0.5f);
                }
            }

            /// <summary>
            /// Whether the soldier still has to go to its slot, because something, such as a fight, has kept it from getting there.
            /// </summary>
            static bool IsLate(in Unit.StateMachine machine) => machine.state == Unit.State.ARRIVE_LEADER
                || machine.state == Unit.State.IDLE && machine.HasArriveWait;

            /// <summary>
            /// Whether a soldier should keep walking to its slot after its group has stopped. Near the group, it gives up when it no longer
            /// makes progress.
            /// </summary>
            readonly bool IsApproachingSlot(EntityRow soldier, in Group group)
            {
                ref readonly Unit unit = ref soldier.Get<Unit>();
                EntityRow leader = entities[unit.leader];
                leader.TryGet(out LocalTransform pose);
                leader.TryGet(out Buffer<UnitGroup.PlacementRedirectIndex> redirects);
                Vector2 slot = UnitGroup.GetDestination(pose, group.placements, redirects, unit.slot).xz();
                Vector2 position = soldier.Get<LocalTransform>().Position.xz(), velocity = soldier.Get<SteeringVel>().value.xz();
                bool hasDetour = PathToLeader.TryGetNextPointToSlot(soldier, leader, obstacles, slot, out Vector2 next);
                float halfDistance = 0.5f * MathF.Min((slot - position).magnitude, (group.position - position).magnitude);
                bool isOutside = halfDistance > group.radius && halfDistance > new UnitGroup.RadiusCache(entities).RadiusOf(unit.leader);
                // Far from the group, only walls make a soldier give up: other soldiers in its way are still walking to the group, too.
                if (isOutside && (hasDetour || !PathToLeader.IsBlocked(soldier, obstacles, slot))) return true;
                return Vector2.Dot(SteeringBehaviour.Direction((hasDetour ? next : slot) - position), velocity)
                    > 0.1f * soldier.Get<SteeringAgent>().speed;
            }

            static bool IsSkill(UnitData.Animation animation) =>
                UnitAnimationData.IsSkill(animation) || UnitAnimationData.IsSkillPreCast(animation);
            static float Square(float value) => value * value;
        }
    }
}

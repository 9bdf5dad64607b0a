using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

public static partial class ArcadeSoldierUnit
{
    /// <summary>Lets soldiers march with their group, fight its enemies, and return when they are too far away.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        /// <summary>Soldiers normally only approach enemies that are up to this distance beyond their reach.</summary>
        const float SEARCH = 2;
        /// <summary>Range in seconds of the random delays that keep soldiers from setting out or attacking all at once.</summary>
        const float MAX_DELAY = 0.25f;

        Query _soldiers = null!;

        protected override void OnCreate()
        {
            World.System<ThreadRandomSystem>();
            _soldiers = World.Query().All<LocalTransform, Unit, Unit.Animator, ArcadeUnit.LookAtPos>()
                .All<Unit.StateMachine, Unit.Attack, SteeringBehaviour, ArcadeUnit.Behaviour, ArcadeUnit.Energy>()
                .All<SteeringAgent, SteeringVel>().Build();
            RunWhileAny(_soldiers);
        }

        protected override void OnUpdate()
        {
            var crowd = new PointTree<Fighter>(_soldiers.Count, Allocator.Temporary);
            _soldiers.ScheduleParallel(new Collect { crowd = crowd.items }).Complete();
            Dependency = _soldiers.ScheduleParallel(new UpdateBehaviour
            {
                entities = World.Entities, crowd = crowd, randoms = World.Singleton<GlobalThreadRandom>().Value,
            }, crowd.Sort(onOneWorker: false));
        }

        struct Collect : IChunkJob
        {
            public NativeArray<Fighter> crowd;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                ReadOnlySpan<Unit.StateMachine> machines = chunk.Read<Unit.StateMachine>();
                ReadOnlySpan<ArcadeUnit.Behaviour> fighters = chunk.Read<ArcadeUnit.Behaviour>();
                int next = chunk.FirstIndex;
                foreach (int i in chunk)
                    crowd[next] = new Fighter(
                        chunk.Entities[i], next++, units[i].leader, poses[i].Position, machines[i].state, fighters[i].data.team);
            }
        }

        struct UpdateBehaviour : IChunkJob
        {
            public EntityRows entities;
            public PointTree<Fighter> crowd;
            public ThreadRandom randoms;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> ids = chunk.Entities;
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Unit.Animator> animators = chunk.Read<Unit.Animator>();
                ReadOnlySpan<ArcadeUnit.LookAtPos> looks = chunk.Read<ArcadeUnit.LookAtPos>();
                ReadOnlySpan<ArcadeUnit.Behaviour> fighters = chunk.Read<ArcadeUnit.Behaviour>();
                ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
                Span<Unit> units = chunk.Write<Unit>();
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                Span<Unit.Attack> attacks = chunk.Write<Unit.Attack>();
                Span<SteeringBehaviour> steerings = chunk.Write<SteeringBehaviour>();
                Span<ArcadeUnit.Energy> energies = chunk.Write<ArcadeUnit.Energy>();
                ref RandomState random = ref randoms.GetRandomRef();
                var radii = new UnitGroup.RadiusCache(entities);
                foreach (int i in chunk)
                {
                    ref Unit.StateMachine machine = ref machines[i];
                    if (machine.state is Unit.State.DIE or Unit.State.KNOCKBACK
                        || !GroupInfo.TryFind(entities, ids[i], ref units[i], out GroupInfo info)
                        || !info.leader.TryGet(out Buffer<UnitGroup.AttackRelationMember> enemies)) continue;

                    bool isAnimating = machine.state == Unit.State.ANIMATE;
                    if (isAnimating)
                    {
                        if (looks[i].IsEnabled) steerings[i].LookAt(poses[i].Position, looks[i].value, 1);
                        // Makes the soldier catch up with its group when this animation ends, even if the group has arrived by then.
                        if (info.isMarching || machine.prev == Unit.State.ARRIVE_TARGET) machine.HasArrived = false;
                        if (!info.isMarching || IsUninterruptible(animators[i].animation)) continue;
                    }

                    ref readonly ArcadeUnitData data = ref fighters[i].data;
                    Vector2 position = poses[i].Position.xz();
                    float reach = units[i].behaviour.Value.radius;
                    bool isWalled = UnitGroup.IsWithinObstacles(info.leader, ref position, ref reach);
                    reach += data.attackRadius;
                    Entity before = attacks[i].tar;
                    if (!TryFindEnemy(enemies, info.group, position, reach, isWalled, ref random, ref attacks[i].tar) || info.isMarching)
                    {
                        if (looks[i].IsEnabled && !isAnimating) steerings[i].LookAt(poses[i].Position, looks[i].value, 1);
                        Follow(ref machine, entities[ids[i]], info, ref radii, ref random);
                    }
                    else if ((machine.state != Unit.State.ATTACK || attacks[i].tar != before)
                        && TryReach(attacks[i].tar, position, reach, agents[i], out bool isNear))
                    {
                        if (isNear)
                        {
                            energies[i].value++;
                            machine.Attack(machine.HasAttack ? data.attackInterval : MAX_DELAY * random.NextFloat());
                            machine.HasAttack = true;
                        }
                        else if (machine.state != Unit.State.ARRIVE_ATTACK_TARGET) machine.ArriveAttackTarget(0);
                    }
                }
            }

            /// <summary>Whether the animation continues even if the soldier's group starts to march.</summary>
            static bool IsUninterruptible(UnitData.Animation animation) =>
                UnitAnimationData.IsSkill(animation) || UnitAnimationData.IsSkillPreCast(animation)
                || animation == UnitData.Animation.ENTER;

            /// <summary>
            /// Finds an enemy in the group that the soldier's group attacks. If there is none, may choose a unit that attacks the
            /// soldier's group, because such units can block the way.
            /// </summary>
            static bool TryFindEnemy(Buffer<UnitGroup.AttackRelationMember> enemies, in UnitGroup group, Vector2 position, float reach,
                bool isWalled, ref RandomState random, ref Entity target)
            {
                UnitGroup.AttackRelationQuery all = UnitGroup.AttackRelationQuery.Create(),
                    attacked = UnitGroup.AttackRelationQuery.Create().With(UnitGroup.AttackRelationMask.ATTACK_TARGET);
                Entity before = target;
                float search = group.allMembersAdvance ? float.PositiveInfinity : reach + SEARCH;
                if (UnitGroup.TryGetRandomAttackRelationMemberWithin(enemies, attacked, ref random, ref target, position, search))
                    return true;
                if (!isWalled && !group.isAttacking) return false;
                target = before;
                return UnitGroup.TryGetRandomAttackRelationMemberWithin(enemies, all, ref random, ref target, position, search);
            }

            /// <summary>
            /// Sets <paramref name="isNear"/> to whether the target is in reach. Returns false if the target or its group doesn't exist.
            /// </summary>
            /// <param name="isNear">
            /// Whether the target is in reach. Its group's radius extends the reach: soldiers needn't approach one certain member.
            /// </param>
            readonly bool TryReach(Entity target, Vector2 position, float reach, in SteeringAgent own, out bool isNear)
            {
                isNear = false;
                EntityRow enemy = entities[target];
                if (!enemy.TryGet(out LocalTransform pose) || !enemy.Has<Unit>()) return false;
                ref readonly Unit unit = ref enemy.Get<Unit>(); // not copied, because another thread may be writing the unit's slot
                EntityRow leader = entities[unit.leader];
                if (!leader.TryGet(out UnitGroup group) || !leader.Has<LocalTransform>()) return false;
                Vector2 targetPosition = pose.Position.xz();
                float radius = unit.behaviour.Value.radius, size = group.radius > radius ? group.radius : radius;
                UnitGroup.IsWithinObstacles(leader, ref targetPosition, ref size);
                float away = (targetPosition - position).magnitude;
                isNear = away <= reach + size || own.Touches(enemy, away);
                return true;
            }

            /// <summary>
            /// Makes the soldier march with its group. Once the soldier has arrived, it only moves to return to the group's leader.
            /// </summary>
            readonly void Follow(
                ref Unit.StateMachine machine, EntityRow soldier, in GroupInfo info, ref UnitGroup.RadiusCache radii,
                ref RandomState random)
            {
                machine.HasAttack = false;
                bool isLate = machine.state == Unit.State.ARRIVE_TARGET;
                ref readonly Unit unit = ref soldier.Get<Unit>();
                if (info.isMarching || !machine.HasArrived)
                {
                    if (!isLate) machine.ArriveTarget(unit.slot == 0 ? 0 : MAX_DELAY + MAX_DELAY * random.NextFloat());
                    return;
                }
                float limit = isLate ? unit.behaviour.Value.radius : soldier.Get<ArcadeUnit.Behaviour>().data.autonomousMoveDistance;
                if (!(isLate || limit > 0) || !StraySearch.ShouldReturn(crowd, entities, ref radii, info, soldier, limit)) machine.Idle();
                else if (!isLate) machine.ArriveLeader(0);
            }
        }
    }
}

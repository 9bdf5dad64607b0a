/*
 * Schedules a parallel job that chooses the state of siege units: walk to the slot, approach a
 * target, attack or die. The job counts hits and lifetime in Behaviour against the limits in Data,
 * then reads the leader's march and enemies to pick a target. It sets only states and the target;
 * moving units and dealing damage aren't done here. An earlier check ends a unit's turn, so their
 * order decides which rule wins.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class SiegeUnit
{
    /// <summary>Makes siege units attack their group's target, and kills them after a certain time or number of hits.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        Query _units = null!;

        protected override void OnCreate()
        {
            World.System<ThreadRandomSystem>();
            _units = World.Query().All<Unit, Unit.UnderAttack, LocalTransform, Data>()
                .All<Behaviour, Unit.StateMachine, Unit.Attack>().Build();
            RunWhileAny(_units);
        }

        protected override void OnUpdate() => Dependency = _units.ScheduleParallel(new Decide
        {
            entities = World.Entities, randoms = World.Singleton<GlobalThreadRandom>().Value, deltaTime = DeltaTime,
        });

        struct Decide : IChunkJob
        {
            public EntityRows entities;
            public ThreadRandom randoms;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                ReadOnlySpan<Unit.UnderAttack> hits = chunk.Read<Unit.UnderAttack>();
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Data> limits = chunk.Read<Data>();
                Span<Behaviour> lives = chunk.Write<Behaviour>();
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                Span<Unit.Attack> attacks = chunk.Write<Unit.Attack>();
                ref RandomState random = ref randoms.GetRandomRef();
                foreach (int i in chunk)
                {
                    ref Unit.StateMachine machine = ref machines[i];
                    EntityRow leader = entities[units[i].leader];
                    if (machine.state == Unit.State.DIE || !leader.TryGet(out UnitGroup.March march)) continue;
                    // Comes before the ANIMATE check, so hits and lifetime also count during
                    // animations. A unit whose leader has no March doesn't get here and doesn't
                    // age.
                    if (HasExpired(limits[i], ref lives[i], hits[i].time))
                    {
                        machine.Die(immediate: false);
                        continue;
                    }
                    if (machine.state == Unit.State.ANIMATE) continue;
                    // While the group marches, && skips the search, so the old target stays stored
                    // but isn't fought. In the else branch, && binds tighter than ||: a unit in
                    // another state starts walking to its slot, but one that has arrived starts
                    // again only during a march.
                    if (!march.IsRunning && TryChooseTarget(leader, ref random, ref attacks[i].tar))
                        Fight(ref machine, attacks[i].tar, poses[i], limits[i].attackDistance, ref random);
                    else if (machine.state != Unit.State.ARRIVE_PLACEMENT || march.IsRunning && machine.HasArrived)
                        machine.ArrivePlacement(random.NextFloat(0.5f, 1));
                }
            }

            /// <summary>Whether the unit has reached its hit limit or its lifetime. Lifetimes of 0 or less are unlimited.</summary>
            readonly bool HasExpired(in Data limit, ref Behaviour life, float lastHit)
            {
                // A hit is noticed by its changed time, so several hits between two updates count
                // as one.
                if (life.lastBeHurtTime != lastHit)
                {
                    life.lastBeHurtTime = lastHit;
                    life.beHurtTimes++;
                }
                if (life.beHurtTimes >= limit.maxBeHurtTimes) return true;
                // With a limit of 0, 0 < 0 is false and the unit never ages. With a limit of 5,
                // aliveTime 4.75 and deltaTime 0.25, the sum is 5 and the unit expires in this
                // update.
                if (!(life.aliveTime < limit.aliveTime)) return false;
                life.aliveTime += deltaTime;
                return life.aliveTime >= limit.aliveTime;
            }

            /// <summary>Chooses a target from the group that the leader attacks. That group's siege units are valid targets, too.</summary>
            static bool TryChooseTarget(EntityRow leader, ref RandomState random, ref Entity target)
            {
                if (leader.TryGet(out Buffer<UnitGroup.AttackRelationMember> enemies))
                {
                    UnitGroup.AttackRelationQuery query = UnitGroup.AttackRelationQuery.Create()
                        .With(UnitGroup.AttackRelationMask.ATTACK_TARGET);
                    return UnitGroup.TryGetRandomAttackRelationMember(enemies, query, ref random, ref target);
                }
                target = Entity.Null;
                return false;
            }

            readonly void Fight(ref Unit.StateMachine machine, Entity target, in LocalTransform pose, float reach, ref RandomState random)
            {
                // Squared horizontal distances are compared: with a reach of 3, an offset of (2,
                // 2) gives 8 against 9, so the unit attacks. A target without a LocalTransform is
                // attacked from where the unit stands. The state checks keep a walk or attack
                // under way from being restarted.
                if (entities[target].TryGet(out LocalTransform targetPose)
                    && (targetPose.Position - pose.Position).xz().sqrMagnitude > reach * reach)
                {
                    if (machine.state != Unit.State.ARRIVE_ATTACK_TARGET) machine.ArriveAttackTarget(0);
                }
                else if (machine.state != Unit.State.ATTACK) machine.Attack(random.NextFloat(0.25f, 0.75f));
            }
        }
    }
}

using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

public partial struct PveBattleUnit
{
    /// <summary>
    /// Makes units fight enemies or follow their group. The nearest enemy is found by distance in 3D, but attack ranges are horizontal.
    /// </summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        /// <summary>How far beyond its reach a unit searches for enemies, unless its whole group advances.</summary>
        const float SEARCH_MARGIN = 4;

        Query _fighters = null!;

        protected override void OnCreate()
        {
            World.System<ThreadRandomSystem>();
            _fighters = World.Query().All<PveBattleUnit, LocalTransform, Unit, SteeringAgent>()
                .All<Unit.StateMachine, Unit.Animator, Unit.Attack>().Build();
            RunWhileAny(_fighters);
        }

        protected override void OnUpdate()
        {
            var crowd = new PointTree<Fighter>(_fighters.Count, Allocator.Temporary);
            _fighters.ScheduleParallel(new CollectCrowd { entities = World.Entities, crowd = crowd.items }).Complete();
            var decide = new Decide { entities = World.Entities, crowd = crowd, randoms = World.Singleton<GlobalThreadRandom>().Value };
            Dependency = _fighters.ScheduleParallel(decide, crowd.Sort(onOneWorker: false), batch: 1);
        }

        struct Decide : IChunkJob
        {
            public EntityRows entities;
            public PointTree<Fighter> crowd;
            public ThreadRandom randoms;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> ids = chunk.Entities;
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
                Span<Unit> units = chunk.Write<Unit>();
                Span<PveBattleUnit> fighters = chunk.Write<PveBattleUnit>();
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                Span<Unit.Animator> animators = chunk.Write<Unit.Animator>();
                Span<Unit.Attack> attacks = chunk.Write<Unit.Attack>();
                ref RandomState random = ref randoms.GetRandomRef();
                var radii = new UnitGroup.RadiusCache(entities);
                foreach (int i in chunk)
                {
                    ref Unit.StateMachine machine = ref machines[i];
                    ref PveBattleUnit own = ref fighters[i];
                    if (machine.state is Unit.State.DIE or Unit.State.KNOCKBACK) continue;
                    if (own.IsStun)
                    {
                        own.ActionTarget = Entity.Null;
                        machine.HasAttack = false;
                        if (machine.state != Unit.State.IDLE) machine.Idle();
                        continue;
                    }
                    if (!GroupInfo.TryFind(entities, ids[i], ref units[i], out GroupInfo info)
                        || machine.state == Unit.State.ANIMATE && IsSkill(own, animators[i].animation)) continue;

                    Vector3 position = poses[i].Position;
                    float radius = units[i].behaviour.Value.radius;
                    if (TryUseOrderedSkill(ref own, ref machine, ref animators[i], ref attacks[i].tar, position, radius, agents[i])
                        || machine.state == Unit.State.ANIMATE && IsAttack(units[i], animators[i].animation)) continue;

                    Entity previousTarget = attacks[i].tar;
                    float reach = own.AttackRange + radius;
                    if (!TryFindEnemy(own.Team, info, position, reach, agents[i], ref attacks[i].tar))
                    {
                        bool mustWalk = info.isMarching || StraySearch.ShouldReturn(crowd, entities, ref radii, info, entities[ids[i]]);
                        Follow(ref machine, units[i].slot, mustWalk, ref random);
                    }
                    else if ((machine.state != Unit.State.ATTACK || attacks[i].tar != previousTarget)
                        && TryCheckReach(attacks[i].tar, position, reach, agents[i], out bool isInReach))
                    {
                        if (isInReach) Attack(ref machine, own.AttackInterval);
                        else Approach(ref machine);
                    }
                }
            }

            /// <summary>
            /// Uses the ordered skill, or walks towards its target if that is out of range. Returns false if there is no valid order.
            /// </summary>
            readonly bool TryUseOrderedSkill(ref PveBattleUnit own, ref Unit.StateMachine machine, ref Unit.Animator animator,
                ref Entity target, Vector3 position, float radius, in SteeringAgent agent)
            {
                if (!HasOrder(own)
                    || !TryCheckReach(own.ActionTarget, position, own.ActionRange + radius, agent, out bool isInReach)) return false;
                target = own.ActionTarget;
                if (isInReach)
                {
                    machine.Animate(ref animator, own.ActionAnimation, UnitData.AnimationMode.ONCE);
                    own.ActionTarget = Entity.Null;
                }
                else Approach(ref machine);
                return true;
            }

            static bool IsSkill(in PveBattleUnit own, UnitData.Animation animation) =>
                UnitAnimationData.IsSkill(animation) || UnitAnimationData.IsSkillPreCast(animation)
                || animation == UnitData.Animation.ENTER || animation == own.ActionAnimation;

            static bool IsAttack(in Unit unit, UnitData.Animation animation) =>
                UnitAnimationData.IsAttack(animation) || unit.animation.Value.attack == animation;

            static bool HasOrder(in PveBattleUnit own) => own.ActionTarget != Entity.Null
                && (UnitAnimationData.IsSkill(own.ActionAnimation) || UnitAnimationData.IsSkillPreCast(own.ActionAnimation));

            /// <summary>Checks whether the target is in reach. Returns false if it no longer exists or isn't a unit.</summary>
            /// <param name="reach">
            /// Maximum horizontal distance from the unit's centre to the target's edge. Targets that touch the unit are always in reach.
            /// </param>
            readonly bool TryCheckReach(Entity target, Vector3 position, float reach, in SteeringAgent own, out bool isInReach)
            {
                isInReach = false;
                EntityRow other = entities[target];
                if (!other.TryGet(out LocalTransform pose) || !other.Has<Unit>()) return false;
                float distance = (pose.Position - position).xz().magnitude;
                // Doesn't copy the whole Unit component, because another thread may be writing the field Unit.slot.
                isInReach = distance <= reach + other.Get<Unit>().behaviour.Value.radius || own.Touches(other, distance);
                return true;
            }

            /// <summary>
            /// Whether the target is a living enemy in reach. The target's team has to be checked, because the unit's last skill may have
            /// been used on an ally.
            /// </summary>
            readonly bool IsInReach(Entity target, ArcadeTeam team, Vector3 position, float reach, in SteeringAgent own) =>
                entities[target] is var other && other.Has<PveBattleUnit>() && ArcadeActor.IsEnemy(team, other.Get<PveBattleUnit>().Team)
                && other.Get<Unit.StateMachine>().state != Unit.State.DIE // other threads may change the state, but not to or from DIE
                && TryCheckReach(target, position, reach, own, out bool isInReach) && isInReach;

            /// <summary>
            /// Keeps the target while it is in reach, otherwise searches for the
            /// nearest enemy. Units normally don't fight while their group marches.
            /// </summary>
            readonly bool TryFindEnemy(
                ArcadeTeam team, in GroupInfo info, Vector3 position, float reach, in SteeringAgent own, ref Entity target)
            {
                ref readonly UnitGroup group = ref info.group;
                if (info.isMarching
                    && !(info.leader.TryGet(out UnitGroup.StateMachine machine) && machine.state == UnitGroup.State.ATTACK)) return false;
                if (IsInReach(target, team, position, reach, own)) return true;
                float range = group.allMembersAdvance ? float.PositiveInfinity : reach + SEARCH_MARGIN;
                var search = new EnemySearch(position, ArcadeActor.EnemiesOf(team), range)
                {
                    reach = reach, groupPosition = info.position,
                    limit = group.holdsPosition ? group.radius + SEARCH_MARGIN + reach : float.PositiveInfinity,
                };
                crowd.Search(ref search);
                target = search.found;
                return target != Entity.Null;
            }

            /// <summary>Starts an attack. The first attack of a fight has no delay.</summary>
            static void Attack(ref Unit.StateMachine machine, float interval)
            {
                machine.Attack(machine.HasAttack ? interval : 0);
                machine.HasAttack = true;
            }

            static void Approach(ref Unit.StateMachine machine)
            {
                if (machine.state != Unit.State.ARRIVE_ATTACK_TARGET) machine.ArriveAttackTarget(0);
            }

            static void Follow(ref Unit.StateMachine machine, int slot, bool mustWalk, ref RandomState random)
            {
                machine.HasAttack = false;
                if (!mustWalk && machine.HasArrived) machine.Idle();
                else if (machine.state != Unit.State.ARRIVE_TARGET)
                    machine.ArriveTarget(slot == 0 ? 0 : 0.25f + 0.25f * random.NextFloat());
            }
        }
    }
}

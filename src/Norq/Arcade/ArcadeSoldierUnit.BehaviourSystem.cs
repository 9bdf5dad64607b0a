using System;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class ArcadeSoldierUnit
{
    /// <summary>Soldiers march with their group, fight whom it fights, and come back when they stray.</summary>
    [InGroup<UnitSystemGroup>, After<Unit.FallbackSystem>, Before<Unit.StateMachineSystem>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        /// <summary>Who is so far beyond its reach is still worth a walk.</summary>
        const float SEARCH = 2;
        /// <summary>In radii of the group: who is farther from the leader comes back.</summary>
        const float STRAYS = 1.125f;
        /// <summary>In radii: so near he meets somebody.</summary>
        const float MEETS = 2.5f;
        /// <summary>Seconds between which members set out, and strike first.</summary>
        const float RAGGED = 0.25f;

        Query _soldiers = null!;

        protected override void OnCreate()
        {
            World.System<ThreadRandomSystem>();
            _soldiers = World.Query().All<LocalTransform, Unit, Unit.Animator, ArcadeUnit.LookAtPos>()
                .All<Unit.StateMachine, Unit.Attack, SteeringBehaviour, ArcadeUnit.Behaviour, ArcadeUnit.Energy>()
                .All<SteeringAgent, SteeringVel>().Build();
            RunWhileAny(_soldiers);
        }

        protected override void OnUpdate() => Dependency = _soldiers.ScheduleParallel(new UpdateBehaviour
        {
            entities = World.Entities, randoms = World.Singleton<GlobalThreadRandom>().Value,
        }, Dependency);

        struct UpdateBehaviour : IChunkJob
        {
            public EntityRows entities;
            public ThreadRandom randoms;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Unit.Animator> animators = chunk.Read<Unit.Animator>();
                ReadOnlySpan<ArcadeUnit.LookAtPos> looks = chunk.Read<ArcadeUnit.LookAtPos>();
                ReadOnlySpan<ArcadeUnit.Behaviour> fighters = chunk.Read<ArcadeUnit.Behaviour>();
                ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
                ReadOnlySpan<SteeringVel> velocities = chunk.Read<SteeringVel>();
                Span<Unit> units = chunk.Write<Unit>();
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                Span<Unit.Attack> attacks = chunk.Write<Unit.Attack>();
                Span<SteeringBehaviour> wishes = chunk.Write<SteeringBehaviour>();
                Span<ArcadeUnit.Energy> energies = chunk.Write<ArcadeUnit.Energy>();
                UnitGroup.AttackRelationQuery targets = UnitGroup.AttackRelationQuery.Create()
                    .With(UnitGroup.AttackRelationMask.ATTACK_TARGET);
                ref RandomState random = ref randoms.GetRandomRef();
                foreach (int i in chunk)
                {
                    ref Unit.StateMachine machine = ref machines[i];
                    ref Unit unit = ref units[i];
                    if (machine.state is Unit.State.DIE or Unit.State.KNOCKBACK) continue;
                    EntityRow leader = entities[unit.leader];
                    if (!leader.TryGet(out LocalTransform middle) || !leader.TryGet(out UnitGroup group)
                        || !leader.TryGet(out UnitGroup.March march)
                        || !leader.TryGet(out Buffer<UnitGroup.AttackRelationMember> foes)
                        || !leader.TryGet(out Buffer<UnitGroup.Placement> placements)
                        || !UnitGroup.FindSlot(placements, chunk.Entities[i], ref unit.slot) || placements[unit.slot].HasSequence) continue;

                    Vector3 position = poses[i].Position;
                    bool looksAbout = looks[i].IsEnabled;
                    if (machine.state == Unit.State.ANIMATE)
                    {
                        if (looksAbout) wishes[i].LookAt(position, looks[i].value, 1);
                        if (!march.IsRunning || IsOwnShow(animators[i].animation)) continue;
                    }

                    ref readonly ArcadeUnitData data = ref fighters[i].data;
                    float radius = unit.behaviour.Value.radius;
                    Entity before = attacks[i].tar;
                    bool hasFoe = UnitGroup.TryGetRandomAttackRelationMemberWithin(
                        foes, targets, ref random, ref attacks[i].tar, position.xz(), radius + data.attackRadius + SEARCH);
                    if (!hasFoe || march.IsRunning)
                    {
                        machine.HasAttack = false;
                        if (looksAbout && machine.state != Unit.State.ANIMATE) wishes[i].LookAt(position, looks[i].value, 1);
                        if (march.IsRunning || !machine.HasArrived)
                        {
                            if (machine.state != Unit.State.ARRIVE_TARGET)
                                machine.ArriveTarget(unit.slot == 0 ? 0 : RAGGED + RAGGED * random.NextFloat());
                        }
                        else if (IsAstray(data, group, middle, position)
                            && !RestsAtEdge(machine, agents[i], velocities[i], data, group, middle, position, placements)) machine.ArriveLeader(0);
                        else machine.Idle();
                    }
                    else if ((machine.state != Unit.State.ATTACK || attacks[i].tar != before)
                        && TryGetReach(attacks[i].tar, out Vector3 place, out float size))
                    {
                        float away = (place - position).xz().magnitude;
                        if (away <= data.attackRadius + radius + size || agents[i].Touches(entities[attacks[i].tar], away))
                        {
                            energies[i].value++;
                            machine.Attack(machine.HasAttack ? data.attackInterval : RAGGED * random.NextFloat());
                            machine.HasAttack = true;
                        }
                        else if (machine.state != Unit.State.ARRIVE_ATTACK_TARGET) machine.ArriveAttackTarget(0);
                    }
                }
            }

            /// <summary>No march breaks it off.</summary>
            static bool IsOwnShow(UnitData.Animation animation) =>
                UnitAnimationData.IsSkill(animation) || UnitAnimationData.IsSkillPreCast(animation)
                || animation == UnitData.Animation.ENTER;

            /// <param name="slack">So much farther is still near enough.</param>
            static bool IsAstray(in ArcadeUnitData data, in UnitGroup group, in LocalTransform middle, Vector3 position, float slack = 0)
            {
                if (!(data.autonomousMoveDistance > 0)) return false;
                float limit = Math.Max(data.autonomousMoveDistance, STRAYS * group.radius) + slack;
                return (middle.Position - position).xz().sqrMagnitude >= limit * limit;
            }

            /// <summary>Where the group has no room for him, behind somebody who stands. Fast ones would run round the others for ever.</summary>
            readonly bool RestsAtEdge(in Unit.StateMachine machine, in SteeringAgent own, in SteeringVel motion, in ArcadeUnitData data,
                in UnitGroup group, in LocalTransform middle, Vector3 position, Buffer<UnitGroup.Placement> placements)
            {
                Vector2 way = (middle.Position - position).xz();
                float near = MEETS * own.radius, away = way.magnitude - near / 10; // who is hardly nearer stands beside him
                if (IsAstray(data, group, middle, position, near) || machine.state != Unit.State.IDLE && !motion.LeadsPast(own, way)) return false;
                foreach (ref UnitGroup.Placement slot in placements)
                {
                    EntityRow other = entities[slot.member];
                    if (slot.IsAlive && other.TryGet(out LocalTransform pose) && (pose.Position - position).xz().magnitude < near
                        && (pose.Position - middle.Position).xz().magnitude < away && other.TryGet(out SteeringAgent agent)
                        && other.TryGet(out SteeringVel velocity) && velocity.IsStopping(agent, 0.1f)) return true;
                }
                return false;
            }

            /// <summary>A whole group is as good a target as its member.</summary>
            readonly bool TryGetReach(Entity target, out Vector3 place, out float size)
            {
                (place, size) = (default, 0);
                EntityRow foe = entities[target];
                if (!foe.TryGet(out LocalTransform pose) || !foe.Has<Unit>()) return false;
                ref readonly Unit unit = ref foe.Get<Unit>(); // not the whole: he may look for his slot meanwhile
                if (!entities[unit.leader].TryGet(out UnitGroup group)) return false;
                float own = unit.behaviour.Value.radius;
                (place, size) = (pose.Position, group.radius > own ? group.radius : own);
                return true;
            }
        }
    }
}

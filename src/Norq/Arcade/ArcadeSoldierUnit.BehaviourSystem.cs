using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

public static partial class ArcadeSoldierUnit
{
    /// <summary>Soldiers march with their group, fight whom it fights, and come back when they stray.</summary>
    [InGroup<UnitSystemGroup>, After<Unit.FallbackSystem>, Before<Unit.StateMachineSystem>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        /// <summary>Who is so far beyond its reach is still worth a walk.</summary>
        const float SEARCH = 2;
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

        protected override void OnUpdate()
        {
            var crowd = new PlaceTree<Fighter>(_soldiers.Count, Allocator.Temporary);
            _soldiers.ScheduleParallel(new Muster { crowd = crowd.items }).Complete();
            Dependency = _soldiers.ScheduleParallel(new UpdateBehaviour
            {
                entities = World.Entities, crowd = crowd, randoms = World.Singleton<GlobalThreadRandom>().Value,
            }, crowd.Sort(onOneWorker: false));
        }

        struct Muster : IChunkJob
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
            public PlaceTree<Fighter> crowd;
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
                var room = new UnitGroup.Room(entities);
                foreach (int i in chunk)
                {
                    ref Unit.StateMachine machine = ref machines[i];
                    ref Unit unit = ref units[i];
                    if (machine.state is Unit.State.DIE or Unit.State.KNOCKBACK) continue;
                    EntityRow leader = entities[unit.leader];
                    if (!leader.Has<LocalTransform>() || !leader.Has<UnitGroup>()
                        || !leader.TryGet(out UnitGroup.March march)
                        || !leader.TryGet(out Buffer<UnitGroup.AttackRelationMember> foes)
                        || !leader.TryGet(out Buffer<UnitGroup.Placement> placements)
                        || !UnitGroup.FindSlot(placements, chunk.Entities[i], ref unit.slot) || placements[unit.slot].HasSequence) continue;

                    Vector3 position = poses[i].Position;
                    bool looksAbout = looks[i].IsEnabled;
                    if (machine.state == Unit.State.ANIMATE)
                    {
                        if (looksAbout) wishes[i].LookAt(position, looks[i].value, 1);
                        // He follows afterwards, also when they are there by then.
                        if (march.IsRunning || machine.prev == Unit.State.ARRIVE_TARGET) machine.HasArrived = false;
                        if (!march.IsRunning || IsOwnShow(animators[i].animation)) continue;
                    }

                    ref readonly ArcadeUnitData data = ref fighters[i].data;
                    float radius = unit.behaviour.Value.radius;
                    Vector2 stand = position.xz();
                    float reach = radius;
                    bool isWalled = UnitGroup.IsBehindWalls(leader, ref stand, ref reach);
                    reach += data.attackRadius;
                    Entity before = attacks[i].tar;
                    float search = leader.Get<UnitGroup>().letsAllGo ? float.PositiveInfinity : reach + SEARCH;
                    bool hasFoe = UnitGroup.TryGetRandomAttackRelationMemberWithin(
                        foes, targets, ref random, ref attacks[i].tar, stand, search);
                    if (!hasFoe && (isWalled || leader.Get<UnitGroup>().isAttacking))
                    {
                        // Others who attack his company may stand between him and whom it attacks, or before its walls.
                        attacks[i].tar = before;
                        hasFoe = UnitGroup.TryGetRandomAttackRelationMemberWithin(
                            foes, UnitGroup.AttackRelationQuery.Create(), ref random, ref attacks[i].tar, stand, search);
                    }
                    if (!hasFoe || march.IsRunning)
                    {
                        machine.HasAttack = false;
                        bool isOnTheWay = machine.state == Unit.State.ARRIVE_TARGET;
                        if (looksAbout && machine.state != Unit.State.ANIMATE) wishes[i].LookAt(position, looks[i].value, 1);
                        if (march.IsRunning || !machine.HasArrived)
                        {
                            if (!isOnTheWay) machine.ArriveTarget(unit.slot == 0 ? 0 : RAGGED + RAGGED * random.NextFloat());
                        }
                        else
                        {
                            // Who is late comes to his company before he may stray.
                            bool isAstray = (isOnTheWay || data.autonomousMoveDistance > 0) && StraySearch.IsAstray(crowd, entities, ref room,
                                unit.leader, position.xz(), agents[i], velocities[i], isOnTheWay ? radius : data.autonomousMoveDistance);
                            if (!isAstray) machine.Idle();
                            else if (!isOnTheWay) machine.ArriveLeader(0);
                        }
                    }
                    else if ((machine.state != Unit.State.ATTACK || attacks[i].tar != before)
                        && TryGetReach(attacks[i].tar, out Vector2 place, out float size))
                    {
                        float away = (place - stand).magnitude;
                        if (away <= reach + size || agents[i].Touches(entities[attacks[i].tar], away))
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

            /// <summary>A whole group is as good a target as its member.</summary>
            readonly bool TryGetReach(Entity target, out Vector2 place, out float size)
            {
                (place, size) = (default, 0);
                EntityRow foe = entities[target];
                if (!foe.TryGet(out LocalTransform pose) || !foe.Has<Unit>()) return false;
                ref readonly Unit unit = ref foe.Get<Unit>(); // not the whole: he may look for his slot meanwhile
                EntityRow leader = entities[unit.leader];
                if (!leader.TryGet(out UnitGroup group) || !leader.Has<LocalTransform>()) return false;
                float own = unit.behaviour.Value.radius;
                (place, size) = (pose.Position.xz(), group.radius > own ? group.radius : own);
                UnitGroup.IsBehindWalls(leader, ref place, ref size);
                return true;
            }
        }
    }
}

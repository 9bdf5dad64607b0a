using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>
    /// Sets the layers and priorities that decide which units avoid each other. The state <see cref="State.ATTACK"/> raises a unit's
    /// priority slightly.
    /// </summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class CollisionAvodianceSystem : GameSystem
    {
        /// <summary>Minimum height above the ground at which a unit counts as flying.</summary>
        const float FLYING = 0.5f;
        /// <summary>
        /// Bit that is added to the layer of flying units, so that they and their group's units on the ground don't avoid each other. Has
        /// no effect if the layer already contains it.
        /// </summary>
        const int FLYING_LAYER = 32;
        /// <summary>
        /// Distance from the leader, in group radii, beyond which a unit can count as cut off from its group. A much lower value would
        /// include units whose group merely overlaps another group.
        /// </summary>
        const float LATE_DISTANCE = 3.5f;
        /// <summary>A unit counts as stuck if it moves more slowly than this fraction of its maximum speed.</summary>
        const float STUCK_SPEED = 0.1f;
        /// <summary>
        /// Priority of units with the right of way: above ordinary units, but below towers and buildings, which can't move aside.
        /// </summary>
        const int RIGHT_OF_WAY = (TowerGunUnit.PRIORITY - 1) * COLLISION_PRIOTIY_STEP;

        Query _members = null!, _fighters = null!;

        protected override void OnCreate()
        {
            QueryBuilder Units() => World.Query().All<Priority, StateMachine, SteeringCollisionAvoidance>();
            _members = Units().All<Unit, Fallback, Altitude>().Absent<ArcadeUnit.Behaviour, PveBattleUnit>().Build();
            _fighters = Units().All<Unit, LocalTransform>().Any<ArcadeUnit.Behaviour, PveBattleUnit>().Build();
        }

        protected override void OnUpdate()
        {
            Dependency = _members.ScheduleParallel(new RankMembers(), Dependency);
            Dependency = _fighters.ScheduleParallel(new RankFighters { entities = World.Entities }, Dependency);
        }

        static int Rank(Priority priority, in StateMachine machine) =>
            priority.value * COLLISION_PRIOTIY_STEP + (machine.state == State.ATTACK ? COLLISION_ATTACKING_PRIORITY_BONUS : 0);

        struct RankMembers : IChunkJob
        {
            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                ReadOnlySpan<Fallback> fallbacks = chunk.Read<Fallback>();
                ReadOnlySpan<Priority> priorities = chunk.Read<Priority>();
                ReadOnlySpan<StateMachine> machines = chunk.Read<StateMachine>();
                ReadOnlySpan<Altitude> heights = chunk.Read<Altitude>();
                Span<SteeringCollisionAvoidance> avoidances = chunk.Write<SteeringCollisionAvoidance>();
                foreach (int i in chunk)
                {
                    // Units that are out of view or exceed the drawing budget don't avoid others, and others don't avoid them.
                    if (fallbacks[i].CullModel) avoidances[i].priority = -1;
                    else
                    {
                        int group = units[i].leader.Index;
                        avoidances[i] = new SteeringCollisionAvoidance
                        {
                            priority = Rank(priorities[i], machines[i]),
                            layer = heights[i].offset >= FLYING ? group | FLYING_LAYER : group,
                        };
                    }
                }
            }
        }

        /// <summary>
        /// Sets the avoidance priorities of units that choose their own targets. Those that could get stuck in a standing group get the
        /// right of way.
        /// </summary>
        struct RankFighters : IChunkJob
        {
            public EntityRows entities;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Priority> priorities = chunk.Read<Priority>();
                ReadOnlySpan<StateMachine> machines = chunk.Read<StateMachine>();
                bool isPve = chunk.Has<PveBattleUnit>();
                ReadOnlySpan<PveBattleUnit> fighters = isPve ? chunk.Read<PveBattleUnit>() : default;
                ReadOnlySpan<Attack> attacks = isPve ? chunk.Read<Attack>() : default;
                ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
                ReadOnlySpan<SteeringVel> velocities = chunk.Read<SteeringVel>();
                Span<SteeringCollisionAvoidance> avoidances = chunk.Write<SteeringCollisionAvoidance>();
                var cache = new UnitGroup.RadiusCache(entities);
                foreach (int i in chunk)
                {
                    bool wasLate = avoidances[i].priority == RIGHT_OF_WAY;
                    // A unit that makes progress on a march doesn't yet count as cut off. With the right of way, it would only push other
                    // units aside.
                    bool isCutOff = wasLate || machines[i].HasArrived || velocities[i].IsStopping(agents[i], STUCK_SPEED);
                    bool isLate = isCutOff
                        && IsLate(ref cache, machines[i], units[i].leader, poses[i].Position, wasLate ? 1 : LATE_DISTANCE);
                    bool hasSkillOrder = isPve
                        && machines[i].state == State.ARRIVE_ATTACK_TARGET && attacks[i].tar == fighters[i].ActionTarget;
                    int rank = Rank(priorities[i], machines[i]);
                    // The layer isn't set: all of these units share the default layer, so that they avoid both allies and enemies.
                    avoidances[i].priority = isLate || hasSkillOrder ? Math.Max(rank, RIGHT_OF_WAY) : rank;
                }
            }

            /// <summary>Whether the unit is walking to its group and is far enough from the group to get the right of way.</summary>
            /// <param name="radii">
            /// Minimum distance from the leader in group radii. Smaller for units that already have the right of way, so that they keep it
            /// until they are back at their group.
            /// </param>
            readonly bool IsLate(ref UnitGroup.RadiusCache cache, in StateMachine machine, Entity leader, Vector3 position, float radii) =>
                machine.state is State.ARRIVE_LEADER or State.ARRIVE_TARGET
                && entities[leader] is var row && row.TryGet(out LocalTransform leaderPose) && row.TryGet(out UnitGroup group)
                && (leaderPose.Position - position).xz().magnitude / radii is var distance && distance > group.radius
                && distance > cache.RadiusOf(leader);
        }
    }
}

using System;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>
    /// Says who gives way to whom: members of one group to each other, the lesser to the greater, walkers to those who strike.
    /// </summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class CollisionAvodianceSystem : GameSystem
    {
        /// <summary>From this height on a unit flies, and meets only others that do.</summary>
        const float FLYING = 0.5f;
        const int FLYING_LAYER = 32;

        Query _members = null!, _fighters = null!;

        protected override void OnCreate()
        {
            QueryBuilder Units() => World.Query().All<Priority, StateMachine, SteeringCollisionAvoidance>();
            _members = Units().All<Unit, Fallback, Altitude>().Absent<ArcadeUnit.Behaviour, PveBattleUnit>().Build();
            _fighters = Units().Any<ArcadeUnit.Behaviour, PveBattleUnit>().Build();
        }

        protected override void OnUpdate()
        {
            Dependency = _members.ScheduleParallel(new RankMembers(), Dependency);
            Dependency = _fighters.ScheduleParallel(new RankFighters(), Dependency);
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
                Span<SteeringCollisionAvoidance> ranks = chunk.Write<SteeringCollisionAvoidance>();
                foreach (int i in chunk)
                {
                    // Nobody walks round what isn't seen.
                    if (fallbacks[i].CullModel) ranks[i].priority = -1;
                    else
                    {
                        int group = units[i].leader.Index;
                        ranks[i] = new SteeringCollisionAvoidance
                        {
                            priority = Rank(priorities[i], machines[i]),
                            layer = heights[i].offset >= FLYING ? group | FLYING_LAYER : group,
                        };
                    }
                }
            }
        }

        /// <summary>Teams that fight on their own all share a layer, friend and foe.</summary>
        struct RankFighters : IChunkJob
        {
            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Priority> priorities = chunk.Read<Priority>();
                ReadOnlySpan<StateMachine> machines = chunk.Read<StateMachine>();
                Span<SteeringCollisionAvoidance> ranks = chunk.Write<SteeringCollisionAvoidance>();
                foreach (int i in chunk) ranks[i].priority = Rank(priorities[i], machines[i]);
            }
        }
    }
}

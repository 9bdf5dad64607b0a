/*
 * Gives each shadow unit a random target among those attack relations of its leader that match
 * ATTACK_TARGET. OnUpdate hands the entity lookup and the random states of the threads to the Aim
 * job, which looks up each unit's leader and writes only the unit's Unit.Attack.tar.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class ShadowUnit
{
    /// <summary>Chooses the target of each shadow unit from the group that its leader attacks. Doesn't start attacks.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        Query _shadows = null!;

        protected override void OnCreate()
        {
            World.System<ThreadRandomSystem>();
            _shadows = World.Query().All<Behaviour, Unit, Unit.Attack>().Build();
            RunWhileAny(_shadows);
        }

        protected override void OnUpdate() => Dependency = _shadows.ScheduleParallel(new Aim
        {
            entities = World.Entities, randoms = World.Singleton<GlobalThreadRandom>().Value,
        });

        struct Aim : IChunkJob
        {
            public EntityRows entities;
            public ThreadRandom randoms;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                Span<Unit.Attack> attacks = chunk.Write<Unit.Attack>();
                // Taken by ref so that draws advance the stored state; a copy would start from the
                // same numbers again in the next chunk.
                ref RandomState random = ref randoms.GetRandomRef();
                UnitGroup.AttackRelationQuery query = UnitGroup.AttackRelationQuery.Create()
                    .With(UnitGroup.AttackRelationMask.ATTACK_TARGET);
                foreach (int i in chunk)
                {
                    // The search works on a local copy, so the unit keeps its old target if the
                    // leader has no relation buffer or the search fails.
                    Entity target = attacks[i].tar;
                    if (entities[units[i].leader].TryGet(out Buffer<UnitGroup.AttackRelationMember> enemies)
                        && UnitGroup.TryGetRandomAttackRelationMember(enemies, query, ref random, ref target)) attacks[i].tar = target;
                }
            }
        }
    }
}

/*
 * Keeps the buffs and buff effects of units up to date and starts the death of units whose health
 * is used up. Buffs and effects are linked by each unit's BuffInstance buffer: the UpdateBuffs job
 * counts down the buffs and marks which effects are still wanted, and Show acts on those marks at
 * the start of the next update, outside the job. UpdateHealth comes last, after the job has been
 * completed.
 */
using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

public partial struct ArcadeUnit
{
    /// <summary>Kills units without health, removes expired buffs, and shows an effect for each kind of buff.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class ArcadeSystem : GameSystem
    {
        /// <summary>
        /// Maximum number of buff effects on a unit: one each for higher speed, lower speed, stronger attacks and weaker attacks.
        /// </summary>
        const int MAX_INSTANCES = 4;

        Query _mortal = null!, _buffed = null!;
        BuffEffectSystem _effects = null!;
        /// <summary>Effects whose buffs have ended.</summary>
        readonly List<Handle> _ended = [];

        protected override void OnCreate()
        {
            _effects = World.System<BuffEffectSystem>();
            _mortal = World.Query().All<Unit, Behaviour, Unit.StateMachine>().Build();
            _buffed = World.Query().All<Buff, BuffInstance>().Build();
            RunWhileAny(World.Query().All<Behaviour>().Build());
        }

        protected override void OnUpdate()
        {
            foreach (Chunk chunk in _buffed)
                foreach (int i in chunk) Show(chunk.Entities[i], chunk.Buffer<BuffInstance>(i));
            // Effects are only removed after the loop over entities, because removing an effect can create or destroy entities.
            foreach (Handle effect in _ended) _effects.RemoveHandle(effect);
            _ended.Clear();
            Dependency = _buffed.ScheduleParallel(new UpdateBuffs { deltaTime = DeltaTime }, Dependency);
            // Waits for the buff job and the jobs it depends on, because UpdateHealth then writes
            // units and state machines directly on this thread.
            Dependency.Complete();
            UpdateHealth();
        }

        void Show(Entity unit, Buffer<BuffInstance> instances)
        {
            // Runs backwards, because RemoveAt moves the later entries down and a forward loop
            // would skip one.
            for (int i = instances.Length - 1; i >= 0; i--)
            {
                ref BuffInstance instance = ref instances[i];
                // The time is only a mark here: 1 if a buff wants the effect, 0 if none does.
                if (instance.time > 0)
                {
                    if (instance.handle != Handle.INVALID) continue;
                    instance.handle = _effects.Create(GetPath(instance), unit);
                    // If the effect couldn't be created, the entry is removed below. Mark adds it
                    // again while the buff lasts, so creation is retried in the next update.
                    if (instance.handle != Handle.INVALID) continue;
                }
                else if (instance.handle != Handle.INVALID) _ended.Add(instance.handle);
                instances.RemoveAt(i);
            }
        }

        static string GetPath(in BuffInstance instance)
        {
            // The first entry with the same type and sign wins, so a later duplicate has no
            // effect.
            foreach (ArcadeBuffTemplatePath entry in _buffTemplatePaths)
                if (entry.type == instance.type && entry.lessThanZero == instance.lessThanZero) return entry.path;
            return "";
        }

        void UpdateHealth()
        {
            EntityRows entities = World.Entities;
            foreach (Chunk chunk in _mortal)
            {
                ReadOnlySpan<Behaviour> fighters = chunk.Read<Behaviour>();
                Span<Unit> units = chunk.Write<Unit>();
                Span<Unit.StateMachine> machines = chunk.Write<Unit.StateMachine>();
                foreach (int i in chunk)
                {
                    // Units that are being knocked back only die after they have landed.
                    if (!(fighters[i].health <= 0) || machines[i].state is Unit.State.DIE or Unit.State.KNOCKBACK) continue;
                    machines[i].Die(immediate: false);
                    // The slot is passed by reference into the component, so a corrected slot is
                    // kept. If the leader or the slot isn't found, the unit still dies, but there
                    // is no placement to mark.
                    if (entities[units[i].leader].TryGet(out Buffer<UnitGroup.Placement> placements)
                        && UnitGroup.FindSlot(placements, chunk.Entities[i], ref units[i].slot))
                    {
                        placements[units[i].slot].IsAlive = false;
                    }
                }
            }
        }

        struct UpdateBuffs : IChunkJob
        {
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                foreach (int i in chunk)
                {
                    Buffer<Buff> buffs = chunk.Buffer<Buff>(i);
                    // A buff ends as soon as its time is no longer above 0. With 0.25 seconds and
                    // frames of 0.1, it has 0.15, then 0.05 left, and goes in the third update.
                    for (int k = buffs.Length - 1; k >= 0; k--)
                        if (!((buffs[k].times -= deltaTime) > 0)) buffs.RemoveAt(k);
                    Mark(buffs, chunk.Buffer<BuffInstance>(i));
                }
            }

            /// <summary>Marks effects whose buff is active, and adds missing ones. Unmarked ones are removed in the next frame.</summary>
            static void Mark(Buffer<Buff> buffs, Buffer<BuffInstance> instances)
            {
                // All marks are cleared before any is set, so an effect without a buff stays at 0.
                // If a speed buff of -0.2 replaces one of 0.3, the old entry stays at 0 and a new
                // one with lessThanZero is added.
                foreach (ref BuffInstance instance in instances) instance.time = 0;
                foreach (ref Buff buff in buffs)
                {
                    // Ends at the matching entry, or at the buffer's length if there is none. A
                    // value of 0 counts as not negative.
                    int at = 0;
                    while (at < instances.Length
                        && !(instances[at].type == buff.type && instances[at].lessThanZero == buff.value < 0)) at++;
                    // Without a match, the index equals the number of entries, so comparing it
                    // with MAX_INSTANCES limits the buffer's size. The invalid handle tells Show
                    // to create the effect.
                    if (at < instances.Length) instances[at].time = 1;
                    else if (at < MAX_INSTANCES)
                        instances.Add(new BuffInstance
                        {
                            type = buff.type, lessThanZero = buff.value < 0, handle = Handle.INVALID, time = 1,
                        });
                }
            }
        }
    }
}

/*
 * Keeps each unit's persistent effect in step with its Fallback. Each update schedules a job that
 * compares CullEffect with the flag in PersistentEffects and acts only on units where the flag has
 * to change. The job records the creation or removal of effects in a command buffer from
 * EndSimulation.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>Whether a unit's persistent effect is currently enabled.</summary>
    public struct PersistentEffects : IComponent
    {
        public const int PERSISTENT_MASK = 1, PERSISTENT_MASK_SHIFT = 0;

        public byte mask;

        /// <summary>Whether a persistent effect is currently allowed. Doesn't tell whether the unit has such an effect.</summary>
        public bool HasPersistent
        {
            readonly get => (mask & PERSISTENT_MASK) != 0;
            // Changes only the persistent bit and keeps the others: clearing it in a mask of 3
            // leaves 2.
            set => mask = (byte)(value ? mask | PERSISTENT_MASK : mask & ~PERSISTENT_MASK);
        }
    }

    /// <summary>Plays the effects that last as long as their unit, except while <see cref="Fallback"/> hides them.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class PersistentEffectsSystem : GameSystem
    {
        Query _units = null!;
        EndSimulation _end = null!;

        protected override void OnCreate()
        {
            _end = World.System<EndSimulation>();
            _units = World.Query().All<LocalTransform, Unit, Fallback, PersistentEffects>().Build();
            RunWhileAny(_units);
        }

        protected override void OnUpdate() => Dependency = _units.Schedule(new UpdateEffects { commands = _end.CreateBuffer() });

        struct UpdateEffects : IChunkJob
        {
            public CommandBuffer commands;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> entities = chunk.Entities;
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                ReadOnlySpan<Fallback> fallbacks = chunk.Read<Fallback>();
                Span<PersistentEffects> effects = chunk.Write<PersistentEffects>();
                foreach (int i in chunk)
                {
                    // The flag has to be the opposite of CullEffect, so differing values need no
                    // work. If both are false, the effect is due to start; if both are true, it
                    // has to go.
                    if (fallbacks[i].CullEffect != effects[i].HasPersistent) continue;
                    // Flipped even if the unit has no effect template, so that the unit is skipped
                    // from then on until CullEffect changes.
                    effects[i].HasPersistent = !effects[i].HasPersistent;
                    if (!effects[i].HasPersistent) EffectSystem.RemoveFromContainer(commands, entities[i], EFFECT_PERSISTENT);
                    else if (units[i].effect.Value.presistentFx is var effect && effect.template != Entity.Null)
                        Show(entities[i], effect, poses[i]);
                }
            }

            readonly void Show(Entity unit, UnitEffectTemplateBlob effect, in LocalTransform pose)
            {
                // Must come first, because the container and bounds are recorded for the entity
                // that it returns.
                Entity fx = UnitEffectSystem.Create(commands, unit, effect, pose);
                EffectSystem.WithContainer(commands, fx, unit, EFFECT_PERSISTENT);
                EffectSystem.WithBounds(commands, fx, Vector3.zero, 1);
            }
        }
    }
}

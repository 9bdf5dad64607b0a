/*
 * Takes units in the DIE state from death to removal, with machine.time as the clock that both
 * jobs read. UpdateDie does the enter step, counts the time down, lowers the alpha during the last
 * FADE_TIME seconds and finally destroys the entity through the command buffer. UpdateDieAltitude
 * never changes the clock: it derives the duration of the fall from it and lowers the Altitude
 * offset to 0.
 */
using System;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    partial class StateMachineSystem
    {
        /// <summary>Dead units fall, stay on the ground for a while, and fade out.</summary>
        struct UpdateDie : IChunkJob
        {
            /// <summary>Seconds that fading out takes.</summary>
            const float FADE_TIME = 1;

            public EntityRows entities;
            public CommandBuffer commands;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> ids = chunk.Entities;
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Fallback> fallbacks = chunk.Read<Fallback>();
                Span<Unit> units = chunk.Write<Unit>();
                Span<StateMachine> machines = chunk.Write<StateMachine>();
                Span<Animator> animators = chunk.Write<Animator>();
                Span<GPUAnimationColor> colors = chunk.Write<GPUAnimationColor>();
                foreach (int i in chunk)
                {
                    ref StateMachine machine = ref machines[i];
                    if (machine.state != State.DIE) continue;
                    // Tested before the countdown, so the run in which the time ends still sets
                    // the alpha to 0, and the unit is destroyed in a later run. A unit whose slot
                    // forbids removal is tested again in each run.
                    if (machine.time <= 0)
                    {
                        // Units that must not be removed stay as long as they have a slot.
                        if (!TryGetSlot(entities, ids[i], ref units[i], out UnitGroup.Placement slot) || slot.CanRemoveable)
                            commands.Destroy(ids[i]);
                        continue;
                    }
                    if (machine.HasEnterTransition)
                    {
                        Enter(ref machine);
                        if (!fallbacks[i].CullEffect) PlayDeathEfx(commands, poses[i], ids[i], units[i]);
                        commands.SetEnabled<SteeringCollisionAvoidance>(ids[i], false);
                        // A negative priority makes AgentLeaf.kinds 0 and AgentTree.Find return
                        // nothing, so other agents ignore the body and it avoids nobody.
                        commands.Set(ids[i], new SteeringCollisionAvoidance { priority = -1, layer = -1 });
                        animators[i].Run(UnitData.Animation.DIE, UnitData.AnimationMode.HOLD);
                    }
                    machine.time -= deltaTime;
                    // With 1.5 seconds left, the color stays as it is; with 0.5 seconds left, the
                    // alpha is at most 127.
                    if (machine.time > FADE_TIME) continue;
                    // Never raises the alpha. Otherwise, a unit that died before it had faded in would suddenly become visible.
                    colors[i].value.a = Math.Min(colors[i].value.a, (byte)(Math.Clamp(machine.time / FADE_TIME, 0, 1) * 255));
                }
            }
        }

        /// <summary>Dead flying units fall to the ground at increasing speed.</summary>
        struct UpdateDieAltitude : IChunkJob
        {
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<StateMachine> machines = chunk.Read<StateMachine>();
                Span<Altitude> heights = chunk.Write<Altitude>();
                foreach (int i in chunk)
                {
                    // The negated comparison also skips an offset that is NaN.
                    if (machines[i].state != State.DIE || !(heights[i].offset > 0)) continue;
                    // This is the time since death if the clock started at DEATH_RESIDENCE_TIME.
                    // While the clock is above that, the result is 0 and the unit doesn't fall
                    // yet.
                    float fallTime = MathF.Max(StateMachine.DEATH_RESIDENCE_TIME - machines[i].time, 0);
                    // The speed is proportional to fallTime: 0.5 seconds into the fall, the offset
                    // shrinks by half of DEATH_GRAVITY per second.
                    heights[i].offset = MathF.Max(heights[i].offset - deltaTime * StateMachine.DEATH_GRAVITY * fallTime, 0);
                }
            }
        }
    }
}

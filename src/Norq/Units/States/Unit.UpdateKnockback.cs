/*
 * Carries units through a knockback, from the moment they leave the ground until they land or
 * another state interrupts them. The enter step disables Altitude and SteeringCollisionAvoidance,
 * so each way out has to restore what the next state needs. If the time runs out, Land enables
 * both again and the unit dies or becomes idle. If another state took over first,
 * HandleInterruption does the cleanup, and HasExitTransition tells whether that is still to be
 * done.
 */
using System;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    partial class StateMachineSystem
    {
        /// <summary>
        /// Moves a unit vertically if it was knocked into the air. Steering later adds the same movement again, which roughly doubles the
        /// height of the flight.
        /// </summary>
        public static void ApplyKnockback(ref StateMachine machine, ref Knockback knockback, ref LocalTransform pose, float deltaTime)
        {
            // Set even for units that don't fly, whose height stays unchanged here.
            machine.Movement = Movement.KNOCKBACK;
            if (!machine.HasKnockbackFly) return;
            // The velocity changes before the position, so the new velocity already counts in this
            // step. If the gravity were 10, a velocity of 2 and a deltaTime of 0.1 would give a
            // velocity of 1 and a rise of 0.1.
            knockback.vel.y -= StateMachine.KNOCKBACK_GRAVITY * deltaTime;
            pose.Position.y += knockback.vel.y * deltaTime;
        }

        /// <summary>Units that are knocked back don't follow the ground or avoid others until they land.</summary>
        struct UpdateKnockback : IChunkJob
        {
            public EntityRows entities;
            public CommandBuffer commands;
            public TerrainAltitude ground;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> ids = chunk.Entities;
                Span<Unit> units = chunk.Write<Unit>();
                Span<StateMachine> machines = chunk.Write<StateMachine>();
                Span<Knockback> knockbacks = chunk.Write<Knockback>();
                Span<LocalTransform> poses = chunk.Write<LocalTransform>();
                foreach (int i in chunk)
                {
                    ref StateMachine machine = ref machines[i];
                    if (machine.state != State.KNOCKBACK)
                    {
                        // The flag limits the cleanup to one run, as prev alone can stay KNOCKBACK
                        // for as long as the new state lasts.
                        if (machine.prev == State.KNOCKBACK && machine.HasExitTransition) HandleInterruption(ids[i], ref machine, poses[i]);
                        continue;
                    }
                    if (machine.HasEnterTransition)
                    {
                        machine.HasEnterTransition = false;
                        commands.SetEnabled<Altitude>(ids[i], false);
                        commands.SetEnabled<SteeringCollisionAvoidance>(ids[i], false);
                    }
                    machine.time -= deltaTime;
                    ApplyKnockback(ref machine, ref knockbacks[i], ref poses[i], deltaTime);
                    if (machine.time > 0) continue;
                    Land(ids[i]);
                    // Units without a slot become idle; only a slot that isn't alive leads to
                    // death here.
                    if (TryGetSlot(entities, ids[i], ref units[i], out UnitGroup.Placement slot) && !slot.IsAlive)
                        machine.Die(immediate: false);
                    else machine.Idle();
                    // Landing is already done. If the flag stayed set, the next run could take the
                    // change of state for an interruption and land the unit again.
                    machine.HasExitTransition = false;
                }
            }

            readonly void Land(Entity id)
            {
                commands.SetEnabled<Altitude>(id, true);
                commands.SetEnabled<SteeringCollisionAvoidance>(id, true);
            }

            /// <summary>
            /// Handles a flight that another state has ended: living units land, dead ones fall from their current height.
            /// </summary>
            readonly void HandleInterruption(Entity id, ref StateMachine machine, in LocalTransform pose)
            {
                machine.HasExitTransition = false;
                if (machine.state != State.DIE)
                {
                    Land(id);
                    return;
                }
                // Avoidance stays disabled, as a dead unit needs none. Altitude has to be enabled
                // because UpdateDieAltitude makes the unit fall by lowering its offset.
                commands.SetEnabled<Altitude>(id, true);
                float height = pose.Position.y - ground.SampleAltitude(pose.Position.x, pose.Position.z);
                // A unit at height 7 above ground at 4 starts its fall with an offset of 3. One
                // below the ground gets 0 and doesn't fall.
                commands.Set(id, new Altitude { offset = MathF.Max(height, 0) });
            }
        }
    }
}

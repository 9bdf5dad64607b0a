/*
 * Carries out the ANIMATE state in three steps per unit: leave an earlier animation, begin a newly
 * set one, and end one that is done. The transition flags set by SetState make sure that leaving
 * and beginning happen once per change of state, not in each update. Beginning an animation leads
 * to TriggerAttack, which picks the target, may turn the unit, and records effects or hits in the
 * command buffer.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    partial class StateMachineSystem
    {
        /// <summary>
        /// Updates units that play an animation. When the animation begins, triggers the attack or effects that belong to it. When the
        /// animation is over, makes the unit idle.
        /// </summary>
        struct UpdateAnimate : IChunkJob
        {
            public EntityRows entities;
            public CommandBuffer commands;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> ids = chunk.Entities;
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                ReadOnlySpan<Attack> attacks = chunk.Read<Attack>();
                ReadOnlySpan<Fallback> fallbacks = chunk.Read<Fallback>();
                Span<LocalTransform> poses = chunk.Write<LocalTransform>();
                Span<StateMachine> machines = chunk.Write<StateMachine>();
                Span<Animator> animators = chunk.Write<Animator>();
                foreach (int i in chunk)
                {
                    ref StateMachine machine = ref machines[i];
                    // Comes before the check of the current state, because the unit may already be
                    // in any other state. If one animation replaces another that had begun, prev
                    // and state are both ANIMATE, and the unit leaves and enters in the same pass.
                    if (machine.prev == State.ANIMATE && machine.HasExitTransition) Leave(ids[i], ref machine);
                    if (machine.state != State.ANIMATE)
                    {
                        // Also cancels animations that never began because the unit's state changed again.
                        if (machine.state != State.DIE) animators[i].Reset();
                        continue;
                    }
                    if (machine.HasEnterTransition)
                    {
                        if (animators[i].animation == UnitData.Animation.ENTER) PlayEnterEfx(commands, poses[i], ids[i], units[i]);
                        else TriggerAttack(
                            ids[i], units[i], attacks[i], machine, animators[i], fallbacks[i].CullAttackEffect, ref poses[i]);
                        Enter(ref machine);
                        // Has to follow Enter, which resets the movement to NONE.
                        if (machine.HasAnimateSprint) machine.Movement = Movement.ARRIVE_LEADER;
                    }
                    // Idle sets prev to ANIMATE and both transition flags, so Leave runs for this
                    // animation in the next update.
                    if (animators[i].IsDone) machine.Idle();
                }
            }

            readonly void Leave(Entity id, ref StateMachine machine)
            {
                // Without this, Leave would run again in each update, since prev stays ANIMATE
                // until another state is set.
                machine.HasExitTransition = false;
                // Sounds are cut off only if the unit starts walking in one of these states. In
                // other states, such as IDLE, they play on.
                if (machine.state is State.ARRIVE_LEADER or State.ARRIVE_ATTACK_TARGET or State.ARRIVE_PLACEMENT)
                    StopSoundEffects(commands, id);
            }

            readonly void TriggerAttack(Entity id, in Unit unit, Attack attack, in StateMachine machine, in Animator animator,
                bool onlyHits, ref LocalTransform pose)
            {
                if (!TryGetAttackInfo(machine, attack, animator, entities, out Entity target, out LocalTransform targetPose))
                {
                    // Without a target position the unit doesn't turn, but its effects still play,
                    // with a default pose for the target. If only hits are wanted, nothing
                    // happens.
                    if (!onlyHits) PlayAttackEfx(commands, pose, id, attack.tar, default, unit, animator.animation);
                    return;
                }
                if (TurnsToTarget(unit.animation.Value, animator.animation))
                {
                    Vector3 direction = targetPose.Position - pose.Position;
                    // Dropping the height difference keeps the unit upright. The new rotation is
                    // written before the effects are created, so they get the turned pose.
                    pose.Rotation = Quaternion.LookRotation(new Vector3(direction.x, 0, direction.z));
                }
                // Units with culled effects still cause their hits, but without effects or sounds.
                if (onlyHits) PlayAttackEvent(commands, id, target, targetPose, animator.animation);
                else PlayAttackEfx(commands, pose, id, target, targetPose, unit, animator.animation);
            }

            /// <summary>
            /// Whether the animation turns the unit to its target. Skills usually leave this to their precast animation, if they have one.
            /// </summary>
            static bool TurnsToTarget(UnitAnimatorBlob clips, UnitData.Animation animation) =>
                UnitAnimationData.IsAttack(animation) || UnitAnimationData.IsSkillPreCast(animation)
                || animation == clips.attack || UnitAnimationData.IsSkill(animation) && !clips.HasPreCast(animation);
        }
    }
}

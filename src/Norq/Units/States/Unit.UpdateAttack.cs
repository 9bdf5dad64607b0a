using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    partial class StateMachineSystem
    {
        /// <summary>
        /// Updates units that are about to attack. Their attack animation starts when their <see cref="StateMachine.WaitTime"/> is over and
        /// they face their target.
        /// </summary>
        struct UpdateAttack : IChunkJob
        {
            /// <summary>Units attack when their front, or that of their turret, points within this many degrees of the target.</summary>
            const float MAX_FACING_ANGLE = 10;

            public EntityRows entities;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                ReadOnlySpan<Attack> attacks = chunk.Read<Attack>();
                ReadOnlySpan<GPUAnimationAttachment> turrets = chunk.Read<GPUAnimationAttachment>();
                Span<StateMachine> machines = chunk.Write<StateMachine>();
                Span<Animator> animators = chunk.Write<Animator>();
                foreach (int i in chunk)
                {
                    ref StateMachine machine = ref machines[i];
                    if (machine.state != State.ATTACK) continue;
                    if (!entities[attacks[i].tar].TryGet(out LocalTransform target))
                    {
                        machine.Idle();
                        continue;
                    }
                    Enter(ref machine);
                    machine.time -= deltaTime;
                    if (machine.time > 0) continue;
                    UnitAnimatorBlob animator = units[i].animation.Value;
                    Quaternion facing = animator.HasMesh(ATTACHMENT_TURRET) ? turrets[i].rotation : poses[i].Rotation;
                    if (!Faces(facing, target.Position - poses[i].Position)) continue;
                    machine.Animate(ref animators[i], animator.attackAnimation, UnitData.AnimationMode.ONCE);
                }
            }

            static bool Faces(Quaternion facing, Vector3 toTarget)
            {
                Vector3 ahead = facing * Vector3.forward;
                // The angle is NaN for units at exactly the same position. They can attack, too.
                return !(GeometryUtils.Angle(new Vector3(ahead.x, 0, ahead.z), new Vector3(toTarget.x, 0, toTarget.z)) > MAX_FACING_ANGLE);
            }
        }
    }
}

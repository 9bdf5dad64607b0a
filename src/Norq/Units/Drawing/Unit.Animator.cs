using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>The animation that a unit plays: a requested one, or else one that fits what the unit does.</summary>
    public struct Animator : IComponent
    {
        /// <summary>If a running unit wants to turn by this many degrees, it leans into the curve as far as it can.</summary>
        public const float RUN_ROLL_MAX_DEGREE = 45;
        const float STOPPING_RATIO = 0.1f, EPSILON = 1.1920929e-7f;

        public UnitData.Animation animation;
        public UnitData.AnimationMode mode;
        /// <summary>Whether the animation was requested but hasn't started yet.</summary>
        public bool transition;

        public readonly bool IsDone => mode == UnitData.AnimationMode.NONE;

        public void Run(UnitData.Animation next, UnitData.AnimationMode nextMode)
        {
            animation = next;
            mode = nextMode;
            transition = true;
        }

        public void Reset()
        {
            mode = UnitData.AnimationMode.NONE;
            transition = false;
        }

        /// <summary>Starts an animation. Returns false if the unit has no clip for it: the current clip then continues.</summary>
        public bool TryPlay(UnitAnimatorBlob animator, ref GPUAnimationController controller, UnitData.Animation next, float time)
        {
            if (!controller.TryPlay(animator.ClipOf(next), time)) return false;
            animation = next;
            return true;
        }

        /// <summary>
        /// Plays the pose in which the unit waits between attacks, aimed up or down if there are clips for that. Returns false if the unit
        /// has no such pose.
        /// </summary>
        /// <param name="look">Vector from the unit to its target.</param>
        public bool AttackIdle(UnitAnimatorBlob animator, ref GPUAnimationController controller, Vector3 look)
        {
            const UnitData.Animation READY = UnitData.Animation.ATTACK_IDLE;
            const UnitData.Animation UP = UnitData.Animation.ATTACK_IDLE_UP, DOWN = UnitData.Animation.ATTACK_IDLE_DOWN;
            if (!animator.HasAnimation(UP) || !animator.HasAnimation(DOWN))
                return animation == READY || TryPlay(animator, ref controller, READY, 0);
            EnsurePlaying(animator, ref controller, READY);
            SetBlend(ref controller, GetPitchFraction(animator, look), animator.ClipOf(DOWN), animator.ClipOf(UP));
            return true;
        }

        /// <summary>Aims an attack up or down at the target if the unit has clips for both.</summary>
        public readonly void TryUpdateAttack(UnitAnimatorBlob animator, ref GPUAnimationController controller, Vector3 look)
        {
            int variant = animation - UnitData.Animation.ATTACK;
            UnitAnimatorBlob.ClipInfo up = animator.ClipOf(UnitAnimationData.AttackUps[variant]);
            UnitAnimatorBlob.ClipInfo down = animator.ClipOf(UnitAnimationData.AttackDowns[variant]);
            // If From is 0, the clip doesn't exist: frame 0 contains the rest pose, and all clips come after it.
            if (up.From == 0 || down.From == 0) return;
            controller.clip = animator.ClipOf(animation);
            SetBlend(ref controller, GetPitchFraction(animator, look), down, up);
        }

        /// <summary>Plays an idle or a running clip, depending on the steering.</summary>
        public void Idle(UnitAnimatorBlob animator, ref RandomState random, ref GPUAnimationController controller,
            in LocalTransform pose, in SteeringBehaviour steering, in SteeringAgent agent, in SteeringVel velocity)
        {
            if (agent.speed <= 0 || velocity.IsStopping(agent, STOPPING_RATIO) || steering.desire == Vector3.zero)
                PlayIdle(animator, ref random, ref controller);
            else if (animator.HasAnimation(UnitData.Animation.RUN_LEFT) && animator.HasAnimation(UnitData.Animation.RUN_RIGHT)
                && TryGetDesireDir(steering, out Vector3 ahead))
            {
                float turn = GeometryUtils.AngleSigned(pose.Rotation * Vector3.forward, new Vector3(ahead.x, 0, ahead.z), Vector3.up);
                EnsurePlaying(animator, ref controller, UnitData.Animation.RUN);
                SetBlend(ref controller, SmoothStep(turn, -RUN_ROLL_MAX_DEGREE, RUN_ROLL_MAX_DEGREE),
                    animator.ClipOf(UnitData.Animation.RUN_LEFT), animator.ClipOf(UnitData.Animation.RUN_RIGHT));
            }
            else if (animation != UnitData.Animation.RUN) PlayFromRandomTime(animator, ref random, ref controller, UnitData.Animation.RUN);
        }

        /// <summary>
        /// Finds the direction in which the unit wants to look, or else the one in which it wants to move. Returns false if there is
        /// neither.
        /// </summary>
        public static bool TryGetDesireDir(in SteeringBehaviour steering, out Vector3 direction)
        {
            direction = steering.desireDir.xz().sqrMagnitude > EPSILON ? steering.desireDir
                : steering.desire.xz().sqrMagnitude > EPSILON ? steering.desire : default;
            return direction != Vector3.zero;
        }

        void PlayIdle(UnitAnimatorBlob animator, ref RandomState random, ref GPUAnimationController controller)
        {
            if (animator.idles == 0) return;
            if (!UnitAnimationData.IsIdle(animation))
                PlayFromRandomTime(animator, ref random, ref controller, animator.GetRandomIdleIndex(ref random));
            else if (controller.IsDone) TryPlay(animator, ref controller, animator.GetRandomIdleIndex(ref random), 0);
        }

        /// <summary>Starts the clip at a random time, so that the members of a group don't move in unison.</summary>
        void PlayFromRandomTime(UnitAnimatorBlob animator, ref RandomState random, ref GPUAnimationController controller,
            UnitData.Animation next) =>
            TryPlay(animator, ref controller, next, animator.ClipOf(next).duration * random.NextFloat());

        /// <summary>Starts the clip from the beginning, unless it is already playing.</summary>
        void EnsurePlaying(UnitAnimatorBlob animator, ref GPUAnimationController controller, UnitData.Animation next)
        {
            if (animation != next) controller.times = 0;
            animation = next;
            controller.clip = animator.ClipOf(next);
        }

        /// <param name="fraction">0 shows only the low clip, 0.5 only the controller's current clip, and 1 only the high clip.</param>
        static void SetBlend(ref GPUAnimationController controller, float fraction,
            UnitAnimatorBlob.ClipInfo low, UnitAnimatorBlob.ClipInfo high) =>
            (controller.blendclip, controller.blend) = fraction <= 0.5f ? (low, 1 - 2 * fraction) : (high, (fraction - 0.5f) * 2);

        static float GetPitchFraction(UnitAnimatorBlob animator, Vector3 look)
        {
            float pitch = MathF.Abs(look.y) <= EPSILON ? 0 : MathF.Atan2(look.y, look.xz().magnitude) * Maths.RAD_TO_DEG;
            return SmoothStep(pitch, animator.attackPitchMin, animator.attackPitchMax);
        }

        /// <summary>Smooth step from 0 to 1 between the two limits. If value and limits are all equal, the result is 1.</summary>
        static float SmoothStep(float value, float low, float high)
        {
            float fraction = (value - low) / (high - low);
            fraction = float.IsNaN(fraction) ? 1 : Math.Clamp(fraction, 0, 1);
            return fraction * fraction * (3 - 2 * fraction);
        }
    }
}

/*
 * Picks the clip for each unit in a parallel job over chunks. A newly requested animation is
 * started first, and while the request lasts, it decides the clip. Otherwise a unit that has a
 * target and doesn't move takes its waiting pose between attacks, and the rest idle or run. The
 * choice is written to GPUAnimationController, while the Animator's fields carry the request and
 * the current animation over to the next update.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>Chooses each unit's clip. If no animation was requested, the clip fits the unit's state and movement.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class AnimatorSystem : GameSystem
    {
        Query _units = null!;

        protected override void OnCreate()
        {
            _units = World.Query().All<LocalTransform, Unit, StateMachine, Attack, SteeringAgent>()
                .All<SteeringBehaviour, SteeringVel, Animator, GPUAnimationController>().Build();
            RunWhile<GlobalThreadRandom>();
        }

        protected override void OnUpdate() => Dependency = _units.ScheduleParallel(new Animate
        {
            entities = World.Entities, randoms = World.Singleton<GlobalThreadRandom>().Value,
        });

        struct Animate : IChunkJob
        {
            public EntityRows entities;
            public ThreadRandom randoms;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                ReadOnlySpan<Unit> units = chunk.Read<Unit>();
                ReadOnlySpan<StateMachine> states = chunk.Read<StateMachine>();
                ReadOnlySpan<Attack> attacks = chunk.Read<Attack>();
                ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
                ReadOnlySpan<SteeringBehaviour> steerings = chunk.Read<SteeringBehaviour>();
                ReadOnlySpan<SteeringVel> velocities = chunk.Read<SteeringVel>();
                Span<Animator> animators = chunk.Write<Animator>();
                Span<GPUAnimationController> controllers = chunk.Write<GPUAnimationController>();
                ref RandomState random = ref randoms.GetRandomRef();
                foreach (int i in chunk)
                {
                    UnitAnimatorBlob clips = units[i].animation.Value;
                    ref Animator animator = ref animators[i];
                    ref GPUAnimationController controller = ref controllers[i];
                    // Has to come before UpdateRequested, which would otherwise judge the new
                    // request by the time of the previous clip and could end it unplayed.
                    if (animator.transition) StartRequested(ref animator, ref controller, clips, ref random);
                    bool hasTarget = entities[attacks[i].tar].TryGet(out LocalTransform target);
                    // Only meaningful if hasTarget is true, which both uses check first.
                    Vector3 look = target.Position - poses[i].Position;
                    if (UpdateRequested(ref animator, ref controller, clips, hasTarget, look)) continue;
                    // AttackIdle changes the animator and the controller, so it stands last in the
                    // condition. If it returns false, the unit has no such pose and Idle takes
                    // over.
                    if (hasTarget && states[i].Movement == Movement.NONE && animator.AttackIdle(clips, ref controller, look)) continue;
                    animator.Idle(clips, ref random, ref controller, poses[i], steerings[i], agents[i], velocities[i]);
                }
            }

            /// <summary>
            /// Starts the requested animation. If the unit has no clip for it, the animation counts as just finished.
            /// </summary>
            static void StartRequested(ref Animator animator, ref GPUAnimationController controller, UnitAnimatorBlob clips,
                ref RandomState random)
            {
                animator.transition = false;
                if (animator.animation == UnitData.Animation.DIE) animator.animation = clips.GetRandomDieIndex(ref random);
                // With the current clip at its end, UpdateRequested treats the request as finished
                // in the same pass: a ONCE request then gives way at once to a waiting, idle or
                // running clip.
                if (!controller.TryPlay(clips.ClipOf(animator.animation), 0)) controller.times = controller.clip.duration;
                if (animator.mode == UnitData.AnimationMode.JUMP_HOLD) controller.SetNormalizedTime(1);
            }

            /// <summary>Updates the requested animation. Returns whether it still determines the clip.</summary>
            static bool UpdateRequested(ref Animator animator, ref GPUAnimationController controller, UnitAnimatorBlob clips,
                bool hasTarget, Vector3 look)
            {
                if (animator.IsDone) return false;
                if (!controller.IsDone)
                {
                    // TryUpdateAttack uses the animation's distance from ATTACK as an array index,
                    // so animations that aren't attacks must not get there.
                    if (hasTarget && UnitAnimationData.IsAttack(animator.animation)) animator.TryUpdateAttack(clips, ref controller, look);
                    return true;
                }
                bool isOnce = animator.mode == UnitData.AnimationMode.ONCE;
                // ONCE and LOOP go back to time 0. Other modes, such as JUMP_HOLD, stay at the
                // end: for a clip of 2 seconds, times is put back to 2 after it has advanced
                // further.
                controller.times = isOnce || animator.mode == UnitData.AnimationMode.LOOP ? 0 : controller.clip.duration;
                if (isOnce) animator.mode = UnitData.AnimationMode.NONE;
                return !isOnce;
            }
        }
    }
}

/*
 * Checks which clip a unit's animator chooses, which clip it blends in and how strongly, for
 * requested animations, aiming and running. Soldier builds a small world with one unit and one
 * target, and its clips are given by name and number of frames. A test writes the unit's
 * components through Get, calls Step to update the world once, and compares the clips that the
 * animation controller then holds. Clips run at 30 frames per second, so 15 frames last half a
 * second.
 */
using System;
using Engine;
using Engine.Entities;
using Xunit;
using Animation = Norq.UnitData.Animation;
using Mode = Norq.UnitData.AnimationMode;

namespace Norq.Tests.Units;

/// <summary>Which clips a unit plays.</summary>
public class AnimatorTests
{
    /// <summary>A soldier that faces +z, and a target.</summary>
    sealed class Soldier : IDisposable
    {
        public readonly World world = new("test");
        readonly Entity _soldier, _target;

        /// <summary>
        /// The names given here are the clips the unit has. Leaving one out is how a test checks
        /// what happens when a requested clip is missing.
        /// </summary>
        public Soldier(params ReadOnlySpan<(string name, int frames)> clips)
        {
            world.System<ThreadRandomSystem>();
            world.System<Unit.AnimatorSystem>();
            var data = new UnitData { animation = Figures.Moving(clips) };
            _soldier = new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), data, 1)
                .InitializeSteeringBehaviour(true).Build(LocalTransform.Identity);
            // The target needs nothing but a position, because aiming depends on where it is.
            _target = world.Create(world.Archetype(typeof(LocalTransform)));
        }

        public UnitAnimatorBlob Clips => Get<Unit>().animation.Value;
        /// <summary>
        /// Returns a reference into the world, so assignments through it change the unit itself and
        /// not a copy.
        /// </summary>
        public ref T Get<T>() where T : unmanaged, IComponent => ref world.Get<T>(_soldier);

        public void Aim(Vector3 at)
        {
            world.Get<LocalTransform>(_target).Position = at;
            Get<Unit.Attack>().tar = _target;
        }

        /// <summary>
        /// Sets the clip's time unless "time" is negative, and updates the world. Returns the main clip, the clip that is blended with it,
        /// and the blended clip's weight.
        /// </summary>
        public (Animation, Animation?, float) Step(float time = -1)
        {
            if (time >= 0) Get<GPUAnimationController>().times = time;
            world.Update(0.1f);
            GPUAnimationController controller = Get<GPUAnimationController>();
            // A clip's index in the array is its number in the Animation enum, so the two must
            // keep the same order. A length of 0 means that no clip is set.
            Animation? NameOf(UnitAnimatorBlob.ClipInfo clip) => clip.Len == 0 ? null : (Animation)Array.IndexOf(Clips.clips, clip);
            return (NameOf(controller.clip) ?? Animation.MAX, NameOf(controller.blendclip), MathF.Round(controller.blend, 3));
        }

        public void Dispose() => world.Dispose();
    }

    [Theory]
    [InlineData(Mode.ONCE, Animation.IDLE, 0)]
    [InlineData(Mode.HOLD, Animation.ATTACK, 0.5f)]
    [InlineData(Mode.LOOP, Animation.ATTACK, 0)]
    public void Requested_animations_play_to_their_end(Mode mode, Animation then, float time) => TestEngine.Run(() =>
    {
        using var soldier = new Soldier(("Idle", 1), ("Attack", 15));
        soldier.Get<Unit.Animator>().Run(Animation.ATTACK, mode);
        // The time of 9 is far beyond the end of the attack. A newly requested clip must start
        // anyway and not count as finished because of the time left over from before.
        Assert.Equal((Animation.ATTACK, null, 0), soldier.Step(9));
        Assert.Equal((Animation.ATTACK, null, 0), soldier.Step(0.4f));
        // The attack lasts 15 / 30 = 0.5 seconds, so 0.6 is past its end. ONCE then returns to
        // idle, HOLD stays at 0.5, and LOOP starts again near 0. Of these three, ONCE alone counts
        // as done.
        Assert.Equal((then, null, 0), soldier.Step(0.6f));
        Assert.Equal(time, soldier.Get<GPUAnimationController>().times, 0.04f);
        Assert.Equal(mode == Mode.ONCE, soldier.Get<Unit.Animator>().IsDone);
    });

    [Fact]
    public void Requests_without_a_clip_end_immediately_and_deaths_vary() => TestEngine.Run(() =>
    {
        using var soldier = new Soldier(("Idle", 10), ("Die", 10), ("Die_2", 10));
        soldier.Step();
        // The unit has no clip for this skill, so it keeps its idle clip, which then stands at its
        // end after 10 / 30 seconds.
        soldier.Get<Unit.Animator>().Run(Animation.SKILL, Mode.HOLD);
        Assert.Equal((Animation.IDLE, null, 0), soldier.Step());
        Assert.Equal(10 / 30f, soldier.Get<GPUAnimationController>().times, 0.001f);

        bool isSecond = false, isFirst = false;
        // The clip is picked at random from the two deaths. If both are equally likely, 40 tries
        // miss one of them about once in 550 billion runs.
        for (int i = 0; i < 40; i++)
        {
            soldier.Get<Unit.Animator>().Run(Animation.DIE, Mode.JUMP_HOLD);
            (Animation clip, _, _) = soldier.Step();
            // The animator must store the variant it picked and not the requested DIE. JUMP_HOLD
            // shows the clip's last moment from the first step on.
            Assert.Equal((clip, 10 / 30f), (soldier.Get<Unit.Animator>().animation, soldier.Get<GPUAnimationController>().times));
            (isFirst, isSecond) = (isFirst | clip == Animation.DIE, isSecond | clip == Animation.DIE_2);
        }
        Assert.True(isFirst && isSecond);
    });

    /// <summary>
    /// A target at the same height gives the downward clip with no weight. A height of 5 at a
    /// distance of 5 already gives full weight, and a height of 2 gives 0.67. The case (-5, 0) is a
    /// target straight below, with no horizontal distance at all.
    /// </summary>
    [Theory]
    [InlineData(0, 5, Animation.ATTACK_IDLE_DOWN, 0)]
    [InlineData(5, 5, Animation.ATTACK_IDLE_UP, 1)]
    [InlineData(-5, 5, Animation.ATTACK_IDLE_DOWN, 1)]
    [InlineData(-5, 0, Animation.ATTACK_IDLE_DOWN, 1)]
    [InlineData(2, 5, Animation.ATTACK_IDLE_UP, 0.67f)]
    public void Units_with_a_target_aim_up_and_down(float height, float away, Animation second, float weight) => TestEngine.Run(() =>
    {
        using var soldier = new Soldier(("Idle", 10),
            ("Attack_Idle", 10), ("Attack_Idle_Up", 10), ("Attack_Idle_Down", 10),
            ("Attack", 30), ("Attack_Up", 30), ("Attack_Down", 30));
        soldier.Aim(new Vector3(0, height, away));
        Assert.Equal((Animation.ATTACK_IDLE, second, weight), soldier.Step());
        // A requested attack must blend with its own up or down clip, at the same weight as the
        // idle pose.
        soldier.Get<Unit.Animator>().Run(Animation.ATTACK, Mode.ONCE);
        Animation secondAttack = second == Animation.ATTACK_IDLE_UP ? Animation.ATTACK_UP : Animation.ATTACK_DOWN;
        Assert.Equal((Animation.ATTACK, secondAttack, weight), soldier.Step());

        soldier.Get<Unit.Animator>().Reset();
        // The target is still set, but a unit that is on its way to it doesn't aim.
        soldier.Get<Unit.StateMachine>().Movement = Unit.Movement.ARRIVE_TARGET;
        Assert.Equal((Animation.IDLE, null, 0), soldier.Step());
    });

    [Theory]
    [InlineData(0, Animation.RUN_LEFT, 0)]
    [InlineData(45, Animation.RUN_RIGHT, 1)]
    [InlineData(90, Animation.RUN_RIGHT, 1)]
    [InlineData(-60, Animation.RUN_LEFT, 1)]
    public void Runners_lean_into_the_curve(float turn, Animation second, float weight) => TestEngine.Run(() =>
    {
        using var soldier = new Soldier(("Idle", 10), ("Run", 10), ("Run_Left", 10), ("Run_Right", 10));
        soldier.Get<SteeringAgent>().speed = 2;
        // A positive turn points to the right of +z, so 45 degrees leans fully to the right and
        // -60 fully to the left. Without a turn, the left clip is chosen with a weight of 0.
        soldier.Get<SteeringBehaviour>().desire = Quaternion.Euler(0, turn, 0) * Vector3.forward;
        Assert.Equal(Animation.IDLE, soldier.Step().Item1); // it doesn't move yet
        // The actual velocity makes the unit run. The speed and the desired direction set above
        // weren't enough.
        soldier.Get<SteeringVel>().value = Vector3.forward;
        Assert.Equal((Animation.RUN, second, weight), soldier.Step());
    });
}

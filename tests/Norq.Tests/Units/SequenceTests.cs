/*
 * Tests command sequences, which fade, dissolve, colour and animate the members of a group step by
 * step. Calls on UnitGroupSystem queue commands for a leader, and world updates carry them out.
 * Each member that takes part has an executor with a command index and a clock, held by the entity
 * that the leader's Sequence component refers to. A fade is applied at time 0 in the update that
 * starts it, so one of 1 s needs three updates of 0.5 s to finish.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;
using static Norq.UnitGroup;

namespace Norq.Tests.Units;

/// <summary>Command sequences for the members of a group.</summary>
public class SequenceTests
{
    /// <summary>A group with three members.</summary>
    sealed class Field : IDisposable
    {
        public readonly World world = new("test");
        public readonly UnitGroupSystem groups;
        public readonly Entity leader;

        public Field()
        {
            groups = world.System<UnitGroupSystem>();
            world.System<SequenceSystem>();
            world.System<OneShotEffectSystem>();
            // The turn of 90 degrees makes the rotation of a spawned effect distinguishable from
            // the identity.
            leader = groups.Create(new Vector3(0, 0, 9), Quaternion.Euler(0, 90, 0));
            for (int i = 0; i < 3; i++)
                new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), null, 1)
                    .InitializeRenderer(Color.white, false).Build(leader, new Placement(new Vector3(i, 0, 0), 0));
        }

        /// <summary>
        /// Returns a reference into the leader's buffer, so tests can set flags in place. After a
        /// member leaves, the same index can mean another member.
        /// </summary>
        public ref Placement Slot(int i) => ref world.Buffer<Placement>(leader)[i];
        public ref T Get<T>(int i) where T : unmanaged, IComponent => ref world.Get<T>(Slot(i).member);
        public string Alphas => string.Join(' ', Enumerable.Range(0, 3).Select(i => Get<GPUAnimationColor>(i).value.a));
        public string Running => string.Join(' ', Enumerable.Range(0, 3).Select(i => Slot(i).HasSequence ? 1 : 0));
        public bool HasSequence => world.Exists(world.Get<Sequence>(leader).value);
        public void Dispose() => world.Dispose();
    }

    [Fact]
    public void Each_member_fades_in_after_its_own_random_delay() => TestEngine.Run(() =>
    {
        using var field = new Field();
        // The fade of length zero hides the members at once, so they stay invisible during the
        // random wait that follows.
        field.groups.SequenceFade(field.leader, 0, 0, 0);
        field.groups.SequenceRandomize(field.leader, 0.1f, 0.6f, 0);
        field.groups.SequenceFade(field.leader, 0, 1, 0.5f);
        // A static member takes no part: it stays opaque and has no sequence running.
        field.Slot(2).SetIsStatic(true);
        field.world.Update(0.125f);
        Assert.Equal(("0 0 255", "1 1 0"), (field.Alphas, field.Running));
        Buffer<SequenceExecutor> executors = field.world.Buffer<SequenceExecutor>(field.world.Get<Sequence>(field.leader).value);
        SequenceExecutor first = executors[0], second = executors[1];
        // The first fade takes no time, so the executors are already at command 1, the wait, with
        // the whole 0.125 s on the clock. Each has drawn its own length.
        Assert.True(first is { index: 1, time: 0.125f, duration: >= 0.1f and < 0.6f } && first.duration != second.duration);
        // A member needs less than 0.6 + 0.5 = 1.1 s, and these steps bring the total to 1.375 s.
        for (int i = 0; i < 10; i++) field.world.Update(0.125f);
        Assert.Equal(("255 255 255", "0 0 0"), (field.Alphas, field.Running));
        // One update after the members are seen to be finished, the sequence entity has to be
        // gone.
        field.world.Update(0.125f);
        Assert.False(field.HasSequence);
    });

    [Fact]
    public void Fade_commands_store_values_in_eight_bits()
    {
        // 0.5 * 255 = 127.5 is cut to 127, so the value read back is slightly lower than the one
        // given.
        Assert.Equal(new SequenceCommand.FadeCommand(1, 127 / 255f, 0.5f),
            SequenceCommand.CreateFadeCommand(1, 0.5f, 0.5f).ToFadeCommand());
        // A value above 1 wraps instead of being clamped: 1.5 * 255 = 382.5 is cut to 382, and its
        // low eight bits are 382 - 256 = 126.
        Assert.Equal(new SequenceCommand.DissolveFadeCommand(0, 126 / 255f, 2),
            SequenceCommand.CreateDissolveFadeCommand(0, 1.5f, 2).ToDissolveFadeCommand());
    }

    [Fact]
    public void Sequence_commands_dissolve_colour_and_animate_members() => TestEngine.Run(() =>
    {
        using var field = new Field();
        // A wait of zero seconds and an effect without an object queue no command.
        field.groups.SequenceWaitSeconds(field.leader, 0);
        field.groups.SequencePlayEffect(field.leader, null, 1);
        Assert.Equal(0, field.world.Query().All<SequenceCommand>().Build().Count);
        field.groups.SequenceDissolveFade(field.leader, 0, 1, 1);
        field.groups.SequenceAnimation(field.leader, UnitData.Animation.SKILL);
        field.groups.SequenceColorFade(field.leader, new Color(0, 0, 0, 1), Color.white, 0.5f);
        field.groups.SequencePlayEffect(field.leader, new SceneObject("spark"), 0.5f);
        field.world.Update(0.25f);
        Assert.Equal(0, field.Get<GPUAnimationTransition>(0).dissolve); // the first update applies time 0
        field.world.Update(0.25f);
        Assert.Equal(0.25f, field.Get<GPUAnimationTransition>(0).dissolve);
        // This reaches 1 s, the end of the dissolve. The animation command takes no time, so the
        // colour fade starts in the same update and shows black, its value at time 0.
        for (int i = 0; i < 3; i++) field.world.Update(0.25f);
        Assert.Equal((1f, Unit.State.ANIMATE), (field.Get<GPUAnimationTransition>(0).dissolve, field.Get<Unit.StateMachine>(0).state));
        Assert.Equal(new Color32(0, 0, 0, 255), field.Get<GPUAnimationColor>(0).value);
        field.world.Update(0.25f);
        // 0.25 s of 0.5 s is half way: 0.5 * 255 = 127.5, cut to 127.
        Assert.Equal(new Color32(127, 127, 127, 255), field.Get<GPUAnimationColor>(0).value);

        // Count is read from the same query twice, first while the three effects exist, one for
        // each member, and then after they have expired.
        Query effects = field.world.Query().All<OneShotEffectSystem.DestroyAfter>().Build();
        field.world.Update(0.25f);
        LocalTransform pose = effects.ToComponents<LocalTransform>(Allocator.Temporary)[0];
        Assert.True(effects.Count == 3 && pose.Rotation == Quaternion.Euler(0, 90, 0)
            && (pose.Position - field.Get<LocalTransform>(0).Position).magnitude < 0.001f);
        // 0.75 s is longer than the 0.5 s for which the effects live.
        for (int i = 0; i < 3; i++) field.world.Update(0.25f);
        Assert.Equal(0, effects.Count);
    });

    [Fact]
    public void Sequences_can_be_cleared_and_do_not_wait_for_dead_members() => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.groups.SequenceWaitSeconds(field.leader, 9);
        field.world.Update(1);
        field.groups.SequenceClear(field.leader);
        Assert.Equal("0 0 0", field.Running);
        field.groups.SequenceFade(field.leader, 1, 0, 1);
        field.world.Update(0.5f);
        Assert.Equal("255 255 255", field.Alphas);
        // The member dies when its fade has just started, so it keeps alpha 255 while the others
        // reach 0. It never finishes, yet the sequence must end.
        field.Slot(1).IsAlive = false;
        field.world.Update(0.5f);
        field.world.Update(0.5f);
        Assert.Equal("0 255 0", field.Alphas);
        field.world.Update(0.5f);
        field.world.Update(0.5f);
        Assert.False(field.HasSequence);

        field.groups.SequenceFade(field.leader, 0, 1, 1);
        // The queued commands have to disappear together with their leader.
        field.world.Destroy(field.leader);
        field.world.Update(0.5f);
        Assert.Equal(0, field.world.Query().All<SequenceCommand>().Build().Count);
        // Calls for a leader that no longer exists must be tolerated.
        field.groups.SequenceFade(field.leader, 0, 1, 1);
        field.groups.SequenceClear(field.leader);
    });

    [Fact]
    public void Members_keep_their_progress_when_another_one_leaves() => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.Slot(0).SetIsStatic(true);
        field.groups.SequenceFade(field.leader, 0, 1, 1);
        field.world.Update(0.5f);
        // The static member has no progress, while the other two are at time 0. If progress were
        // matched by old positions or started again, they would not both reach 0.5 s, which is
        // alpha 127, in the next update.
        field.groups.RemoveMember(field.leader, field.Slot(0).member);
        field.world.Update(0.5f);
        Assert.Equal((127, 127), (field.Get<GPUAnimationColor>(0).value.a, field.Get<GPUAnimationColor>(1).value.a));
    });

    [Fact]
    public void Commands_that_are_added_while_a_sequence_ends_start_a_new_one() => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.world.System<AttackEventSystem>();
        field.world.Add<FrameworkStarted>(field.world.Create());
        // The listener queues a fade in the middle of an update, just when the first sequence is
        // being destroyed.
        field.groups.onAttackEffect!.AddListener(_ => field.groups.SequenceFade(field.leader, 1, 0, 0));
        field.groups.SequenceFade(field.leader, 1, 1, 0);
        field.world.Update(0.1f);
        field.world.Add(field.world.Create(), new HitEvent());
        field.world.Update(0.1f);
        field.world.Update(0.1f); // the first sequence is destroyed, and the hit is reported
        // The listener's fade to 0 hasn't run yet. The next update must carry it out, which proves
        // that it wasn't lost with the first sequence.
        Assert.Equal("255 255 255", field.Alphas);
        field.world.Update(0.1f);
        Assert.Equal("0 0 0", field.Alphas);
    });
}

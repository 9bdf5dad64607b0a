/*
 * Steps single units through their states and checks what the systems change in each frame. A test
 * sets a state through the StateMachine component, and the next world.Update acts on it, so
 * effects are checked after an update. Hits reach the fixture's list through the onAttackEffect
 * event. Whether a unit is alive or static is stored in its slot in the leader's Placement buffer,
 * not in the unit itself. Many time steps end just before or just after a change, so altering one
 * can move the change to another update.
 */
using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Xunit;
using static Norq.Unit;
using Animator = Norq.Unit.Animator;

namespace Norq.Tests.Units;

/// <summary>What units do in each state, frame by frame.</summary>
public class StateTests
{
    /// <summary>A soldier that faces +z, and an enemy ahead of it. Both are in groups.</summary>
    sealed class Field : IDisposable
    {
        public readonly World world = new("test");
        public readonly Entity leader, soldier, enemy;
        public readonly List<HitEvent> hits = [];

        public Field(UnitData? data = null)
        {
            world.System<StateMachineSystem>();
            world.System<AttackEventSystem>();
            world.Add<FrameworkStarted>(world.Create());
            var groups = world.System<UnitGroupSystem>();
            groups.onAttackEffect!.AddListener(hits.Add);
            leader = groups.Create(default, Quaternion.identity);
            soldier = Add(data, leader, new UnitGroup.Placement(default, 0));
            enemy = Add(data, groups.Create(new Vector3(0, 0, 5), Quaternion.identity), new UnitGroup.Placement(default, 0));
            // The enemy is 5 ahead on +z, so a soldier with identity rotation faces its target
            // exactly.
            Get<Unit.Attack>().tar = enemy;
        }

        Entity Add(UnitData? data, Entity group, UnitGroup.Placement slot) =>
            new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), data, 1)
                .InitializeSteeringBehaviour(true).InitializeRenderer(Color.white, false).Build(group, slot);

        /// <summary>
        /// This and the next two members return references into the world's storage, so tests can
        /// write to components and to the slot in place.
        /// </summary>
        public ref T Get<T>() where T : unmanaged, IComponent => ref world.Get<T>(soldier);
        public ref StateMachine Machine => ref Get<StateMachine>();
        public ref UnitGroup.Placement Slot => ref world.Buffer<UnitGroup.Placement>(leader)[0];

        public void Update(float seconds, int times = 1)
        {
            for (int i = 0; i < times; i++) world.Update(seconds);
        }

        public void Dispose() => world.Dispose();
    }

    [Fact]
    public void Dead_units_stay_for_a_while_fade_and_are_removed() => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.Machine.Die(immediate: false);
        field.Update(0.25f);
        Assert.Equal((UnitData.Animation.DIE, UnitData.AnimationMode.HOLD), (field.Get<Animator>().animation, field.Get<Animator>().mode));
        // From the first update on, a dead unit no longer takes part in collision avoidance.
        Assert.False(field.world.IsEnabled<SteeringCollisionAvoidance>(field.soldier));
        Assert.Equal(-1, field.Get<SteeringCollisionAvoidance>().layer);
        // With the first update this makes 46 * 0.25 = 11.5 s, the middle of a fade that lasts one
        // second: 0.5 * 255 = 127.5, cut to 127. Steps of 0.25 add up without rounding, so the
        // time can be compared exactly.
        field.Update(0.25f, 45);
        Assert.Equal((0.5f, 127), (field.Machine.time, (int)field.Get<GPUAnimationColor>().value.a));
        field.Get<GPUAnimationColor>().value.a = 9; // as if the soldier had died before it had faded in
        field.Update(0.25f);
        // The fade alone would give 0.25 * 255 = 63 here. It may lower the alpha but must not
        // raise it, so 9 stays.
        Assert.Equal(9, field.Get<GPUAnimationColor>().value.a);
        field.Update(0.25f);
        Assert.Equal(0, field.Get<GPUAnimationColor>().value.a);
        // The unit is already invisible but still exists; its removal takes one more update.
        field.Update(0.25f);
        Assert.False(field.world.Everything.Matches(field.soldier));
    });

    [Fact]
    public void Dead_static_members_are_not_removed() => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.Slot.SetIsStatic(true);
        field.Machine.Die(immediate: true);
        // 20 s is well past the 12 s or so after which the test above sees a dead unit removed.
        // The static flag alone keeps this one.
        field.Update(1, 20);
        Assert.Equal((0f, false), (field.Machine.time, field.Get<Animator>().transition));
        // Once the flag is cleared, the next update removes the unit without a new waiting time.
        field.Slot.SetIsStatic(false);
        field.Update(1);
        Assert.False(field.world.Everything.Matches(field.soldier));
    });

    [Fact]
    public void Dead_units_fall_to_the_ground() => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.Get<Altitude>().offset = 10;
        field.Machine.Die(immediate: false);
        // A free fall from 10 takes √(2 * 10 / 9.81) = 1.428 s. 85 frames are 1.417 s, so the unit
        // is still in the air; frame 86 ends at 1.433 s.
        field.Update(1 / 60f, 85);
        Assert.True(field.Get<Altitude>().offset > 0);
        field.Update(1 / 60f);
        // The last step would end below the ground, so the offset has to stop at exactly 0.
        Assert.Equal(0, field.Get<Altitude>().offset);

        // A soldier that is killed during a knockback falls from its current height.
        using var thrown = new Field();
        thrown.Machine.Knockback(ref thrown.Get<Knockback>(), 9, new Vector3(0, 5, 0), fly: true);
        thrown.Update(0.1f, 5);
        // After 0.5 s the height is roughly 5 * 0.5 - 9.81 / 2 * 0.25 = 1.3. Altitude is disabled
        // during the flight, so the height is read from the transform.
        float height = thrown.Get<LocalTransform>().Position.y;
        Assert.False(thrown.world.IsEnabled<Altitude>(thrown.soldier));
        thrown.Machine.Die(immediate: false);
        thrown.Update(0.1f);
        Assert.True(height > 1 && thrown.world.IsEnabled<Altitude>(thrown.soldier));
        // The first update after the death hands the height over to Altitude without any fall yet.
        // Otherwise the body would jump when the knockback ends.
        Assert.Equal(height, thrown.Get<Altitude>().offset);
        // A fall from about 1.3 takes some 0.5 s, so 0.9 s is enough.
        thrown.Update(0.1f, 9);
        Assert.Equal(0, thrown.Get<Altitude>().offset);
    });

    [Theory]
    [InlineData(true, State.IDLE)]
    [InlineData(false, State.DIE)]
    public void Units_land_after_a_knockback(bool alive, State state) => TestEngine.Run(() =>
    {
        using var field = new Field();
        // An upward speed of 2.45 brings the unit back down after 2 * 2.45 / 9.81 = 0.5 s, which
        // is the duration given. The peak is 2.45² / (2 * 9.81) = 0.306, near the top of the range
        // checked below.
        field.Machine.Knockback(ref field.Get<Knockback>(), 0.5f, new Vector3(1, 2.45f, 0), fly: true);
        // The slot decides what follows the landing: IDLE for a living member, DIE for a dead one.
        field.Slot.IsAlive = alive;
        float highest = 0;
        for (int i = 0; i < 49; i++)
        {
            field.Update(0.01f);
            highest = MathF.Max(highest, field.Get<LocalTransform>().Position.y);
        }
        Assert.Equal(Movement.KNOCKBACK, field.Machine.Movement);
        Assert.False(field.world.IsEnabled<Altitude>(field.soldier) || field.world.IsEnabled<SteeringCollisionAvoidance>(field.soldier));
        Assert.InRange(highest, 0.28f, 0.31f);
        // The total is now 0.501 s. The extra millisecond keeps rounding errors in the sum from
        // delaying the landing by an update.
        field.Update(0.011f);
        Assert.Equal(state, field.Machine.state);
        // Both components were off during the flight and must be on again after the landing, for
        // the dead unit too.
        Assert.True(field.world.IsEnabled<Altitude>(field.soldier) && field.world.IsEnabled<SteeringCollisionAvoidance>(field.soldier));
        Assert.InRange(field.Get<LocalTransform>().Position.y, -0.03f, 0.03f);
    });

    [Fact]
    public void A_knockback_that_is_cancelled_puts_the_unit_back_on_the_ground() => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.Machine.Knockback(ref field.Get<Knockback>(), 9, default, fly: false);
        field.Update(0.1f);
        Assert.False(field.world.IsEnabled<Altitude>(field.soldier));
        // The knockback would last 9 s. Leaving it early through another state must restore the
        // same components as a normal landing.
        field.Machine.Idle();
        field.Update(0.1f);
        Assert.True(field.world.IsEnabled<Altitude>(field.soldier) && field.world.IsEnabled<SteeringCollisionAvoidance>(field.soldier));
    });

    [Theory]
    [InlineData(9, State.ANIMATE)]
    [InlineData(11, State.ATTACK)]
    public void Units_attack_only_when_they_face_their_target(float degrees, State state) => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.Get<LocalTransform>().Rotation = Quaternion.Euler(0, degrees, 0);
        // The attack waits 0.25 s, so after 0.2 s the state is ATTACK for either angle.
        field.Machine.Attack(0.25f);
        field.Update(0.2f);
        Assert.Equal(State.ATTACK, field.Machine.state);
        field.Update(0.2f);
        // At 0.4 s the wait is over and the angle decides: 9 degrees off the target is near enough
        // to strike, 11 is not, so the limit lies in between.
        Assert.Equal(state, field.Machine.state);
        // The strike also turns the unit fully towards its target.
        if (state == State.ANIMATE) Assert.True(Quaternion.Angle(Quaternion.identity, field.Get<LocalTransform>().Rotation) < 0.1f);

        // Without a target the attack falls back to IDLE, and the HasAttack flag set here must
        // survive that.
        field.world.Destroy(field.enemy);
        field.Machine.HasAttack = true;
        field.Machine.Attack(0);
        field.Update(0.1f);
        Assert.Equal((State.IDLE, true), (field.Machine.state, field.Machine.HasAttack));
    });

    [Fact]
    public void Hits_are_reported_two_frames_later_even_if_a_listener_fails() => TestEngine.Run(() =>
    {
        using var field = new Field();
        using var log = new LogLines();
        // This listener throws for each hit. The exception must end in the log and must not hold
        // back later hits.
        field.world.System<UnitGroupSystem>().onAttackEffect!.AddListener(_ => throw new InvalidOperationException("deaf"));
        field.Update(1);
        field.Machine.Attack(0);
        field.Update(0.1f);
        // The first update only starts the attack. The second marks the enemy as hit, and the
        // listeners hear of it later still, so the list is empty at first.
        Assert.Equal(0, field.world.Get<UnderAttack>(field.enemy).time);
        field.Update(0.1f);
        Assert.Equal(1.2f, field.world.Get<UnderAttack>(field.enemy).time);
        Assert.Empty(field.hits);

        // The second attack shows no effect, but still hits. The enemy doesn't flash again, because its first flash isn't over yet.
        field.Machine.Animate(ref field.Get<Animator>(), UnitData.Animation.SKILL, UnitData.AnimationMode.ONCE);
        field.Get<Fallback>().CullAttackEffect = true;
        field.Update(0.1f, 3);
        // Both hits have arrived in order, which shows that an animation started through Animate
        // hits the target as well.
        Assert.Equal([UnitData.Animation.ATTACK, UnitData.Animation.SKILL], field.hits.ConvertAll(hit => hit.animation));
        Entity enemyGroup = field.world.Get<Unit>(field.enemy).leader;
        // Emitter and receiver are the leaders of the two groups, not the units, and the
        // translation is the enemy's position.
        Assert.All(field.hits, hit => Assert.Equal((field.leader, enemyGroup, new Vector3(0, 0, 5), 0f),
            (hit.emitter, hit.receiver, hit.translation, hit.attack)));
        // One line for each of the two hits that made the listener throw.
        Assert.Equal(2, log.Count);
        Assert.Equal(1.2f, field.world.Get<UnderAttack>(field.enemy).time);
        // Further updates must not report the same hits again.
        field.Update(0.1f, 2);
        Assert.Equal(2, field.hits.Count);
    });

    [Fact]
    public void An_animation_ends_with_its_clip_or_with_the_state() => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.Machine.Animate(ref field.Get<Animator>(), UnitData.Animation.SKILL, UnitData.AnimationMode.LOOP);
        // With this flag the unit moves towards its leader while it animates. The second Animate
        // below runs without it, and there the movement is NONE.
        field.Machine.HasAnimateSprint = true;
        field.Update(0.1f);
        Assert.Equal(Movement.ARRIVE_LEADER, field.Machine.Movement);
        field.Machine.Die(immediate: false);
        field.Update(0.1f);
        Assert.Equal(UnitData.Animation.DIE, field.Get<Animator>().animation);
        // Play refuses a unit that is dead and returns false.
        Assert.False(Play(field.world.Entities, field.soldier, UnitData.Animation.SKILL, UnitData.AnimationMode.ONCE));

        // Setting the state directly still works on the dead unit and takes it out of DIE, which
        // the rest of the test relies on.
        field.Machine.Animate(ref field.Get<Animator>(), UnitData.Animation.SKILL, UnitData.AnimationMode.LOOP);
        field.Update(0.1f);
        Assert.Equal((Movement.NONE, State.ANIMATE), (field.Machine.Movement, field.Machine.state));
        // A looping clip doesn't end by itself, so leaving the state has to stop it.
        field.Machine.ArrivePlacement(0);
        field.Update(0.1f);
        Assert.True(field.Get<Animator>().IsDone);
        field.Machine.Animate(ref field.Get<Animator>(), UnitData.Animation.SKILL, UnitData.AnimationMode.LOOP);
        field.Machine.Idle(); // before the animation has started
        field.Update(0.1f);
        Assert.True(field.Get<Animator>().IsDone);

        field.Machine.Animate(ref field.Get<Animator>(), UnitData.Animation.SKILL, UnitData.AnimationMode.ONCE);
        field.Get<Animator>().Reset(); // as the animator does at the end of the clip
        field.Update(0.1f);
        Assert.Equal(State.IDLE, field.Machine.state);
    });

    [Fact]
    public void Units_wait_walk_and_arrive() => TestEngine.Run(() =>
    {
        using var field = new Field();
        // The unit waits 0.3 s before it walks: after 0.2 s it still stands, and the step of 0.11
        // s takes it past the limit with a margin for rounding.
        field.Machine.ArrivePlacement(0.3f);
        field.Update(0.1f, 2);
        Assert.Equal((Movement.NONE, true), (field.Machine.Movement, field.Machine.HasArriveWait));
        field.world.Get<UnitGroup.March>(field.leader) = new UnitGroup.March { duration = 9, waypoint = 1 };
        field.Update(0.11f);
        Assert.Equal(Movement.ARRIVE_PLACEMENT, field.Machine.Movement);
        // The soldier already stands on its place, but it must not count as arrived while its
        // group is marching.
        field.Update(0.1f, 9);
        Assert.False(field.Machine.HasArrived);
        field.world.Get<UnitGroup.March>(field.leader) = default;
        // Arrival takes a while after the march has ended: 0.24 s is too short, 0.5 s is enough.
        // The 0.9 s spent during the march don't count, or the unit would have arrived here.
        field.Update(0.24f);
        Assert.False(field.Machine.HasArrived);
        field.Update(0.26f);
        Assert.True(field.Machine.HasArrived);

        field.Machine.ArriveTarget(0);
        field.Update(0.1f);
        Assert.Equal((Movement.ARRIVE_TARGET, true), (field.Machine.Movement, field.Machine.HasArrived));
    });
}

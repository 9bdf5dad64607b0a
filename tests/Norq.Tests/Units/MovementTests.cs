/*
 * Checks what the movement, avoidance and group systems make of a state that the test has chosen.
 * The nested Field builds a world of its own with one leader and one soldier. Its method Steer
 * forces a state and a movement on the soldier, updates the world once and returns the desired
 * velocity, direction and weight. Since the tests set states directly, they can also combine a
 * state with a movement that doesn't fit it. Field has to be disposed, because it owns its world.
 */
using System;
using Engine;
using Engine.Entities;
using Xunit;
using static Norq.Unit;

namespace Norq.Tests.Units;

/// <summary>How the states of units determine their avoidance priorities and desired velocities.</summary>
public class MovementTests
{
    /// <summary>A leader at (10, 0, 10), and a soldier of its group.</summary>
    sealed class Field : IDisposable
    {
        public readonly World world = new("test");
        public readonly Entity leader, soldier;

        public Field(UnitData? data = null, Vector3 slot = default)
        {
            // The return values aren't needed. Asking the world for a system is enough to have it
            // run in updates.
            world.System<CollisionAvodianceSystem>();
            world.System<MovementSystem>();
            leader = world.System<UnitGroupSystem>().Create(new Vector3(10, 0, 10), Quaternion.identity);
            // The expected numbers below come from these values: a group speed of 2 gives its
            // members a speed of 3, and distances from the leader are measured in group radii of
            // 1.
            world.Get<UnitGroup>(leader) = new UnitGroup { radius = 1, speed = 2 };
            soldier = Builder<SoldierUnit.Archetype>(data).SetCustomRadius(0.5f).InitializeSteeringBehaviour(true)
                .InitializePriority(3).Build(leader, new UnitGroup.Placement(slot, 0));
        }

        public UnitBuilder Builder<T>(UnitData? data = null) where T : struct, IArchetype =>
            new(world, ArchetypeContext.Get<T>(world), data, 1);
        /// <summary>
        /// Returns a reference into the world's storage, so tests can also write through it.
        /// </summary>
        public ref T Get<T>() where T : unmanaged, IComponent => ref world.Get<T>(soldier);

        public SteeringBehaviour Steer(State state, Movement movement)
        {
            Get<StateMachine>().SetState(state);
            Get<StateMachine>().Movement = movement;
            // Clears the result of the last update, so that zeros afterwards mean that this update
            // wanted no movement.
            Get<SteeringBehaviour>() = default;
            world.Update(0.5f);
            return Get<SteeringBehaviour>();
        }

        public void Dispose() => world.Dispose();
    }

    /// <summary>
    /// The soldier's priority of 3 appears as 300, and an attack adds 1. From a height of 0.5, the
    /// unit counts as flying, which sets the bit 32 in its layer.
    /// </summary>
    [Theory]
    [InlineData(State.IDLE, 0, 0, 300)]
    [InlineData(State.ATTACK, 0.49f, 0, 301)]
    [InlineData(State.IDLE, 0.5f, 32, 300)]
    public void Avoidance_depends_on_group_state_and_height(State state, float height, int flying, int rank) => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.Get<Altitude>().offset = height;
        field.Steer(state, Movement.NONE);
        SteeringCollisionAvoidance seen = field.Get<SteeringCollisionAvoidance>();
        Assert.Equal((rank, field.leader.Index | flying), (seen.priority, seen.layer));
        // A hidden member of a group gets the priority -1. Its layer isn't touched any more, not
        // even by the new height of 9.
        field.Get<Fallback>().CullModel = true;
        field.Get<Altitude>().offset = 9;
        field.Steer(state, Movement.NONE);
        Assert.Equal((-1, seen.layer), (field.Get<SteeringCollisionAvoidance>().priority, field.Get<SteeringCollisionAvoidance>().layer));

        // A unit without a group has the layer 0, and hiding it doesn't change its priority: 255
        // becomes 25500, or 25501 in an attack.
        Entity fighter = field.Builder<PveBattleUnit.Archetype>().InitializePriority(255).Build(LocalTransform.Identity);
        field.world.Get<StateMachine>(fighter).SetState(state);
        field.world.Get<Fallback>(fighter).CullModel = true;
        field.world.Update(0.1f);
        SteeringCollisionAvoidance own = field.world.Get<SteeringCollisionAvoidance>(fighter);
        Assert.Equal((25200 + rank, 0), (own.priority, own.layer));
    });

    /// <summary>
    /// The ratio isn't constant: a group speed of 2 gives 3, which is 1.5 times as much, but 0.5
    /// gives 1, which is twice as much.
    /// </summary>
    [Theory]
    [InlineData(2, 3)]
    [InlineData(0.5f, 1)]
    public void Members_can_run_faster_than_their_group(float group, float speed) => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.world.Get<UnitGroup>(field.leader).speed = group;
        field.world.Update(0.1f);
        Assert.Equal(speed, field.Get<SteeringAgent>().speed);
    });

    /// <summary>
    /// The buff of type ATTACK must not count, although it is in the same buffer and much larger. A
    /// strongly negative buff stops the unit at 0 and doesn't make it run backwards.
    /// </summary>
    [Theory]
    [InlineData(0.5f, 6.5f)]
    [InlineData(-2, 0)]
    public void Speed_buffs_change_the_speed_of_arcade_units(float buff, float speed) => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity runner = field.world.Create(field.world.Archetype(
            typeof(ArcadeUnit.Behaviour), typeof(ArcadeUnit.Buff), typeof(SteeringAgent)));
        field.world.Get<ArcadeUnit.Behaviour>(runner).data.speed = 4;
        field.world.Buffer<ArcadeUnit.Buff>(runner).AddRange(
            [new() { value = buff }, new() { type = ArcadeUnit.Buff.Type.ATTACK, value = 9 }]);
        field.world.Update(0.1f);
        Assert.Equal(speed, field.world.Get<SteeringAgent>(runner).speed, 0.0001f);
    });

    [Fact]
    public void States_determine_the_desired_velocity() => TestEngine.Run(() =>
    {
        using var field = new Field(slot: new Vector3(0, 0, 20));
        Entity target = field.world.Create(field.world.Archetype(typeof(LocalTransform)));
        field.world.Set(target, new LocalTransform(new Vector3(10, 0, 50), Quaternion.identity));
        field.Get<LocalTransform>().Position = new Vector3(13, 0, 10); // to the right of its leader
        field.Get<Knockback>().vel = new Vector3(1, 2, 3);

        // The leader is 3 units to the left, and the soldier's speed is 3 as well.
        Assert.Equal(new Vector3(-3, 0, 0), field.Steer(State.ARRIVE_LEADER, Movement.ARRIVE_LEADER).desire);
        // No target has been set yet, so there is nowhere to go.
        Assert.Equal(0, field.Steer(State.ARRIVE_ATTACK_TARGET, Movement.ARRIVE_ATACK_TARGET).desirePriorities);
        field.Get<Attack>().tar = target;
        Vector3 desire = field.Steer(State.ARRIVE_ATTACK_TARGET, Movement.ARRIVE_ATACK_TARGET).desire;
        Vector3 look = field.Steer(State.ATTACK, Movement.NONE).desireDir;
        // The target is 3 to the left and 40 ahead, so z makes up 0.997 of the direction. At a
        // speed of 3 this gives 2.99, just above the limit of 2.9.
        Assert.True(desire.z > 2.9f && MathF.Abs(look.magnitude - 1) < 0.001f && look.z > 0.99f);
        Assert.Equal(default, field.Steer(State.ANIMATE, Movement.NONE).desireDir);
        // The slot is 20 ahead of the leader, at (10, 0, 30). From (13, 0, 10), the z part of the
        // velocity is about 2.97.
        Assert.True(field.Steer(State.ARRIVE_PLACEMENT, Movement.ARRIVE_PLACEMENT).desire.z > 2.9f);
        // A dying soldier doesn't move, even if a movement is still set.
        Assert.Equal(0, field.Steer(State.DIE, Movement.ARRIVE_LEADER).desirePriorities);
        // The velocity of a knockback is used as it is, including its vertical part.
        SteeringBehaviour thrown = field.Steer(State.KNOCKBACK, Movement.KNOCKBACK);
        Assert.Equal((new Vector3(1, 2, 3), Vector3.forward), (thrown.desire, thrown.desireDir));

        // On the march, the soldier heads for the next corner (weight 1) and for its leader, which is 3 group radii away (weight 2).
        field.world.Get<UnitGroup.March>(field.leader) = new UnitGroup.March { duration = 9, waypoint = 1 };
        field.world.Buffer<UnitGroup.MarchPathCorner>(field.leader).AddRange(
            [default, new UnitGroup.MarchPathCorner { value = new Vector3(13, 0, 90) }]);
        // The corner at index 1 is straight ahead and adds (0, 0, 3). The leader adds (-3, 0, 0)
        // twice. The sum is (-6, 0, 3), with a weight of 1 + 2 = 3.
        SteeringBehaviour march = field.Steer(State.ARRIVE_TARGET, Movement.ARRIVE_TARGET);
        Assert.Equal((new Vector3(-6, 0, 3), 3f), (march.desire, march.desirePriorities));
        // The time has reached the duration, so the march is over. The corner no longer counts,
        // and the leader only has the weight 1.
        field.world.Get<UnitGroup.March>(field.leader).time = 9;
        march = field.Steer(State.ARRIVE_TARGET, Movement.ARRIVE_TARGET);
        Assert.Equal((new Vector3(-3, 0, 0), 1f), (march.desire, march.desirePriorities));

        // There is no slot 7 to which the soldier could be redirected, so it walks to its own slot.
        field.world.Buffer<UnitGroup.PlacementRedirectIndex>(field.leader)[0].value = 7;
        Assert.True(field.Steer(State.ARRIVE_PLACEMENT, Movement.ARRIVE_PLACEMENT).desire.z > 2.9f);
        // A soldier stays where it is if its leader has no March component.
        field.world.Remove<UnitGroup.March>(field.leader);
        Assert.Equal(0, field.Steer(State.ARRIVE_LEADER, Movement.ARRIVE_LEADER).desirePriorities);
    });

    /// <summary>
    /// While idle, the turret follows targets nearer than 8 units. In an attack, this limit doesn't
    /// apply.
    /// </summary>
    [Theory]
    [InlineData(State.IDLE, 7.9f, 14.85f)]
    [InlineData(State.IDLE, 8, 0)]
    [InlineData(State.ATTACK, 8, 14.85f)]
    public void A_turret_follows_near_targets_and_those_it_attacks(State state, float distance, float turned) => TestEngine.Run(() =>
    {
        GPUAnimationData figure = Figures.Moving(("Idle", 1));
        figure.meshBoneIndices = [0, 1];
        using var field = new Field(new UnitData { animation = figure, maxTurnSpeed = 90 });
        Entity target = field.world.Create(field.world.Archetype(typeof(LocalTransform)));
        field.world.Set(target, new LocalTransform(new Vector3(10 + distance, 0, 10), Quaternion.identity));
        field.Get<Attack>().tar = target;
        // The body doesn't turn to the target, not even in an attack, where a soldier without a
        // turret does. Only the attachment rotates.
        Assert.Equal(default, field.Steer(state, Movement.NONE).desireDir);
        Assert.Equal(turned, Quaternion.Angle(Quaternion.identity, field.Get<GPUAnimationAttachment>().rotation), 0.01f);
    });

    [Fact]
    public void Units_that_cannot_walk_stay_in_their_slots() => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity shadow = field.Builder<ShadowUnit.Archetype>().Build(field.leader, new UnitGroup.Placement(new Vector3(1, 0, 0), 0));
        // The slot is scaled with the leader: 1 to the right becomes 2, so x = 10 + 2 = 12. After
        // the turn by 90 degrees, right is -z, which leads to (10, 0, 8).
        field.world.Set(field.leader, new LocalTransform(new Vector3(10, 0, 10), Quaternion.identity, 2));
        field.world.Update(0.1f);
        Assert.Equal(new Vector3(12, 0, 10), field.world.Get<LocalTransform>(shadow).Position);
        Quaternion turned = Quaternion.Euler(0, 90, 0);
        field.world.Get<LocalTransform>(field.leader).Rotation = turned;
        field.world.Update(0.1f);
        LocalTransform pose = field.world.Get<LocalTransform>(shadow);
        Assert.True((pose.Position - new Vector3(10, 0, 8)).magnitude < 0.0001f && pose.Rotation == turned);
    });

    /// <summary>
    /// The unit's own target, members[0], is replaced only in the state ANIMATE, and there only for
    /// a skill or a sprint. An ordinary attack animation and the state ATTACK keep it.
    /// </summary>
    [Theory]
    [InlineData(State.ANIMATE, UnitData.Animation.ATTACK, false, 0)]
    [InlineData(State.ANIMATE, UnitData.Animation.ATTACK, true, 2)]
    [InlineData(State.ANIMATE, UnitData.Animation.SKILL_2, false, 2)]
    [InlineData(State.ATTACK, UnitData.Animation.SKILL_2, true, 0)]
    public void Skills_and_sprints_aim_at_the_most_central_member_of_a_group(
        State state, UnitData.Animation animation, bool sprints, int aim) => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity[] members = new Entity[6];
        for (int i = 0; i < members.Length; i++)
        {
            // The distances grow as squares: 0, 10, 40, 90, 160 and 250. Member 3 is a shadow and
            // must not be chosen, though it is near the middle.
            UnitGroup.Placement slot = new UnitGroup.Placement(new Vector3(i * i * 10, 0, 0), 0).SetIsShadow(i == 3);
            members[i] = field.Builder<SoldierUnit.Archetype>().Build(field.leader, slot);
        }
        // Slot 0 belongs to the soldier that Field created, not to members[0]. This leaves the
        // members at 0, 10, 40 and 250. Their mean is 75, and the member at 40 is the nearest to
        // it.
        field.world.Buffer<UnitGroup.Placement>(field.leader)[0].IsAlive = false;
        // This member is dead, but its slot stays marked as alive. In the game, this happens with siege units.
        field.world.Get<StateMachine>(members[4]).Die(immediate: false);
        var machine = new StateMachine { state = state, HasAnimateSprint = sprints };
        Assert.True(TryGetAttackInfo(machine, new Attack { tar = members[0] }, new Unit.Animator { animation = animation },
            field.world.Entities, out Entity target, out LocalTransform pose));
        Assert.Equal((members[aim], 10f + aim * aim * 10), (target, pose.Position.x));
    });
}

/*
 * Checks which state and target soldiers, siege units and shadows end up with, in two styles.
 * Tests that use the nested Field switch off the systems that carry decisions out, write
 * positions, marches and enemy lists by hand, and read the result of single world updates through
 * Decide. The other tests call TeamTests.Begin, set up groups, and run frames of 0.1 seconds until
 * the soldiers should have walked to their places and stopped. In both styles the order of steps
 * matters, because the steps of a test work on one world and start from what the steps before them
 * left there.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;
using static Norq.Unit;

namespace Norq.Tests.Units;

/// <summary>How the members of a group choose their states and targets.</summary>
public class KindTests
{
    /// <summary>A group at the origin, and an enemy group 10 units ahead of it.</summary>
    sealed class Field
    {
        public readonly World world;
        public readonly Entity leader, enemy;
        /// <summary>
        /// Ranges with equal ends, such as 3 to 3, hold a single value, so chance has no part in
        /// what the tests expect.
        /// </summary>
        static readonly UnitData s_data = new()
        {
            animation = Figures.Moving(("Attack", 60)), scale = 0.25f,
            performBeHurtTimes = new Vector2Int(2, 3), performLiveTime = new Vector2(3, 3), performAtkRadius = new Vector2(1, 1),
        };

        public Field()
        {
            Framework.InitializeEntities();
            world = Framework.DefaultWorld;
            // Tests only decisions. The systems that carry them out have tests of their own.
            world.System<UnitGroupSystemGroup>().Enabled = false;
            world.System<StateMachineSystem>().Enabled = false;
            world.System<SteeringBehaviourSystem>().Enabled = false;
            var groups = world.System<UnitGroupSystem>();
            // Neither leader is rotated, so this one looks along +z, straight at the enemy.
            // "Ahead" and "behind" in the tests below therefore mean larger and smaller z.
            leader = groups.Create(default, Quaternion.identity);
            enemy = groups.Create(new Vector3(0, 0, 10), Quaternion.identity);
            // Expected states below depend on this radius: a soldier 2.6 units to the side of the
            // leader counts as a stray, while one 2.3 units behind it still attacks.
            world.Get<UnitGroup>(leader).radius = 2;
        }

        /// <summary>
        /// Adds a soldier to the group of the given leader, which hides the field of the same name.
        /// Create takes no position, so it is written afterwards. The default is the origin, even
        /// for a soldier of the enemy group, whose leader stands 10 units away.
        /// </summary>
        public Entity Soldier(Entity leader, Vector3 position = default)
        {
            Entity soldier = SoldierUnit.Create(leader, s_data, Color.white, invincible: false);
            world.Get<LocalTransform>(soldier).Position = position;
            return soldier;
        }

        public Entity Siege() => SiegeUnit.Born(leader, s_data, default, Color.white);

        /// <summary>Creates an enemy soldier, and adds it to the list of enemies of <see cref="leader"/>'s group.</summary>
        /// <param name="marks">The soldier's marks in this list.</param>
        public Entity AddEnemy(params ReadOnlySpan<UnitGroup.AttackRelationMask> marks)
        {
            Entity target = Soldier(enemy, new Vector3(0, 0, 10));
            // The relation carries the place of the target on the ground, as x and z. It has to
            // agree with the position one line above: (0, 0, 10) becomes (0, 10).
            var relation = new UnitGroup.AttackRelationMember(target, new Vector2(0, 10));
            // The result of Set is kept, so several marks add up. Without marks, the enemy is
            // listed but is nobody's attack target.
            foreach (UnitGroup.AttackRelationMask mark in marks) relation = relation.Set(mark);
            world.Buffer<UnitGroup.AttackRelationMember>(leader).Add(relation);
            return target;
        }

        /// <summary>
        /// Updates the whole world once and returns the state the unit has afterwards. As the
        /// update reaches the other units too, a test calls this for one unit and can then read the
        /// others directly. In a tuple, the call has to come first, since C# evaluates the elements
        /// from left to right.
        /// </summary>
        public State Decide(Entity unit, float seconds = 0.1f)
        {
            world.Update(seconds);
            return world.Get<StateMachine>(unit).state;
        }

        /// <summary>
        /// The default value means that there is no march. A march of duration 9 that starts at
        /// time 0 is far from its end after the short updates of these tests.
        /// </summary>
        public void March(bool isMarching) =>
            world.Get<UnitGroup.March>(leader) = isMarching ? new UnitGroup.March { duration = 9, waypoint = 1 } : default;
    }

    const UnitGroup.AttackRelationMask TARGET = UnitGroup.AttackRelationMask.ATTACK_TARGET, VIRTUAL = UnitGroup.AttackRelationMask.VIRTUAL;

    /// <summary>
    /// Leads one soldier through a fight and out of it: no enemy, a virtual enemy, a real enemy, a
    /// second attack, a march, and the time after the march. The second soldier is there only to
    /// compare the start of the attacks.
    /// </summary>
    [Fact]
    public void Soldiers_choose_targets_and_attack_at_different_times() => TestEngine.Run(() =>
    {
        var field = new Field();
        Entity first = field.Soldier(field.leader, new Vector3(0, 0, 1)), second = field.Soldier(field.leader, new Vector3(1, 0, 1));
        Assert.Equal(State.IDLE, field.Decide(first));
        // A target that is marked as virtual is no target for a soldier, even if there is no
        // other. Siege units and shadows do accept such a target, as the last test of this class
        // shows.
        field.AddEnemy(TARGET, VIRTUAL);
        Assert.Equal((State.IDLE, Entity.Null), (field.Decide(first), field.world.Get<Attack>(first).tar));
        Entity target = field.AddEnemy(TARGET);
        Assert.Equal((State.ATTACK, target), (field.Decide(first), field.world.Get<Attack>(first).tar));
        // Both soldiers begin to attack in the same update, but the first starts at time 0 and the
        // second at a time above 0, so they don't strike in step.
        Assert.Equal(0, field.world.Get<StateMachine>(first).time);
        Assert.InRange(field.world.Get<StateMachine>(second).time, 0.0001f, 2);
        // No attack in this test starts at 7, so this value reveals whether the next decision
        // starts the attack again. It mustn't: the soldier is attacking already, and its time
        // stays at 7.
        field.world.Get<StateMachine>(first).time = 7;
        field.Decide(first);
        Assert.Equal(7, field.world.Get<StateMachine>(first).time);
        // Ends the attack by hand, because the system that runs the states is off. The next attack
        // then starts between 0.25 and 0.75, not at 0 like the first one.
        field.world.Get<StateMachine>(first).Idle();
        Assert.Equal(State.ATTACK, field.Decide(first));
        Assert.InRange(field.world.Get<StateMachine>(first).time, 0.25f, 0.75f);

        // A march takes precedence over a fight. The enemy is still listed, yet the soldier leaves
        // for its slot and loses HasAttack, while Attack keeps the target.
        field.March(true);
        Assert.Equal(State.ARRIVE_PLACEMENT, field.Decide(first));
        Assert.Equal((false, target), (field.world.Get<StateMachine>(first).HasAttack, field.world.Get<Attack>(first).tar));
        field.world.Buffer<UnitGroup.AttackRelationMember>(field.leader).Clear();
        field.March(false);
        Assert.Equal(State.ARRIVE_PLACEMENT, field.Decide(first));
        // The end of the march doesn't release the soldier, only its arrival does. Nothing moves
        // units here, so the test has to report the arrival itself.
        field.world.Get<StateMachine>(first).HasArrived = true;
        // The target outlives the fight, although the list of enemies is empty by now. Code that
        // wants to know whether a soldier fights must look at its state, not at tar.
        Assert.Equal((State.IDLE, target), (field.Decide(first), field.world.Get<Attack>(first).tar));
    });

    /// <summary>
    /// Changes the slot of a soldier that has already settled. In the second case, a skill starts
    /// right after the order to walk, and the soldier must still get to the new slot once the skill
    /// is over.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Soldiers_walk_to_new_slots_while_their_group_stands(bool plays) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        Entity leader = groups.Create(new Vector3(9, 0, 9), Quaternion.identity);
        var data = new UnitData { animation = Figures.Moving(("Skill", 30)), scale = 0.25f };
        Entity soldier = SoldierUnit.Create(leader, data, Color.white, invincible: false);
        groups.UpdatePlacementsToSquare(leader, immediate: true);
        TestEngine.Frame(0.1f);
        // Slots are relative to the leader. It stands at (9, 0, 9) without a rotation, so the slot
        // (0, 0, 4) means (9, 0, 13) in the world.
        groups.SetPlacement(leader, soldier, invincible: false, new Vector3(0, 0, 4));
        groups.UpdatePlacements(leader);
        if (plays) Unit.Play(soldier, UnitData.Animation.SKILL);
        for (int i = 0; i < 60; i++) TestEngine.Frame(0.1f);
        Assert.True((world.Get<LocalTransform>(soldier).Position - new Vector3(9, 0, 13)).magnitude < 0.1f);
        Assert.Equal(State.IDLE, world.Get<StateMachine>(soldier).state);
    });

    /// <summary>Scripts can move a leader in each frame, for example while its soldiers are on a ship.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Soldiers_follow_a_leader_that_scripts_move_in_each_frame(bool isPaused) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        Entity leader = groups.Create(new Vector3(9, 0, 9), Quaternion.identity);
        Entity soldier = SoldierUnit.Create(leader, new UnitData { animation = Figures.Moving(), scale = 0.25f }, Color.white, invincible: false);
        if (isPaused)
        {
            // With a time scale of 0, game time stands still, and the soldier can't finish the
            // walk that begins on the next line. The immediate placements in the loop have to move
            // it all the same.
            Time.timeScale = 0;
            groups.UpdatePlacements(leader); // the soldier starts to walk to its slot
        }
        // Steps of 0.25 have no rounding error in a float, so x hits 30 exactly in the last of 85
        // passes. The exact comparison at the end needs this.
        for (float x = 9; x <= 30; x += 0.25f)
        {
            // The leader has to move first. In the opposite order, the soldier would be placed by
            // the leader's previous position and stay one step behind.
            groups.Idle(leader, new Vector3(x, 0, 9));
            groups.UpdatePlacements(leader, immediate: true);
            TestEngine.Frame(0.1f);
        }
        Assert.Equal(new Vector3(30, 0, 9), world.Get<LocalTransform>(soldier).Position);
    });

    /// <summary>When the enemies are gone, soldiers that are still on their way to the fight mustn't stay where they are.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Soldiers_that_are_late_for_a_fight_return_to_their_group_afterwards(bool cheers) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        var data = new UnitData { animation = Figures.Moving(("Skill", 30)), scale = 0.25f };
        // Creates a group of one soldier at x = 9. The two groups differ only in z, so they stand
        // in one line, 3 units apart.
        Entity CreateGroup(float z, out Entity soldier)
        {
            Entity leader = groups.Create(new Vector3(9, 0, z), Quaternion.identity);
            soldier = SoldierUnit.Create(leader, data, Color.white, invincible: false);
            return leader;
        }
        Entity leader = CreateGroup(9, out Entity late), target = CreateGroup(12, out _);
        TestEngine.Frame(0.1f);
        // Puts the soldier 4 units behind its own leader and 7 behind the enemy group, so that it
        // can't be at the fight in time.
        world.Get<LocalTransform>(late).Position = new Vector3(9, 0, 5);
        groups.Attack(leader, target);
        for (int i = 0; i < 5; i++) TestEngine.Frame(0.1f);
        // Makes sure that the test has reached the case it is about. If the soldier were already
        // fighting after half a second, the rest would prove nothing.
        Assert.Equal(State.ARRIVE_LEADER, world.Get<StateMachine>(late).state);
        groups.Remove(target);
        // The skill interrupts the walk at the moment when the enemy has gone. The soldier must
        // not forget that it still has to return.
        if (cheers) Unit.Play(late, UnitData.Animation.SKILL);
        for (int i = 0; i < 80; i++) TestEngine.Frame(0.1f);
        Assert.InRange((world.Get<LocalTransform>(late).Position - new Vector3(9, 0, 9)).magnitude, 0, 0.1f);
        Assert.Equal(State.IDLE, world.Get<StateMachine>(late).state);
    });

    /// <summary>
    /// Creates a group that looks along +z, puts its soldiers into a square without a walk, and
    /// runs one frame before it returns. The soldiers are created before the layout is made, so
    /// that the layout includes them. Callers have to call TeamTests.Begin first.
    /// </summary>
    static (Entity leader, Entity[] soldiers) RaiseSquare(int count, Vector3 position, float scale = 0.25f)
    {
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        Entity leader = groups.Create(position, Quaternion.identity);
        var data = new UnitData { animation = Figures.Moving(), scale = scale, maxSpeed = 3 };
        // Select is lazy. The collection expression runs through it once, so exactly this line
        // creates the soldiers, in the order of the array.
        Entity[] soldiers = [.. Enumerable.Range(0, count).Select(_ => SoldierUnit.Create(leader, data, Color.white, invincible: false))];
        groups.UpdatePlacementsToSquare(leader, immediate: true);
        TestEngine.Frame(0.1f);
        return (leader, soldiers);
    }

    /// <summary>
    /// After a skill, a soldier follows its group if the group has marched. Otherwise, it stays where a script has moved it.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Soldiers_follow_their_group_after_a_skill_only_if_it_marched(bool marches) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        Entity leader = groups.Create(new Vector3(9, 0, 9), Quaternion.identity);
        var data = new UnitData { animation = Figures.Moving(("Skill", 60)), scale = 0.25f };
        Entity soldier = SoldierUnit.Create(leader, data, Color.white, invincible: false);
        // The skill starts first, so the march or the script's move happens while it plays.
        Unit.Play(soldier, UnitData.Animation.SKILL);
        TestEngine.Frame(0.1f);
        // Both cases end at (9, 0, 15), but for different reasons. After a march, the group is
        // there and the soldier has to follow. Otherwise, the leader stays at z = 9, and the
        // soldier mustn't go back the 6 units to it.
        if (marches) groups.March(leader, 1, new Vector3(9, 0, 15), navigate: false);
        else world.Get<LocalTransform>(soldier).Position = new Vector3(9, 0, 15);
        for (int i = 0; i < 80; i++) TestEngine.Frame(0.1f);
        Assert.InRange((world.Get<LocalTransform>(soldier).Position - new Vector3(9, 0, 15)).magnitude, 0, 0.1f);
        Assert.Equal(State.IDLE, world.Get<StateMachine>(soldier).state);
    });

    /// <summary>A soldier has to walk around a wall to reach its group on the other side. Some of the slots are near the wall.</summary>
    [Theory]
    [InlineData(36, 30)]
    [InlineData(36, 30, true)]
    [InlineData(16, 45)] // at the wall's end, where a soldier has a free path to its leader before it has one to its slot
    public void Soldiers_follow_their_group_around_a_wall(int count, float x, bool isBuilding = false) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        world.System<FallbackSystem>().Enabled = false; // would hide all units here, and hidden units walk through walls
        TeamTests.BuildWall(world);
        (Entity leader, Entity[] soldiers) = RaiseSquare(count, new Vector3(x, 0, 22));
        // This soldier starts at z = 33, across the wall from its group, which marches from z = 22
        // to 27. It is the one that has to find a way around.
        world.Get<LocalTransform>(soldiers[0]).Position = new Vector3(30, 0, 33);
        Framework.Get<UnitGroupSystem>().March(leader, 2, new Vector3(x, 0, 27), navigate: true);
        for (int i = 0; i < 250; i++)
        {
            // Every fifth of the 250 frames adds an obstacle, so the navigation data changes 50
            // times during the walk. The soldier must get to its group in spite of that.
            if (isBuilding && i % 5 == 0) Framework.Nav.CreateObstacle(new Vector2(60, 60), Vector2.one); // far from all units
            TestEngine.Frame(0.1f);
        }
        // The range surrounds the destination at z = 27 and excludes z = 33, so a soldier that is
        // still behind the wall fails the test.
        Assert.All(soldiers, soldier => Assert.InRange(world.Get<LocalTransform>(soldier).Position.z, 20, 29.5f));
    });

    /// <summary>
    /// If a leader went through a wall, its soldiers walk around the wall. They mustn't block each other at the wall's end.
    /// </summary>
    [Theory]
    [InlineData(36, 1)]
    [InlineData(40, 2)]
    [InlineData(36, 1, 0.15f)] // small soldiers get so close to the wall that their navigation cells are blocked
    public void Soldiers_walk_around_a_wall_their_leader_went_through(float x, float depth, float scale = 0.25f) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        world.System<FallbackSystem>().Enabled = false;
        TeamTests.BuildWall(world, depth);
        (Entity leader, Entity[] soldiers) = RaiseSquare(36, new Vector3(x, 0, 37), scale);
        // Without navigation, the leader goes straight from z = 37 to 21, through the wall. The
        // soldiers can't do the same and have to find their own way.
        Framework.Get<UnitGroupSystem>().March(leader, 10, new Vector3(x, 0, 21), navigate: false);
        for (int i = 0; i < 400; i++) TestEngine.Frame(0.1f);
        Assert.All(soldiers, soldier => Assert.InRange((world.Get<LocalTransform>(soldier).Position - new Vector3(x, 0, 21)).magnitude, 0, 6));
        // Being near the leader isn't enough. A soldier that keeps pushing for a slot it can't get
        // to would pass the check of the distance, but not this one.
        Assert.All(soldiers, soldier => Assert.Equal(State.IDLE, world.Get<StateMachine>(soldier).state));
    });

    /// <summary>The front row's slots are behind the wall. The soldiers of this row have to stop, too, not run on the spot.</summary>
    [Fact]
    public void A_group_stops_next_to_a_wall() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        world.System<FallbackSystem>().Enabled = false;
        TeamTests.BuildWall(world);
        (Entity leader, Entity[] soldiers) = RaiseSquare(36, new Vector3(31, 0, 20));
        Framework.Get<UnitGroupSystem>().March(leader, 4, new Vector3(31, 0, 28.5f), navigate: true);
        for (int i = 0; i < 200; i++) TestEngine.Frame(0.1f);
        // Positions aren't checked, because the front row can't reach its slots. What counts is
        // that these soldiers give up, too.
        Assert.All(soldiers, soldier => Assert.Equal(State.IDLE, world.Get<StateMachine>(soldier).state));
    });

    /// <summary>All soldiers have the same slot position. Those that find no space there have to stop next to the others.</summary>
    [Fact]
    public void Soldiers_without_a_layout_stop_moving() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        world.System<FallbackSystem>().Enabled = false;
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        Entity leader = groups.Create(new Vector3(20, 0, 15), Quaternion.identity);
        var data = new UnitData { animation = Figures.Moving(), scale = 0.25f, maxSpeed = 3 };
        // RaiseSquare isn't used here, because it would spread the slots. Without that step, all
        // 100 soldiers want to stand in the same place.
        Entity[] soldiers = [.. Enumerable.Range(0, 100).Select(_ => SoldierUnit.Create(leader, data, Color.white, invincible: false))];
        groups.March(leader, 10, new Vector3(20, 0, 32), navigate: false);
        for (int i = 0; i < 300; i++) TestEngine.Frame(0.1f);
        Assert.All(soldiers, soldier => Assert.Equal(State.IDLE, world.Get<StateMachine>(soldier).state));
    });

    /// <summary>
    /// Only path searches avoid blocked cells. This group marches without a path search, so its soldiers mustn't walk around the cells.
    /// </summary>
    [Fact]
    public void Soldiers_cross_blocked_ground_with_a_group_that_marches_straight() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        // The obstacle measures 40 across the direction of the march and only 2 along it. A detour
        // would therefore lead far away from x = 30.
        Framework.Nav.CreateObstacle(new Vector2(30, 30), new Vector2(40, 2));
        (Entity leader, Entity[] soldiers) = RaiseSquare(2, new Vector3(30, 0, 28));
        world.Get<LocalTransform>(soldiers[0]).Position = new Vector3(30, 0, 24); // behind the rest of its group
        Framework.Get<UnitGroupSystem>().March(leader, 5, new Vector3(30, 0, 43), navigate: false);
        for (int i = 0; i < 60; i++)
        {
            TestEngine.Frame(0.1f);
            // Checked in each frame, not just at the end, since a soldier that walked around the
            // obstacle would be back near x = 30 by then.
            Assert.All(soldiers, soldier => Assert.InRange(world.Get<LocalTransform>(soldier).Position.x, 28, 32));
        }
        Assert.All(soldiers, soldier => Assert.InRange(world.Get<LocalTransform>(soldier).Position.z, 41, 45));
    });

    /// <summary>
    /// The number of members includes the soldier under test, so 4 means three more at the origin.
    /// Moving up takes a group of more than 3, a place behind the leader, and not too great a
    /// distance from it. If one of these is missing, the soldier attacks from where it stands.
    /// </summary>
    [Theory]
    [InlineData(4, 0, -1, State.ARRIVE_ATTACK_TARGET)] // the soldier is behind its leader, so it moves up to the enemy
    [InlineData(3, 0, -1, State.ATTACK)]
    [InlineData(4, 0, 1, State.ATTACK)]
    [InlineData(4, 0, -2.3f, State.ATTACK)] // the soldier is too far behind its leader to move up to the enemy
    [InlineData(4, 2.6f, 0, State.ARRIVE_LEADER)]
    public void Soldiers_in_the_rear_move_up_and_strays_return(int members, float x, float z, State state) => TestEngine.Run(() =>
    {
        var field = new Field();
        Entity soldier = field.Soldier(field.leader, new Vector3(x, 0, z));
        for (int i = 1; i < members; i++) field.Soldier(field.leader);
        field.AddEnemy(TARGET);
        Assert.Equal(state, field.Decide(soldier));
    });

    [Fact]
    public void Soldiers_with_dead_slots_die_in_any_state() => TestEngine.Run(() =>
    {
        var field = new Field();
        // The order of creation determines the slots: thrown gets slot 0 of the leader's group and
        // gone gets slot 1. The orphan belongs to the other group.
        Entity thrown = field.Soldier(field.leader), gone = field.Soldier(field.leader), orphan = field.Soldier(field.enemy);
        // The group has only the slots 0 and 1, so the index 2 is one past the end. This call must
        // do nothing, and the next one hits the soldier in slot 0.
        SoldierUnit.Knockback(field.leader, 2, new Vector3(4, 10, 2), fly: true);
        SoldierUnit.Knockback(field.leader, 0, new Vector3(4, 10, 2), fly: true);
        // The horizontal velocity is the distance divided by the time of 2: 4 / 2 = 2 and 2 / 2 =
        // 1.
        Assert.Equal((State.KNOCKBACK, new Vector3(2, 9.8f, 1), 2f),
            (field.Decide(thrown), field.world.Get<Knockback>(thrown).vel, field.world.Get<StateMachine>(thrown).time));
        Buffer<UnitGroup.Placement> slots = field.world.Buffer<UnitGroup.Placement>(field.leader);
        slots[0].IsAlive = slots[1].IsAlive = false;
        // Both slots are dead, but this one also asks for immediate removal. Its soldier therefore
        // dies with time 0, while the other one gets 12.
        slots[1].IsImmediateRemove = true;
        field.world.Get<StateMachine>(orphan).Attack(1);
        // A soldier whose leader no longer exists has no slot that could be dead. It must keep the
        // state it has, here ATTACK.
        field.world.Destroy(field.enemy);
        Assert.Equal((State.DIE, 12f), (field.Decide(thrown), field.world.Get<StateMachine>(thrown).time));
        Assert.Equal((State.DIE, 0f, State.ATTACK), (field.Decide(gone), field.world.Get<StateMachine>(gone).time, field.Decide(orphan)));
        // A skill must not bring a dying soldier back.
        Unit.Play(thrown, UnitData.Animation.SKILL);
        Assert.False(Unit.IsAlive(thrown));
    });

    /// <summary>
    /// The limit for other animations lies between 7.9 and 8.1 units from the leader. A skill plays
    /// even at 99.
    /// </summary>
    [Theory]
    [InlineData(UnitData.Animation.SKILL_2_PRECAST, 99, State.ANIMATE)]
    [InlineData(UnitData.Animation.ENTER, 7.9f, State.ANIMATE)]
    [InlineData(UnitData.Animation.ENTER, 8.1f, State.IDLE)]
    public void Only_skills_play_far_from_the_leader(UnitData.Animation animation, float distance, State state) => TestEngine.Run(() =>
    {
        var field = new Field();
        Entity soldier = field.Soldier(field.leader, new Vector3(distance, 0, 0));
        Unit.Play(soldier, animation);
        Assert.Equal(state, field.Decide(soldier));
    });

    [Fact]
    public void Siege_units_die_of_hits_or_of_age() => TestEngine.Run(() =>
    {
        var field = new Field();
        Entity hit = field.Siege(), old = field.Siege(), ageless = field.Siege();
        (field.world.Get<SiegeUnit.Data>(old).aliveTime, field.world.Get<SiegeUnit.Data>(ageless).aliveTime) = (3, 0);
        // The number of hits so far. One hit isn't enough to destroy the unit, so it survives two
        // updates, and the second hit comes before the third.
        field.world.Get<UnderAttack>(hit).time = 1;
        Assert.Equal(State.ARRIVE_PLACEMENT, field.Decide(hit, 1));
        Assert.Equal(State.ARRIVE_PLACEMENT, field.Decide(hit, 1));
        field.world.Get<UnderAttack>(hit).time = 2;
        // The first element runs the third update of one second, which brings the old unit to its
        // age limit of 3. A limit of 0 means that there is none, so the ageless unit lives on.
        Assert.Equal((State.DIE, State.DIE, State.ARRIVE_PLACEMENT),
            (field.Decide(hit, 1), field.world.Get<StateMachine>(old).state, field.world.Get<StateMachine>(ageless).state));
        // Slot 0 belongs to the unit that was hit. The slot stays marked as alive after the unit's
        // death, so IsAlive of a slot doesn't prove that its member lives.
        Assert.True(field.world.Buffer<UnitGroup.Placement>(field.leader)[0] is { IsAlive: true, IsVirtual: true, CanRemoveable: false });
    });

    [Fact]
    public void Siege_units_run_to_their_target_and_shadows_only_aim() => TestEngine.Run(() =>
    {
        var field = new Field();
        Entity siege = field.Siege(), shadow = ShadowUnit.Create(field.leader, null), target = field.AddEnemy(TARGET, VIRTUAL);
        Assert.Equal((State.ARRIVE_ATTACK_TARGET, target), (field.Decide(siege), field.world.Get<Attack>(siege).tar));
        // One unit from the enemy, the siege unit stops and attacks. From the origin, 10 units
        // away, it had to run first.
        field.world.Get<LocalTransform>(siege).Position = new Vector3(0, 0, 9);
        Assert.Equal((State.ATTACK, State.IDLE, target),
            (field.Decide(siege), field.world.Get<StateMachine>(shadow).state, field.world.Get<Attack>(shadow).tar));
        // Without enemies, the siege unit drops its target and goes back, whereas the shadow keeps
        // aiming at the old one.
        field.world.Buffer<UnitGroup.AttackRelationMember>(field.leader).Clear();
        Assert.Equal((State.ARRIVE_PLACEMENT, Entity.Null, target),
            (field.Decide(siege), field.world.Get<Attack>(siege).tar, field.world.Get<Attack>(shadow).tar));
    });
}

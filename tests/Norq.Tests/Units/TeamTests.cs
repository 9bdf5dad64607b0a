/*
 * Tests the fighting of team units on two levels: the decisions of single units, and the behaviour
 * of whole groups over many simulated seconds. Each test runs inside TestEngine.Run and gets a
 * fresh setup from Begin, directly or through Duel. Duel switches off the systems that would act
 * on decisions, so its tests set positions and end states by hand. The group tests build groups
 * with Group or PlayerGroup, give orders, let time pass with Wait or Frame, and then read states,
 * slots and positions.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;
using static Norq.Unit;

namespace Norq.Tests.Units;

/// <summary>Units and groups that fight all enemies of their team.</summary>
public class TeamTests
{
    /// <summary>
    /// Many tests share this object, so a test that destroys or changes its data has to create its
    /// own with DataWithRadius. The speed must be above 0, or creating a unit logs a complaint.
    /// </summary>
    static readonly UnitData s_data = new() { name = "Guard", maxSpeed = 4, maxTurnSpeed = 720 };

    /// <summary>Creates a world with flat terrain and 64 by 64 free navigation cells.</summary>
    internal static World Begin()
    {
        MainRandom.Seed(7); // so that each run has the same battle
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        world.Add<FrameworkStarted>(Framework.DefaultEntity);
        world.Add(world.Create(), new TerrainAltitude());
        // 64 cells of size 1 cover exactly the 64 by 64 area that Init receives. Change these
        // numbers together, and keep marching orders inside them.
        var navs = new TerrainRuntimeData.TerrainNavs { cell = 1, nodes = new(new Vector2Int(64, 64), 1) };
        world.System<NavigationSystem>().Init(new Vector2(64, 64), navs);
        return world;
    }

    /// <summary>
    /// Two units that are in the same group, but in different teams. They only make decisions: the systems that carry out decisions are
    /// disabled.
    /// </summary>
    sealed class Duel
    {
        public readonly World world = Begin();
        public readonly Entity leader, own, enemy;

        public Duel(Vector3 position, ArcadeTeam team = ArcadeTeam.ENEMY)
        {
            world.System<UnitGroupSystemGroup>().Enabled = false;
            world.System<StateMachineSystem>().Enabled = false;
            world.System<SteeringBehaviourSystemGroup>().Enabled = false;
            leader = world.System<UnitGroupSystem>().Create(default, Quaternion.identity);
            // The order matters: own takes slot 0 of the group and enemy slot 1, and tests address
            // the slots by these numbers.
            own = Join(ArcadeTeam.PLAYER, default);
            enemy = Join(team, position);
        }

        public Entity Join(ArcadeTeam team, Vector3 position)
        {
            Entity unit = PveBattleUnit.Create(leader, team, s_data, Color.white);
            world.Get<LocalTransform>(unit).Position = position;
            return unit;
        }

        /// <summary>
        /// Returns a reference into the world, so tests can assign to a component or call methods
        /// that change it.
        /// </summary>
        public ref T Get<T>() where T : unmanaged, IComponent => ref world.Get<T>(own);

        public (State, Entity) Decide()
        {
            // One frame is enough for a decision. Since nothing carries it out, the state then
            // stays as it is until the next decision or until the test changes it.
            TestEngine.Frame();
            return (Get<StateMachine>().state, Get<Unit.Attack>().tar);
        }
    }

    /// <summary>
    /// By default, units attack within 2 and search within 6. At x = 1 and height 5.8 the distance
    /// is about 5.89, so the enemy is found, and the flat distance of 1 allows an attack. At height
    /// 6 the distance is about 6.08, so no enemy is found.
    /// </summary>
    [Theory]
    [InlineData(1.9f, 0, ArcadeTeam.ENEMY, State.ATTACK)]
    [InlineData(5.9f, 0, ArcadeTeam.ENEMY, State.ARRIVE_ATTACK_TARGET)]
    [InlineData(6.1f, 0, ArcadeTeam.ENEMY, State.ARRIVE_TARGET)]
    [InlineData(1, 5.8f, ArcadeTeam.ENEMY, State.ATTACK)] // attack ranges ignore the height
    [InlineData(1, 6, ArcadeTeam.ENEMY, State.ARRIVE_TARGET)] // searches for targets consider the height
    [InlineData(1, 0, ArcadeTeam.ALLY, State.ARRIVE_TARGET)]
    [InlineData(1, 0, ArcadeTeam.NEUTRAL, State.ARRIVE_TARGET)]
    public void Team_units_find_enemies_in_range(float x, float height, ArcadeTeam team, State state) => TestEngine.Run(() =>
    {
        var duel = new Duel(new Vector3(x, height, 0), team);
        Assert.Equal((state, state == State.ARRIVE_TARGET ? Entity.Null : duel.enemy), duel.Decide());
    });

    [Fact]
    public void Team_units_attack_the_nearest_of_many_enemies() => TestEngine.Run(() =>
    {
        const float REACH = 4;
        // All other units have coordinates below 16, so the enemy at 99 is out of reach for them.
        var duel = new Duel(new Vector3(0, 0, 99));
        var random = new Random(7);
        // The units' coordinates are small whole numbers, so that many units are equally near. Some are dead, and some have an invalid
        // position.
        (Entity id, Vector3 position, ArcadeTeam team, bool isDead)[] all = [.. Enumerable.Range(0, 250).Select(i =>
        {
            // The five units with NaN are alive, because their numbers end in 1 and only multiples
            // of 5 die. Comparisons with NaN are false, so they are expected neither to find a
            // target nor to become one.
            Vector3 position = i % 50 == 1 ? new Vector3(float.NaN, 0, 0) : new Vector3(random.Next(16), random.Next(3), random.Next(16));
            return (duel.Join((ArcadeTeam)(i % 4), position), position, (ArcadeTeam)(i % 4), i % 5 == 0);
        })];
        foreach (var unit in all)
        {
            // With an attack range of 0, units search only as far as REACH, not the 6 of the
            // default range.
            PveBattleUnit.InitAttackData(unit.id, 0, 1);
            if (unit.isDead) PveBattleUnit.Die(unit.id);
        }
        TestEngine.Frame();
        foreach (var unit in all.Where(static unit => !unit.isDead))
        {
            float Away((Entity id, Vector3 position, ArcadeTeam team, bool isDead) other) => (other.position - unit.position).sqrMagnitude;
            var enemies = all.Where(other => !other.isDead && ArcadeActor.IsEnemy(unit.team, other.team) && Away(other) <= REACH * REACH);
            // OrderBy is stable, so among equally near enemies the one that was created first is
            // expected. The search in the game has to break ties in the same way. Without an enemy
            // in reach, the default tuple gives the null entity.
            Assert.Equal(enemies.OrderBy(Away).FirstOrDefault().id, duel.world.Get<Unit.Attack>(unit.id).tar);
        }
    });

    [Fact]
    public void Team_units_keep_their_attack_interval_and_follow_orders() => TestEngine.Run(() =>
    {
        var duel = new Duel(new Vector3(1, 0, 0));
        // Sets a range of 1.5 and an interval of 3. The first attack starts with a time of 0, and
        // the one that follows it carries the interval as its time.
        PveBattleUnit.InitAttackData(duel.own, 1.5f, 3);
        duel.Decide();
        Assert.Equal(0, duel.Get<StateMachine>().time);
        // Stands in for the end of the attack, which the disabled state machine would otherwise
        // bring about.
        duel.Get<StateMachine>().Idle();
        duel.Decide();
        Assert.Equal((State.ATTACK, 3f), (duel.Get<StateMachine>().state, duel.Get<StateMachine>().time));
        // A unit keeps its target while the target is in reach, even if a new enemy is nearer.
        Entity near = duel.Join(ArcadeTeam.ENEMY, new Vector3(0.5f, 0, 0));
        Assert.Equal((State.ATTACK, duel.enemy), duel.Decide());
        PveBattleUnit.Die(duel.enemy);
        Assert.Equal((State.ATTACK, near), duel.Decide());
        Assert.False(duel.world.Buffer<UnitGroup.Placement>(duel.leader)[1].IsAlive);

        // For an ordered skill, the unit first walks into range.
        Entity far = duel.Join(ArcadeTeam.ENEMY, new Vector3(0, 0, 20));
        // The skill has a range of 4 of its own, which replaces the attack range of 1.5 for this
        // order.
        PveBattleUnit.Animate(duel.own, far, UnitData.Animation.SKILL_2, 4);
        Assert.Equal((State.ARRIVE_ATTACK_TARGET, far), duel.Decide());
        // The test has to move the unit itself. 20 - 16.5 = 3.5 is within the skill's range of 4.
        duel.Get<LocalTransform>().Position = new Vector3(0, 0, 16.5f);
        Assert.Equal((State.ANIMATE, far), duel.Decide());
        Assert.Equal(UnitData.Animation.SKILL_2, duel.Get<Unit.Animator>().animation);
        // The order is used up as soon as the skill starts, so that the skill isn't started again.
        // The animation nevertheless continues in the next decision.
        Assert.Equal(Entity.Null, duel.Get<PveBattleUnit>().ActionTarget);
        Assert.Equal(State.ANIMATE, duel.Decide().Item1);

        PveBattleUnit.Animate(duel.own, far, UnitData.Animation.SKILL, 4);
        // A stun cancels an order that hasn't started yet, instead of postponing it.
        PveBattleUnit.Stun(duel.own, true);
        Assert.Equal((State.IDLE, Entity.Null), (duel.Decide().Item1, duel.Get<PveBattleUnit>().ActionTarget));
        PveBattleUnit.Stun(duel.own, false);
        // Without the order, the unit goes back to normal fighting. The far enemy is 3.5 away,
        // which is beyond the attack range but near enough to be found.
        Assert.Equal(State.ARRIVE_ATTACK_TARGET, duel.Decide().Item1);

        // While its group marches, the unit only fights enemies if the group's state is ATTACK.
        duel.world.Get<UnitGroup.March>(duel.leader) = new UnitGroup.March { duration = 9, waypoint = 1 };
        Assert.Equal(State.ARRIVE_TARGET, duel.Decide().Item1);
        duel.world.Get<UnitGroup.StateMachine>(duel.leader).state = UnitGroup.State.ATTACK;
        Assert.Equal(State.ARRIVE_ATTACK_TARGET, duel.Decide().Item1);

        // A knockback that lasts no time is ignored and leaves the state alone.
        PveBattleUnit.Knockback(duel.own, 0, Vector3.one, true);
        Assert.Equal(State.ARRIVE_ATTACK_TARGET, duel.Get<StateMachine>().state);
        PveBattleUnit.Knockback(duel.own, 2, new Vector3(4, 0, 2), true);
        // The way is divided by the duration: 4 / 2 = 2 and 2 / 2 = 1. The upward speed fits a
        // fall at 9.8 that ends after 2 seconds, since 9.8 * 2 / 2 = 9.8.
        Assert.Equal((State.KNOCKBACK, new Vector3(2, 9.8f, 1)), (duel.Get<StateMachine>().state, duel.Get<Unit.Knockback>().vel));
        // A unit whose slot is marked as dead dies even while it is stunned. If it is in the air, it lands first.
        duel.world.Buffer<UnitGroup.Placement>(duel.leader)[0].IsAlive = false;
        PveBattleUnit.Stun(duel.own, true);
        Assert.Equal(State.KNOCKBACK, duel.Decide().Item1);
        // Ends the knockback in place of a landing, so the death that was put off can now happen.
        duel.Get<StateMachine>().Idle();
        Assert.Equal(State.DIE, duel.Decide().Item1);
        // Negative and NaN values are stored as 0, so that later comparisons with them still work.
        PveBattleUnit.InitAttackData(duel.own, -1, float.NaN);
        Assert.Equal((0f, 0f), (duel.Get<PveBattleUnit>().AttackRange, duel.Get<PveBattleUnit>().AttackInterval));
        PveBattleUnit.Remove(duel.own);
        // Removing a unit twice, or stunning it after that, must not throw: callers may hold on to
        // entities that are already gone.
        PveBattleUnit.Remove(duel.own);
        PveBattleUnit.Stun(duel.own, true);
    });

    [Fact]
    public void A_unit_attacks_enemies_again_after_a_skill_on_an_ally() => TestEngine.Run(() =>
    {
        var duel = new Duel(new Vector3(1.5f, 0, 0));
        Entity friend = duel.Join(ArcadeTeam.ALLY, new Vector3(1, 0, 0));
        // The friend is 1 away and the skill reaches 4, so it starts at once. Afterwards the unit
        // must pick the enemy at 1.5 again, although its last target is nearer.
        PveBattleUnit.Animate(duel.own, friend, UnitData.Animation.SKILL, 4);
        Assert.Equal((State.ANIMATE, friend), duel.Decide());
        duel.Get<StateMachine>().Idle();
        Assert.Equal((State.ATTACK, duel.enemy), duel.Decide());
    });

    /// <summary>
    /// A unit has to leave its group for a distant ally, and the other members mustn't block it. Each group tests a different slot.
    /// </summary>
    [Fact]
    public void A_unit_with_an_ordered_skill_gets_out_of_its_group() => TestEngine.Run(() =>
    {
        const int GROUP_SIZE = 7;
        World world = Begin();
        var data = new UnitData { animation = Figures.Moving(("Idle", 30)), scale = 0.25f, maxSpeed = 3, maxTurnSpeed = 540 };
        Entity[] CreateGroup(float x, int number, int count)
        {
            PveBattleUnitGroup group = new SceneObject("Company").AddComponent<PveBattleUnitGroup>();
            // Seven groups, 9 apart, occupy z from 4 to 58 and so just fit on the map.
            group.transform.position = new Vector3(x, 0, 4 + 9 * number);
            group.Create(ArcadeTeam.PLAYER);
            Entity[] units = group.CreateUnits(count, data);
            group.UpdatePlacements();
            return units;
        }
        (Entity healer, Entity friend)[] sent = [.. Enumerable.Range(0, GROUP_SIZE)
            .Select(i => (CreateGroup(20, i, GROUP_SIZE)[i], CreateGroup(34, i, 1)[0]))];
        for (int i = 0; i < 40; i++) TestEngine.Frame(0.05f);
        foreach ((Entity healer, Entity friend) in sent) PveBattleUnit.Animate(healer, friend, UnitData.Animation.SKILL, 4);
        // The groups are 14 apart and the skill reaches 4, so about 10 have to be walked. In 100 *
        // 0.05 = 5 seconds at speed 3 a unit can walk 15, which leaves little time for being
        // blocked.
        for (int i = 0; i < 100; i++) TestEngine.Frame(0.05f);
        // An empty ActionTarget shows that the unit got into range and began its skill.
        Assert.All(sent, one => Assert.Equal(Entity.Null, world.Get<PveBattleUnit>(one.healer).ActionTarget));
    });

    [Fact]
    public void Team_units_without_data_or_speed_are_reported() => TestEngine.Run(() =>
    {
        World world = Begin();
        Entity leader = world.System<UnitGroupSystem>().Create(default, Quaternion.identity);
        using var log = new LogLines();
        Assert.Equal(Entity.Null, PveBattleUnit.Create(leader, ArcadeTeam.PLAYER, null, Color.white));
        var slow = new UnitData { name = "Statue" };
        PveBattleUnit.Create(leader, ArcadeTeam.PLAYER, slow, Color.white);
        PveBattleUnit.Create(leader, ArcadeTeam.PLAYER, slow, Color.white);
        // Two units share the slow data, but only one message is expected: the complaint comes
        // once per data object, not once per unit. The query cuts off the prefix that ends with a
        // bracket and a space.
        Assert.Equal(["PveBattleUnit.Create requires unitData.", "Statue can't walk: its maxSpeed is 0."],
            log.Select(static line => line[(line.IndexOf(']') + 2)..]));
    });

    /// <summary>
    /// Create must come before CreateUnits, because units join the group that it makes. Callers
    /// that pass 0 units add their own afterwards.
    /// </summary>
    static PveBattleUnitGroup Group(ArcadeTeam team, Vector3 position, int units = 4, float reach = 2)
    {
        PveBattleUnitGroup group = new SceneObject(team.ToString()).AddComponent<PveBattleUnitGroup>();
        group.transform.position = position;
        group.Create(team);
        group.CreateUnits(units, s_data, attackRange: reach);
        group.UpdatePlacements(true);
        return group;
    }

    static void Wait(float seconds)
    {
        // Always runs whole steps of 0.1, so other times are rounded up: 0.25 takes three frames.
        for (float time = 0; time < seconds; time += 0.1f) TestEngine.Frame(0.1f);
    }

    /// <summary>Units that a player has arranged one by one mustn't run back to where they were created.</summary>
    [Fact]
    public void Units_that_a_script_moves_stay_there() => TestEngine.Run(() =>
    {
        World world = Begin();
        Entity[] units = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 0).CreateUnits(3, s_data);
        Wait(1.5f); // until the new units have stopped moving
        for (int i = 0; i < 3; i++) Unit.SetPositionAndRotation(units[i], new Vector3(20 + 4 * i, 0, 20), Quaternion.identity);
        Wait(1);
        // The comparison is exact, so not even a small drift back towards the old places is
        // accepted.
        Assert.Equal([20, 24, 28], units.Select(unit => world.Get<LocalTransform>(unit).Position.x));
    });

    [Fact]
    public void Groups_march_patrol_and_follow() => TestEngine.Run(() =>
    {
        World world = Begin();
        PveBattleUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(10, 0, 10));
        // The distances for searching and chasing are three times the attack range: 2 * 3 = 6.
        Assert.Equal((2f, 6f, 6f), (own.data.attackRadius, own.data.searchDistance, own.data.chaseDistance));
        // The second argument delays the start. After 1.5 of these 2 seconds the state is already
        // MARCH, but the group has hardly moved.
        own.March(new Vector3(20, 0, 10), 2);
        Wait(1.5f);
        Assert.Equal((PveBattleUnitGroup.State.MARCH, true), (own.state, own.position.x < 10.5f));
        Wait(9);
        Assert.True(own.IsIdle() && own.position.x > 18, $"the group is in state {own.state} at {own.position}");

        // A group on patrol marches from point to point. It interrupts this to fight an enemy nearby, and then continues.
        own.Patrol([new(20, 0, 20), new(30, 0, 20)]);
        Wait(3);
        Assert.Equal((PveBattleUnitGroup.State.PATROL, PveBattleUnitGroup.ActionState.MARCH), (own.state, own.action.state));
        // The enemy appears 5 away, inside the search distance of 6, so a single frame has to be
        // enough to interrupt the patrol.
        PveBattleUnitGroup enemy = Group(ArcadeTeam.ENEMY, own.position + new Vector3(0, 0, 5), units: 1);
        enemy.Hold();
        TestEngine.Frame();
        Assert.Equal((PveBattleUnitGroup.State.PATROL, PveBattleUnitGroup.ActionState.ATTACK), (own.state, own.action.state));
        Wait(3);
        Assert.True(Framework.Get<UnitGroupSystem>().IsInBattle(own.handle));
        // The fight ends when the last enemy dies, although its body still exists.
        PveBattleUnit.Die(world.Buffer<UnitGroup.Placement>(enemy.handle)[0].member);
        Wait(0.3f);
        Assert.Equal((PveBattleUnitGroup.State.PATROL, PveBattleUnitGroup.ActionState.MARCH), (own.state, own.action.state));

        // A patrol without points is refused before anything changes, so the earlier patrol goes
        // on.
        Assert.Throws<IndexOutOfRangeException>(() => own.Patrol([]));
        Assert.Equal(PveBattleUnitGroup.State.PATROL, own.state);

        PveBattleUnitGroup friend = Group(ArcadeTeam.ALLY, new Vector3(50, 0, 50));
        friend.Follow(own.handle);
        // Both groups are compared by their distance only, since the follower stops near its
        // leader and not on top of it.
        float before = (friend.position - own.position).magnitude;
        own.Idle();
        Wait(5);
        Assert.True((friend.position - own.position).magnitude < before - 4 && own.IsIdle());
        // When the followed group disappears, the follower has to become idle instead of keeping a
        // dead target.
        Object.Destroy(own.sceneObject);
        Wait(0.3f);
        Assert.True(friend.IsIdle());
    });

    [Fact]
    public void An_attack_ends_when_the_last_enemy_is_removed() => TestEngine.Run(() =>
    {
        World world = Begin();
        PveBattleUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(10, 0, 30)), enemy = Group(ArcadeTeam.ENEMY, new Vector3(25, 0, 30));
        enemy.Hold();
        own.AttackMarch(new Vector3(50, 0, 30));
        Wait(5);
        Assert.Equal(PveBattleUnitGroup.ActionState.ATTACK, own.action.state);
        // Works on a copy of the slots, so that the loop doesn't depend on what Remove does to the
        // buffer.
        foreach (UnitGroup.Placement slot in world.Buffer<UnitGroup.Placement>(enemy.handle).AsSpan().ToArray())
            PveBattleUnit.Remove(slot.member);
        // No new order is given: the group has to resume its march to x = 50 by itself once there
        // is nobody left to fight.
        Wait(15);
        Assert.InRange(own.position.x, 49, 51);
    });

    /// <summary>The groups mustn't march into each other or past each other first.</summary>
    [Fact]
    public void Large_groups_with_short_range_attack_before_they_touch() => TestEngine.Run(() =>
    {
        Begin();
        // The centres are 6 apart and the range is only 1. One frame later the groups must be
        // fighting, so the space that 24 units occupy has to count, not just the distance between
        // centres.
        PveBattleUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 0),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(26, 0, 20), 0);
        foreach (PveBattleUnitGroup group in new[] { own, enemy })
        {
            group.CreateUnits(24, DataWithRadius(0.5f), attackRange: 1);
            group.UpdatePlacements(true);
        }
        TestEngine.Frame();
        Assert.Equal(PveBattleUnitGroup.ActionState.ATTACK, own.action.state);
    });

    /// <summary>The group must attack even if only the two units that are farthest from the enemy are left.</summary>
    [Fact]
    public void The_last_units_of_a_wide_group_attack_an_enemy_between_them() => TestEngine.Run(() =>
    {
        World world = Begin();
        PveBattleUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 0),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 20.3f), 0);
        Entity[] units = own.CreateUnits(12, DataWithRadius(0.5f), scale: 5, attackRange: 1);
        enemy.CreateUnit(DataWithRadius(0.5f), attackRange: 1);
        own.UpdatePlacements(true);
        enemy.UpdatePlacements(true);
        own.Hold();
        enemy.Hold();
        Wait(0.1f);
        // Sorted from near to far, all but the last two die. At scale 5 these two stand far from
        // the centre, where the enemy is.
        foreach (Entity unit in units.OrderBy(unit => (world.Get<LocalTransform>(unit).Position - enemy.position).magnitude).SkipLast(2))
            PveBattleUnit.Die(unit);
        Wait(1);
        int hits = 0;
        // Listens only from here on, so hits from the time before the others died don't count.
        Framework.Get<UnitGroupSystem>().onAttackEffect!.AddListener(_ => hits++);
        Wait(9);
        Assert.True(hits > 0);
    });

    /// <summary>The group must not chase enemies that have attacked it and left.</summary>
    [Fact]
    public void A_holding_group_does_not_chase_enemies_that_leave() => TestEngine.Run(() =>
    {
        Begin();
        PveBattleUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(10, 0, 10)), enemy = Group(ArcadeTeam.ENEMY, new Vector3(10, 0, 16));
        own.Hold();
        enemy.Attack(own.handle);
        Wait(4);
        enemy.March(new Vector3(50, 0, 50));
        Wait(12);
        // The enemy has had 4 seconds to attack and 12 to leave. A holding group may shift a
        // little in the fight, but by no more than 3.
        Assert.InRange((own.position - new Vector3(10, 0, 10)).magnitude, 0, 3);
    });

    /// <summary>The units must not chase passing enemies to the other end of the map, one by one.</summary>
    [Fact]
    public void Idle_units_do_not_chase_passing_enemies() => TestEngine.Run(() =>
    {
        World world = Begin();
        PveBattleUnitGroup own = PlayerGroup(new Vector3(32, 0, 14), 20, DataWithRadius(0.4f)),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(39, 0, 2), 0);
        enemy.CreateUnits(12, DataWithRadius(0.4f));
        enemy.UpdatePlacements(true);
        // The way is 58 long, which takes a little over 19 seconds at speed 3. The enemy thus
        // walks past the whole group, at a distance of 7, during the wait.
        enemy.March(new Vector3(39, 0, 60));
        Wait(20);
        Assert.All(PositionsOf(world, own), static position => Assert.InRange(position.z, 8, 30));
    });

    /// <summary>
    /// The remaining units have a short range, so they mustn't stop at bow range from their enemies. A group that follows another one stays
    /// with it instead.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_group_moves_closer_to_its_enemies_when_its_archers_are_dead(bool isEscort) => TestEngine.Run(() =>
    {
        World world = Begin();
        PveBattleUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20)), enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 32));
        PveBattleUnitGroup friend = Group(ArcadeTeam.PLAYER, own.position);
        enemy.Hold();
        friend.Hold();
        // The only archer dies at once, before any frame. Its range of 12 would just reach the
        // enemy, so the group must go by its living members, whose range is 2.
        PveBattleUnit.Die(own.CreateUnit(s_data, attackRange: 12));
        if (isEscort) own.Follow(friend.handle);
        int hits = 0;
        Framework.Get<UnitGroupSystem>().onAttackEffect!.AddListener(_ => hits++);
        HashSet<Entity> marches = [];
        for (int i = 0; i < 200; i++)
        {
            TestEngine.Frame(0.1f);
            // Collects the different values of LastOrder. If the group kept renewing its march,
            // the set would grow beyond one entry.
            marches.Add(world.Get<LastOrder>(own.handle).value);
        }
        Assert.Equal((!isEscort, 1), (hits > 0, marches.Count));
    });

    /// <summary>The archers mustn't walk in among their enemies.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Archers_that_cannot_shoot_stay_where_they_are(bool isStunned) => TestEngine.Run(() =>
    {
        Begin();
        PveBattleUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 0);
        Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 32)).Hold();
        Entity archer = own.CreateUnit(s_data, attackRange: 12);
        own.UpdatePlacements(true);
        Wait(3);
        // Covers two reasons for not shooting: the unit itself is stunned, or its whole group is
        // waiting. In both cases the enemy is exactly at the range of 12, so there is no need to
        // go closer.
        if (isStunned) PveBattleUnit.Stun(archer, true);
        else Framework.Get<UnitGroupSystem>().SequenceWaitSeconds(own.handle, 5);
        Wait(5);
        PveBattleUnit.Stun(archer, false);
        Wait(4);
        Assert.InRange(own.position.z, 19, 21);
    });

    /// <summary>
    /// The fourth component of the bounds is the radius of the unmodified figure, which the unit's
    /// scale then multiplies. Each call creates a new object, so a test may destroy its own.
    /// </summary>
    static UnitData DataWithRadius(float radius) =>
        new() { name = "Man", maxSpeed = 3, maxTurnSpeed = 720, animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, radius) } };

    static PveBattleUnitGroup PlayerGroup(Vector3 position, int count, UnitData kind, float scale = 1)
    {
        PveBattleUnitGroup group = Group(ArcadeTeam.PLAYER, position, 0);
        group.CreateUnits(count, kind, 0, scale);
        // Group has already laid out the formation while it was empty, so this has to be repeated
        // for the new units.
        group.UpdatePlacements(true);
        return group;
    }

    /// <summary>A giant has to find its enemies, and to attack the last ones when the first are dead.</summary>
    [Theory]
    [InlineData(12)]
    [InlineData(20)]
    public void A_giant_kills_a_whole_group(float scale) => TestEngine.Run(() =>
    {
        Begin();
        PveBattleUnitGroup group = PlayerGroup(new Vector3(30, 0, 30), 12, DataWithRadius(0.5f)),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(30, 0, 10), 0);
        // The radius is 0.5 * 12 = 6 or 0.5 * 20 = 10, much more than the attack range of 1.
        // Distances between centres alone would never let the giant strike.
        Entity giant = enemy.CreateUnit(DataWithRadius(0.5f), scale: scale, attackRange: 1, attackInterval: 1);
        enemy.UpdatePlacements(true);
        group.Hold();
        enemy.Attack(group.handle);
        Framework.Get<UnitGroupSystem>().onAttackEffect!.AddListener(hit =>
        {
            // Every hit kills at once, which keeps the test short. The giant is exempt, because
            // the group strikes back.
            if (hit.receiver != giant) PveBattleUnit.Die(hit.receiver);
        });
        Wait(60);
        // The group itself disappears with its last member, so its handle no longer leads to
        // anything.
        Assert.False(PveBattleUnitGroup.TryGet(group.handle, out _));
    });

    /// <summary>
    /// The members are read at the call, but their positions only when the result is enumerated. To
    /// compare two moments, store the first result in an array.
    /// </summary>
    static IEnumerable<Vector3> PositionsOf(World world, PveBattleUnitGroup group) =>
        world.Buffer<UnitGroup.Placement>(group.handle).AsSpan().ToArray().Select(slot => world.Get<LocalTransform>(slot.member).Position);

    [Theory]
    [InlineData(1, 108, 1, false)]
    [InlineData(3, 36, 1, false)] // three groups that are sent to the same position
    [InlineData(3, 36, 3, false)] // units that are scaled up
    [InlineData(3, 36, 1, true)] // units whose data was destroyed
    public void Large_groups_arrive_and_stop(int groupCount, int count, float scale, bool isKindGone) => TestEngine.Run(() =>
    {
        World world = Begin();
        // Dividing by the scale keeps the final radius at 0.5, so the same limits hold for scaled
        // units.
        UnitData kind = DataWithRadius(0.5f / scale);
        PveBattleUnitGroup[] all = [.. Enumerable.Range(0, groupCount).Select(i =>
            PlayerGroup(new Vector3(10, 0, 10 + 15 * i), count, kind, scale))];
        foreach (PveBattleUnitGroup group in all) group.March(new Vector3(40, 0, 30));
        Wait(50);
        // The data disappears only after the groups have had 50 seconds to arrive. From then on,
        // the units must keep still without it.
        if (isKindGone) Object.DestroyNow(kind);
        Wait(20);
        Vector3[] before = [.. all.SelectMany(group => PositionsOf(world, group))];
        Wait(1);
        // Both sequences have the same order, so each unit is compared with itself one second
        // earlier. The average allows for a few units that are still being pushed.
        Assert.InRange(
            all.SelectMany(group => PositionsOf(world, group)).Zip(before, static (now, then) => (now - then).magnitude).Average(), 0, 0.1f);
        foreach (PveBattleUnitGroup group in all)
        {
            float farthest = PositionsOf(world, group).Max(position => (position - group.position).xz().magnitude);
            // A single group has to stand within its own radius, plus a quarter. Three groups with
            // one destination push each other aside, so they get more room.
            Assert.InRange(farthest / group.data.radius, 0, groupCount == 1 ? 1.25f : 4);
        }
    });

    /// <summary>Several groups are sent to neighbouring positions, again and again. Hardly any unit may lose its group.</summary>
    [Fact]
    public void Units_return_to_their_group_through_other_groups() => TestEngine.Run(() =>
    {
        World world = Begin();
        var random = new Random(3);
        UnitData kind = DataWithRadius(0.5f);
        int[] strengths = [24, 24, 16, 12];
        PveBattleUnitGroup[] all = [.. strengths.Select((count, i) => PlayerGroup(new Vector3(10 + 9 * i, 0, 10), count, kind))];
        int astray = 0;
        for (int round = 0; round < 12; round++)
        {
            var center = new Vector3(random.Next(12, 52), 0, random.Next(12, 52));
            float turn = random.NextSingle() * 6;
            for (int i = 0; i < all.Length; i++)
                all[i].AttackMarch(center + Quaternion.Euler(0, 90 * i + turn, 0) * new Vector3(0, 0, 6.4f));
            Wait(35);
            astray += all.Sum(group =>
                PositionsOf(world, group).Count(position => (position - group.position).xz().magnitude > group.data.radius + 3));
        }
        // 76 units are checked in each of 12 rounds, so at most 4 of 912 checks may find a unit
        // too far away.
        Assert.InRange(astray, 0, 4);
    });

    /// <summary>Builds a wall along x, 30 long and centred at (30, 30).</summary>
    /// <param name="depth">Depth of the area that path searches avoid. The wall itself is 1 deep.</param>
    internal static void BuildWall(World world, float depth = 2)
    {
        // By default, path searches avoid z from 29 to 31, while the wall reaches only from 29.5
        // to 30.5. The margin lets units pass the wall without scraping along it.
        world.System<NavigationSystem>().CreateObstacle(new Vector2(30, 30), new Vector2(30, depth));
        var wall = new SceneObject("wall");
        // The object stays inactive until it has its place and its corners, so the obstacle is
        // complete when it becomes active.
        wall.SetActive(false);
        wall.transform.position = new Vector3(30, 0, 30);
        wall.AddComponent<SteeringObstacleBehaviour>().corners = [new(15, 0.5f), new(-15, 0.5f), new(-15, -0.5f), new(15, -0.5f)];
        wall.SetActive(true);
    }

    /// <summary>A wall separates three units from their group, so they have to walk around it.</summary>
    [Theory]
    [InlineData(30, 24, 33)]
    [InlineData(30, 27, 32)]
    [InlineData(44, 27, 32)]
    public void Units_return_to_their_group_around_a_wall(float x, float leaderZ, float unitsZ) => TestEngine.Run(() =>
    {
        World world = Begin();
        BuildWall(world);
        PveBattleUnitGroup group = PlayerGroup(new Vector3(x, 0, leaderZ), 16, DataWithRadius(0.5f));
        Wait(1);
        Buffer<UnitGroup.Placement> slots = world.Buffer<UnitGroup.Placement>(group.handle);
        // Puts three units on the far side, 2 apart, while their leader stays where it is.
        for (int i = 0; i < 3; i++) world.Get<LocalTransform>(slots[i].member).Position = new Vector3(x - 2 + 2 * i, 0, unitsZ);
        for (int i = 0; i < 250; i++)
        {
            TestEngine.Frame(0.1f);
            // Checked in each frame, since a unit that walks through the wall would be on the
            // right side again at the end. Units may overlap the wall slightly: 0.8 is less than
            // half its depth plus their radius, 0.5 + 0.5.
            Assert.DoesNotContain(PositionsOf(world, group),
                static position => MathF.Abs(position.x - 30) < 15 && MathF.Abs(position.z - 30) < 0.8f);
        }
        Assert.All(PositionsOf(world, group), position =>
            Assert.InRange((position - group.position).xz().magnitude, 0, group.data.radius + 1.5f));
    });

    [Theory]
    [InlineData("AttackMarch", false)]
    [InlineData("AttackMarch", true)]
    [InlineData("Attack", true)]
    [InlineData("Follow", true)]
    [InlineData("Follow", false)]
    public void Groups_march_once_and_wait_next_to_a_blocked_destination(string order, bool isBlocked) => TestEngine.Run(() =>
    {
        World world = Begin();
        PveBattleUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 10), 24);
        PveBattleUnitGroup other = Group(order == "Attack" ? ArcadeTeam.ENEMY : ArcadeTeam.PLAYER, new Vector3(20, 0, 40));
        (other.data.searchDistance, other.data.radius) = (0, 0); // so that it finds no enemies, and counts as a single point
        var navigation = world.System<NavigationSystem>();
        // The blocked area is too wide for units of both groups to meet.
        var block = isBlocked ? navigation.CreateObstacle(new Vector2(20, 40), new Vector2(20, 20)) : default;
        if (order == "AttackMarch") own.AttackMarch(other.position);
        else if (order == "Attack") own.Attack(other.handle);
        else own.Follow(other.handle);
        HashSet<Entity> marches = [];
        for (int i = 0; i < 200; i++)
        {
            TestEngine.Frame(0.1f);
            marches.Add(world.Get<LastOrder>(own.handle).value);
        }
        // A free way needs one march. A blocked one may add a single further order, after which
        // the group has to wait instead of trying again in each frame.
        Assert.Equal((isBlocked ? 2 : 1, false), (marches.Count, UnitGroup.IsState(world, own.handle, UnitGroup.State.MARCH)));
        // The blocked square reaches 10 from its centre in each direction, so the group should
        // wait near its edge.
        Assert.InRange((own.position - other.position).magnitude, isBlocked ? 8 : 0, isBlocked ? 17 : 1);
        navigation.RemoveObstacle(block);
        // No order is repeated: when the way is free, the group has to notice this and go on by
        // itself. Followers and attackers may stop at a distance, so they get a wider limit.
        Wait(10);
        Assert.InRange((own.position - other.position).magnitude, 0, order == "AttackMarch" ? 1 : 8);
    });

    /// <summary>The search has to consider that groups were created, moved or destroyed since the previous search.</summary>
    [Fact]
    public void Groups_find_the_currently_nearest_enemy_group() => TestEngine.Run(() =>
    {
        Begin();
        var random = new Random(7);
        List<PveBattleUnitGroup> all = [];
        Vector3 Somewhere() => new(random.Next(20), random.Next(5), random.Next(20));
        for (int i = 0; i < 400; i++)
        {
            int chosen = random.Next(Math.Max(all.Count, 1));
            // The first 60 steps only add groups. After that, every ten steps add one, remove one
            // and move eight, so their number stays near 60.
            if (i < 60 || i % 10 == 0) all.Add(Group((ArcadeTeam)(i % 4), Somewhere(), units: 1));
            else if (i % 10 == 1)
            {
                Object.DestroyNow(all[chosen].sceneObject);
                all.RemoveAt(chosen);
            }
            else all[chosen].transform.position = Somewhere();
            Vector2 here = Somewhere().xz();
            float Away(PveBattleUnitGroup group) => (group.position.xz() - here).magnitude;
            // The appended 6 is the search distance. It is the minimum if no enemy is nearer, and
            // keeps Min from failing on an empty sequence.
            float nearest = all.Where(static group => ArcadeActor.IsEnemy(ArcadeTeam.ENEMY, group.data.team)).Select(Away).Append(6).Min();
            bool isFound = PveBattleUnitGroup.TryGetNearestEnemy(ArcadeTeam.ENEMY, here, 6, out PveBattleUnitGroup found);
            // Compares distances instead of groups, because several groups can be equally near.
            // Heights are ignored on both sides.
            Assert.Equal((nearest < 6, nearest), (isFound, isFound ? Away(found) : 6));
        }
    });

    [Theory]
    [InlineData(PveBattleUnitGroup.State.IDLE, PveBattleUnitGroup.State.ATTACK)]
    [InlineData(PveBattleUnitGroup.State.HOLD, PveBattleUnitGroup.State.HOLD)]
    [InlineData(PveBattleUnitGroup.State.ATTACK_MARCH, PveBattleUnitGroup.State.ATTACK_MARCH)]
    public void A_group_that_is_hit_from_afar_attacks_back_unless_ordered_otherwise(
        PveBattleUnitGroup.State order, PveBattleUnitGroup.State state) => TestEngine.Run(() =>
    {
        World world = Begin();
        // The groups are 30 apart, far beyond the search distance of 6, so only the hit can make
        // the group react.
        PveBattleUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(10, 0, 10)), enemy = Group(ArcadeTeam.ENEMY, new Vector3(40, 0, 10));
        enemy.Hold();
        if (order == PveBattleUnitGroup.State.HOLD) own.Hold();
        else if (order == PveBattleUnitGroup.State.ATTACK_MARCH) own.AttackMarch(own.position);
        using (CommandBuffer commands = world.Commands())
        {
            Entity MemberOf(PveBattleUnitGroup group) => world.Buffer<UnitGroup.Placement>(group.handle)[0].member;
            AttackEventSystem.Hit(commands, MemberOf(enemy), MemberOf(own), default, UnitData.Animation.ATTACK, 1, false);
            // The hit is only recorded until Playback, which therefore has to run before the
            // buffer is disposed.
            commands.Playback();
        }
        Wait(0.3f);
        var action = state == PveBattleUnitGroup.State.ATTACK ? PveBattleUnitGroup.ActionState.ATTACK : PveBattleUnitGroup.ActionState.IDLE;
        Assert.Equal((state, action, PveBattleUnitGroup.State.HOLD), (own.state, own.action.state, enemy.state));
    });

    [Fact]
    public void A_second_group_on_the_same_object_replaces_the_first() => TestEngine.Run(() =>
    {
        World world = Begin();
        PveBattleUnitGroup group = Group(ArcadeTeam.PLAYER, new Vector3(10, 0, 10));
        Entity first = group.GetHandle();
        Entity second = group.Create(ArcadeTeam.ENEMY);
        TestEngine.Frame();
        // The replaced group's entity is gone one frame later, while the component lives on and
        // refers to the second one.
        Assert.False(world.Exists(first));
        Assert.Equal((true, 1, second), (group != null, world.Get<UnitGroup.PickMark>(second).value, group!.GetHandle()));
        // Destroys only the component, not its scene object, and the entity has to disappear all
        // the same.
        Object.Destroy(group);
        TestEngine.Frame();
        Assert.False(world.Exists(second));

        // A group is destroyed with its scene object even if that object was never active.
        var box = new SceneObject("box");
        box.SetActive(false);
        Entity third = box.AddComponent<PveBattleUnitGroup>().Create(ArcadeTeam.PLAYER);
        Object.Destroy(box);
        TestEngine.Frame();
        Assert.Equal((false, false), (world.Exists(third), PveBattleUnitGroup.TryGetNearestEnemy(ArcadeTeam.ENEMY, default, 99, out _)));
    });

    [Fact]
    public void Groups_are_created_from_authored_platoons() => TestEngine.Run(() =>
    {
        World world = Begin();
        BattleUnitGroupAuthoring authoring = new SceneObject("Gate").AddComponent<BattleUnitGroupAuthoring>();
        (authoring.team, authoring.priority) = (ArcadeTeam.ENEMY, 9);
        // The second platoon has no data, so it is reported once and creates none of its two
        // units. That leaves 3 + 1 = 4 members.
        authoring.platoons =
        [
            new BattleUnitPlatoon { data = s_data, count = 3, attackRange = 5 },
            new BattleUnitPlatoon { count = 2 }, new BattleUnitPlatoon { data = s_data, count = 1 },
        ];
        using var log = new LogLines();
        PveBattleUnitGroup group = PveBattleUnitGroup.Bake(authoring);
        Assert.EndsWith("PveBattleUnitGroup: Gate has a platoon with no unitData assigned.", Assert.Single(log));
        Entity[] units = [.. world.Buffer<UnitGroup.Placement>(group.handle).AsSpan().ToArray().Select(static slot => slot.member)];
        // The last unit's 7 fits 9 minus its platoon's index of 2, so the skipped platoon still
        // counts in the order.
        Assert.Equal([9, 9, 9, 7], units.Select(unit => (int)world.Get<Unit.Priority>(unit).value));
        Assert.Equal((5f, 2f), (world.Get<PveBattleUnit>(units[0]).AttackRange, world.Get<PveBattleUnit>(units[3]).AttackRange));
        // The longest range in the group decides: 3 * 5 = 15, although the last unit only reaches
        // 2.
        Assert.Equal(15, group.data.searchDistance);
    });
}

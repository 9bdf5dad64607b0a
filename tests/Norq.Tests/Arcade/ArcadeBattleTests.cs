using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;
using Norq.Tests.Units;
using Norq.Utils;
using Xunit;
using State = Norq.ArcadeUnitGroup.State;

namespace Norq.Tests.Arcade;

/// <summary>Units and groups in battle scenes, and events on the battlefield.</summary>
public class ArcadeBattleTests
{
    const float STEP = 1 / 32f;

    static readonly UnitData s_data = new() { name = "Guard", maxSpeed = 4, maxTurnSpeed = 720 };

    static ArcadePveTroopData Troop(float health = 100, float search = 10) => new()
    {
        data = new ArcadeUnitData
        {
            health = health, speed = 4, attackMin = 10, attackMax = 10, attackRadius = 1, attackInterval = 0.5f,
            autonomousMoveDistance = 3,
        },
        searchDistance = search, chaseDistance = search,
    };

    static ArcadeUnitGroup Group(ArcadeTeam team, Vector3 position, int units = 1, ArcadePveTroopData? troop = null)
    {
        ArcadeUnitGroup group = new SceneObject(team.ToString()).AddComponent<ArcadeUnitGroup>();
        group.transform.position = position;
        group.Create((int)team);
        group.CreateUnits(units, s_data, troop ?? Troop());
        group.UpdatePlacements();
        return group;
    }

    static void Frames(int count, float seconds = STEP)
    {
        for (int i = 0; i < count; i++) TestEngine.Frame(seconds);
    }

    static ref ArcadeUnit.Behaviour Of(Entity unit) => ref Framework.DefaultWorld.Get<ArcadeUnit.Behaviour>(unit);

    [Fact]
    public void Scripts_can_read_and_change_health_energy_and_speed() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        ArcadeUnitGroup group = Group(ArcadeTeam.PLAYER, new Vector3(10, 0, 10), 3);
        Entity[] units = [.. world.Buffer<UnitGroup.Placement>(group.handle).AsSpan().ToArray().Select(static slot => slot.member)];
        Of(units[0]).health = 40;
        Assert.Equal((240f, 0.8f), (ArcadeUnit.GetHealth(group.handle), ArcadeUnit.GetHealthRatio(group.handle)));
        Assert.Equal((40f, 0.4f), (ArcadeUnit.GetMemberHealth(units[0]), ArcadeUnit.GetMemberHealthRatio(units[0])));
        foreach ((float ratio, float health) in new[] { (2, 100), (-1, 0), (float.NaN, 100), (0.5f, 50) })
        {
            ArcadeUnit.SetMemberHealthRatio(units[0], ratio);
            Assert.Equal(health, ArcadeUnit.GetMemberHealth(units[0]));
        }
        Entity missing = new(999, 1);
        ArcadeUnit.SetEnergy(units[0], 7);
        ArcadeUnit.Kill(missing);
        ArcadeUnit.Merge(missing, group.handle);
        Assert.Equal((7, 0), (ArcadeUnit.GetEnergy(units[0]), ArcadeUnit.GetEnergy(missing)));
        Assert.Equal((0f, 0f), (ArcadeUnit.GetHealthRatio(missing), ArcadeUnit.GetMemberHealth(missing)));

        // Arcade units have a speed bonus of 12.5%, to which buffs are added.
        foreach ((float custom, float buff, float speed) in new[] { (0, 0.5f, 6.5f), (5, -0.2f, 4.625f), (-3, 0, 4.5f), (0, -9, 0) })
        {
            ArcadeUnit.SetCustomSpeed(units[0], custom);
            world.Buffer<ArcadeUnit.Buff>(units[0]).Clear();
            world.Buffer<ArcadeUnit.Buff>(units[0]).Add(new() { type = ArcadeUnit.Buff.Type.SPEED, times = 9, value = buff });
            Frames(1);
            Assert.Equal(speed, world.Get<SteeringAgent>(units[0]).speed, 1e-4f);
        }

        ArcadeUnitGroup other = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 10), 2);
        other.UpdatePlacements(immediate: true);
        Frames(2); // the units are about to fade in, and still invisible
        ArcadeUnit.Merge(group.handle, other.handle);
        UnitGroup.Placement[] slots = world.Buffer<UnitGroup.Placement>(group.handle).AsSpan().ToArray();
        Assert.Equal((5, 0), (slots.Length, world.Buffer<UnitGroup.Placement>(other.handle).Length));
        Assert.All(slots, slot => Assert.Equal((false, 255), (slot.HasSequence, world.Get<GPUAnimationColor>(slot.member).value.a)));
        group.UpdatePlacements(immediate: true);
        ArcadeUnit.Merge(group.handle, Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 10), 2).handle);
        Frames(2);
        slots = world.Buffer<UnitGroup.Placement>(group.handle).AsSpan().ToArray();
        // The group's own units are about to fade in, so they are invisible. The two units that have just joined it skip this.
        Assert.Equal([0, 0, 0, 0, 0, 255, 255], slots.Select(slot => world.Get<GPUAnimationColor>(slot.member).value.a));
        Assert.False(other.IsAlive()); // a group without units counts as dead
        ArcadeUnit.Kill(group.handle);
        Frames(1);
        Assert.All(units, unit => Assert.Equal(Unit.State.DIE, world.Get<Unit.StateMachine>(unit).state));
    });

    [Fact]
    public void Soldiers_look_at_a_point_even_while_they_march() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        ArcadeUnitGroup group = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20));
        Entity soldier = group.GetLeader();
        Vector3 tower = new(60, 0, 20), gate = new(20, 0, 60);
        void AssertLooksAt(Vector3 point)
        {
            Frames(32);
            LocalTransform pose = world.Get<LocalTransform>(soldier);
            Assert.Equal(0, Vector3.Angle(pose.Rotation * Vector3.forward, point - pose.Position), 1f);
        }
        ArcadeUnit.LookAt(soldier, tower);
        AssertLooksAt(tower);
        group.March(gate);
        AssertLooksAt(tower);
        ArcadeUnit.LookAt(soldier, Vector3.zero);
        AssertLooksAt(gate);
    });

    [Fact]
    public void Battle_events_affect_units_of_a_team_in_a_radius_once() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        (ArcadeTeam team, float x)[] positions = [(ArcadeTeam.ENEMY, 12), (ArcadeTeam.ENEMY, 15), (ArcadeTeam.PLAYER, 12)];
        Entity[] units = [.. positions.Select(static position => Group(position.team, new Vector3(position.x, 0, 10)).GetLeader())];
        foreach ((Entity unit, float x) in units.Zip([12f, 15f, 12f])) world.Get<LocalTransform>(unit).Position = new Vector3(x, 0, 10);
        world.System<UnitGroupSystemGroup>().Enabled = false;
        world.System<Unit.StateMachineSystem>().Enabled = false;
        world.System<SteeringBehaviourSystemGroup>().Enabled = false;
        var center = new Vector3(10, 5, 10); // events affect units at any height

        void CreateEvent(ArcadeBattleEventType type, float value, float duration = 1) =>
            ArcadeBattleField.CreateBattleEvent(Entity.Null, type, ArcadeTeam.ENEMY, center, 2, duration, value);
        CreateEvent(ArcadeBattleEventType.ADD_EN, 2.9f);
        Frames(1);
        CreateEvent(ArcadeBattleEventType.ADD_EN, -1.5f);
        CreateEvent(ArcadeBattleEventType.BUFF_ADD_SPEED, 0.5f, 4);
        CreateEvent(ArcadeBattleEventType.BUFF_ADD_SPEED, -0.25f, 3);
        CreateEvent(ArcadeBattleEventType.BUFF_ADD_ATTACK, 0);
        Frames(1);
        Assert.Equal([1, 0, 0], units.Select(ArcadeUnit.GetEnergy));
        ArcadeUnit.Buff buff = Assert.Single(world.Buffer<ArcadeUnit.Buff>(units[0]).AsSpan().ToArray());
        Assert.Equal((ArcadeUnit.Buff.Type.SPEED, -0.25f), (buff.type, buff.value));
        Assert.Equal(0, world.Buffer<ArcadeUnit.Buff>(units[1]).Length);

        ArcadeUnit.SetMinHealth(units[0], 95);
        ArcadeBattleField.CreateDamageEvent(ArcadeTeam.ENEMY, center, 2, -20);
        ArcadeBattleField.CreateTargetUnitDamageEvent(units[2], -30);
        Frames(1);
        Assert.Equal([100f, 100, 100], units.Select(ArcadeUnit.GetMemberHealth));
        Frames(1);
        Assert.Equal([95f, 100, 70], units.Select(ArcadeUnit.GetMemberHealth));

        center.y = 0;
        CreateEvent(ArcadeBattleEventType.KNOCKBACK, 5, 0);
        Frames(1);
        Assert.NotEqual(Unit.State.KNOCKBACK, world.Get<Unit.StateMachine>(units[0]).state);
        CreateEvent(ArcadeBattleEventType.KNOCKBACK, 5);
        Frames(1);
        Assert.True((world.Get<Unit.Knockback>(units[0]).vel - new Vector3(5, 4.9f, 0)).magnitude < 1e-4f);
        center.x = 12;
        world.Get<Unit.StateMachine>(units[0]).Idle();
        CreateEvent(ArcadeBattleEventType.KNOCKBACK, 5);
        Frames(1);
        Assert.Equal(new Vector3(0, 4.9f, 0), world.Get<Unit.Knockback>(units[0]).vel); // straight up
    });

    [Fact]
    public void Platoons_and_buildings_become_groups() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        using var log = new LogLines();
        var authoring = new SceneObject("platoons").AddComponent<ArcadeUnitGroupAuthoring>();
        ArcadePveTroopData fast = Troop();
        fast.speedMinMax = new Vector2(2, 2);
        authoring.platoons =
        [
            new() { count = 1, data = s_data, troop = fast }, new() { count = 1 },
            new() { count = 2, data = s_data, troop = Troop(search: 12) },
        ];
        ArcadeUnitGroup group = ArcadeUnitGroup.Bake(authoring, (int)ArcadeTeam.ENEMY);
        Entity[] units = [.. world.Buffer<UnitGroup.Placement>(group.handle).AsSpan().ToArray().Select(static slot => slot.member)];
        Assert.Equal([0, 254, 254], units.Select(unit => (int)world.Get<Unit.Priority>(unit).value));
        Assert.Equal((2f, ArcadeTeam.ENEMY), (Of(units[0]).data.speed, Of(units[0]).data.team));
        Assert.Equal((4f, 12f), (Of(units[1]).data.speed, group.data.searchDistance));
        Assert.Equal(1, log.Count(static line => line.EndsWith("ArcadeUnitGroup: platoons has a platoon with no data assigned.")));

        var building = new SceneObject("tower").AddComponent<ArcadeBuildingAuthoring>();
        (building.troop, building.data) = (Troop(), s_data);
        var aura = new SceneObject("drum").AddComponent<ArcadeAreaBuff>();
        aura.transform.SetParent(building.transform, false);
        (aura.team, aura.radius) = (ArcadeTeam.ENEMY, 100);
        (aura.type, aura.value) = (ArcadeUnit.Buff.Type.ATTACK, 0.5f);
        ArcadeUnitGroup tower = ArcadeUnitGroup.Bake(building, (int)ArcadeTeam.PLAYER);

        // The building gives the buff immediately, then about every fifth of a second while it is alive.
        var given = new System.Collections.Generic.List<int>();
        for (int i = 0; i < 24; i++)
        {
            world.Buffer<ArcadeUnit.Buff>(units[0]).Clear();
            Frames(1);
            if (world.Buffer<ArcadeUnit.Buff>(units[0]).Length > 0) given.Add(i);
        }
        Assert.Equal([1, 8, 15, 22], given); // units receive each buff one frame after the building gives it
        ArcadeUnit.Kill(tower.handle);
        Frames(12);
        Assert.Equal(0, world.Buffer<ArcadeUnit.Buff>(units[0]).Length);
        Assert.False(tower.IsAlive());
    });

    [Fact]
    public void Groups_fight_until_one_is_dead() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 6, Troop(health: 200));
        ArcadeUnitGroup enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 28), 4, Troop(search: 0));
        ArcadeUnitGroup far = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 50), 4);
        enemy.Hold();
        far.Hold();
        Frames(2);
        Assert.Equal((State.IDLE, ArcadeUnitGroup.ActionState.ATTACK, State.HOLD), (own.state, own.action.state, enemy.state));
        for (int i = 0; i < 2000 && enemy.IsAlive(); i++) Frames(1, 0.05f);
        Assert.Equal((false, true, true), (enemy.IsAlive(), own.IsAlive(), ArcadeUnit.GetEnergy(own.GetLeader()) > 0));
        Frames(2);
        Assert.Equal(ArcadeUnitGroup.ActionState.IDLE, own.action.state);

        float before = ArcadeUnit.GetHealthRatio(own.handle);
        ArcadeUnit.SetMemberHealthRatio(own.GetLeader(), 0.3f);
        own.HealUnitToPercent(0.5f);
        Frames(3);
        Assert.Equal(0.5f, ArcadeUnit.GetMemberHealthRatio(own.GetLeader()), 1e-4f);
        own.Attack(new Entity(999, 1));
        Frames(1);
        Assert.True(own.IsIdle() && before > 0);

        own.AttackMarch(own.position + new Vector3(4, 2, 0)); // a destination in the air is reached on the ground below it
        Frames(200);
        Assert.Equal((State.ATTACK_MARCH, ArcadeUnitGroup.ActionState.IDLE), (own.state, own.action.state));

        // A group that was moved marches from its new position. Infinite positions are ignored.
        own.SetPosition(new Vector3(50, 0, 10));
        own.SetPosition(new Vector3(float.PositiveInfinity, 0, 10));
        own.March(new Vector3(50, 0, 20));
        Frames(4);
        Assert.InRange((own.position - new Vector3(50, 0, 10)).magnitude, 0, 2);
    });

    /// <summary>The group mustn't count as dead for another frame, or units that are sent to attack it would stay where they are.</summary>
    [Fact]
    public void A_recreated_group_can_be_attacked_immediately() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20)), enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 40));
        ArcadeUnit.Kill(enemy.handle);
        Frames(2);
        Assert.False(enemy.IsAlive());
        enemy.Create((int)ArcadeTeam.ENEMY);
        enemy.CreateUnit(s_data, Troop());
        own.Attack(enemy.handle);
        Frames(2);
        Assert.Equal(State.ATTACK, own.state);
    });

    /// <summary>If the units had no speed until the next frame, the group wouldn't march.</summary>
    [Fact]
    public void A_group_with_its_speed_reset_can_march_immediately() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20));
        own.SetSpeed(0);
        own.March(new Vector3(20, 0, 40));
        Frames(2);
        Assert.Equal(State.MARCH, own.state);
    });

    /// <summary>Setting the speed mustn't restart the march, or the units would run around at their destination forever.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(3)]
    public void A_group_whose_speed_is_set_in_each_frame_arrives(float other) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 12);
        own.March(new Vector3(20, 0, 30));
        for (int i = 0; i < 200 && !own.IsIdle(); i++)
        {
            own.SetSpeed(i % 2 * other);
            Frames(1);
        }
        Assert.True(own.IsIdle());
        Assert.InRange(own.position.z, 28, 32);
    });

    /// <summary>Units can't get near the centre of a large giant, but they must still be able to attack it.</summary>
    [Theory]
    [InlineData(3, false)]
    [InlineData(12, false)]
    [InlineData(12, true)]
    public void A_group_and_a_giant_fight_to_the_end(float scale, bool stays) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        UnitData data = new() { maxSpeed = 4, maxTurnSpeed = 720, animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 0.5f) } };
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 0), giant = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 32), 0);
        own.CreateUnits(12, data, Troop());
        giant.CreateUnit(data, Troop(health: 2000), scale: scale);
        if (stays) own.Hold();
        else own.Attack(giant.handle);
        giant.Attack(own.handle);
        for (int i = 0; i < 200 && own.IsAlive() && giant.IsAlive(); i++)
        {
            own.UpdatePlacements();
            giant.UpdatePlacements();
            Frames(20, 0.05f);
        }
        Assert.NotEqual(own.IsAlive(), giant.IsAlive());
    });

    /// <summary>If repeated orders restarted a fight, the last units of both groups would face each other forever.</summary>
    [Theory]
    [InlineData(State.ATTACK, 40)]
    [InlineData(State.ATTACK_MARCH, 40)]
    [InlineData(State.ATTACK_MARCH, 1)] // both groups get the order again in each frame
    [InlineData(State.HOLD, 1)]
    public void Groups_with_repeated_orders_fight_to_the_end(State order, int frames) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        UnitData data = new() { maxSpeed = 4, maxTurnSpeed = 720, animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 0.5f) } };
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 0),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 32), 0);
        own.CreateUnits(12, data, Troop());
        enemy.CreateUnits(12, data, Troop(health: 50));
        own.UpdatePlacements();
        enemy.UpdatePlacements();
        void GiveOrder(ArcadeUnitGroup group, ArcadeUnitGroup other)
        {
            if (order == State.ATTACK_MARCH) group.AttackMarch(other.position);
            else if (order == State.HOLD && group == own) group.Hold();
            else group.Attack(other.handle);
        }
        for (int i = 0; i < 1600 && enemy.IsAlive(); i += frames)
        {
            GiveOrder(own, enemy);
            GiveOrder(enemy, own);
            Frames(frames, 0.05f);
        }
        Assert.False(enemy.IsAlive());
    });

    /// <summary>Without a layout, a group has a radius of 0, and therefore a short reach. Its units must attack anyway.</summary>
    [Fact]
    public void Units_of_groups_without_a_layout_attack_each_other() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        UnitData data = new() { maxSpeed = 4, maxTurnSpeed = 720, animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 0.5f) } };
        ArcadePveTroopData troop = Troop();
        troop.data.attackRadius = 0.6f;
        HashSet<Entity> hitUnits = [];
        Framework.Get<UnitGroupSystem>().onAttackEffect!.AddListener(hit => hitUnits.Add(hit.receiver));
        Entity[] units = new Entity[4];
        for (int i = 0; i < 2; i++)
        {
            (ArcadeTeam team, int z) = i == 0 ? (ArcadeTeam.PLAYER, 20) : (ArcadeTeam.ENEMY, 26);
            ArcadeUnitGroup authored = Group(team, new Vector3(20, 0, z), 0);
            authored.CreateUnit(data, troop);
            PveBattleUnitGroup counted = new SceneObject("team").AddComponent<PveBattleUnitGroup>();
            counted.transform.position = new Vector3(40, 0, z);
            counted.Create(team);
            (units[i], units[i + 2]) = (authored.handle, counted.CreateUnit(data, attackRange: 0.6f));
            if (i == 0) counted.AttackMarch(new Vector3(40, 0, 26));
        }
        Frames(100, 0.05f);
        Assert.Superset(units.ToHashSet(), hitUnits);
    });

    /// <summary>
    /// The last two units of the player's group are far apart, with the enemies in the middle. They must still find and attack the enemies.
    /// </summary>
    [Theory]
    [InlineData(false, false)]
    [InlineData(true, false)]
    [InlineData(false, true)]
    public void The_last_units_of_a_wide_group_attack_enemies_between_them(bool stay, bool isToldAgain) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        UnitData data = new() { maxSpeed = 4, maxTurnSpeed = 720, animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 0.5f) } };
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 0),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 20.3f), 0);
        Entity[] units = own.CreateUnits(12, data, Troop(), scale: 5);
        enemy.CreateUnits(3, data, Troop());
        for (int i = 0; i < 2; i++)
            Framework.Get<UnitGroupSystem>().SetPlacement(own.handle, units[i], false, new Vector3(18 * i - 9, 0, 0));
        own.UpdatePlacements(immediate: true);
        enemy.UpdatePlacements(immediate: true);
        foreach (Entity unit in units[2..]) ArcadeUnit.SetMemberHealthRatio(unit, 0);
        if (stay) own.Hold();
        enemy.Attack(own.handle);
        for (int i = 0; i < 60 && own.IsAlive() && enemy.IsAlive(); i++)
        {
            if (isToldAgain) own.Attack(enemy.handle);
            Frames(20, 0.05f);
        }
        Assert.NotEqual(own.IsAlive(), enemy.IsAlive());
    });

    /// <summary>If the group walked to enemies out of reach, for example around a river, its units would leave their positions.</summary>
    [Fact]
    public void A_holding_group_does_not_walk_to_enemies_out_of_reach() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 0),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 32), 0);
        Entity unit = own.CreateUnit(s_data, Troop(search: 20));
        enemy.CreateUnit(s_data, Troop());
        own.UpdatePlacements(immediate: true);
        enemy.UpdatePlacements(immediate: true);
        own.data.radius = 11; // the group keeps the radius that it had with more units
        Framework.Get<UnitGroupSystem>().SetRadius(own.handle, 11);
        own.Hold();
        enemy.Hold();
        Frames(6 * 32);
        Assert.Equal(ArcadeUnitGroup.ActionState.ATTACK, own.action.state);
        Assert.InRange(world.Get<LocalTransform>(unit).Position.z, 19, 21);
    });

    /// <summary>Scripts can make groups wait by ordering them to be idle in each frame, for example while a character talks.</summary>
    [Fact]
    public void Groups_with_idle_orders_in_each_frame_do_not_fight() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 4),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 26), 4);
        for (int i = 0; i < 160; i++)
        {
            own.Idle();
            enemy.Idle();
            Frames(1);
        }
        Assert.Equal((1f, 1f), (own.GetHealthRatio(), enemy.GetHealthRatio()));
    });

    /// <summary>Scripts may still refer to a destroyed group, and give it orders.</summary>
    [Fact]
    public void Orders_to_a_group_destroyed_in_a_fight_cause_no_error() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20)), enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 26));
        own.Attack(enemy.handle);
        Object.DestroyNow(own.sceneObject);
        own.AttackMarch(enemy.position);
        own.Attack(enemy.handle);
        own.Hold();
    });

    /// <summary>On the way to its target, a group has to defend itself against the other enemies.</summary>
    [Theory]
    [InlineData(4)]
    [InlineData(1)] // the group is slowed down on the way
    public void A_group_fights_its_way_to_a_target_among_other_enemies(float speed) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        UnitData data = new() { maxSpeed = 4, maxTurnSpeed = 720, animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 0.5f) } };
        ArcadeUnitGroup CreateGroup(ArcadeTeam team, float z, int units, float health)
        {
            ArcadeUnitGroup group = Group(team, new Vector3(30, 0, z), 0);
            group.CreateUnits(units, data, Troop(health));
            group.UpdatePlacements();
            group.Hold();
            return group;
        }
        ArcadeUnitGroup own = CreateGroup(ArcadeTeam.PLAYER, 16, 12, 1000);
        CreateGroup(ArcadeTeam.ENEMY, 30, 40, 10);
        ArcadeUnitGroup king = CreateGroup(ArcadeTeam.ENEMY, 30, 1, 10);
        Frames(32);
        own.SetMinHealth(1);
        own.Attack(king.handle);
        Frames(32);
        own.SetSpeed(speed);
        for (int i = 0; i < 80 && king.IsAlive(); i++) Frames(20, 0.05f);
        Assert.False(king.IsAlive());
    });

    /// <summary>
    /// Two hostile groups each chase another group, and meet on the way. They must fight instead of pushing through each other.
    /// </summary>
    [Fact]
    public void Groups_that_meet_while_chasing_others_fight_each_other() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadePveTroopData troop = Troop(1000, search: 40);
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(30, 0, 16), 12, troop);
        ArcadeUnitGroup enemy = Group(ArcadeTeam.ENEMY, new Vector3(30, 0, 48), 12, troop);
        Group(ArcadeTeam.ENEMY, new Vector3(30, 0, 26)).March(new Vector3(30, 0, 62));
        Group(ArcadeTeam.PLAYER, new Vector3(30, 0, 38)).March(new Vector3(30, 0, 2));
        own.AttackMarch(enemy.position);
        enemy.AttackMarch(own.position);
        Frames(5 * 32);
        Assert.All([own, enemy], static group => Assert.InRange(group.GetHealthRatio(), 0, 0.99f));
    });

    /// <summary>The attackers can't die in this test. If the group fought them first, it would never reach its own target.</summary>
    [Fact]
    public void A_group_that_is_attacked_by_others_still_reaches_its_target() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadePveTroopData bow = Troop();
        bow.data.attackRadius = 8;
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(30, 0, 16), 1, bow);
        own.CreateUnits(12, s_data, Troop(1000));
        own.UpdatePlacements();
        ArcadeUnitGroup others = Group(ArcadeTeam.ENEMY, new Vector3(33, 0, 24), 4),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(30, 0, 40));
        enemy.Hold();
        Frames(2);
        ArcadeUnit.SetMemberHealthRatio(own.GetLeader(), 0);
        others.SetMinHealth(1);
        others.Attack(own.handle);
        own.Attack(enemy.handle);
        for (int i = 0; i < 25 && enemy.IsAlive(); i++) Frames(20, 0.05f);
        Assert.False(enemy.IsAlive());
    });

    /// <summary>After the death of its archer, the group can't reach the first enemy any more. It still has to notice others.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Holding_and_escorting_groups_fight_enemies_that_come_to_them(bool isEscort) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 4);
        ArcadePveTroopData bow = Troop();
        bow.data.attackRadius = 10;
        ArcadeUnit.SetMemberHealthRatio(own.CreateUnit(s_data, bow), 0);
        if (isEscort) own.Follow(Group(ArcadeTeam.PLAYER, own.position, 4, Troop(search: 0)).handle);
        else own.Hold();
        Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 30), 4).Hold();
        Frames(32);
        ArcadeUnitGroup enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 12), 4);
        enemy.Attack(own.handle);
        Frames(6 * 32);
        Assert.InRange(enemy.GetHealthRatio(), 0, 0.9f);
    });

    /// <summary>If the group took a step towards each enemy that walks away, it would end up far from its position.</summary>
    [Fact]
    public void A_holding_group_never_marches() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20)), enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 21));
        own.Hold();
        Frames(2);
        Assert.Equal(ArcadeUnitGroup.ActionState.ATTACK, own.action.state);
        enemy.SetPosition(new Vector3(20, 0, 40));
        Frames(3);
        Assert.Equal(Entity.Null, world.Get<LastOrder>(own.handle).value);
    });

    /// <summary>The group has lost its archer, so its other units have to move closer to the enemy before they can attack.</summary>
    [Fact]
    public void A_group_with_a_hold_order_stops_on_its_way_to_an_enemy() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        ArcadePveTroopData bow = Troop();
        bow.data.attackRadius = 10;
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 4),
            enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 30), 4);
        ArcadeUnit.SetMemberHealthRatio(own.CreateUnit(s_data, bow), 0);
        enemy.Hold();
        own.Attack(enemy.handle);
        for (int i = 0; i < 200 && own.position.z < 21; i++) Frames(1);
        own.Hold();
        Frames(64);
        Assert.InRange(own.position.z, 21, 22.5f);
    });

    /// <summary>In this test, the object of the attacked group is far below the attackers.</summary>
    [Fact]
    public void A_holding_group_can_be_attacked_at_any_height() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20)), enemy = Group(ArcadeTeam.ENEMY, new Vector3(20, -6, 26));
        enemy.Hold();
        own.Attack(enemy.handle);
        Frames(6 * 32);
        Assert.InRange(enemy.GetHealthRatio(), 0, 0.9f);
        Assert.Equal(-6, enemy.position.y); // the group's object stays where it was put
    });

    /// <summary>A unit behind a wall must return to its group, even though the group isn't marching.</summary>
    [Fact]
    public void A_unit_that_is_cut_off_returns_around_a_wall() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        TeamTests.BuildWall(world);
        ArcadeUnitGroup group = Group(ArcadeTeam.PLAYER, new Vector3(30, 0, 24), 6);
        Frames(32);
        Entity soldier = group.GetLeader();
        world.Get<LocalTransform>(soldier).Position = new Vector3(30, 0, 33);
        Frames(15 * 32);
        Assert.InRange((world.Get<LocalTransform>(soldier).Position - new Vector3(30, 0, 24)).magnitude, 0, 4);
    });

    /// <summary>The hero can't walk during its skill. Afterwards it must go to the goal, even if its group is already there.</summary>
    [Theory]
    [InlineData(3)] // the march ends before the skill
    [InlineData(15)]
    public void A_hero_that_gets_a_march_order_during_a_skill_arrives(float distance) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        ArcadeUnitGroup group = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 0);
        var data = new UnitData { animation = Figures.Moving(("Skill", 48)), scale = 0.25f, maxSpeed = 4, maxTurnSpeed = 720 };
        Entity hero = group.CreateUnit(data, Troop());
        Frames(32);
        Unit.Play(hero, UnitData.Animation.SKILL);
        Frames(1);
        var goal = new Vector3(20 + distance, 0, 20);
        group.March(goal);
        Frames(144);
        Unit.Play(hero, UnitData.Animation.SKILL); // its group has arrived by now
        Frames(10 * 32);
        Assert.InRange((world.Get<LocalTransform>(hero).Position - goal).magnitude, 0, 1);
        Assert.Equal(Unit.State.IDLE, world.Get<Unit.StateMachine>(hero).state);
    });

    /// <summary>The group marches around a wall during its hero's skill. The hero must then find its own path around the wall.</summary>
    [Fact]
    public void A_hero_follows_a_group_that_went_around_a_wall_during_a_skill() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        TeamTests.BuildWall(world);
        ArcadeUnitGroup group = Group(ArcadeTeam.PLAYER, new Vector3(42, 0, 26), 0);
        var data = new UnitData { animation = Figures.Moving(("Skill", 120)), scale = 0.25f, maxSpeed = 4, maxTurnSpeed = 720 };
        ArcadePveTroopData troop = Troop();
        troop.data.autonomousMoveDistance = 0;
        Entity hero = group.CreateUnit(data, troop);
        Frames(32);
        foreach (float z in new[] { 33, 26 }) // the group marches around the wall, then back
        {
            Unit.Play(hero, UnitData.Animation.SKILL);
            Frames(1);
            group.March(new Vector3(42, 0, z));
            Frames(10 * 32);
            Assert.InRange((world.Get<LocalTransform>(hero).Position - new Vector3(42, 0, z)).magnitude, 0, 1);
        }
    });

    /// <summary>A building can't chase its attacker, so it mustn't keep fighting when no enemy is in reach.</summary>
    [Fact]
    public void A_building_that_was_hit_stops_fighting_without_enemies_in_reach() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        var authoring = new SceneObject("gate").AddComponent<ArcadeBuildingAuthoring>();
        authoring.transform.position = new Vector3(20, 0, 20);
        (authoring.troop, authoring.data) = (Troop(), s_data);
        ArcadeUnitGroup gate = ArcadeUnitGroup.Bake(authoring, (int)ArcadeTeam.ENEMY);
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 30), 3, Troop(search: 0));
        Frames(1);
        ArcadeUnitGroup.OnHitEvent(new HitEvent { emitter = own.handle, receiver = gate.handle });
        Assert.Equal(State.ATTACK, gate.state);
        Frames(2);
        Assert.Equal((State.IDLE, ArcadeUnitGroup.ActionState.IDLE), (gate.state, gate.action.state));
        gate.CreateUnits(2, s_data, Troop(search: 0)); // two units that can walk, and so chase the attacker
        gate.Attack(own.handle);
        Frames(10);
        Assert.Equal((State.ATTACK, ArcadeUnitGroup.ActionState.ATTACK), (gate.state, gate.action.state));
    });

    /// <summary>Creates a house of 12 by 12 that units can't enter.</summary>
    /// <param name="behind">How far the house's object is behind the centre of its walls.</param>
    static SceneObject House(float behind = 0)
    {
        SceneObject house = new("house"), walls = new("walls");
        house.SetActive(false);
        house.transform.position = new Vector3(30, 0, 30 + behind);
        walls.transform.SetParent(house.transform, false);
        walls.transform.localPosition = new Vector3(0, 0, -behind);
        walls.AddComponent<SteeringObstacleBehaviour>().corners = [new(6, 6), new(-6, 6), new(-6, -6), new(6, -6)];
        house.SetActive(true);
        return house;
    }

    /// <summary>Units can't get near the centre of a building that they can't enter. They have to attack it from the outside.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)] // an obstacle on the navigation map also keeps the attackers' leader out of the house
    [InlineData(false, 6)] // the house's own position is at its back wall, not at its centre
    public void A_building_that_units_cannot_enter_is_attacked_from_outside(bool isOnMap, float behind = 0) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        SceneObject house = House(behind);
        if (isOnMap) Framework.Nav.CreateObstacle(new Vector2(30, 30), new Vector2(12, 12));
        var authoring = house.AddComponent<ArcadeBuildingAuthoring>();
        (authoring.troop, authoring.data) = (Troop(50), s_data);
        ArcadeUnitGroup target = ArcadeUnitGroup.Bake(authoring, (int)ArcadeTeam.ENEMY);
        target.UpdatePlacements(); // scripts may do this for all groups
        Group(ArcadeTeam.PLAYER, new Vector3(30, 0, 16)).Attack(target.handle);
        Frames(14 * 32);
        Assert.False(target.IsAlive());
    });

    /// <summary>The attackers must also destroy the guns on the far side, which would never stop shooting otherwise.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)] // instead of guards, the building itself can be hit
    public void A_fortress_with_guns_fights_back_and_can_be_destroyed_from_one_side(bool isAuthored) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        SceneObject keep = House();
        foreach (float side in new[] { -5, 5 })
        {
            var top = new SceneObject("gun");
            top.transform.SetParent(keep.transform, false);
            top.transform.localPosition = new Vector3(5, 0, side);
            var gun = top.AddComponent<TerrainTowerGun>();
            (gun.unitData, gun.rotationRoot) = (s_data, top);
        }
        ArcadeUnitGroup target;
        if (isAuthored)
        {
            var authoring = keep.AddComponent<ArcadeBuildingAuthoring>();
            (authoring.troop, authoring.data) = (Troop(50), s_data);
            target = ArcadeUnitGroup.Bake(authoring, (int)ArcadeTeam.ENEMY);
        }
        else
        {
            target = keep.AddComponent<ArcadeUnitGroup>();
            target.Create((int)ArcadeTeam.ENEMY);
            target.CreateTowerGuns(Troop(50));
            target.CreateUnit(s_data, Troop(50));
        }
        ArcadeUnitGroup ours = Group(ArcadeTeam.PLAYER, new Vector3(30, 0, 16), 12);
        ours.Attack(target.handle);
        Frames(14 * 32);
        Assert.False(target.IsAlive());
        Assert.InRange(ArcadeUnit.GetHealth(ours.handle), 900, 1190);
    });

    /// <summary>Attackers with swords can hit the guards from outside the walls, so the guards must be able to hit them, too.</summary>
    [Fact]
    public void Guards_fight_back_from_behind_their_walls() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        var keep = House().AddComponent<ArcadeUnitGroup>();
        keep.Create((int)ArcadeTeam.ENEMY);
        keep.CreateTowerGuns(Troop());
        keep.CreateUnits(6, s_data, Troop());
        keep.UpdatePlacements();
        ArcadeUnitGroup ours = Group(ArcadeTeam.PLAYER, new Vector3(30, 0, 16), 6);
        ours.Attack(keep.handle);
        Frames(8 * 32);
        Assert.InRange(ArcadeUnit.GetHealth(ours.handle), 0, 500);
    });

    /// <summary>If the building's size included the guards' formation, units would attack it from outside the formation.</summary>
    [Fact]
    public void A_building_is_not_attacked_from_afar_while_its_guards_live() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        var authoring = new SceneObject("house").AddComponent<ArcadeBuildingAuthoring>();
        authoring.transform.position = new Vector3(30, 0, 30);
        (authoring.troop, authoring.data) = (Troop(9999), s_data);
        ArcadeUnitGroup target = ArcadeUnitGroup.Bake(authoring, (int)ArcadeTeam.ENEMY);
        Entity house = target.GetLeader();
        var guard = new UnitData { maxSpeed = 4, maxTurnSpeed = 720, animation = new GPUAnimationData { bounds = new Vector4(0, 1, 0, 0.5f) } };
        target.CreateUnits(60, guard, Troop(9999));
        target.UpdatePlacements();
        ArcadeUnitGroup ours = Group(ArcadeTeam.PLAYER, new Vector3(30, 0, 18), 12, Troop(9999));
        ours.Attack(target.handle);
        for (int i = 0; i < 6 * 32; i++)
        {
            Frames(1);
            foreach (UnitGroup.Placement slot in world.Buffer<UnitGroup.Placement>(ours.handle).AsSpan())
                if (world.Get<Unit.StateMachine>(slot.member).state == Unit.State.ATTACK && world.Get<Unit.Attack>(slot.member).tar == house)
                    Assert.InRange((world.Get<LocalTransform>(slot.member).Position - authoring.transform.position).magnitude, 0, 4);
        }
    });

    /// <summary>If followers attacked distant enemies, they would run to them and back to the followed group again and again.</summary>
    [Fact]
    public void Followers_ignore_enemies_far_from_the_followed_group() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        var data = new UnitData { animation = Figures.Moving(("Run", 30)), scale = 0.5f, maxSpeed = 4, maxTurnSpeed = 720 };
        ArcadeUnitGroup Hero(ArcadeTeam team, float x, float search = 0)
        {
            ArcadeUnitGroup group = Group(team, new Vector3(x, 0, 20), 0);
            group.CreateUnit(data, Troop(search: search));
            group.UpdatePlacements();
            group.Hold();
            return group;
        }
        ArcadeUnitGroup caravan = Hero(ArcadeTeam.PLAYER, 20), guard = Hero(ArcadeTeam.PLAYER, 18.5f, 10);
        Hero(ArcadeTeam.ENEMY, 28);
        guard.Follow(caravan.handle);
        Frames(64);
        Assert.Equal((State.FOLLOW, ArcadeUnitGroup.ActionState.IDLE), (guard.state, guard.action.state));
        Hero(ArcadeTeam.ENEMY, 26);
        Frames(64);
        Assert.Equal((State.FOLLOW, ArcadeUnitGroup.ActionState.ATTACK), (guard.state, guard.action.state));
    });

    [Theory]
    [InlineData(1, 3)]
    [InlineData(0.5f, 0)] // the slots of dead members are kept, because the group's health ratio counts them
    public void New_units_can_replace_dead_ones_in_a_full_group(float healthRatio, int made) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        ArcadeUnitGroup den = Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 20), UnitGroup.MAX_MEMBERS);
        ArcadeUnitGroup other = Group(ArcadeTeam.ENEMY, new Vector3(40, 0, 40), UnitGroup.MAX_MEMBERS);
        Framework.Get<UnitGroupSystem>().SetHealthRatio(den.handle, healthRatio);
        ArcadeUnit.Kill(den.handle);
        ArcadeUnit.Kill(other.handle);
        Frames(14, 1);
        Assert.Equal(made, den.CreateUnits(3, s_data, Troop()).Count(world.Exists));
        ArcadeUnit.Merge(other.handle, den.handle);
        Assert.Equal(made, world.Buffer<UnitGroup.Placement>(other.handle).Length);
    });

    [Fact]
    public void New_siege_units_can_replace_faded_ones_in_a_full_group() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        Entity leader = Framework.Get<UnitGroupSystem>().Create(default, Quaternion.identity);
        Entity[] units = new Entity[UnitGroup.MAX_MEMBERS];
        foreach (ref Entity unit in units.AsSpan()) unit = SiegeUnit.Born(leader, s_data, default, Color.white);
        Frames(20, 1); // siege units live for up to 6 seconds, and their bodies stay for another 12
        Assert.All(units, unit => Assert.True(world.Everything.Matches(unit))); // the faded units still exist for scripts
        Assert.NotEqual(Entity.Null, SiegeUnit.Born(leader, s_data, default, Color.white));
        Frames(1);
        Assert.DoesNotContain(units, unit => world.Everything.Matches(unit));
    });

    [Fact]
    public void A_steady_fight_leaves_no_garbage() => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        ArcadeUnitGroup own = Group(ArcadeTeam.PLAYER, new Vector3(20, 0, 20), 20, Troop(health: 1e9f));
        Group(ArcadeTeam.ENEMY, new Vector3(20, 0, 25), 20, Troop(health: 1e9f));
        Frames(400);
        Assert.Equal(ArcadeUnitGroup.ActionState.ATTACK, own.action.state);
        Assert.Equal(0, Memory.Garbage(() =>
        {
            own.SetMinHealth(1);
            own.HealUnitToPercent(0.5f);
            Frames(200);
        }));
    });

    [Fact]
    public void Buff_effects_are_visible_while_the_buff_lasts() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        using var log = new LogLines();
        Entity unit = Group(ArcadeTeam.PLAYER, new Vector3(10, 0, 10)).GetLeader();
        ArcadeUnit.AddBuffTemplatePath(ArcadeBattleEventType.HEALTH, false, "none");
        Assert.Equal(1, log.Count(static line => line.EndsWith("Unsupported buff type: HEALTH")));
        ArcadeUnit.AddBuffTemplatePath(ArcadeBattleEventType.BUFF_ADD_SPEED, true, "slow");
        var template = SceneObject.CreateTemplate("slow");
        template.AddComponent<BuffEffect>();
        Content.AudioSystemTests.Open(("slow", template));
        world.Buffer<ArcadeUnit.Buff>(unit).Add(new() { type = ArcadeUnit.Buff.Type.SPEED, times = 3 * STEP, value = -0.5f });
        Handle HandleOf() => world.Buffer<ArcadeUnit.BuffInstance>(unit) is { Length: > 0 } shown ? shown[0].handle : default;
        Frames(1);
        Assert.Equal(Handle.INVALID, HandleOf());
        Frames(1);
        Assert.NotEqual(Handle.INVALID, HandleOf());
        Frames(3);
        Assert.Equal(0, world.Buffer<ArcadeUnit.BuffInstance>(unit).Length);
    });
}

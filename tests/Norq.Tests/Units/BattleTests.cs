/*
 * Runs whole battles and marches and checks their outcome. Fight builds a world of its own, steps
 * it directly and condenses the result into numbers and a hash, so that two runs can be compared;
 * the other tests advance their world with TestEngine.Frame. Many marches share CreateGroup, which
 * hides the two kinds of groups behind a leader and a march method, and AssertComeToRest, which
 * waits and then checks that the units stand still near a point. The isTeam flag repeats a test
 * for the other kind of unit.
 */
using System;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>Battles and marches with all systems of units and groups.</summary>
public class BattleTests
{
    const int GROUP_SIZE = 36;

    /// <summary>
    /// Simulates two battles side by side, each between two groups.
    /// Returns the number of hits, the number of units that still exist, and a hash of the result.
    /// </summary>
    static (int hits, int left, ulong hash) Fight(float step, bool isTeam, int units = GROUP_SIZE, float seconds = 30)
    {
        // Seeding at the start of each call gives two fights in the same process the same random
        // numbers.
        MainRandom.Seed(7);
        using var world = new World("battle");
        world.AddSystems(typeof(Unit).Assembly);
        world.Add<FrameworkStarted>(world.Create());
        var groups = world.System<UnitGroupSystem>();
        var data = new UnitData
        {
            animation = Figures.Moving(("Idle", 30), ("Attack", 18), ("Run", 18), ("Die", 20)), scale = 0.25f, maxTurnSpeed = 540,
        };
        Archetype soldier = isTeam
            ? ArchetypeContext.Get<PveBattleUnit.Archetype>(world) : ArchetypeContext.Get<SoldierUnit.Archetype>(world);
        Entity[] leaders = new Entity[4];
        for (int i = 0; i < leaders.Length; i++)
        {
            // Leaders 0 and 1 form one battle, 2 and 3 the other, 9 units beside it. Within a
            // pair, the odd leader stands 7 units ahead of the even one and is turned around to
            // face it.
            leaders[i] = groups.Create(new Vector3(i / 2 * 9, 0, i % 2 * 7), Quaternion.Euler(0, i % 2 * 180, 0));
            UnitBuilder builder = new UnitBuilder(world, soldier, data, 1)
                .InitializeSteeringBehaviour(true).InitializeRenderer(Color.white, false).InitializePriority(15);
            for (int k = 0; k < units; k++)
            {
                Entity unit = builder.Build(leaders[i], new UnitGroup.Placement(default, 0));
                // The remainder puts the two leaders of each pair on different teams.
                if (isTeam) world.Set(unit, new PveBattleUnit { Team = (ArcadeTeam)(i % 2), AttackRange = 0.5f, AttackInterval = 0.5f });
            }
            groups.UpdatePlacementsToSquare(leaders[i], immediate: true);
        }
        // The exclusive or flips the lowest bit, so 0 and 1 attack each other, and so do 2 and 3.
        for (int i = 0; i < leaders.Length; i++) groups.Attack(leaders[i], leaders[i ^ 1]);

        int hits = 0;
        float[] health = [1, 1, 1, 1];
        groups.onAttackEffect!.AddListener(hit =>
        {
            hits++;
            // The receiver of a hit can be a unit or a leader. A unit is traced to its leader, and
            // anything else is taken as the leader itself. The result must be one of the four
            // leaders, because the index would otherwise be -1 and the next line would throw.
            int hitGroup = Array.IndexOf(leaders, world.TryGet(hit.receiver, out Unit unit) ? unit.leader : hit.receiver);
            // A hit costs the group a share of its health that shrinks with its size. With 36
            // units, an even group lasts 36 / 0.04 = 900 hits and an odd one 36 / 0.06 = 600, so
            // the sides are unequal and a battle can leave survivors.
            groups.SetHealthRatio(leaders[hitGroup], health[hitGroup] -= (hitGroup % 2 == 0 ? 0.04f : 0.06f) / units);
        });
        for (float time = 0; time < seconds; time += step) world.Update(step);

        int left = 0;
        ulong hash = 14695981039346656037;
        foreach (Chunk chunk in world.Query().All<Unit, LocalTransform>().Build())
        {
            ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
            foreach (int i in chunk)
            {
                left++;
                // The raw bits of each number enter the hash, so even a difference in the last bit
                // changes it. The order in which the units lie in their chunks counts, too.
                foreach (float number in (ReadOnlySpan<float>)[poses[i].Position.x, poses[i].Position.z, poses[i].Rotation.y])
                    hash = (hash ^ BitConverter.SingleToUInt32Bits(number)) * 1099511628211;
            }
        }
        // The ids of the next new entities must be reproducible, too, because they influence how units avoid each other.
        for (int i = 0; i < units; i++) hash = (hash ^ (uint)world.Create().Index) * 1099511628211;
        return (hits, left, hash);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_same_steps_give_the_same_battle(bool isTeam) => TestEngine.Run(() =>
    {
        (int hits, int left, ulong hash) first = Fight(0.05f, isTeam);
        // These limits make sure that the compared battles were real ones: at least 20 of the 144
        // units must be gone, and at least one must be left.
        Assert.InRange(first.hits, 500, 5000);
        Assert.InRange(first.left, 1, 4 * GROUP_SIZE - 20);
        Assert.Equal(first, Fight(0.05f, isTeam));
    });

    /// <summary>
    /// With this many units, jobs are divided among several workers. The results could vary if a worker read values that another worker is
    /// changing.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Large_battles_are_reproducible_with_many_workers(bool isTeam) => TestEngine.Run(() =>
    {
        (int hits, int left, ulong hash) first = Fight(0.1f, isTeam, units: 250, seconds: 3);
        // Two runs without any hit could be equal without having tested the fighting. The 30 steps
        // with 1000 units need not kill anyone, though.
        Assert.True(first.hits > 0);
        Assert.Equal(first, Fight(0.1f, isTeam, units: 250, seconds: 3));
    });

    [Theory]
    [InlineData("soldiers")]
    [InlineData("a team")]
    [InlineData("an arcade")]
    public void Units_whose_data_was_destroyed_do_not_stop_the_others(string army) => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        world.Add<FrameworkStarted>(Framework.DefaultEntity);
        var groups = world.System<UnitGroupSystem>();
        static UnitData Kind() => new() { animation = Figures.Moving(("Attack", 6)), scale = 0.25f, maxSpeed = 1, maxTurnSpeed = 540 };
        // Each side has data of its own, so destroying the first leaves the second side's data
        // intact.
        UnitData lost = Kind(), kept = Kind();
        Entity[] leaders = [groups.Create(default, Quaternion.identity), groups.Create(new Vector3(0, 0, 2), Quaternion.Euler(0, 180, 0))];
        Entity Join(Entity leader, UnitData data, ArcadeTeam team) => army switch
        {
            "a team" => PveBattleUnit.Create(leader, team, data, Color.white),
            "an arcade" => ArcadeSoldierUnit.Create(leader, data, new ArcadeUnitData
            {
                health = 1e6f, speed = 1, attackRadius = 1, attackInterval = 0.5f, team = team,
            }, Color.white),
            _ => SoldierUnit.Create(leader, data, Color.white, false),
        };
        Entity[] soldiers = [Join(leaders[0], lost, ArcadeTeam.PLAYER), Join(leaders[1], kept, ArcadeTeam.ENEMY)];
        for (int i = 0; i < 2; i++) groups.Attack(leaders[i], leaders[1 - i]);
        int hits = 0;
        // Counts only hits by the second side, whose data is kept. The emitter can be its leader
        // or its soldier, depending on the kind of army.
        groups.onAttackEffect!.AddListener(hit => hits += hit.emitter == leaders[1] || hit.emitter == soldiers[1] ? 1 : 0);
        for (int i = 0; i < 30; i++) TestEngine.Frame(0.1f);
        // The data is destroyed in the middle of the fight, after 3 seconds. The same count over
        // the next 3 seconds then shows whether the other side goes on attacking; its limit of 30
        // allows one hit per frame.
        Object.DestroyNow(lost);
        Assert.InRange(hits, 1, 30);
        hits = 0;
        for (int i = 0; i < 30; i++) TestEngine.Frame(0.1f);
        Assert.InRange(hits, 1, 30);
        // The soldier itself still exists, but its animation is gone, and the systems have to cope
        // with that state.
        Assert.False(world.Get<Unit>(soldiers[0]).animation.IsCreated);
        // A unit without data must still be able to die. Arcade units are killed directly, the
        // others through the health of their group.
        if (army == "an arcade") ArcadeUnit.Kill(leaders[0]);
        else groups.SetHealthRatio(leaders[0], 0);
        for (int i = 0; i < 2; i++) TestEngine.Frame(0.1f);
        Assert.Equal((false, true), (Unit.IsAlive(soldiers[0]), Unit.IsAlive(soldiers[1])));
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Giants_can_attack_enemies_that_they_touch(bool isTeam) => TestEngine.Run(() =>
    {
        TeamTests.Begin();
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        var data = new UnitData { animation = Figures.Moving(("Attack", 6)), scale = 0.125f, maxSpeed = 2, maxTurnSpeed = 540 };
        // The second group stands 2 units ahead of the giant and faces away from it, so hits by
        // the giant's side can't depend on the enemy turning to it.
        Entity[] leaders = [groups.Create(default, Quaternion.identity), groups.Create(new Vector3(0, 0, 2), Quaternion.identity)];
        Entity Join(int side, float scale) => isTeam
            ? PveBattleUnit.Create(leaders[side], (ArcadeTeam)side, data, Color.white, scale: scale)
            : ArcadeSoldierUnit.Create(leaders[side], data, new ArcadeUnitData { health = 1, speed = 2 }, Color.white, scale: scale);
        Entity giant = Join(0, scale: 4);
        Join(1, scale: 1);
        PveBattleUnit.InitAttackData(giant, 0, 0.5f);
        groups.Attack(leaders[0], leaders[1]);
        int hits = 0;
        // Both the giant and its leader count as the source, since hits can be reported for
        // either. Hits by the enemy are ignored.
        groups.onAttackEffect!.AddListener(hit => hits += hit.emitter == giant || hit.emitter == leaders[0] ? 1 : 0);
        for (int i = 0; i < 60; i++) TestEngine.Frame(0.1f);
        Assert.InRange(hits, 1, 60);
    });

    [Theory]
    [InlineData(30)]
    [InlineData(20)]
    public void A_group_keeps_its_formation_at_low_frame_rates(int framesPerSecond) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        var quality = new AdaptiveQualitySystem();
        quality.OnInitialize();
        quality.Attach(0, new AdaptiveQuality { lods = [new() { maxUnitMeshes = GROUP_SIZE }] });
        quality.SetLevel(0);
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        var data = new UnitData { animation = Figures.Moving(("Idle", 30)), radiusScale = 0.2f, maxTurnSpeed = 540 };
        Entity leader = groups.Create(new Vector3(32, 0, 20), Quaternion.identity);
        for (int i = 0; i < GROUP_SIZE; i++) SoldierUnit.Create(leader, data, Color.white, invincible: false);
        groups.UpdatePlacementsToSquare(leader, immediate: true);
        TestEngine.Frame();
        groups.March(leader, 5, new Vector3(32, 0, 35), navigate: false);
        // The simulated time is 8 seconds at both rates, in 240 steps at 30 frames per second and
        // in 160 longer ones at 20.
        for (int i = 0; i < 8 * framesPerSecond; i++) TestEngine.Frame(1f / framesPerSecond);
        LocalTransform head = world.Get<LocalTransform>(leader);
        foreach (ref UnitGroup.Placement slot in world.Buffer<UnitGroup.Placement>(leader))
        {
            LocalTransform unit = world.Get<LocalTransform>(slot.member);
            // Slots are relative to the leader, so its current position and rotation turn them
            // into world positions. A member may be off by its own radius, and by 10 degrees in
            // its direction.
            Assert.InRange((head.TransformPoint(slot.relative) - unit.Position).magnitude, 0, world.Get<SteeringAgent>(slot.member).radius);
            Assert.InRange(GeometryUtils.Angle(head.Rotation, unit.Rotation), 0, 10);
        }
    });

    /// <summary>The leader turns towards its attackers when it arrives. This must not make its members run to other positions.</summary>
    [Fact]
    public void A_chased_group_keeps_its_formation_when_it_arrives() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        UnitGroupSystem groups = Framework.Get<UnitGroupSystem>();
        var data = new UnitData { animation = Figures.Moving(("Idle", 30)), radiusScale = 0.2f, maxTurnSpeed = 540 };
        Entity Create(float z)
        {
            Entity leader = groups.Create(new Vector3(32, 0, z), Quaternion.identity);
            for (int i = 0; i < 25; i++) SoldierUnit.Create(leader, data, Color.white, invincible: false);
            groups.UpdatePlacementsToSquare(leader, immediate: true);
            return leader;
        }
        // The hunters start 15 units behind the hunted group, which marches straight away from
        // them. Its leader therefore has a reason to turn around at the end.
        Entity hunted = Create(20), hunters = Create(5);
        TestEngine.Frame();
        groups.Attack(hunters, hunted);
        groups.March(hunted, 5, new Vector3(32, 0, 35), navigate: false);
        // Waits for the arrival, but for no more than 150 frames or 7.5 seconds.
        for (int i = 0; i < 150 && !groups.IsArrive(hunted); i++) TestEngine.Frame(0.05f);
        // The positions are listed by slot, so the same index means the same slot before and
        // after, whichever member fills it.
        Vector3[] Positions() =>
            Array.ConvertAll(world.Buffer<UnitGroup.Placement>(hunted).AsSpan().ToArray(), slot => world.Get<LocalTransform>(slot.member).Position);
        Vector3[] before = Positions();
        // These 5 seconds give the leader time to turn and the members time to react to it.
        for (int i = 0; i < 100; i++) TestEngine.Frame(0.05f);
        Vector3[] after = Positions();
        // Half the group's radius allows small corrections, but not a run to the opposite side of
        // the formation.
        for (int i = 0; i < after.Length; i++)
            Assert.InRange((after[i] - before[i]).magnitude, 0, groups.GetRadius(hunted) / 2);
    });

    /// <summary>Creates a group. Returns its leader, and a method that makes it march.</summary>
    /// <param name="maxDistance">The units' <see cref="ArcadeUnitData.autonomousMoveDistance"/>. Ignored if "isTeam" is true.</param>
    static (Entity leader, Action<Vector3> march) CreateGroup(
        bool isTeam, int units, Vector3 position, float speed = 6, float maxDistance = 1, float size = 0.1f)
    {
        var data = new UnitData { animation = Figures.Moving(("Idle", 30)), radiusScale = size, maxSpeed = speed, maxTurnSpeed = 540 };
        if (isTeam)
        {
            // Both kinds are built in the same order: the object is placed, then the group is
            // created, then its units, and the layout comes last because it needs the members. The
            // returned method calls the March of that kind, so a test needn't know which one it
            // has.
            PveBattleUnitGroup team = new SceneObject("team").AddComponent<PveBattleUnitGroup>();
            team.transform.position = position;
            team.Create(ArcadeTeam.PLAYER);
            team.CreateUnits(units, data);
            team.UpdatePlacements(true);
            return (team.handle, to => team.March(to));
        }
        // Arcade units get their speed twice, here and as the maximum in the unit data, and both
        // must agree for a test to rely on it.
        var troop = new ArcadePveTroopData
        {
            data = new ArcadeUnitData { health = 1, speed = speed, autonomousMoveDistance = maxDistance }
        };
        ArcadeUnitGroup group = new SceneObject("arcade").AddComponent<ArcadeUnitGroup>();
        group.transform.position = position;
        group.Create((int)ArcadeTeam.PLAYER);
        group.CreateUnits(units, data, troop);
        group.UpdatePlacements(true);
        return (group.handle, to => group.March(to));
    }

    [Theory]
    [InlineData(true, 1, 14, 6)]
    [InlineData(false, 1, 14, 6)]
    [InlineData(false, 1, 30, 9)]
    [InlineData(false, 3, 14, 6)] // three groups that are sent to the same position
    public void Fast_units_stop_around_their_leader(bool isTeam, int groupCount, int units, float speed) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        var to = new Vector3(40, 0, 30);
        // The groups start 10 units apart, at z = 20, 30 and 40, and meet at the destination.
        for (int i = 0; i < groupCount; i++) CreateGroup(isTeam, units, new Vector3(20, 0, 20 + 10 * i), speed).march(to);
        // The allowed distance grows with the crowd: 2 units for one group, 4 for three.
        AssertComeToRest(world, groupCount * units, to, 1 + groupCount);
    });

    /// <summary>
    /// Waits 20 seconds, then compares the positions over one more second. A unit may shift by 0.1
    /// in that second and must be within "away" of the destination, measured without the height.
    /// The count is checked first, so lost or additional units fail the test, too.
    /// </summary>
    static void AssertComeToRest(World world, int count, Vector3 to, float away)
    {
        for (int i = 0; i < 400; i++) TestEngine.Frame(0.05f);
        Query units = world.Query().All<Unit, LocalTransform>().Build();
        // Copied to an array, because the temporary memory must not be used after further frames.
        // The later comparison by index needs the order of the query, which holds as long as no
        // unit is created or destroyed in between.
        LocalTransform[] before = [.. units.ToComponents<LocalTransform>(Allocator.Temporary).AsSpan()];
        for (int i = 0; i < 20; i++) TestEngine.Frame(0.05f);
        ReadOnlySpan<LocalTransform> after = units.ToComponents<LocalTransform>(Allocator.Temporary);
        Assert.Equal(count, after.Length);
        for (int i = 0; i < after.Length; i++)
        {
            Assert.InRange((after[i].Position - before[i].Position).magnitude, 0, 0.1f);
            Assert.InRange((after[i].Position - to).xz().magnitude, 0, away);
        }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_units_of_a_new_group_face_ahead(bool isTeam) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        Entity leader = CreateGroup(isTeam, 25, new Vector3(32, 0, 32), speed: 2).leader;
        for (int i = 0; i < 80; i++) TestEngine.Frame(0.05f);
        int others = 0;
        // The group was created without a rotation, so ahead means the identity, and 20 degrees
        // are allowed.
        foreach (ref UnitGroup.Placement slot in world.Buffer<UnitGroup.Placement>(leader))
            if (GeometryUtils.Angle(world.Get<LocalTransform>(slot.member).Rotation, Quaternion.identity) > 20) others++;
        Assert.InRange(others, 0, 1); // one unit may still face the direction of its last steps
    });

    /// <summary>The new units all have the same slot position, because the group's layout isn't updated after they have joined.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Units_that_join_a_group_later_arrive_and_stop_with_it(bool isTeam) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        var to = new Vector3(40, 0, 30);
        (Entity leader, Action<Vector3> march) = CreateGroup(isTeam, 2, new Vector3(20, 0, 30));
        // The new units are larger and slower than the two that the group starts with: 0.4 instead
        // of 0.1 in radius scale, and 4 instead of 6 in speed.
        var large = new UnitData { animation = Figures.Moving(("Idle", 30)), radiusScale = 0.4f, maxSpeed = 4, maxTurnSpeed = 540 };
        for (int i = 0; i < 30; i++)
        {
            if (isTeam) PveBattleUnit.Create(leader, ArcadeTeam.PLAYER, large, Color.white);
            else ArcadeSoldierUnit.Create(leader, large, new ArcadeUnitData { health = 1, speed = 4, autonomousMoveDistance = 1 }, Color.white);
        }
        // The march begins before any frame has run since the units joined, so they have to catch
        // up and sort themselves out on the way.
        march(to);
        // 2 + 30 units must arrive. They may be 8 units away, as large units that share one slot
        // need much more room.
        AssertComeToRest(world, 32, to, 8);
    });

    /// <summary>The new units are all created at the leader's position, and have to spread from there.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Units_that_join_a_standing_group_find_space_in_it(bool isTeam) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        var position = new Vector3(20, 0, 30);
        Entity leader = CreateGroup(isTeam, 12, position).leader;
        // The first 12 units get a second to settle, so that the group is really standing when the
        // others join.
        for (int i = 0; i < 20; i++) TestEngine.Frame(0.05f);
        var data = new UnitData { animation = Figures.Moving(("Idle", 30)), radiusScale = 0.1f, maxSpeed = 6, maxTurnSpeed = 540 };
        for (int i = 0; i < 12; i++)
        {
            if (isTeam) PveBattleUnit.Create(leader, ArcadeTeam.PLAYER, data, Color.white);
            else ArcadeSoldierUnit.Create(leader, data, new ArcadeUnitData { health = 1, speed = 6, autonomousMoveDistance = 1 }, Color.white);
        }
        AssertComeToRest(world, 24, position, 2);
        Query query = world.Query().All<Unit, LocalTransform, SteeringAgent>().Build();
        ReadOnlySpan<LocalTransform> units = query.ToComponents<LocalTransform>(Allocator.Temporary);
        // All units here have the same radius scale, so the radius of the first one serves for
        // each pair.
        float radius = query.ToComponents<SteeringAgent>(Allocator.Temporary)[0].radius;
        // Compares each pair once. Units touch at twice the radius, so a slight overlap passes,
        // but no centre may lie within the radius of another unit.
        for (int i = 0; i < units.Length; i++)
            for (int k = 0; k < i; k++) Assert.True((units[i].Position - units[k].Position).xz().magnitude > radius);
    });

    [Fact]
    public void Groups_that_are_created_at_the_same_position_stop_moving() => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        var position = new Vector3(20, 0, 30);
        var data = new UnitData { animation = Figures.Moving(("Idle", 30)), radiusScale = 0.1f, maxSpeed = 6, maxTurnSpeed = 540 };
        var arcade = new ArcadeUnitData { health = 1, speed = 6, autonomousMoveDistance = 1 };
        for (int group = 0; group < 2; group++)
        {
            // The groups are created without CreateGroup and their layout is never updated here,
            // so 60 units have to find their places around one point by avoidance.
            Entity leader = Framework.Get<UnitGroupSystem>().Create(position, Quaternion.identity);
            for (int i = 0; i < 30; i++) ArcadeSoldierUnit.Create(leader, data, arcade, Color.white);
        }
        AssertComeToRest(world, 60, position, 4);
    });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Late_units_walk_around_a_tower(bool isTeam) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        Transform tower = new SceneObject("tower").AddComponent<TerrainTowerGun>().transform;
        tower.GetComponent<TerrainTowerGun>()!.rotationRoot = new SceneObject("barrel");
        tower.position = new Vector3(30, 0, 30);
        var gun = new UnitData { animation = Figures.Moving(("Idle", 30)), radiusScale = 1.5f, maxSpeed = 1, maxTurnSpeed = 540 };
        TowerGunUnit.Create(Framework.Get<UnitGroupSystem>().Create(tower.position, Quaternion.identity), gun, default, tower, 1);
        Entity leader = CreateGroup(isTeam, 8, new Vector3(45, 0, 30)).leader;
        for (int i = 0; i < 40; i++) TestEngine.Frame(0.05f);
        // The group gets 2 seconds to settle before one of its members is picked to be the late
        // one.
        Entity late = world.Buffer<UnitGroup.Placement>(leader)[0].member;
        Vector3 PositionOf(Entity one) => world.Get<LocalTransform>(one).Position;
        // Get returns a reference, so this moves the unit at once, without a walk. The tower at x
        // = 30 is now between it and its leader at x = 45. The 0.5 in z keeps the unit off the
        // line through the tower's centre.
        world.Get<LocalTransform>(late).Position = new Vector3(20, 0, 30.5f);
        for (int i = 0; i < 200; i++)
        {
            TestEngine.Frame(0.05f);
            // Checked after each frame, because a unit that walked through the tower would look
            // fine at the end. The lower limit equals the tower's radius scale, and the upper one
            // catches a unit that runs away.
            Assert.InRange((PositionOf(late) - tower.position).xz().magnitude, 1.5f, 20);
        }
        // The way back is about 25 units, which takes a little over 4 seconds at speed 6, so 10
        // seconds leave time for the detour.
        Assert.InRange((PositionOf(late) - PositionOf(leader)).xz().magnitude, 0, 3);
    });

    [Theory]
    [InlineData(true, 18, 1)]
    [InlineData(false, 18, 1)]
    [InlineData(false, 4.5f, 4)] // another group stands next to the destination
    public void No_unit_stays_behind_another_group_that_blocks_the_path(
        bool isTeam, float before, float maxDistance) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        var sent = new Entity[5];
        for (int i = 0; i < sent.Length; i++)
        {
            float z = 8 + 12 * i;
            // Five lanes, 12 units apart, repeat the same situation. With 18, the blocking group
            // stands at x = 32, in the middle of the way from 14 to 50. With 4.5, it stands at
            // 45.5, right before the destination.
            CreateGroup(isTeam, 30, new Vector3(50 - before, 0, z), maxDistance: maxDistance);
            (sent[i], Action<Vector3> march) = CreateGroup(isTeam, 30, new Vector3(14, 0, z), maxDistance: maxDistance);
            march(new Vector3(50, 0, z));
        }
        for (int i = 0; i < 500; i++) TestEngine.Frame(0.05f);
        // Each member must be near its own leader, not just near the destination. The limit is 3
        // units, or 4.5 where the units may move up to 4 units on their own.
        foreach (Entity leader in sent)
            foreach (ref UnitGroup.Placement slot in world.Buffer<UnitGroup.Placement>(leader))
                Assert.InRange(
                    (world.Get<LocalTransform>(slot.member).Position - world.Get<LocalTransform>(leader).Position).xz().magnitude,
                    0, MathF.Max(3, maxDistance + 0.5f));
    });

    /// <summary>The unit must follow its leader immediately, instead of running on the spot until the leader's march is over.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_single_unit_can_leave_a_group_that_surrounds_it(bool isTeam) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        var position = new Vector3(10, 0, 30);
        // The larger group is created first at the same position, so the single unit is in the
        // middle of it from the start.
        CreateGroup(isTeam, 30, position);
        (Entity leader, Action<Vector3> march) = CreateGroup(isTeam, 1, position);
        for (int i = 0; i < 60; i++) TestEngine.Frame(0.05f);
        march(new Vector3(60, 0, 30));
        // At the top speed of 6, the 50 units take more than 8 seconds. The check after 4 seconds
        // therefore sees the leader on its way, and a unit that waited for the end of the march
        // would be far behind.
        for (int i = 0; i < 80; i++) TestEngine.Frame(0.05f);
        Vector3 king = world.Get<LocalTransform>(world.Buffer<UnitGroup.Placement>(leader)[0].member).Position;
        Assert.InRange((king - world.Get<LocalTransform>(leader).Position).xz().magnitude, 0, 4);
    });

    /// <summary>No unit may run through the other group, not even one at the rear of its own group.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Groups_with_crossing_paths_avoid_each_other(bool isTeam) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        // Both paths are 40 units long and cross at (32, 32), halfway. With equal speeds, the
        // groups reach the crossing at the same time.
        Action<Vector3> north = CreateGroup(isTeam, 40, new Vector3(32, 0, 12), speed: 4, size: 0.2f).march;
        Action<Vector3> east = CreateGroup(isTeam, 40, new Vector3(12, 0, 32), speed: 4, size: 0.2f).march;
        for (int i = 0; i < 20; i++) TestEngine.Frame(0.05f);
        north(new Vector3(32, 0, 52));
        east(new Vector3(52, 0, 32));
        Query query = world.Query().All<Unit, LocalTransform, SteeringAgent>().Build();
        for (int frame = 0; frame < 200; frame++)
        {
            TestEngine.Frame(0.05f);
            // Fetched anew in each frame, as the temporary memory isn't valid beyond it.
            ReadOnlySpan<LocalTransform> units = query.ToComponents<LocalTransform>(Allocator.Temporary);
            float radius = query.ToComponents<SteeringAgent>(Allocator.Temporary)[0].radius;
            // Checks all 3160 pairs of the 80 units in each frame, so that a short passage through
            // another unit is noticed, too.
            for (int i = 0; i < units.Length; i++)
                for (int k = 0; k < i; k++) Assert.True((units[i].Position - units[k].Position).xz().magnitude > radius);
        }
    });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Late_units_have_the_right_of_way_until_they_are_back(bool isTeam) => TestEngine.Run(() =>
    {
        World world = TeamTests.Begin();
        var home = new Vector3(40, 0, 30);
        Entity leader = CreateGroup(isTeam, 30, home).leader;
        for (int i = 0; i < 40; i++) TestEngine.Frame(0.05f);
        Entity late = world.Buffer<UnitGroup.Placement>(leader)[0].member, other = world.Buffer<UnitGroup.Placement>(leader)[1].member;
        // One member is set 20 units away from its group, while the leader and the others stay at
        // home.
        world.Get<LocalTransform>(late).Position = new Vector3(20, 0, 30);
        float Away() => (world.Get<LocalTransform>(late).Position - home).xz().magnitude;
        // Stops at the first frame in which the unit is within 2 units of home, because its
        // priority must be read before it is back in place.
        for (int i = 0; i < 200 && Away() > 2; i++) TestEngine.Frame(0.05f);
        // Fails if the unit didn't come back within 10 seconds. A frame at speed 6 covers 0.3
        // units, so a walking unit can't skip the range from 1.5 to 2.
        Assert.InRange(Away(), 1.5f, 2);
        int PriorityOf(Entity one) => world.Get<SteeringCollisionAvoidance>(one).priority;
        Assert.True(PriorityOf(late) > PriorityOf(other));
        // After 5 more seconds the unit has rejoined, and its priority must be back to that of a
        // member that never left.
        for (int i = 0; i < 100; i++) TestEngine.Frame(0.05f);
        Assert.Equal(PriorityOf(other), PriorityOf(late));
    });
}

/*
 * Checks unit groups: layouts, the assignment of members to slots, marches, enemies, picking,
 * effects and removal. Field creates a world with the UnitGroupSystem and the systems named by the
 * test. A group is a leader entity with a buffer of Placement slots relative to it, and a parallel
 * buffer of PlacementRedirectIndex that says whose slot each member walks to. Tests usually change
 * a group through the UnitGroupSystem, call World.Update so that the systems process the request,
 * and then read the buffers and components.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;
using static Norq.UnitGroup;

namespace Norq.Tests.Units;

public class GroupTests
{
    /// <summary>Flat terrain with groups of soldiers.</summary>
    sealed class Field : IDisposable
    {
        public readonly World world = new("test");
        public readonly UnitGroupSystem groups;

        /// <summary>
        /// The systems are known only as Type objects here, so the generic World.System method is
        /// closed over each of them by reflection. They are created in the order given.
        /// </summary>
        public Field(params Type[] systems)
        {
            groups = world.System<UnitGroupSystem>();
            world.Add(world.Create(), new TerrainAltitude());
            foreach (Type system in systems) typeof(World).GetMethod(nameof(World.System))!.MakeGenericMethod(system).Invoke(world, null);
        }

        public Entity Group(Vector3 position, params ReadOnlySpan<Placement> slots)
        {
            Entity leader = groups.Create(position, Quaternion.identity);
            foreach (Placement slot in slots) Join(leader, slot);
            return leader;
        }

        /// <summary>
        /// Many expected numbers below depend on these defaults, a radius of 0.5 and a speed of 2.
        /// </summary>
        public Entity Join(Entity leader, Placement slot, float radius = 0.5f, float speed = 2) =>
            new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), null, 1)
                .SetCustomRadius(radius).SetCustomSpeed(speed)
                .InitializeSteeringBehaviour(true).InitializeRenderer(Color.white, drawBehind: true).Build(leader, slot);

        /// <summary>
        /// The span refers to the group's buffer itself, so tests can change slots through it. Get
        /// it again after adding or removing members.
        /// </summary>
        public Span<Placement> Slots(Entity leader) => world.Buffer<Placement>(leader).AsSpan();
        public ref LocalTransform Pose(Entity entity) => ref world.Get<LocalTransform>(entity);

        /// <summary>Each slot's x and z.</summary>
        public string SlotPositions(Entity leader) =>
            string.Join(' ', Slots(leader).ToArray().Select(static slot => Text(slot.relative.xz())));

        /// <summary>
        /// The value at index i is the index of the slot that member i walks to. Without any swaps
        /// it is i itself.
        /// </summary>
        public string Redirects(Entity leader) => string.Join(' ',
            world.Buffer<PlacementRedirectIndex>(leader).AsSpan().ToArray().Select(static redirect => redirect.value));

        public void Dispose() => world.Dispose();
    }

    /// <summary>
    /// The position is relative to the leader. Members of different batches never share a row or
    /// swap slots.
    /// </summary>
    static Placement At(float x, float z = 0, int batch = 0) => new(new Vector3(x, 0, z), batch);

    /// <summary>Rounds to three decimals, and avoids -0.</summary>
    static string Text(Vector2 position) =>
        FormattableString.Invariant($"{MathF.Round(position.x, 3) + 0f},{MathF.Round(position.y, 3) + 0f}");

    /// <summary>
    /// Rows are ordered from front to back by batch, and the layout also sorts the slots in the
    /// buffer, so an index may refer to another member afterwards.
    /// </summary>
    [Fact]
    public void Members_stand_in_rows_by_batch() => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity four = field.Group(default);
        for (int i = 0; i < 4; i++) field.Join(four, At(9), radius: 1);
        field.groups.UpdatePlacementsToSquare(four);
        // Neighbours are 2 * 1.075 = 2.15 apart for a radius of 1. The rows are centred in z, but
        // shifted by half a radius in x: (-1.575 + 0.575) / 2 = -0.5.
        Assert.Equal("-1.575,1.075 0.575,1.075 -1.575,-1.075 0.575,-1.075", field.SlotPositions(four));
        // This is the square root of 4 * 1.075, for four members of radius 1.
        Assert.Equal(2.074f, field.groups.GetRadius(four), 3);
        Assert.Equal(2.074f, field.world.Get<VisibilityBounds>(four).visibleRadius, 3);

        // Each batch starts a new row. The dead member isn't arranged: its slot keeps its old position.
        Entity mixed = field.Group(default, At(7, 7, batch: 2), At(0, 0, batch: 1), At(0), At(5, 5));
        field.Slots(mixed)[3].IsAlive = false;
        field.groups.UpdatePlacementsToSquare(mixed);
        // The buffer is now in the order of batches 0, 0, 1, 2. The dead member belongs to batch
        // 0, which is why its 5,5 has moved from the last place to the second.
        Assert.Equal("-0.25,1.075 5,5 -0.25,0 -0.25,-1.075", field.SlotPositions(mixed));

        // The large member makes the layout wide enough for all 40 small members in one row. But a row has at most 31 members.
        Entity crowd = field.Group(default);
        for (int i = 0; i < 40; i++) field.Join(crowd, At(0), radius: 0.01f);
        field.Join(crowd, At(0, 0, batch: 1), radius: 100);
        field.groups.UpdatePlacementsToSquare(crowd);
        // GroupBy keeps the order of first appearance, so the counts run from the front row to the
        // back. The large member has its own batch and thus its own row.
        Assert.Equal([31, 9, 1], field.Slots(crowd).ToArray().GroupBy(static slot => slot.relative.z).Select(static row => row.Count()));

        // The layout doesn't move the slots of members without a SteeringAgent.
        new UnitBuilder(field.world, ArchetypeContext.Get<PlaceholderUnit.Archetype>(field.world), null, 1).Build(four, At(0, 5));
        field.groups.UpdatePlacementsToSquare(four);
        Assert.EndsWith(" 0,5", field.SlotPositions(four));

        Entity dead = field.Group(default, At(3));
        field.Slots(dead)[0].IsAlive = false;
        field.groups.UpdatePlacementsToSquare(dead);
        // If nobody is alive, the slot isn't left at 3,0 as in the mixed group: it moves to the
        // centre, and the radius is 0.5.
        Assert.Equal(("0,0", 0.5f), (field.SlotPositions(dead), field.groups.GetRadius(dead)));
    });

    /// <summary>
    /// Explicit slots survive the random layout and don't count towards its radius, but
    /// UpdatePlacements includes them when it calculates the radius again.
    /// </summary>
    [Fact]
    public void The_random_layout_keeps_slots_that_were_set_explicitly() => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity leader = field.Group(default, At(0), At(0), At(0));
        field.groups.SetPlacement(leader, field.Slots(leader)[1].member, invincible: true, new Vector3(4, 0, 3));
        field.groups.UpdatePlacementsRandom(leader);
        float radius = field.groups.GetRadius(leader);
        // Three members of radius 0.5 give sqrt(3 * 1.15) * 0.5, about 0.93. The explicit slot is
        // at a distance of 5, far outside this circle.
        Assert.Equal((MathF.Sqrt(3 * 1.15f) / 2, "4,3", true),
            (radius, field.SlotPositions(leader).Split(' ')[1], field.Slots(leader)[1].IsInvincible));
        // The other slots lie inside the circle, and not exactly in its centre.
        Assert.True(field.Slots(leader)[0].relative.magnitude is > 0 and var away && away <= radius);
        field.groups.UpdatePlacements(leader);
        // The farthest slot is sqrt(4 * 4 + 3 * 3) = 5 away, and the member standing there adds
        // its radius of 0.5.
        Assert.Equal(5.5f, field.groups.GetRadius(leader));
    });

    [Fact]
    public void Members_can_be_moved_to_their_slots_immediately() => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(UpdatePlacementImmediateSystem));
        Entity leader = field.Group(new Vector3(10, 0, 0), At(0, 2), At(0, 3));
        field.world.Update(0.1f);
        field.Slots(leader)[1].IsAlive = false;
        field.Pose(leader).Rotation = Quaternion.Euler(0, 90, 0);
        Entity first = field.Slots(leader)[0].member;
        field.world.Update(0.1f);
        // The leader has turned, but nobody requested an update, so the member is still where the
        // first update put it.
        Assert.Equal("10,2", Text(field.Pose(first).Position.xz()));
        Entity dead = field.Slots(leader)[1].member;
        Vector3 bodyPosition = field.Pose(dead).Position;
        field.world.Get<Unit.StateMachine>(dead).Die(immediate: false);
        // Pretends that an earlier assignment sent the first member to the second slot.
        field.world.Buffer<PlacementRedirectIndex>(leader)[0].value = 1;
        field.groups.UpdatePlacements(leader, immediate: true);
        field.world.Update(0.1f);
        Assert.Equal("0 1", field.Redirects(leader)); // reset, or the first member would now walk to the second slot
        // The leader faces +x now, so the slot 2 in front of it is at 10 + 2 = 12. The member
        // takes over the leader's rotation too.
        Assert.Equal(("12,0", field.Pose(leader).Rotation), (Text(field.Pose(first).Position.xz()), field.Pose(first).Rotation));
        // An immediate update also marks the slot of the dead member for immediate removal, but
        // not the slot of the living one.
        Assert.Equal([false, true], field.Slots(leader).ToArray().Select(static slot => slot.IsImmediateRemove));
        Assert.Equal(bodyPosition, field.Pose(dead).Position); // the body isn't moved with its slot
        // A dead siege unit isn't moved either, although its slot stays marked as alive.
        field.Slots(leader)[1] = new Placement(dead, default, 0).SetIsVirtual(true);
        field.groups.UpdatePlacements(leader, immediate: true);
        field.world.Update(0.1f);
        Assert.Equal(bodyPosition, field.Pose(dead).Position);
    });

    /// <summary>
    /// In the first case, the members stand at x = 3, 0 and 1.2, and the slots are at 0, 1 and 2.
    /// So the first member gets slot 2, the second slot 0 and the third slot 1, which is written as
    /// "2 0 1".
    /// </summary>
    [Theory]
    [InlineData("2 0 1", "3,0 0,0 1.2,0", "0,0 1,0 2,0")]
    [InlineData("1 0", "5,0 0,0", "0,0 5,0")]
    [InlineData("0 1 2", "0,9 0,0 0,5", "0,0 0,5 0,9", 0, 1, 2)] // three batches: members only swap slots with members of the same batch
    [InlineData("1 0 2", "5,0 0,0 0,0", "0,0 5,0 9,0", 0, 0, 1)]
    public void Members_are_assigned_to_near_slots(
        string redirects, string members, string slots, params int[] batches) => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(UpdatePlacementSystem));
        static Vector2 ReadOne(string position) =>
            new(float.Parse(position.Split(',')[0], null), float.Parse(position.Split(',')[1], null));
        static Vector2[] Read(string positions) => Array.ConvertAll(positions.Split(' '), ReadOne);
        Vector2[] from = Read(members), to = Read(slots);
        Entity leader = field.Group(new Vector3(10, 0, 10));
        for (int i = 0; i < to.Length; i++)
        {
            // Cases without batches put everyone into batch 0, because ElementAtOrDefault returns
            // 0 beyond the end of the array.
            Entity member = field.Join(leader, At(to[i].x, to[i].y, batches.ElementAtOrDefault(i)));
            // Positions in the test data are relative to the leader, which stands at (10, 0, 10)
            // without rotation.
            field.Pose(member).Position = new Vector3(10 + from[i].x, 0, 10 + from[i].y);
        }
        field.groups.UpdatePlacements(leader);
        field.world.Update(0.1f);
        string start = string.Join(' ', Enumerable.Range(0, to.Length));
        Assert.Equal(start, field.Redirects(leader)); // members keep their slots, because the group is out of view
        field.world.Get<Visibility>(leader).value = true;
        field.world.Update(0.1f);
        Assert.Equal(start, field.Redirects(leader)); // the request was dropped, not postponed until the group is in view
        field.groups.UpdatePlacements(leader);
        field.world.Update(0.1f);
        Assert.Equal(redirects, field.Redirects(leader));
    });

    [Fact]
    public void Only_members_that_can_march_swap_slots() => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(UpdatePlacementSystem));
        // Only the slots 0 and 2 belong to ordinary living members. The others are static, virtual
        // or dead, and must keep their index in the redirects.
        Entity leader = field.Group(default, At(0), At(1).SetIsStatic(true), At(2), At(3).SetIsVirtual(true), At(4));
        field.Slots(leader)[4].IsAlive = false;
        for (int i = 0; i < 5; i++) field.Pose(field.Slots(leader)[i].member).Position = new Vector3(4 - i, 0, 0);
        field.groups.UpdatePlacements(leader);
        field.world.Get<Visibility>(leader).value = true;
        field.world.Update(0.1f);
        // Members 0 and 2 stand at x = 4 and 2. Keeping their slots would cost 16 + 0 in squared
        // distances, and swapping costs 4 + 4, so they swap.
        Assert.Equal("2 1 0 3 4", field.Redirects(leader));

        // A member that stays in one place, such as a wall, must keep its slot when another member is removed.
        field.groups.RemoveMember(leader, field.Slots(leader)[0].member);
        // The wall has moved to index 0, but its redirect value is still 1, which is now the slot
        // at x = 2. The result must be its own slot at x = 1, so redirects don't apply to static
        // members.
        Vector3 wall = GetDestination(
            field.Pose(leader), field.world.Buffer<Placement>(leader), field.world.Buffer<PlacementRedirectIndex>(leader), 0);
        Assert.Equal(new Vector3(1, 0, 0), wall);
    });

    [Fact]
    public void Large_groups_walk_short_distances_to_their_slots() => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(UpdatePlacementSystem));
        Entity leader = field.Group(default);
        for (int i = 0; i < 256; i++) field.Join(leader, At(0));
        field.groups.UpdatePlacementsToSquare(leader);
        // Multiplying by the odd number 37 modulo 256 reaches each slot exactly once. No member
        // starts on its own slot, since 36 * i + 11 is odd and so never a multiple of 256. The
        // leader stands at the origin, so relative positions can be used as world positions.
        Span<Placement> slots = field.Slots(leader);
        // Each member stands on another member's slot.
        for (int i = 0; i < 256; i++) field.Pose(slots[i].member).Position = slots[(i * 37 + 11) % 256].relative;
        field.world.Get<Visibility>(leader).value = true;
        field.world.Update(0.1f);
        Buffer<PlacementRedirectIndex> redirects = field.world.Buffer<PlacementRedirectIndex>(leader);
        // Every slot must be used once: with 256 distinct values, no two members share a slot.
        Assert.Equal(256, redirects.AsSpan().ToArray().Distinct().Count());
        // A member may get a slot beside its position, because squared distances are rounded to multiples of 1/56 of the longest one.
        float longest = 0, distance = 0;
        // Finds the longest possible squared distance between any member and any slot, which sets
        // the size of a rounding step, and the longest one that was actually assigned.
        for (int i = 0; i < 256; i++)
        {
            foreach (Placement slot in slots)
                longest = MathF.Max(longest, (field.Pose(slots[i].member).Position - slot.relative).sqrMagnitude);
            distance = MathF.Max(distance, (field.Pose(slots[i].member).Position - slots[redirects[i].value].relative).sqrMagnitude);
        }
        // A squared distance of up to half a step is rounded to 0 and can't be told from standing
        // on the slot. The additional 0.001 allows for float errors.
        Assert.True(distance <= longest / 56 * 0.501f, $"a member walks a squared distance of {distance}, the longest is {longest}");
    });

    /// <summary>
    /// The ratio applies to the five ordinary members, and the number of survivors is rounded up:
    /// 0.5 * 5 = 2.5 leaves 3, and 0.95 * 5 = 4.75 leaves all 5.
    /// </summary>
    [Theory]
    [InlineData(0.5f, "10101")]
    [InlineData(1, "11111")]
    [InlineData(0, "00000")]
    [InlineData(0.95f, "11111")]
    public void Members_die_until_the_health_ratio_is_reached(float ratio, string alive) => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity leader = field.Group(default, At(0), At(0), At(0), At(0), At(0), At(0), At(0));
        field.Slots(leader)[5].SetIsInvincible(true);
        field.Slots(leader)[6].SetIsVirtual(true);
        // A fixed seed makes the choice of the victims repeatable, so the test can expect the
        // exact pattern "10101".
        var random = new RandomState(0x9E3779B9);
        HealthRatioSystem.KillMembers(field.world.Buffer<Placement>(leader), ratio, ref random);
        // The second call must not kill anyone else, because the ratio has been reached already.
        HealthRatioSystem.KillMembers(field.world.Buffer<Placement>(leader), ratio, ref random);
        // The invincible and the virtual member stay alive even at a ratio of 0, hence the "11" at
        // the end.
        Assert.Equal($"{alive}11", string.Concat(field.Slots(leader).ToArray().Select(static slot => slot.IsAlive ? 1 : 0)));
    });

    /// <summary>
    /// An ordered duration is meant for the straight line and is scaled by the length of the real
    /// path. In the first case, the line to (3, 0, 4) is 5 long and the path 3 + 4 = 7, so 5
    /// seconds become 7. In the second, the line to (4, 3, 0) is 5 long but only 4 on the ground,
    /// so 10 seconds become 8.
    /// </summary>
    [Theory]
    [InlineData(5, 3, 0, 4, true, 7, "0,0@0 3,0@3 3,4@7")]
    [InlineData(10, 4, 3, 0, false, 8, "0,0@0 4,0@8")]
    [InlineData(5, 3, 0, 4, true, 5, "0,0@0 3,4@5", false)] // if there is no path, the group marches in a straight line
    public void Marches_take_longer_on_longer_paths(float ordered, float x, float y, float z, bool navigate, float duration,
        string corners, bool isFound = true) => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(MarchSystem));
        Entity leader = field.Group(default);
        field.groups.March(leader, ordered, new Vector3(x, y, z), navigate);
        // The path request is a separate entity. The test needs it to play the part of the
        // navigation system.
        Entity order = field.world.Get<LastOrder>(leader).value;
        field.world.Update(0.1f);
        // A march that needs a path isn't ready until the path has been answered, but a straight
        // one is ready after the first update.
        Assert.Equal(navigate, !field.world.Get<March>(leader).IsReady);
        if (!isFound) field.world.Get<NavPath>(order).status = NavStatus.INVALID;
        else if (navigate) Answer(field.world, order, new(0, 0), new(3, 0), new(3, 4));
        field.world.Update(0.1f);
        March march = field.world.Get<March>(leader);
        Assert.Equal((duration, 0f, true), (march.duration, march.destination.y, march.IsRunning));
        MarchPathCorner[] path = field.world.Buffer<MarchPathCorner>(leader).AsSpan().ToArray();
        Assert.Equal(corners, string.Join(' ', path.Select(static corner =>
            $"{Text(corner.value.xz())}@{MathF.Round(corner.duration, 3)}")));
    });

    /// <summary>
    /// Replaces the navigation system: it completes the order's path with the given corners, whose
    /// two coordinates are x and z on the ground.
    /// </summary>
    static void Answer(World world, Entity order, params ReadOnlySpan<Vector2> path)
    {
        world.Get<NavPath>(order).status = NavStatus.COMPLETE;
        foreach (Vector2 corner in path) world.Buffer<NavPathCorner>(order).Add(corner);
    }

    [Fact]
    public void Leaders_follow_their_path_and_finished_orders_are_destroyed() => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(MarchSystem), typeof(StateMachineSystem), typeof(OrderSystem),
            typeof(AttackRelationSystem), typeof(UpdatePlacementImmediateSystem));
        World world = field.world;
        Entity leader = field.Group(default, At(0));
        // Counts the orders that still exist, to show that replaced and finished ones are
        // destroyed.
        Query orders = world.Query().All<Order>().Build();
        field.world.Update(0.1f);

        // The path for the first order is found late. The march of the second order must not use it.
        field.groups.March(leader, 3, new Vector3(0, 0, 3), navigate: true);
        Entity old = world.Get<LastOrder>(leader).value;
        // Replaces the first order before its path has arrived. LastOrder now refers to the new
        // one.
        field.groups.March(leader, 4, new Vector3(4, 0, 0), navigate: true);
        Answer(world, old, new(0, 0), new(0, 3));
        world.Update(1);
        Assert.False(world.Get<March>(leader).IsReady);
        // Waiting for a path doesn't count as having arrived.
        Assert.False(field.groups.IsArrive(leader));
        world.Update(1);
        // The replaced order is gone, and the one left is the second, which still has no path.
        Assert.Equal((1, false), (orders.Count, world.Exists(old)));

        // This path is 2 + 2 = 4 long, as long as the straight line to the target. The duration
        // stays at 4 seconds, so the leader moves by 1 per update.
        Answer(world, world.Get<LastOrder>(leader).value, new(0, 0), new(2, 0), new(2, 2));
        world.Get<UpdatePlacement>(leader).value = false;
        var path = new List<string>();
        for (int i = 0; i < 6; i++)
        {
            world.Update(1);
            LocalTransform pose = field.Pose(leader);
            // Read and cleared in every step, so that it shows whether this particular update
            // requested a new assignment of slots.
            bool moves = world.Get<UpdatePlacement>(leader).value;
            path.Add($"{Text(pose.Position.xz())} {MathF.Round(pose.Rotation.eulerAngles.y)} {moves}");
            world.Get<UpdatePlacement>(leader).value = false;
        }
        // Members are assigned to slots again when the leader turns, which happens at the start
        // and at the corner 2,0. On the straight part and after the arrival, no request is made.
        Assert.Equal(["1,0 90 True", "2,0 0 True", "2,1 0 False", "2,2 0 False", "2,2 0 False", "2,2 0 False"], path);
        Assert.True(field.groups.IsArrive(leader) && orders.IsEmpty);
        Assert.Equal(1, world.Get<UnitGroup>(leader).speed);

        // A stopped leader doesn't continue its march.
        field.groups.March(leader, 4, new Vector3(9, 0, 2), navigate: false);
        world.Update(1);
        field.groups.Idle(leader);
        // Taken after Idle, so the next update would reveal any further movement.
        Vector3 halted = field.Pose(leader).Position;
        world.Update(1);
        Assert.Equal(halted, field.Pose(leader).Position);
        // With a distant position, Idle makes the whole group jump there.
        field.groups.Idle(leader, new Vector3(50, 7, 0));
        world.Update(1);
        // The member is moved in the same update instead of walking there. The height of 7 is
        // dropped, and the leader stands on the ground.
        Assert.Equal(("50,0", 0f), (Text(field.Pose(field.Slots(leader)[0].member).Position.xz()), field.Pose(leader).Position.y));
    });

    /// <summary>
    /// This overload of March calculates the duration itself, and returns false if there is nothing
    /// to do: no members, no distance, or an infinite target.
    /// </summary>
    [Fact]
    public void Groups_march_from_their_centre_at_the_speed_of_the_slowest_member() => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(Unit.MovementSystem), typeof(UpdatePlacementImmediateSystem));
        Entity leader = field.Group(new Vector3(1, 0, 1));
        Assert.False(field.groups.March(leader, new Vector3(9, 0, 0)));
        Entity[] members = [field.Join(leader, At(0), speed: 3), field.Join(leader, At(0), speed: 2), field.Join(leader, At(0), speed: 5)];
        field.world.Update(0.1f);
        field.Pose(members[0]).Position = new Vector3(4, 0, 0);
        field.Pose(members[1]).Position = new Vector3(6, 0, 0);
        field.Pose(members[2]).Position = default;
        Assert.True(field.groups.March(leader, new Vector3(15, 0, 0)));
        // The centre is (4 + 6) / 2 = 5, so the member at the origin isn't counted. The slowest
        // member has speed 2 and needs 10 / 2 = 5 seconds for the way from 5 to 15.
        Assert.Equal((new Vector3(5, 0, 0), 5f), (field.Pose(leader).Position, field.world.Get<March>(leader).duration));
        Assert.False(field.groups.March(leader, new Vector3(5, 0, 0)));
        // Members can run faster than normal to catch up with their group. The duration of a march must still be calculated from their
        // normal speed.
        field.world.Get<UnitGroup>(leader).speed = 2;
        field.world.Update(0.1f);
        field.groups.March(leader, new Vector3(15, 0, 0));
        // The slowest member now runs at 3 instead of 2. A duration calculated from that would be
        // 3.33 seconds, not 5.
        Assert.Equal((3f, 5f), (field.world.Get<SteeringAgent>(members[1]).speed, field.world.Get<March>(leader).duration));
        // Ends the current march, so that IsArrive below can only be true if the march to infinity
        // didn't start.
        field.groups.Idle(leader);
        Assert.False(field.groups.March(leader, new Vector3(float.PositiveInfinity, 0, 0)));
        field.groups.March(leader, 1, new Vector3(0, 0, float.NegativeInfinity), navigate: false);
        Assert.True(field.groups.IsArrive(leader)); // a march to infinity is ignored
    });

    [Fact]
    public void Groups_know_their_enemies() => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(AttackRelationSystem), typeof(StateMachineSystem));
        Entity own = field.Group(default, At(0)), target = field.Group(new Vector3(10, 0, 0), At(0), At(1), At(2));
        // Of the target's three members, one is now dead and one virtual, so the expected list
        // contains two of them with different masks.
        field.Slots(target)[0].IsAlive = false;
        field.Slots(target)[1].SetIsVirtual(true);
        // Five groups of two make ten attackers, two more than the list is expected to hold. The
        // last group is the farthest and is left out.
        Entity[] attackers = new Entity[5];
        for (int i = 0; i < attackers.Length; i++)
        {
            attackers[i] = field.Group(new Vector3(0, 0, 5 + i), At(0), At(1));
            field.groups.Attack(attackers[i], own);
        }
        World world = field.world;
        List<string> Enemies() => [.. world.Buffer<AttackRelationMember>(own).AsSpan().ToArray()
            .Select(member => $"{Text(member.position)} {member.mask}")];
        world.Update(0.1f);
        Assert.Equal(["0,5 0", "1,5 0", "0,6 0", "1,6 0", "0,7 0", "1,7 0", "0,8 0", "1,8 0"], Enemies());
        // Being attacked doesn't turn the group. It turns when it attacks a target itself.
        Assert.Equal(Quaternion.identity, field.Pose(own).Rotation);

        field.groups.Attack(own, target);
        field.groups.Attack(target, own);
        world.Update(0.1f);
        // Members of the attacked group come first and other attackers fill the list up to 8. In
        // the masks, 1 stands for the attacked group, and the virtual member has 2 in addition.
        Assert.Equal(["11,0 3", "12,0 1", "0,5 0", "1,5 0", "0,6 0", "1,6 0", "0,7 0", "1,7 0"], Enemies());
        Assert.Equal((90f, true), (MathF.Round(field.Pose(own).Rotation.eulerAngles.y), field.groups.IsInBattle(own)));

        // The choice of an enemy can be limited to members of the attacked group, to a distance, or to a range of directions.
        Buffer<AttackRelationMember> enemies = world.Buffer<AttackRelationMember>(own);
        AttackRelationQuery any = AttackRelationQuery.Create();
        AttackRelationQuery soldiers = any.With(AttackRelationMask.ATTACK_TARGET).Exclude(AttackRelationMask.VIRTUAL);
        // Created again, so that the calls below surely use a query without the conditions for
        // soldiers.
        any = AttackRelationQuery.Create();
        Entity second = field.Slots(target)[2].member, near = field.Slots(attackers[0])[0].member;
        // The nearest enemy is at 0,5. Among the soldiers it is the one at 12,0, because the
        // nearer one at 11,0 is virtual.
        Assert.True(TryGetNearestAttackRelationMember(enemies, any, default, out Entity found) && found == near);
        Assert.True(TryGetNearestAttackRelationMember(enemies, soldiers, default, out found) && found == second);
        Assert.Equal((true, false), (IsAttackRelationMember(enemies, soldiers, second), IsAttackRelationMember(enemies, soldiers, near)));
        var random = new RandomState(0x9E3779B9);
        Entity chosen = near;
        Assert.True(TryGetRandomAttackRelationMember(enemies, any, ref random, ref chosen));
        // An enemy that was chosen before and still matches the query is kept, without drawing a
        // random number.
        Assert.Equal((near, 0x9E3779B9), (chosen, random.state));
        Assert.True(TryGetRandomAttackRelationMember(enemies, soldiers, ref random, ref chosen));
        // The attacker isn't a soldier in this sense, so a new choice is made. It uses the random
        // state even though just one enemy matches.
        Assert.True(chosen == second && random.state != 0x9E3779B9);
        // The limit is inclusive: the enemy at 0,5 is exactly 5 away. Its neighbour at 1,5 is
        // about 5.1 away and doesn't qualify.
        Assert.True(TryGetRandomAttackRelationMemberWithin(enemies, any, ref random, ref chosen, default, 5) && chosen == near);
        // If nothing is within the distance, the previous choice is cleared too. The condition
        // checks both the return value and the entity.
        Assert.False(TryGetRandomAttackRelationMemberWithin(enemies, any, ref random, ref chosen, default, 4.9f) || chosen != Entity.Null);
        // The sector reaches from -45 to about 84 degrees, which excludes the target's members at
        // 90 degrees. The attackers have a z of 5 or more, so the check of z > 1 tells them apart.
        Vector3 left = new(-1, 0, 1), right = new(1, 0, 0.1f);
        for (int i = 0; i < 20; i++)
        {
            chosen = Entity.Null;
            Assert.True(TryGetRandomAttackRelationMemberWithinAttackAngle(
                enemies, any, ref random, ref chosen, new Vector3(0, 9, 0), left, right));
            Assert.True(field.Pose(chosen).Position.z > 1);
        }

        world.Get<Unit.StateMachine>(field.Slots(target)[1].member).Die(immediate: false);
        world.Update(0.1f);
        Assert.Equal("12,0 1", Enemies()[0]); // the dead siege unit isn't listed, although its slot stays marked as alive
        for (int i = 0; i < 60; i++) field.Join(target, At(i));
        world.Update(0.1f);
        // The attacked group may fill more than 8 entries, but the whole list ends at 48.
        Assert.Equal(48, Enemies().Count);
        field.groups.Remove(target);
        world.Update(0.1f);
        // Once the target is gone, other attackers fill the list up to 8 again.
        Assert.Equal(8, Enemies().Count(static enemy => enemy.EndsWith(" 0")));
    });

    /// <summary>
    /// A sector runs clockwise from the first angle to the second, so swapping them selects the
    /// rest of the circle: -60 to 60 contains 0 and 50, and 60 to -60 contains 70, 180 and -70.
    /// Bounds of -90 and 90 give half a circle, and two equal angles the full circle.
    /// </summary>
    [Theory]
    [InlineData(-60, 60, "0 50")]
    [InlineData(60, -60, "70 180 -70")]
    [InlineData(-100, 100, "0 50 70 -70")]
    [InlineData(-90, 90, "0 50 70 -70")]
    [InlineData(90, -90, "180")]
    [InlineData(60, 60, "0 50 70 180 -70")]
    public void Attack_sectors_can_be_larger_than_half_a_circle(float from, float to, string within)
    {
        static Vector3 Direction(float angle) => Quaternion.Euler(0, angle, 0) * Vector3.forward;
        float[] angles = [0, 50, 70, 180, -70];
        // The centre isn't the origin, so the test also shows that directions are measured from
        // the centre.
        Assert.Equal(within, string.Join(' ',
            angles.Where(angle => WithinAttackAngle(Vector3.one + Direction(angle), Vector3.one, Direction(from), Direction(to)))));
    }

    /// <summary>
    /// The getters return what was recorded during an earlier update. A change therefore becomes
    /// visible one update later than in the components, and most steps below need a second update.
    /// </summary>
    [Fact]
    public void Scripts_read_the_groups_of_the_previous_frame() => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(MarchSystem), typeof(SyncMemberSystem));
        UnitGroupSystem groups = field.groups;
        Entity leader = field.Group(new Vector3(10, 1, 0), At(0), At(3), At(6), At(99));
        // Before the first update there is nothing recorded: the position comes from the leader,
        // the group counts as visible, and the rotation is the default value, which isn't the
        // identity.
        Assert.Equal((default, true, new Vector3(10, 1, 0)),
            (groups.GetRotation(leader), groups.IsVisible(leader), groups.GetTranslation(leader)));
        Span<Placement> slots = field.Slots(leader);
        for (int i = 0; i < 3; i++) field.Pose(slots[i].member).Position = new Vector3(3 * i, 0, 0);
        // A static member must not count as a marching one. Otherwise its slot at 99 would matter
        // for the centre, and there would be 4 living members instead of 3.
        slots[3].SetIsStatic(true);
        groups.SetColor(leader, new Color(1, 0, 0, 1));
        groups.SetOutline(leader, true);
        groups.March(leader, 4, new Vector3(10, 1, 4), navigate: false);
        field.world.Update(0.1f);
        // One update isn't enough: the old position is still returned, and the march has no
        // destination yet.
        Assert.Equal(new Vector3(10, 1, 0), groups.GetTranslation(leader));
        Assert.False(groups.TryGetDestination(leader, out _, out _, out _));
        field.world.Get<Visibility>(slots[2].member).value = true;
        field.world.Get<Altitude>(slots[2].member).offset = 2;
        field.world.Update(0.1f);
        // The x coordinate is the centre of the marching members, (0 + 3 + 6) / 3 = 3, while the
        // height of 1 is the leader's.
        Assert.Equal((new Vector3(3, 1, 0), Quaternion.identity), (groups.GetTranslation(leader), groups.GetRotation(leader)));
        Assert.Equal((false, 3), (groups.IsVisible(leader), groups.CountAliveMembers(leader)));
        Assert.True(groups.TryGetDestination(leader, out Vector3 destination, out float duration, out bool partial));
        Assert.Equal((new Vector3(10, 0, 4), 4f, false), (destination, duration, partial));
        // The member became visible just before the last update, so its data appears after the
        // next one.
        Assert.False(groups.TryGetMembersData(leader, out _));
        field.world.Update(0.1f);
        Assert.True(groups.TryGetMembersData(leader, out ReadOnlySpan<UnitGroupMemberData> seen));
        Assert.Equal((1, slots[2].member), (seen.Length, seen[0].id));
        // The member's altitude offset of 2 is subtracted from its height, which gives -2.
        Assert.Equal((new Color32(255, 0, 0, 255), new Vector3(6, -2, 0)), (seen[0].color, seen[0].translation));
        Assert.True(field.world.Get<GPUAnimationRenderer>(slots[2].member).Outline);

        // If only one living member can march, the group has that member's rotation.
        slots[0].IsAlive = slots[1].IsAlive = false;
        field.Pose(slots[2].member).Rotation = Quaternion.Euler(0, 90, 0);
        field.world.Update(0.1f);
        field.world.Update(0.1f);
        // The member at x = 6 is the last one that counts, so it determines both the centre and
        // the rotation. The height still comes from the leader.
        Assert.Equal((new Vector3(6, 1, 0), Quaternion.Euler(0, 90, 0)), (groups.GetTranslation(leader), groups.GetRotation(leader)));

        // A virtual slot belongs to a siege unit, and stays marked as alive when the unit dies. TryGetMembersData must leave out the dead
        // unit.
        slots[2].SetIsVirtual(true);
        field.world.Get<Unit.StateMachine>(slots[2].member).Die(immediate: false);
        field.world.Update(0.1f);
        field.world.Update(0.1f);
        Assert.False(groups.TryGetMembersData(leader, out _));
    });

    /// <summary>
    /// Pick looks for the nearest group centre with the given mark, and PickPlacements for living
    /// members. The camera looks straight down, so the x of a screen point corresponds to an x on
    /// the ground.
    /// </summary>
    [Fact]
    public void Groups_can_be_picked_at_a_screen_point() => TestEngine.Run(() =>
    {
        using var field = new Field();
        UnitGroupSystem groups = field.groups;
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        camera.transform.SetPositionAndRotation(new Vector3(0, 50, 0), Quaternion.Euler(90, 0, 0));
        Entity near = field.Group(new Vector3(2, 0, 0), At(9)), other = field.Group(new Vector3(5, 0, 0), At(0));
        Entity enemy = field.Group(default, At(0));
        foreach (Entity group in (Entity[])[near, other, enemy]) groups.SetRadius(group, 1);
        groups.SetPickMark(enemy, 1);
        Vector3 Point(float x) => camera.WorldToScreenPoint(new Vector3(x, 0, 0));
        // At 3.2, both groups are within reach, 1.2 and 1.8 away, and the nearer one wins. At 4.2,
        // the other group is nearer.
        Assert.Equal((near, other), (groups.Pick(camera, Point(3.2f), 1, 0), groups.Pick(camera, Point(4.2f), 1, 0)));
        // The third argument extends the group's radius, so the limit is 1 + 1 = 2, and 7.1 is 2.1
        // away from the group at 5. At 0, mark 1 selects the enemy.
        Assert.Equal((Entity.Null, enemy), (groups.Pick(camera, Point(7.1f), 1, 0), groups.Pick(camera, Point(0), 1, 1)));
        Assert.Equal((Entity.Null, Entity.Null), (groups.Pick(null, Point(0), 1, 0), groups.PickPlacements(null, Point(0), 1, 0)));
        // The group's centre is at 2, but its member is at 2 + 9 = 11. So PickPlacements finds the
        // group at 11 and not at 2.
        Assert.Equal((near, Entity.Null), (groups.PickPlacements(camera, Point(11), 0, 0), groups.PickPlacements(camera, Point(2), 0, 0)));
        field.Slots(near)[0].IsAlive = false;
        Assert.Equal(Entity.Null, groups.PickPlacements(camera, Point(11), 0, 0));
        // If the camera renders to a texture, screen points are converted to the texture's pixels.
        camera.targetTexture = new RenderTexture(64, 64, 24);
        // Point now returns pixels of the 64 x 64 texture. They are scaled up to the size of the
        // screen here, and Pick must reverse this to hit the group at x = 5.
        Assert.Equal(other, groups.Pick(camera, new Vector3(TestEngine.WIDTH * Point(5).x / 64, TestEngine.HEIGHT / 2f, 0), 0, 0));
    });

    [Fact]
    public void A_line_shows_the_rest_of_the_march() => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity leader = field.Group(new Vector3(1, 5, 0));
        LineRenderer line = new SceneObject("line").AddComponent<LineRenderer>();
        line.positionCount = 7;
        field.groups.RenderMarchLine(leader, line);
        // Without a path, the line isn't touched and keeps its 7 points.
        Assert.Equal(7, line.positionCount);
        for (int i = 0; i < 5; i++) field.world.Buffer<MarchPathCorner>(leader).Add(new MarchPathCorner { value = new Vector3(i, 9, 0) });
        // The corners 0 and 1 have been passed, so the rest of the march consists of the corners
        // 2, 3 and 4.
        field.world.Get<March>(leader).waypoint = 2;
        field.groups.RenderMarchLine(leader, line);
        var points = new Vector3[line.positionCount];
        line.GetPositions(points);
        // The line runs from the destination back to the leader. The corners are drawn at height 0
        // instead of 9, but the last point is the leader's real position.
        Assert.Equal([new(4, 0, 0), new(3, 0, 0), new(2, 0, 0), new(1, 5, 0)], points);
    });

    [Fact]
    public void Group_effects_are_played_on_all_members() => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity leader = field.Group(new Vector3(10, 0, 0), At(0.5f), At(3));
        field.Pose(field.Slots(leader)[1].member).Position = default; // far from its slot
        // Destroys a member without telling the group, so the group has three slots but only two
        // members that exist.
        field.world.Destroy(field.Join(leader, At(0)));
        field.groups.AttachEffect(leader, new SceneObject("aura"), 7);
        Query effects = field.world.Query().All<EffectSystem.Effect, EffectSystem.EffectBinderState>().Build();
        using NativeArray<Entity> shown = effects.ToEntities(Allocator.Temporary);
        // Effects start at the slots, 10 + 0.5 and 10 + 3, even though the second member stands at
        // the origin.
        Assert.Equal(["10.5,0 7", "13,0 7"], shown.AsSpan().ToArray().Select(effect =>
            $"{Text(field.Pose(effect).Position.xz())} {field.world.Get<EffectSystem.EffectBinderState>(effect).id}"));
        field.groups.RemoveEffect(leader, 7);
        Assert.Equal(5, effects.Count); // the effects of the two existing members, and a removal request for each of the three slots
    });

    [Fact]
    public void Members_and_groups_can_be_removed() => TestEngine.Run(() =>
    {
        using var field = new Field(typeof(StateMachineSystem), typeof(AttackRelationSystem));
        World world = field.world;
        UnitGroupSystem groups = field.groups;
        Entity leader = field.Group(default, At(0), At(1), At(2), At(3));
        // The members are copied first, because the slots move up in the buffer when one is
        // removed.
        Entity[] members = [.. field.Slots(leader).ToArray().Select(static slot => slot.member)];
        groups.RemoveMember(leader, members[0]);
        // Destroyed behind the group's back: its slot stays until
        // ClearInvalidEntityInPlacementBuffer drops it.
        world.Destroy(members[2]);
        groups.ClearInvalidEntityInPlacementBuffer(leader);
        // Removing slots doesn't renumber the redirects. The two values left are still 1 and 3,
        // although there are only the slots 0 and 1 now.
        Assert.Equal(("1,0 3,0", "1 3", false),
            (field.SlotPositions(leader), field.Redirects(leader), world.Everything.Matches(members[0])));
        // The redirect value 3 is beyond the end of the two slots, so the member falls back to its
        // own slot at x = 3.
        Vector3 position = GetDestination(
            field.Pose(leader), world.Buffer<Placement>(leader), world.Buffer<PlacementRedirectIndex>(leader), 1);
        Assert.Equal(new Vector3(3, 0, 0), position);
        field.Join(leader, At(5));
        // A new member starts with its own index, 2, and the old values stay as they are.
        Assert.Equal("1 3 2", field.Redirects(leader));

        Transform transform = groups.GetTransform(leader)!;
        groups.Remove(leader, keepSceneObject: true);
        // Remove destroys the leader and its members. The scene object survives because the call
        // asked to keep it.
        Assert.Equal((false, false, true), (world.Exists(leader), world.Everything.Matches(members[1]), transform != null));
        // Removing the same group a second time must do nothing.
        groups.Remove(leader);

        // Calls for groups that no longer exist must not fail, even if the leader was destroyed without calling Remove.
        Entity lost = field.Group(new Vector3(1, 2, 3), At(0));
        Entity alone = field.Slots(lost)[0].member;
        world.Destroy(lost);
        // Covers three kinds of invalid leaders: removed properly, destroyed directly, and never
        // created.
        foreach (Entity gone in (Entity[])[leader, lost, default])
        {
            groups.Add(gone, At(0));
            groups.RemoveMember(gone, alone);
            groups.ClearInvalidEntityInPlacementBuffer(gone);
            groups.SetPlacement(gone, alone, true, default);
            groups.UpdatePlacementsToSquare(gone, true);
            groups.SetColor(gone, Color.white);
            groups.SetHealthRatio(gone, 0);
            groups.SetPickMark(gone, 1);
            groups.Attack(gone, gone);
            groups.Idle(gone, default(Vector3));
            groups.March(gone, 1, Vector3.one, true);
            Assert.False(groups.March(gone, Vector3.one) || groups.IsArrive(gone) || groups.IsInBattle(gone)
                || groups.TryGetDestination(gone, out _, out _, out _));
            Assert.Equal((0f, 0), (groups.GetRadius(gone), groups.CountAliveMembers(gone)));
            // The calls may leave requests behind, so the systems must also cope with them in the
            // next update.
            world.Update(0.1f);
        }
        // The group's last position can still be read after its entity was destroyed, until Remove
        // is called for it.
        Assert.Equal(new Vector3(1, 2, 3), groups.GetTranslation(lost));
        groups.Remove(lost);
        Assert.Throws<ArgumentNullException>(() => groups.Create(null!));
        // None of the calls for missing groups may have created a new group by accident.
        Assert.Equal(0, world.Query().All<UnitGroup>().Build().Count);
    });
}

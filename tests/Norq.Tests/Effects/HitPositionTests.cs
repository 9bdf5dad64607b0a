/*
 * Checks where UnitEffectHitPositionSystem puts the end points of shots, in small worlds that run
 * it together with ThreadRandomSystem. Aim creates an effect and AddTarget something to aim at;
 * the results appear in the effect's hit points and its UnitEffectHitInfo once world.Update has
 * run. The tests then move, destroy or extend the target between updates to show what is read
 * again and what is kept. Normally a shot's destination lies 0.1 before the place it hits, while
 * shieldDestination is that place itself or a point on the shield.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Tests.Units;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>The points on a target where shots land.</summary>
public class HitPositionTests
{
    static World Start()
    {
        var world = new World("test");
        world.System<ThreadRandomSystem>();
        world.System<UnitEffectHitPositionSystem>();
        return world;
    }

    static readonly EntityKind s_kind = UnitEffectHitPositionSystem.With(new EntityKind(typeof(LocalTransform), typeof(UnitEffectChild)));

    /// <summary>Creates an effect at the origin that aims at the target.</summary>
    static Entity Aim(World world, Entity target, bool turns = false, int nodes = 0)
    {
        using CommandBuffer commands = world.Commands();
        // With zero nodes the buffer stays empty and the effect has no parts to turn. The loop
        // runs by reference so that the created entities end up in this array, which then fills
        // the buffer.
        var parts = new UnitEffectChild[nodes];
        foreach (ref UnitEffectChild part in parts.AsSpan())
        {
            part.value = commands.Create();
            commands.Add(part.value, LocalTransform.Identity);
        }
        Entity fx = commands.Create(s_kind);
        commands.Set(fx, LocalTransform.Identity);
        commands.AddBuffer<UnitEffectChild>(fx, parts);
        UnitEffectHitPositionSystem.WithHitPosition(commands, fx, target, turns);
        // Has to happen before the return, because callers read the effect straight from the world
        // and until now it exists just as recorded commands.
        commands.Playback();
        return fx;
    }

    static Entity AddTarget(World world, Vector3 position)
    {
        Entity target = world.Create(world.Archetype(typeof(LocalTransform)));
        world.Set(target, new LocalTransform(position, Quaternion.identity));
        return target;
    }

    /// <summary>
    /// Copies the buffer into an array, so the result stays usable after the world changes.
    /// </summary>
    static UnitEffectHitPoint[] Points(World world, Entity fx) =>
        ((ReadOnlySpan<UnitEffectHitPoint>)world.Get<UnitEffectHitPointBuffer>(fx)).ToArray();

    /// <summary>
    /// At step 0.004 the point first changes in frame 4, when the target is 4 * 0.004 = 0.016 away
    /// from its start, and then after every further 0.012. At step 0.02 it changes in every second
    /// frame, although the target moves in each one.
    /// </summary>
    [Theory]
    [InlineData(0, "0")]
    [InlineData(0.004f, "0 4 7 10")]
    [InlineData(0.02f, "0 2 4 6 8 10")]
    public void Hit_points_are_updated_when_the_target_has_moved(float step, string frames) => TestEngine.Run(() =>
    {
        using World world = Start();
        Entity target = AddTarget(world, new Vector3(0, 0, 5)), fx = Aim(world, target);
        List<int> found = [];
        // The first point lies near z = 5 and so differs from this zero vector, which is why frame
        // 0 is in each expected list.
        Vector3 last = default;
        for (int i = 0; i <= 10; i++)
        {
            world.Update(i * 0.1f);
            Vector3 point = Points(world, fx)[0].destination;
            if (!point.Equals(last)) found.Add(i);
            last = point;
            // The target moves after the point was read, so update i sees it at x = i * step.
            world.Get<LocalTransform>(target).Position += new Vector3(step, 0, 0);
        }
        Assert.Equal(frames, string.Join(" ", found));
    });

    [Fact]
    public void Shots_end_just_before_their_target_and_parts_turn_to_it() => TestEngine.Run(() =>
    {
        using World world = Start();
        Entity target = AddTarget(world, new Vector3(5, 0, 0)), fx = Aim(world, target, turns: true, nodes: 2);
        // The near target is 0.05 away, less than the 0.1 by which shots stop short. Its
        // destination therefore stays at the origin instead of falling behind the muzzle.
        Entity near = Aim(world, AddTarget(world, new Vector3(0.05f, 0, 0))), late = Aim(world, target);
        // The delay of 1 is not over at time 0, so the hit info of this effect is still disabled
        // after the update.
        world.Add(late, new EffectDelay { time = 1 });
        Assert.False(world.IsEnabled<UnitEffectHitInfo>(fx));
        world.Update(0);
        Assert.Equal([true, true, false], new[] { fx, near, late }.Select(world.IsEnabled<UnitEffectHitInfo>));
        // All six points are alike for a target without hit points of its own: 5 - 0.1 = 4.9 for
        // the shot, and the full 5 for the shield.
        Assert.Equal(Enumerable.Repeat((new Vector3(4.9f, 0, 0), new Vector3(5, 0, 0)), 6),
            Points(world, fx).Select(static point => (point.destination, point.shieldDestination)));
        Assert.Equal(Vector3.zero, Points(world, near)[0].destination);
        Vector3 ahead = world.Get<LocalTransform>(world.Buffer<UnitEffectChild>(fx)[1].value).Rotation * Vector3.forward;
        Assert.Equal("(1.00, 0.00, 0.00)", ahead.ToString().Replace("-0.00", "0.00"));
        UnitEffectHitInfo hit = world.Get<UnitEffectHitInfo>(fx);
        Assert.Equal((target, new Vector3(5, 0, 0), Vector3.zero), (hit.aim, hit.aimCenterPos, hit.source));
        Assert.Equal((false, 1f), (hit.isShield, hit.shieldScale));

        // If the target is gone before its position is known, the hit is at the muzzle, and no part turns.
        // If the target is destroyed later, its last position counts.
        Entity lost = Aim(world, Entity.Null, turns: true, nodes: 1), barrel = world.Buffer<UnitEffectChild>(lost)[0].value;
        // Gives the part a rotation that differs from the identity, so that an unwanted turn or
        // reset would show.
        world.Get<LocalTransform>(barrel).Rotation = Quaternion.Euler(0, 90, 0);
        world.Destroy(target);
        for (int i = 0; i < 3; i++) world.Update(i);
        Assert.Equal((Vector3.zero, 0f), (Points(world, lost)[5].shieldDestination, world.Get<UnitEffectHitInfo>(lost).shieldScale));
        Assert.Equal(Quaternion.Euler(0, 90, 0), world.Get<LocalTransform>(barrel).Rotation);
        Assert.Equal(new Vector3(4.9f, 0, 0), Points(world, fx)[0].destination);
    });

    [Fact]
    public void Units_are_hit_at_their_hit_points_or_on_their_shield() => TestEngine.Run(() =>
    {
        using World world = Start();
        UnitData data = new()
        {
            animation = Figures.Moving(("Idle", 10)), shieldOffset = 0.5f, shieldScale = 3,
            hitPointRadius = 0.25f, hitPointOffset = new Vector3(0, 0.5f, 0),
        };
        // The scale of 2 matters below: it raises the centre of the hit sphere to 0.5 * 2 = 1.
        Entity unit = new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), data, 1)
            .InitializeRenderer(Color.white, true).Build(new LocalTransform(new Vector3(0, 0, 9), Quaternion.identity, 2));
        Entity leader = world.Create(world.Archetype(typeof(UnitGroup.Shield), typeof(LocalTransform), typeof(UnitGroup.Placement)));
        world.Set(leader, new UnitGroup.Shield { value = true });
        world.Set(leader, new LocalTransform(new Vector3(0, 0, 9), Quaternion.identity));
        world.Get<Unit>(unit).leader = leader;

        Entity ball = Aim(world, unit), group = Aim(world, leader);
        // The member joins after Aim but before the update, so the group is evaluated during the
        // update.
        world.Buffer<UnitGroup.Placement>(leader).Add(new UnitGroup.Placement { member = unit, mask = UnitGroup.Placement.MASK_ALIVE });
        world.Update(0);
        UnitEffectHitPoint[] points = Points(world, ball);
        Assert.All(points, point => Assert.Equal(points[0].destination, point.destination));
        // Shots at this unit end near a random point on a sphere, because no exact positions for hits are defined.
        Assert.InRange(Vector3.Distance(points[0].destination, new Vector3(0, 1, 9)), 0.25f, 0.37f);
        // The shield point lies shieldOffset = 0.5 before the hit point and the shot ends 0.1
        // before it, which leaves 0.4 between them.
        Assert.Equal(0.4f, Vector3.Distance(points[0].destination, points[0].shieldDestination), 3);
        UnitEffectHitInfo hit = world.Get<UnitEffectHitInfo>(ball);
        Assert.Equal((true, 3f), (hit.isShield, hit.shieldScale));
        // Shots at a whole group end above its position, at a height equal to the radius of its first living member, and hit no shield.
        Assert.Equal(new Vector3(0, data.Radius, 9), Points(world, group)[0].shieldDestination);
        Assert.False(world.Get<UnitEffectHitInfo>(group).isShield);

        // These values are taken as world positions: the unit stands at z = 9 with scale 2, yet
        // the shots end at 5 - 0.1 and 7 - 0.1.
        Buffer<Unit.HitPoint> own = world.Buffer<Unit.HitPoint>(unit);
        own.Add(new Unit.HitPoint { value = new Vector3(0, 0, 5) });
        own.Add(new Unit.HitPoint { value = new Vector3(0, 0, 7) });
        Entity pointed = Aim(world, unit);
        world.Update(1);
        // Six shots share two hit points by taking turns, so even indices get the first and odd
        // ones the second.
        Assert.Equal([4.9f, 6.9f, 4.9f, 6.9f, 4.9f, 6.9f],
            Points(world, pointed).Select(static point => MathF.Round(point.destination.z, 3)));
        Assert.Equal(6.5f, Points(world, pointed)[1].shieldDestination.z);
    });
}

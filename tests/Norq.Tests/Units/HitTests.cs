/*
 * Checks where a unit's hit points land, which of them shots choose, and how a hit tints the unit.
 * Each test runs inside TestEngine.Run with its own World and takes its unit from Add. The
 * placement and flash tests register one system, write component values by hand and update the
 * world once. The shot test runs no update: it fills the buffer itself and calls the selection
 * methods directly.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>Where hits land, and how units flash when they are hit.</summary>
public class HitTests
{
    static Entity Add(World world, params UnitHitPoint[] points)
    {
        UnitData data = new() { animation = Figures.Moving(("Idle", 10)), hitPoint = new UnitHitPointData { points = points } };
        return new UnitBuilder(world, ArchetypeContext.Get<SoldierUnit.Archetype>(world), data, 1)
            .InitializeRenderer(Color.white, true).Build(LocalTransform.Identity);
    }

    [Fact]
    public void Hit_points_follow_their_bones() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        world.System<Unit.UpdateHitPoint>();
        Matrix4x4 ahead = Matrix4x4.Translate(Vector3.forward);
        Entity unit = Add(world,
            new() { bonePath = "Root/Top", inverseBoneMatrix = ahead },
            new() { bonePath = "Root/Top", mesh = 1, inverseBoneMatrix = ahead },
            new() { mesh = -1, inverseBoneMatrix = ahead });
        world.Get<LocalToWorld>(unit).Value = Matrix4x4.TRS(new Vector3(10, 0, 0), Quaternion.Euler(0, 90, 0), new Vector3(2, 2, 2));
        world.Get<GPUAnimationAttachment>(unit).rotation = Quaternion.Euler(0, 180, 0);
        // The bone rises by 1 per frame. The pose is halfway between frames 3 and 5, so the bone has risen by 4.
        world.Get<GPUAnimationController>(unit) = new()
        {
            clip = new() { From = 3, Len = 1 }, blendclip = new() { From = 5, Len = 1 }, blend = 0.5f,
        };
        world.Update(0);
        Vector3[] points = [.. world.Buffer<Unit.HitPoint>(unit).AsSpan().ToArray().Select(static point => point.value)];
        // The offset is one unit forward, doubled by the scale. Yaw 90 turns it to +x, so the
        // first point is (10 + 2, 4 * 2, 0). For mesh 1 the attachment's yaw of 180 replaces the
        // unit's yaw rather than adding to it, which gives z = -2. The last point has no bone
        // path, so its height stays 0.
        Vector3[] expected = [new(12, 8, 0), new(10, 8, -2), new(12, 0, 0)];
        foreach ((Vector3 position, Vector3 point) in expected.Zip(points)) Assert.True((position - point).magnitude < 1e-3f, $"{point}");
        // Zip stops at the shorter sequence, so only this catches a missing or extra point.
        Assert.Equal(3, points.Length);
    });

    [Theory]
    [InlineData(0, 3, -1)]
    [InlineData(1, 3, 1)]
    [InlineData(3, 6, 3)]
    [InlineData(10, 6, 3)]
    public void Shots_choose_the_nearest_hit_points(int count, int shots, int near) => TestEngine.Run(() =>
    {
        using var world = new World("test");
        Buffer<Unit.HitPoint> points = world.Buffer<Unit.HitPoint>(Add(world));
        // x falls from count to 1, so the nearest point comes last and its index is count - x.
        for (int i = 0; i < count; i++) points.Add(new Unit.HitPoint { value = new Vector3(count - i, 0, 0) });
        var random = new RandomState(7);
        var poses = new Vector3[shots];
        Unit.UpdateHitPoint.GetHitPoints(ref random, default, points, poses);
        // With points to spare, the six nearest are used once each, in any order. Otherwise shots
        // cycle through the buffer: 3 points and 6 shots give 3, 2, 1, 3, 2, 1.
        if (count > shots) Assert.Equal([1f, 2, 3, 4, 5, 6], poses.Select(static pose => pose.x).Order());
        else Assert.Equal(Enumerable.Range(0, shots).Select(i => count == 0 ? 0f : count - i % count), poses.Select(static pose => pose.x));
        // The single pick is random, so it is repeated. It must stay within the three nearest
        // points, and an empty buffer gives index -1.
        for (int i = 0; i < 50; i++)
        {
            Vector3 point = Unit.UpdateHitPoint.GetHitPoint(ref random, default, points, out int index);
            Assert.Equal(count == 0 ? -1 : count - (int)point.x, index);
            Assert.InRange(point.x, 0, Math.Max(near, 0));
        }
    });

    [Theory]
    [InlineData(-1, 0)]
    [InlineData(0, 85)]
    [InlineData(0.1f, 59)]
    [InlineData(0.165f, 42)]
    [InlineData(0.4f, 0)]
    public void Units_flash_for_a_third_of_a_second_when_they_are_hit(float ago, int red) => TestEngine.Run(() =>
    {
        using var world = new World("test");
        world.System<Unit.UnderAttackSystem>();
        Entity unit = Add(world);
        world.Get<GPUAnimationColor>(unit).value = new Color32(9, 9, 9, 40);
        world.Get<Unit.UnderAttack>(unit).time = ago < 0 ? 0 : 1;
        world.Update(1 + Math.Max(ago, 0));
        // Red fits 85 * (1 - 3 * ago), cut to a whole number: 0.1 gives 59.5, so 59. Green and
        // blue drop to 0 even without a flash, while alpha keeps its 40.
        Assert.Equal(new Color32((byte)red, 0, 0, 40), world.Get<GPUAnimationColor>(unit).value);
    });
}

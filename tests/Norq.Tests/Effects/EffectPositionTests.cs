/*
 * Checks the geometry helpers in EffectUtils that place muzzles, hits and hit effects. The first
 * test needs a world, because the gun position is read from an effect entity and its child
 * entities. The others pass plain vectors and compare the results.
 */
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Where shots start, and where they land.</summary>
public class EffectPositionTests
{
    [Fact]
    public void Shots_start_at_the_centre_of_the_effects_parts() => TestEngine.Run(() =>
    {
        using var world = new World("test");
        Vector3 Gun(bool hasPlace, params Vector3?[] parts)
        {
            Entity fx = world.Create(hasPlace
                ? world.Archetype(typeof(UnitEffectChild), typeof(LocalTransform)) : world.Archetype(typeof(UnitEffectChild)));
            if (hasPlace) world.Set(fx, new LocalTransform(new Vector3(7, 8, 9), Quaternion.identity));
            foreach (Vector3? part in parts)
            {
                Entity node = part is null ? world.Create() : world.Create(world.Archetype(typeof(LocalTransform)));
                if (part is { } position) world.Set(node, new LocalTransform(position, Quaternion.identity));
                world.Buffer<UnitEffectChild>(fx).Add(new UnitEffectChild { value = node });
            }
            return EffectUtils.GetGunPosition(fx, world.Buffer<UnitEffectChild>(fx), world.Entities);
        }
        // Without parts, the effect's own position is used, or zero if it has no transform.
        Assert.Equal((Vector3.zero, new Vector3(7, 8, 9)), (Gun(false), Gun(true)));
        Assert.Equal(new Vector3(2, 0, 1), Gun(true, new Vector3(1, 0, 2), new Vector3(3, 0, 0)));
        // A part without a transform still counts in the average, as if it were at zero: (2, 4, 6)
        // / 2 = (1, 2, 3).
        Assert.Equal(new Vector3(1, 2, 3), Gun(true, new Vector3(2, 4, 6), null));
    });

    [Fact]
    public void Hits_are_on_the_near_side_of_the_target()
    {
        Vector3 start = new(0, 1, -20), end = new(0, 1, 0);
        var random = new RandomState(7);
        for (int i = 0; i < 200; i++)
        {
            // This copies the state, so that the overload without ref can repeat the same draw
            // below. Only the ref overload advances the caller's state.
            RandomState before = random;
            Vector3 hit = EffectUtils.RandomHitPosition(ref random, start, end, 0.5f);
            Assert.Equal(0.5f, Vector3.Distance(hit, end), 3);
            // The start is at negative z, so the near side is z < 0. The one exception is the
            // point exactly above the end.
            Assert.True(hit.z < 0 || hit == end + Vector3.up * 0.5f, $"{hit} is on the far side of the target");
            Assert.Equal(hit, EffectUtils.RandomHitPosition(before, start, end, 0.5f));
            Assert.NotEqual(before.state, random.state);
        }
        // Without a radius or without a distance, the hit is at the end point itself.
        Assert.Equal(end, EffectUtils.RandomHitPosition(random, start, end, 0));
        Assert.Equal(end, EffectUtils.RandomHitPosition(random, end, end, 0));
    }

    /// <summary>
    /// The ground height is the y of the last argument plus 0.05, so 2 becomes 2.05. The x and z
    /// stay those of the hit, not the 9 of the ground point.
    /// </summary>
    [Theory]
    [InlineData(HitPointPosType.AtPlane, 2.05f)]
    [InlineData(HitPointPosType.AtBody, 5)]
    [InlineData(HitPointPosType.ShotBodyHitPlane, 2.05f)]
    public void Hit_effects_are_on_the_ground_or_on_the_body(HitPointPosType type, float height) =>
        Assert.Equal(new Vector3(1, height, 3), EffectUtils.GetHitEffectPosition(type, new Vector3(1, 5, 3), new Vector3(9, 2, 9)));
}

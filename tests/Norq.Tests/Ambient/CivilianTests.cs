/*
 * Gives civilians orders to march, hop, circle, fly, turn and fade, and checks where they are and
 * how they look some frames later. `Town` sets up a flat map with a camera and the unit system. An
 * order only takes effect as the map is stepped, so the tests give an order, advance with `Step`
 * or `Finish`, and then read the unit's components. The last test needs no town: it checks the
 * corners and coefficients of the flight curve directly.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Pack;
using Norq.Tests.Terrain;
using Norq.Tests.Units;
using Xunit;

namespace Norq.Tests.Ambient;

public class CivilianTests
{
    /// <summary>Civilians on a flat map, with a speed of 5.</summary>
    sealed class Town : IDisposable
    {
        public readonly TestMap map = new();
        public readonly CivilianUnitSystem people;

        public Town()
        {
            people = map.world.System<CivilianUnitSystem>();
            // The navigation gets its map before the first civilian is created, so that marches
            // have ground to be planned on.
            map.world.System<NavigationSystem>().Init(Maps.Flat(TestMap.SIZE));
            See(true);
        }

        /// <summary>Moves the camera above the units or away from them.</summary>
        public void See(bool isSeen) => map.Look(isSeen ? new Vector3(115, 80, 105) : new Vector3(20, 20, 230), 90);

        public Entity Add(Vector3 place, float turn = 0)
        {
            Transform at = new SceneObject("place").transform;
            at.SetPositionAndRotation(place, Quaternion.Euler(0, turn, 0));
            // The figure has animations for standing and attacking but none for dying, which the
            // test of `PlayAnimation` relies on.
            var data = new UnitData
            {
                animation = Figures.Moving(("Idle", 9), ("Attack", 30)), scale = 0.25f,
                maxSpeed = 5, maxTurnSpeed = 720, terrainClearance = 0,
            };
            return people.Create(at, data, Color.white, 3);
        }

        public Vector3 At(Entity unit) => map.world.Get<LocalTransform>(unit).Position;
        /// <summary>
        /// Counts the orders that still exist, including replaced ones that haven't been cleaned up
        /// yet.
        /// </summary>
        public int Orders => map.world.Query().All<Order>().Build().Count;

        /// <summary>Runs frames until the order is carried out. Returns the number of frames.</summary>
        public int Finish(Entity unit, Action? each = null)
        {
            // The state is checked before the step, so a unit that is already done gives 0. The
            // limit of 600 frames turns a march that never ends into an error with the unit's
            // position.
            for (int frame = 0; frame < 600; frame++)
            {
                if (people.IsMarchDone(unit)) return frame;
                map.Step();
                each?.Invoke();
            }
            throw new TimeoutException($"Still at {At(unit)}");
        }

        public void Dispose() => map.Dispose();
    }

    [Fact]
    public void Civilians_march_and_only_the_last_order_counts() => TestEngine.Run(() =>
    {
        using var town = new Town();
        Entity walker = town.Add(new Vector3(100, 0, 100));
        // A new unit counts as done only after its first step.
        Assert.False(town.people.IsMarchDone(walker));
        town.map.Step();
        Assert.True(town.people.IsMarchDone(walker), "without an order, the march counts as done");

        town.people.March(walker, new Vector3(110, 0, 100));
        town.map.Step(10);
        town.people.March(walker, new Vector3(100, 0, 105));
        // The replaced order still exists beside the new one; both are gone a few steps after the
        // arrival.
        Assert.Equal(2, town.Orders);
        Assert.InRange(town.Finish(walker), 50, 120);
        Assert.True((town.At(walker) - new Vector3(100, 0, 105)).magnitude < 0.2f, $"{town.At(walker)}");
        town.map.Step(3);
        Assert.Equal(0, town.Orders);

        town.people.March(walker, new Vector3(-50, 0, 0)); // off the map
        town.map.Step(3);
        town.people.Remove(walker);
        // Removing a unit twice must be harmless. Its open order disappears with it, and a removed
        // unit doesn't count as done.
        town.people.Remove(walker);
        town.map.Step(2);
        Assert.Equal((0, false), (town.Orders, town.people.IsMarchDone(walker)));
    });

    [Fact]
    public void Civilians_can_hop_circle_and_fly() => TestEngine.Run(() =>
    {
        using var town = new Town();
        Entity unit = town.Add(new Vector3(100, 0, 100));
        float highest = 0;
        // With 4 as the last argument, the top of the hop is at about 2, so the value isn't itself
        // the height reached.
        town.people.MarchVertical(unit, new Vector3(105, 0, 100), 4);
        town.Finish(unit, () => highest = MathF.Max(highest, town.map.world.Get<Altitude>(unit).offset));
        Assert.InRange(highest, 1.9f, 2.2f);
        Assert.True((town.At(unit).xz() - new Vector2(105, 100)).magnitude < 0.2f);

        town.people.SetPosForcedly(unit, Place(new Vector3(115, 0, 100), 0));
        // The unit starts 5 to the side of the anchor and ends 10 from it, a quarter turn later.
        // If the distance grows evenly, x + z at 60 degrees is about 210 + 8.33 × 1.37 = 221.4,
        // within the range checked below.
        town.people.MarchPolar(unit, new Vector3(110, 0, 110), new Vector3(110, 0, 100), 4);
        float farthest = 0;
        Assert.InRange(town.Finish(unit, () => farthest = MathF.Max(farthest, town.At(unit).x + town.At(unit).z)), 239, 242);
        Assert.InRange(farthest, 221, 222); // an arc around the anchor; a straight path would only reach 220
        Assert.True((town.At(unit).xz() - new Vector2(110, 110)).magnitude < 1);

        town.people.Fly(unit, Place(new Vector3(130, 3, 110), 90));
        town.Finish(unit);
        Assert.True((town.At(unit).xz() - new Vector2(130, 110)).magnitude < 0.3f);
        // The height of the goal ends up in the altitude component, which is checked apart from
        // the position on the map.
        Assert.Equal(3, town.map.world.Get<Altitude>(unit).offset, 1);

        // A march with a duration of 0 counts as done at once and leaves the unit where it is,
        // instead of moving it to the given zero position.
        town.people.MarchPolar(unit, default, default, 0);
        Vector3 here = town.At(unit);
        town.map.Step(2);
        Assert.Equal((true, here), (town.people.IsMarchDone(unit), town.At(unit)));

        static Transform Place(Vector3 position, float turn)
        {
            Transform place = new SceneObject("goal").transform;
            place.SetPositionAndRotation(position, Quaternion.Euler(0, turn, 0));
            return place;
        }
    });

    [Theory]
    [InlineData(4)]
    [InlineData(float.NaN)]
    public void Civilians_that_land_out_of_view_stand_on_the_ground(float height) => TestEngine.Run(() =>
    {
        using var town = new Town();
        Entity unit = town.Add(new Vector3(100, 0, 100));
        town.people.MarchVertical(unit, new Vector3(110, 0, 100), height);
        // After 40 steps the unit is still on its way. The camera then turns away, so the landing
        // happens unseen, and the height must be right when the unit is seen again.
        town.map.Step(40);
        town.See(false);
        town.Finish(unit);
        town.See(true);
        town.map.Step(2);
        Assert.Equal(0, town.At(unit).y, 0.05f);
    });

    [Fact]
    public void Civilians_can_face_a_target_play_animations_and_fade() => TestEngine.Run(() =>
    {
        using var town = new Town();
        Entity unit = town.Add(new Vector3(100, 0, 100));
        town.people.SetLookAtTarget(unit, new Vector3(90, 0, 100));
        town.people.Fade(unit, 0, 1, 1);
        town.map.Step(1, 0.5f);
        // Half of the fade gives 0.5 × 255 = 127.5, cut to 127. After 1.5 seconds the fade of 1
        // second is over, and the value stays at 255.
        Assert.Equal(127, town.map.world.Get<GPUAnimationColor>(unit).value.a);
        town.map.Step(2, 0.5f);
        Assert.Equal(255, town.map.world.Get<GPUAnimationColor>(unit).value.a);
        // The target lies in the direction of negative x, a quarter turn from the start. At 720
        // degrees per second, the turn is long finished.
        Assert.True((town.map.world.Get<LocalTransform>(unit).Rotation * Vector3.forward).x < -0.99f);
        Assert.Equal(1, town.people.PlayAnimation(unit, UnitData.Animation.ATTACK));
        // -1 is the answer both for an animation that the figure lacks and for a unit that doesn't
        // exist.
        Assert.Equal(-1, town.people.PlayAnimation(unit, UnitData.Animation.DIE));
        Assert.Equal(-1, town.people.PlayAnimation(Entity.Null, 0));
    });

    [Fact]
    public void A_flight_starts_and_ends_in_the_given_directions()
    {
        using var world = new World("test");
        Entity handler = world.Create(world.Archetype(typeof(CivilianUnit.FlyCorner)));
        // No start position is set, so the flight begins at the origin. At its end it must point
        // along positive x, which is forward after a turn of 90 degrees.
        var path = new CivilianUnit.FlyPath
        {
            destination = new Vector3(30, 4, 40), speed = 5,
            sourceRotation = Quaternion.identity, desRotation = Quaternion.Euler(0, 90, 0),
        };
        FlyCurve.Generate(path, world.Buffer<CivilianUnit.FlyCorner>(handler));
        CivilianUnit.FlyCorner[] corners = world.Buffer<CivilianUnit.FlyCorner>(handler).AsSpan().ToArray();
        Assert.Equal(23, corners.Length);
        Assert.Equal(corners[0].position, corners[1].position);
        // The last time is the straight distance divided by the speed: √(30² + 4² + 40²) = 50.16,
        // and 50.16 / 5 = 10.032.
        Assert.Equal(10.032f, corners[22].t, 0.001f);
        // The last two corners differ only by 5 in x, so the unit arrives in the requested
        // direction.
        Assert.Equal(["4.66 2.25 27.84", "25 4 40", "30 4 40"], new[] { corners[11], corners[21], corners[22] }.Select(Text));
        // The coefficients begin with the highest power. From 0 to 1 in a time of 1, at rest at
        // both ends, they give 6t⁵ - 15t⁴ + 10t³, which is 1 at t = 1.
        Assert.Equal([6, -15, 10, 0, 0, 0], FlyCurve.ComputeCoefficients(0, 0, 0, 1, 0, 0, 1).Select(value => Math.Round(value, 9) + 0.0));
        // For a very short time, the end values are ignored and only the start remains: 7t + 2,
        // with the speed 7 and the position 2.
        Assert.Equal([0, 0, 0, 0, 7, 2], FlyCurve.ComputeCoefficients(2, 7, 0, 9, 9, 9, 0.001));

        static string Text(CivilianUnit.FlyCorner corner)
        {
            Vector3 at = corner.position;
            // The invariant culture keeps the decimal point, so the texts compare equal whatever
            // the system's language is.
            return FormattableString.Invariant($"{MathF.Round(at.x, 2)} {MathF.Round(at.y, 2)} {MathF.Round(at.z, 2)}");
        }
    }
}

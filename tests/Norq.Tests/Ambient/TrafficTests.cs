/*
 * Checks carts that a SplineTemplateMover sends along a path, the spline data for jobs, and
 * aircraft that live as entities. Most tests build a straight path of 10 units, advance time by
 * fixed steps and compare positions with values worked out by hand. Ranges for speed, count and
 * rest mostly have equal ends, which makes the results predictable. Movers and groups are set up
 * on an inactive object, and activating it starts them with their final settings. Aircraft tests
 * need the entity world first, and step it themselves through its Update.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Ambient;

/// <summary>Carts and aircraft that move automatically.</summary>
public class TrafficTests
{
    /// <summary>Creates the entity world, and a framework that doesn't start the game.</summary>
    internal static void Begin()
    {
        // The world must exist before aircraft are created or queried. The framework is added to
        // an object that is already inactive, so its start code doesn't run, and Instance is
        // therefore set by hand.
        Framework.InitializeEntities();
        var root = new SceneObject("framework");
        root.SetActive(false); // an active framework would start the game
        Framework.Instance = root.AddComponent<Framework>();
    }

    /// <summary>Creates a straight path along z, 10 units long.</summary>
    static SplineContainer StraightPath()
    {
        // Tangents of a third of the length space the four Bézier points evenly at 0, 3.33, 6.67
        // and 10. The position is then exactly 10·t, so expected values can be calculated without
        // a curve table.
        SplineContainer path = new SceneObject("way").AddComponent<SplineContainer>();
        var third = new Vector3(0, 0, 10 / 3f);
        var end = new BezierKnot(new Vector3(0, 0, 10), -third, third, Quaternion.identity);
        path.Splines = [new Spline([new BezierKnot(default, -third, third, Quaternion.identity), end])];
        return path;
    }

    /// <summary>
    /// The path stays inactive until all fields are set, and the optional callback runs just before
    /// activation. A test can thus change an item before the mover reads it. With a road radius of
    /// 0, carts aren't scattered sideways.
    /// </summary>
    static SplineTemplateMover Mover(SplineMoveMode mode, int copies, Action<SplineTemplateMover>? set = null)
    {
        SplineContainer path = StraightPath();
        path.sceneObject.SetActive(false);
        SplineTemplateMover mover = path.sceneObject.AddComponent<SplineTemplateMover>();
        (mover.moveMode, mover.roadRadius, mover.spawnFromStart) = (mode, 0, true);
        mover.templateItems =
        [
            new()
            {
                template = new SceneObject("cart"), count = new Vector2Int(copies, copies),
                speed = new Vector2(2, 2), spawnCD = new Vector2(1, 1), offset = new Vector3(5, 0.5f, 5),
            },
        ];
        set?.Invoke(mover);
        path.sceneObject.SetActive(true);
        return mover;
    }

    [Fact]
    public void Carts_start_one_after_another_and_are_hidden_while_resting() => TestEngine.Run(() =>
    {
        // The expected positions fit an eased trip of 10 s, twice the length divided by the speed,
        // because speed 2 is reached only halfway. The first half follows 20·(t/10)²: 0.0125 after
        // 0.25 s and 0.05 after 0.5 s.
        SplineTemplateMover mover = Mover(SplineMoveMode.Once, 3);
        // Lists the carts in child order, with a dash for each inactive one, so that one string
        // shows both position and visibility.
        string Seen() =>
            string.Join(' ', mover.transform.Cast<Transform>().Select(cart => cart.sceneObject.activeSelf ? $"{cart.position.z:0.00}" : "-"));
        TestEngine.Frame(0.25f);
        Assert.Equal("0.01 - -", Seen());
        TestEngine.Frame(0.25f);
        Assert.Equal("0.05 0.01 -", Seen());
        Assert.Equal(0.5f, mover.transform.GetChild(0).position.y);
        // With the two frames before, 40 frames of 0.25 s make 10 s, exactly one trip of the first
        // cart. The second started 0.25 s later and is still 20·0.025² = 0.0125 short of the end.
        for (int i = 0; i < 38; i++) TestEngine.Frame(0.25f);
        Assert.Equal("10.00 9.99 9.89", Seen());
        TestEngine.Frame(0.25f);
        Assert.StartsWith("- ", Seen());
        // Four frames last 1 s, which is the whole rest given by spawnCD.
        for (int i = 0; i < 4; i++) TestEngine.Frame(0.25f);
        Assert.StartsWith("0.", Seen()); // the cart restarts even if its rest ends exactly with a frame
        // The copied mover must end up with three carts. If it kept the copied children and also
        // created its own, it would have six.
        Assert.Equal(3, Object.Instantiate(mover)!.transform.childCount);
        mover.enabled = false;
        TestEngine.Frame();
        Assert.Equal(0, mover.transform.childCount);
    });

    [Fact]
    public void Carts_turn_around_at_the_ends_of_their_path() => TestEngine.Run(() =>
    {
        // Eight frames make 4 s, and 20·0.4² = 3.2. After 14 s the cart is on its way back, by at
        // least 3 s even if it rested for 1 s at the end. That puts it at 10 − 20·0.3² = 8.2 or
        // lower, hence the limit of 9.
        SplineTemplateMover mover = Mover(SplineMoveMode.PingPong, 1);
        Transform cart = mover.transform.GetChild(0);
        for (int i = 0; i < 8; i++) TestEngine.Frame(0.5f);
        Assert.Equal(3.2f, cart.position.z, 3);
        Assert.True(cart.forward.z > 0.99f);
        for (int i = 0; i < 20; i++) TestEngine.Frame(0.5f);
        Assert.True(cart.forward.z < -0.99f && cart.position.z < 9, $"{cart.forward} at {cart.position}");
    });

    /// <summary>
    /// The parent's scale halves the cart's path, so the cart needs only 5 s for it. After 5.5 s, it must be near the start again.
    /// </summary>
    [Fact]
    public void A_cart_without_a_rest_restarts_immediately() => TestEngine.Run(() =>
    {
        SplineTemplateMover mover = Mover(SplineMoveMode.Once, 1, static mover => mover.templateItems[0].spawnCD = default);
        Transform parent = new SceneObject("place").transform, cart = mover.transform.GetChild(0);
        (parent.eulerAngles, parent.localScale) = (new Vector3(0, 33, 0), new Vector3(1, 1, 0.5f));
        // Passing false keeps the local pose, so the parent's rotation and scale really apply to
        // the path.
        mover.transform.SetParent(parent, false);
        for (int i = 0; i < 22; i++) TestEngine.Frame(0.25f);
        // The second trip has lasted 0.5 s of 5 s, which gives 20·0.1² = 0.2 in the path's own
        // units. The local position is used because the parent turns and shrinks the world
        // position.
        Assert.InRange(cart.localPosition.z, 0.1f, 1);
        Assert.Equal(0, TestEngine.Garbage());
    });

    [Fact]
    public void Carts_continue_after_their_path_was_scaled_to_zero() => TestEngine.Run(() =>
    {
        // A path of length zero would turn a progress that is divided by the length into infinity
        // or NaN, and the cart could not recover from that. In Loop mode the speed is constant, so
        // 3 s at speed 2 must give 6. The second at scale zero counts like the others.
        SplineTemplateMover mover = Mover(SplineMoveMode.Loop, 1, static mover => mover.templateItems[0].spawnCD = default);
        TestEngine.Frame(1);
        mover.transform.localScale = Vector3.zero;
        TestEngine.Frame(1);
        mover.transform.localScale = Vector3.one;
        TestEngine.Frame(1);
        Assert.Equal(6, mover.transform.GetChild(0).position.z, 0.01f);
    });

    /// <summary>
    /// The middle case is the important one: two carts are requested, but at speed 0 a trip would
    /// never end. The last case shows that the same setup does create a cart once it has a speed.
    /// </summary>
    [Theory]
    [InlineData(0, 0, 0)]
    [InlineData(0, 2, 0)]
    [InlineData(2, 1, 1)]
    public void Carts_without_speed_are_not_created(float speed, int count, int made) => TestEngine.Run(() =>
    {
        SplineTemplateMover mover = Mover(SplineMoveMode.Loop, count, mover =>
        {
            mover.templateItems[0].speed = new Vector2(speed, speed);
            mover.spawnFromStart = false;
        });
        Assert.Equal(made, mover.transform.childCount);
    });

    /// <summary>
    /// The first segment is straight and 3 long, the second is a curve of about 4.458. Closing the
    /// spline adds a straight way back of √(3² + 6²) = 6.708, which explains 14.166, and moves the
    /// end to the first knot.
    /// </summary>
    [Fact]
    public void Splines_for_jobs_have_a_length_and_positions() => TestEngine.Run(() =>
    {
        BezierKnot[] knots =
        [
            new BezierKnot(default, default, new Vector3(0, 0, 1), Quaternion.identity),
            new BezierKnot(new Vector3(0, 0, 3), new Vector3(0, 0, -1), new Vector3(0, 0, 1), Quaternion.identity),
            new BezierKnot(new Vector3(3, 0, 6), new Vector3(-1, 0, 0), default, Quaternion.identity),
        ];
        foreach ((bool closed, float length, Vector3 end) in new[] { (false, 7.458f, new Vector3(3, 0, 6)), (true, 14.166f, default) })
        {
            using Blob<NativeSplineBlob> spline = NativeSplineBlob.CreateNativeSplineBlobAssetRef(knots, closed, Matrix4x4.identity);
            Assert.Equal(length, spline.Value.length, 3);
            Assert.Equal(end, spline.Value.EvaluatePosition(1));
            // Positions are spread by length, not by knot. Half of 7.458 is 3.729, so the point
            // lies 0.729 into the curve, whereas half of the segments would be the second knot at
            // z = 3.
            if (!closed) Assert.True((spline.Value.EvaluatePosition(0.5f) - new Vector3(0.213f, 0, 3.690f)).magnitude < 0.002f);
        }
        using Blob<NativeSplineBlob> empty = NativeSplineBlob.CreateNativeSplineBlobAssetRef([], false, Matrix4x4.identity);
        // A spline without knots has no valid position, so it reports an infinite one that callers
        // can recognise, together with length 0 and a zero up vector.
        Assert.Equal((0f, float.PositiveInfinity, default),
            (empty.Value.length, empty.Value.EvaluatePosition(0).x, empty.Value.EvaluateUpVector(0)));
    });

    [Fact]
    public void Aircraft_follow_their_path_and_fade_on_battlefields() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        var system = world.System<TerrainAircraftUnit.BehaviourSystem>();
        void Step(int frames, float seconds)
        {
            for (int i = 0; i < frames; i++) world.Update(seconds);
        }
        BezierKnot[] knots = [new(default), new(new Vector3(0, 0, 10))];
        using Blob<NativeSplineBlob> path = NativeSplineBlob.CreateNativeSplineBlobAssetRef(knots, false, Matrix4x4.identity);
        // At speed 1 an eased trip of 10 units takes 20 s, so a round trip takes 40 s. The matrix
        // moves the path to x = 100, and the sideways offset of 0.5 is added to that.
        Entity plane = TerrainAircraftUnit.CreateWithSpline(
            TerrainAircraftUnit.MoveMode.PingPong, null, 1, 0, new Vector2(0.5f, 0.2f), Matrix4x4.Translate(new Vector3(100, 0, 0)), path);
        ref TerrainAircraftUnit.AircraftInfo info = ref world.Get<TerrainAircraftUnit.AircraftInfo>(plane);
        // Near this value a float can only represent multiples of 4, so steps of 5 s would be
        // rounded and the exact positions below would fail.
        info.elapsedTime = 40_000_000; // after a million round trips
        List<string> positions = [];
        foreach (float seconds in (float[])[5, 5, 5, 10, 5])
        {
            Step(1, seconds);
            world.SetEnabled<TerrainAircraftUnit.Cooldown>(plane, false); // resting would take a frame
            float t = world.Get<TerrainAircraftUnit.AircraftInfo>(plane).t, x = world.Get<LocalTransform>(plane).Position.x;
            positions.Add(FormattableString.Invariant($"{t} {MathF.Round(x, 3)}"));
        }
        // After 5 s of 20 s the progress is 2·0.25² = 0.125. The step of 10 s passes the turning
        // point and ends 5 s into the way back, at 0.875. The offset changes sides there because
        // it follows the direction of flight.
        Assert.Equal(["0.125 100.5", "0.5 100.5", "0.875 100.5", "0.875 99.5", "0.5 99.5"], positions);

        Entity still = TerrainAircraftUnit.CreateWithIdle(null, new Vector3(0, 50, 0), Quaternion.identity);
        byte Alpha() => world.Get<GPUAnimationColor>(still).value.a;
        // Alpha changes by 5 per step of 0.01 s, so a whole fade over 255 takes 51 steps. One more
        // makes sure that it has ended.
        Step(52, 0.01f);
        Assert.Equal(255, Alpha());
        // The aircraft is 5 above both centres: on the edge of the first battlefield, but inside
        // the slightly larger one. Ten steps take 50 off its alpha.
        Entity field = TerrainAircraftUnit.CreateBattleField(new Vector3(0, 45, 0), 5);
        Entity larger = TerrainAircraftUnit.CreateBattleField(new Vector3(0, 45, 0), 5.1f);
        Step(10, 0.01f);
        Assert.Equal(205, Alpha());
        // The aircraft is exactly at the edge of the remaining battlefield, which counts as outside.
        TerrainAircraftUnit.RemoveBattleField(larger);
        TerrainAircraftUnit.RemoveBattleField(still); // no effect, because this is an aircraft, not a battlefield
        // Five steps bring back 25. If the edge counted as inside, alpha would fall to 180
        // instead.
        Step(5, 0.01f);
        Assert.Equal((230, true, new Vector3(0, 50, 0)), (Alpha(), world.Exists(field), world.Get<LocalTransform>(still).Position));
    });

    [Fact]
    public void Aircraft_rest_at_the_end_and_restart() => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        BezierKnot[] knots = [new(default), new(new Vector3(0, 0, 10))];
        using Blob<NativeSplineBlob> path = NativeSplineBlob.CreateNativeSplineBlobAssetRef(knots, false, Matrix4x4.identity);
        Entity plane = TerrainAircraftUnit.CreateWithSpline(
            TerrainAircraftUnit.MoveMode.Once, null, 1, 3, default, Matrix4x4.identity, path);
        // The flight takes 20 s, so the aircraft starts 4 s before its end.
        world.Get<TerrainAircraftUnit.AircraftInfo>(plane).elapsedTime = 16;
        world.System<TerrainAircraftUnit.BehaviourSystem>();
        string positions = "";
        for (int i = 0; i < 7; i++)
        {
            world.Update(2);
            positions += FormattableString.Invariant($"{world.Get<LocalTransform>(plane).Position.z:0.0} ");
        }
        // Two updates finish the flight. The rest of 3 s then uses up two whole updates of 2 s,
        // and its spare second isn't added to the next flight, which begins with 20·0.1² = 0.2.
        Assert.Equal("9.8 10.0 10.0 10.0 0.2 0.8 1.8 ", positions);
    });

    [Fact]
    public void A_group_creates_moves_and_removes_its_aircraft() => TestEngine.Run(() =>
    {
        Begin();
        World world = Framework.DefaultWorld;
        world.System<TerrainAircraftUnit.BehaviourSystem>();
        Query aircraft = world.Query().All<TerrainAircraftUnit.AircraftInfo, LocalTransform>().Build();
        // Steps the world once before reading, so changes to the group have reached the entities.
        // The poses are copied to a managed array because the native one is disposed on return.
        Vector3[] Positions()
        {
            world.Update(0.01f);
            using NativeArray<LocalTransform> poses = aircraft.ToComponents<LocalTransform>(Allocator.Persistent);
            return [.. poses.AsSpan().ToArray().Select(static pose => pose.Position)];
        }
        SplineContainer path = StraightPath();
        path.sceneObject.SetActive(false);
        TerrainAircraftGroup group = path.sceneObject.AddComponent<TerrainAircraftGroup>();
        (group.moveMode, group.roadRadius) = (TerrainAircraftUnit.MoveMode.Loop, 0);
        group.aircrafts =
        [
            new() { speed = new Vector2(1, 1), count = new Vector2Int(2, 3) },
            new() { count = new Vector2Int(4, 4) }, // these aircraft aren't created, because they have no speed
        ];
        path.sceneObject.SetActive(true);
        // The count range from 2 to 3 must give exactly two, as with an integer range that
        // excludes its upper end.
        Assert.Equal(2, Positions().Length);

        path.transform.position = new Vector3(50, 0, 0);
        TestEngine.Frame();
        Assert.All(Positions(), static position => Assert.Equal(50, position.x, 3));

        group.PlayWithLine(new Vector3(0, 9, 0), new Vector3(5, 9, 0));
        // Only aircraft of the line fly at height 9, which separates them from those on the path
        // at height 0.
        Vector3[] onLine = [.. Positions().Where(static position => position.y == 9)];
        Assert.InRange(onLine.Length, 2, 3);
        Assert.All(onLine, static position => Assert.InRange(position.x, 0, 5));

        group.enabled = false;
        // Disabling the group must remove both kinds of aircraft, those of the path and those of
        // the line. A line requested while it is disabled must not create any.
        Assert.True(aircraft.IsEmpty);
        group.PlayWithLine(default, Vector3.one);
        Engine.Object.DestroyNow(group);
        Assert.True(aircraft.IsEmpty);
        // This time the object is already active, so the group is disabled while its fields are
        // set, and enabling it applies them.
        group = path.sceneObject.AddComponent<TerrainAircraftGroup>();
        group.enabled = false;
        group.aircrafts = [new() { count = new Vector2Int(2, 3) }];

        group.moveMode = TerrainAircraftUnit.MoveMode.Static;
        group.roadRadius = 2;
        group.enabled = true;
        Assert.All(Positions(), position => Assert.InRange((position - path.transform.position).magnitude, 0, 2));
    });
}

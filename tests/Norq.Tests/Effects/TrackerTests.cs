/*
 * Checks how homing missiles steer, both as plain calculations and as complete shots. The first
 * tests call HeadingFrom, Home and Approach of TrackerSystem directly with a missile built by
 * hand, so each expected number follows from one step. The last two fire a volley of three
 * missiles on a ShotRange and count frames, hits and remaining entities. Those run inside
 * TestEngine.Run and dispose of their range at the end.
 */
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Missiles that steer towards their target.</summary>
public class TrackerTests
{
    /// <summary>
    /// The expected values fit a blend from the target's direction to the launch direction, here
    /// up, with the weight (distance - 1) / 1.5. At 2.5 the weight is 1, which gives straight up.
    /// The weight isn't clamped: at 4 it is 2, which gives (0, 2, -1), and at 0.5 it is -1/3. The
    /// factor of 10 just makes more digits visible.
    /// </summary>
    [Theory]
    [InlineData(0.5f, "(0.00, -3.33, 13.33)")]
    [InlineData(1, "(0.00, 0.00, 10.00)")]
    [InlineData(2.5f, "(0.00, 10.00, 0.00)")]
    [InlineData(4, "(0.00, 20.00, -10.00)")]
    public void Missiles_start_straighter_the_nearer_their_target_is(float distance, string velocity) =>
        Assert.Equal(velocity, (TrackerSystem.HeadingFrom(default, new Vector3(0, 0, distance), Vector3.up) * 10).ToString());

    /// <summary>
    /// In 0.1 seconds, 90 degrees per second allow a turn of 9 degrees. A wanted turn of 45 is cut
    /// to 9, and one of 5 is made in full.
    /// </summary>
    [Theory]
    [InlineData(45, 9)]
    [InlineData(5, 5)]
    public void Missiles_turn_no_faster_than_their_turn_velocity(float wanted, float turned)
    {
        var missile = new TrackerSystem.TrackerChild
        {
            config = new TrackerConfiguration { turnVelocity = 90 }, rotation = Quaternion.identity,
        };
        TrackerSystem.Home(ref missile, LocalTransform.Identity, Quaternion.Euler(0, wanted, 0) * Vector3.forward * 20, 0.1f, 0);
        Assert.Equal(turned, missile.rotation.eulerAngles.y, 2);
        Assert.False(missile.hited);
    }

    [Theory]
    [InlineData(0.2f, 1)] // to the right for a quarter of the period, then to the left
    [InlineData(0.3f, -1)]
    [InlineData(0.8f, 1)]
    public void Missiles_weave_around_their_path(float time, int side)
    {
        // A deviationSpeed of one full turn per second makes the period 1 second. The turn
        // velocity allows 36 degrees per step, so it doesn't limit the result.
        var missile = new TrackerSystem.TrackerChild
        {
            config = new TrackerConfiguration
            {
                velocity = 1, turnVelocity = 360, deviationAmount = 2, deviationSpeed = System.MathF.Tau,
            },
            rotation = Quaternion.identity,
        };
        TrackerSystem.Home(ref missile, LocalTransform.Identity, new Vector3(0, 0, 5), 0.1f, time);
        // The angle matches atan(2 / 4.9): the missile aims 2 to the side of a target that is 4.9
        // away after its step of 0.1.
        Assert.Equal(side * 22.2f, Vector3.SignedAngle(Vector3.forward, missile.rotation * Vector3.forward, Vector3.up), 1);
        missile.rotation = Quaternion.identity;
        // With the target just 1 away, the missile no longer weaves and keeps its heading.
        TrackerSystem.Home(ref missile, LocalTransform.Identity, new Vector3(0, 0, 1), 0.1f, time);
        Assert.Equal(Quaternion.identity, missile.rotation);
    }

    [Fact]
    public void Missiles_end_their_flight_with_an_arc_into_the_target()
    {
        var missile = new TrackerSystem.TrackerChild
        {
            config = new TrackerConfiguration { velocity = 5 }, velocity = new Vector3(0, 0, 5),
        };
        TrackerSystem.Approach(ref missile, LocalTransform.Identity, Vector3.right, 0.016f);
        // The arc starts along +z and passes through (1, 0, 0), so its radius is 0.5. A step of 5
        // * 0.016 = 0.08 covers 0.16 radians, which gives x = 0.5 * (1 - cos 0.16) and z = 0.5 *
        // sin 0.16.
        Assert.Equal("0.00639 0.07966", System.FormattableString.Invariant($"{missile.position.x:F5} {missile.position.z:F5}"));
        for (int i = 0; !missile.hited; i++)
        {
            Assert.True(i < 60, $"still at {missile.position}");
            // Each step starts from the pose that is passed in, so the last result has to be fed
            // back.
            TrackerSystem.Approach(ref missile, new LocalTransform(missile.position, missile.rotation), Vector3.right, 0.016f);
        }
        Assert.Equal(Vector3.right, missile.position);

        // If a missile already faces its target almost exactly, its arc is part of a huge circle.
        // Rounding errors mustn't throw the missile off course.
        foreach (float slant in (float[])[0.005f, 0.0001f])
        {
            var pose = new LocalTransform(new Vector3(100, 0, 0), Quaternion.Euler(slant, 90, 0));
            TrackerSystem.Approach(ref missile, pose, new Vector3(110, 0, 0), 0.016f);
            // From 10 away the expected step is 0.8, ten times the step from 1 away in the same
            // time.
            float miss = (missile.position - new Vector3(100.8f, 0, 0)).magnitude;
            float turn = Vector3.Angle(missile.rotation * Vector3.forward, Vector3.right);
            Assert.True(miss < 0.01f && turn < 0.1f, $"{missile.position} {missile.rotation}");
        }

        missile = new TrackerSystem.TrackerChild { config = new TrackerConfiguration { velocity = 5 } };
        // A target straight ahead has no circle, so the missile flies 5 * 0.1 = 0.5 in a line.
        TrackerSystem.Approach(ref missile, LocalTransform.Identity, Vector3.forward, 0.1f);
        Assert.Equal(new Vector3(0, 0, 0.5f), missile.position);
        // A target at the missile's own position has no direction, and counts as hit.
        TrackerSystem.Approach(ref missile, new LocalTransform(missile.position, Quaternion.identity), missile.position, 0.1f);
        Assert.True(missile.hited);
    }

    /// <summary>
    /// Creates a volley of three missiles, one per node, that start half upwards and half forwards.
    /// </summary>
    static SceneObject Missiles(float turnVelocity)
    {
        SceneObject template = ShotRange.Template("missiles", BulletType.Tracker, fadeTime: 0.25f, duration: 0.2f, nodes: 3);
        template.AddComponent<UnitEffectTracker>().info.config = new TrackerConfiguration
        {
            forward = new Vector3(0, 0.5f, 0.5f), velocity = 10,
            turnVelocity = turnVelocity, deviationAmount = 1, deviationSpeed = 9,
        };
        return template;
    }

    [Fact]
    public void Missiles_hit_a_target_that_runs_away() => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        range.authored.trajectory = Missiles(720);
        int before = range.entities;
        range.Fire();
        range.Until(() => range.world.IsEnabled<AttackShot.Fired>(range.shot));
        float x = 0;
        // The condition runs once per frame, so it also moves the target: 0.1 per frame, or 1.6
        // per second, against a missile velocity of 10.
        range.Until(() =>
        {
            range.MoveTarget(new Vector3(x += 0.1f, 0, 10));
            return range.hits.Length > 0;
        });
        range.Until(() => range.shot == Entity.Null);
        for (int i = 0; i < 4; i++) range.Frame();
        // Three missiles cause one hit, and the finished shot leaves at most its one extra entity
        // behind.
        Assert.Equal((before, 1), (range.entities - 1, range.hits.Length));
    });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Missiles_that_can_not_turn_miss_after_three_seconds(bool isSeen) => TestEngine.Run(() =>
    {
        using var range = new ShotRange();
        range.authored.trajectory = Missiles(0);
        range.Fire();
        // Must come after Fire, which still needs the template for the conversion. The shot then
        // flies without a scene object, so its launch is recognized by its Tracker instead of
        // Fired.
        if (!isSeen) Object.DestroyNow(range.authored.trajectory);
        int launched = range.Until(() => isSeen
            ? range.world.IsEnabled<AttackShot.Fired>(range.shot) : range.world.IsEnabled<TrackerSystem.Tracker>(range.shot));
        // 48 frames of 1/16 second are the three seconds of flight. The shot is gone 5 frames
        // later, just after its fadeTime of 0.25 seconds, which is 4 frames.
        Assert.Equal(launched + 48 + 5, range.Until(() => range.shot == Entity.Null));
        Assert.Empty(range.hits);
    });
}

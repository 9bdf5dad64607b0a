/*
 * Checks the steering component alone and then the system that carries it out. Calls such as Seek,
 * Flee and Arrive only add to a desired velocity and a sum of weights. The system's update turns
 * velocity and desire into movement and rotation, and then clears them for the next frame. The
 * last test follows that whole cycle through a world, while the others call the methods directly.
 */
using System;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>Desired velocities, and the movement that results from them.</summary>
public class SteeringTests
{
    static readonly SteeringAgent s_runner = new() { radius = 0.5f, speed = 4, turnspeed = 90 };

    /// <summary>
    /// The start is 5 higher than the target, yet only the distance along x counts. The agent's
    /// speed is 4, so it goes at half speed at 0.3 and at full speed from 0.6 on. The weight 2 then
    /// doubles the result.
    /// </summary>
    [Theory]
    [InlineData(0.3f, 2)]
    [InlineData(0.6f, 4)]
    [InlineData(9, 4)]
    [InlineData(0, 0)]
    public void Agents_slow_down_near_their_target(float distance, float speed)
    {
        var steering = new SteeringBehaviour();
        steering.Arrive(s_runner, new Vector3(1, 5, 1), new Vector3(1 + distance, 0, 1), 2);
        Assert.Equal((speed * 2, 0f, 0f, 2f),
            (MathF.Round(steering.desire.x, 4), steering.desire.y, steering.desire.z, steering.desirePriorities));
    }

    [Fact]
    public void Desired_velocities_add_up_by_weight_and_look_directions_have_none()
    {
        var steering = new SteeringBehaviour();
        steering.Seek(s_runner, default, new Vector3(0, 9, 3), 2);
        steering.Flee(s_runner, default, new Vector3(5, 1, 0), 1);
        steering.Apply(new Vector3(0, 1, 2), -1);
        steering.LookAt(default, new Vector3(0, 4, 0), 3);
        steering.LookAt(default, default, 3);
        // Seek adds (0, 0, 4) * 2 and Flee adds (-4, 0, 0), both without height. Apply adds its
        // vector unscaled, hence the -1 and 8 - 2 = 6. The weights are 2 + 1 - 1 = 2. LookAt keeps
        // the height, and adds nothing if both points are equal.
        Assert.Equal((new Vector3(-4, -1, 6), 2f, new Vector3(0, 3, 0)), (steering.desire, steering.desirePriorities, steering.desireDir));
        steering = default;
        // A target straight above gives no direction, but its weight still counts.
        steering.Seek(s_runner, default, Vector3.up, 1);
        Assert.Equal((default, 1f), (steering.desire, steering.desirePriorities));
    }

    [Theory]
    [InlineData(0, 0.004f, true)]
    [InlineData(0, 0.006f, false)]
    [InlineData(-1.9f, -0.5f, true)] // the agent has walked past the target
    [InlineData(-2.1f, -0.5f, false)] // too far for one step: the agent was moved past the target, which doesn't count as reaching it
    [InlineData(1, -0.5f, false)]
    public void Agents_arrive_at_their_target_or_just_past_it(float before, float target, bool expected)
    {
        var steering = new SteeringBehaviour { lastPosition = new Vector3(before, 0, 0) };
        Assert.Equal(expected, steering.IsReaching(s_runner, default, new Vector3(target, 7, 0)));
    }

    /// <summary>
    /// In half a second at 90 degrees per second, a unit can turn by 45 degrees. NaN means no
    /// limit.
    /// </summary>
    [Theory]
    [InlineData(30, 90, 30)]
    [InlineData(180, 90, 45)]
    [InlineData(-100, 90, -45)]
    [InlineData(100, float.NaN, 100)]
    public void Agents_turn_no_faster_than_their_turn_speed(float to, float speed, float turned)
    {
        Vector3 wanted = Quaternion.Euler(0, to, 0) * Vector3.forward;
        Quaternion rotation = SteeringBehaviour.SmoothRotateTo(Quaternion.identity, wanted, speed, 0.5f);
        Assert.Equal(MathF.Abs(turned), Quaternion.Angle(Quaternion.identity, rotation), 0.01f);
        // The angle has no sign, so the side is checked separately, except at 180 degrees, where
        // both sides are equally right.
        if (to < 180) Assert.Equal(MathF.Sign(turned), MathF.Sign((rotation * Vector3.forward).x));
    }

    [Fact]
    public void A_vertical_direction_counts_as_forward() =>
        Assert.Equal(Quaternion.identity, SteeringBehaviour.SmoothRotateTo(Quaternion.Euler(0, 60, 0), Vector3.up, 360, 1));

    [Theory]
    [InlineData(1, 0, 0)]
    [InlineData(1.01f, 0.505f, 0)]
    [InlineData(12, 6, 0)]
    [InlineData(13, 6.5f, 45)]
    public void Slow_agents_keep_their_direction_and_the_slowest_do_not_move(float velocity, float x, float turned) => TestEngine.Run(() =>
    {
        using var world = new World("test");
        world.System<SteeringBehaviourSystem>();
        Entity runner = world.Create(world.Archetype(
            typeof(SteeringAgent), typeof(SteeringVel), typeof(SteeringBehaviour), typeof(LocalTransform)));
        world.Set(runner, new SteeringAgent { speed = 100, turnspeed = 90 });
        world.Set(runner, new SteeringVel { value = new Vector3(velocity, 0, 0) });
        world.Set(runner, new SteeringBehaviour { desire = Vector3.right, desirePriorities = 1 });
        world.Set(runner, LocalTransform.Identity);
        world.Update(0.5f);

        LocalTransform pose = world.Get<LocalTransform>(runner);
        Assert.Equal((x, turned), (MathF.Round(pose.Position.x, 4), MathF.Round(Quaternion.Angle(Quaternion.identity, pose.Rotation), 2)));
        SteeringBehaviour steering = world.Get<SteeringBehaviour>(runner);
        // lastPosition is where the step began, here the origin, not where it ended.
        Assert.Equal((default, 0f, default, default),
            (steering.desire, steering.desirePriorities, steering.desireDir, steering.lastPosition));

        // Without any velocity the agent still has to turn towards its look direction, but it must
        // not move.
        world.Get<SteeringBehaviour>(runner).LookAt(pose.Position, pose.Position + Vector3.left, 1);
        world.Get<SteeringVel>(runner) = default;
        world.Update(0.5f);
        Assert.Equal(pose.Position, world.Get<LocalTransform>(runner).Position);
        Assert.Equal(pose.Position, world.Get<SteeringBehaviour>(runner).lastPosition);
        Assert.NotEqual(pose.Rotation, world.Get<LocalTransform>(runner).Rotation);
    });
}

/*
 * Tests how steering agents avoid each other, from a single pair to crowds of more than a
 * thousand. Most tests build a Field, which owns a world with the avoidance and steering systems,
 * add agents to it, and then alternate between setting wishes with Send or Apply and calling
 * Update. They judge the outcome by velocities and positions. The search for neighbours is tested
 * without a world, by comparing AgentTree with a plain search through all leaves.
 */
using System;
using System.Linq;
using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>How agents avoid each other.</summary>
public class AvoidanceTests
{
    const float FRAME = 1 / 60f;

    internal sealed class Field : IDisposable
    {
        public readonly World world = new("test");
        public readonly ReciprocalCollisionAvoidanceSystem avoidance;
        readonly Archetype _agent;

        public Field()
        {
            avoidance = world.System<ReciprocalCollisionAvoidanceSystem>();
            world.System<SteeringBehaviourSystem>();
            _agent = world.Archetype([.. new UnitSteeringBehaviourTraits().GetComponents(), typeof(LocalTransform)]);
        }

        public Entity Add(float x, float z, int priority = 0, int layer = 0, float radius = 0.5f, float speed = 2)
        {
            Entity agent = world.Create(_agent);
            var position = new Vector3(x, 0, z);
            world.Set(agent, new LocalTransform(position, Quaternion.identity));
            world.Set(agent, new SteeringAgent { radius = radius, speed = speed, turnspeed = 360 });
            // Left at its default, the last position would be the origin, as if the agent had
            // jumped from there to its place.
            world.Set(agent, new SteeringBehaviour { lastPosition = position });
            world.Set(agent, new SteeringCollisionAvoidance { priority = priority, layer = layer });
            world.Set(agent, new SteeringReciprocalCollisionAvoidance { neighborDistance = 2, timeHorizon = 0.25f });
            return agent;
        }

        /// <summary>
        /// This only changes the wish in the agent's component. The agent doesn't move before the
        /// next Update.
        /// </summary>
        public void Send(Entity agent, Vector3 target) =>
            world.Get<SteeringBehaviour>(agent).Arrive(world.Get<SteeringAgent>(agent), At(agent), target, 1);
        public Vector3 At(Entity agent) => world.Get<LocalTransform>(agent).Position;
        public Vector3 Velocity(Entity agent) => world.Get<SteeringVel>(agent).value;
        public void Update(float seconds = FRAME) => world.Update(seconds);
        public void Dispose() => world.Dispose();
    }

    [Theory]
    [InlineData(1.8f, 3, 0, 1)]
    [InlineData(3, 1, 0, 3)]
    [InlineData(6, 1, 0.001f, 3.5f)]
    [InlineData(6, 3, 0, 3.5f)]
    public void Two_agents_face_to_face_pass_each_other(float gap, float beyond, float aside, float seconds) => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity a = field.Add(10, 10), b = field.Add(10 + gap, 10 + aside);
        float nearest = gap;
        int frames = 0;
        // The agents have passed as soon as the x of the first is no longer smaller. In the row
        // with a gap of 6 and 1 beyond, they walk from 10 to 17 and from 16 to 9, so each has to
        // get past the other's start.
        for (; field.At(a).x < field.At(b).x; frames++)
        {
            Assert.True(frames * FRAME < seconds, $"{field.At(a)} and {field.At(b)} haven't passed");
            field.Send(a, new Vector3(10 + gap + beyond, 0, 10));
            field.Send(b, new Vector3(10 - beyond, 0, 10));
            field.Update();
            nearest = MathF.Min(nearest, (field.At(a) - field.At(b)).magnitude);
        }
        // Both radii are 0.5, so the agents touch at a distance of 1. The missing 0.0001 leaves
        // room for rounding.
        Assert.True(nearest >= 0.9999f, $"their smallest distance was {nearest}");
    });

    [Fact]
    public void An_agent_without_neighbours_gets_its_desired_velocity_up_to_its_speed() => TestEngine.Run(() =>
    {
        using var field = new Field();
        // At least 40 units lie between these three, far more than the neighbour distance of 2.
        Entity avoiding = field.Add(0, 0, speed: 4), idle = field.Add(50, 0), obeying = field.Add(90, 0);
        Entity free = field.world.Create(field.world.Archetype(
            typeof(LocalTransform), typeof(SteeringAgent), typeof(SteeringBehaviour), typeof(SteeringVel)));
        field.world.SetEnabled<SteeringCollisionAvoidance>(obeying, false);
        foreach (Entity agent in (Entity[])[avoiding, obeying, free])
            field.world.Get<SteeringBehaviour>(agent).Apply(new Vector3(10, 3, 0), 2);
        field.Update();
        // The wish (10, 3, 0) applied with 2 gives (20, 6, 0). The avoiding agent loses the y part
        // and is cut to its speed of 4, and the idle one has no wish. With avoidance disabled or
        // absent, the wish arrives unchanged, even above the agent's speed.
        Assert.Equal([new Vector3(4, 0, 0), default, new Vector3(20, 6, 0), new Vector3(20, 6, 0)],
            new[] { avoiding, idle, obeying, free }.Select(field.Velocity));

        // Now no agent with avoidance components is left and no new wish is applied. The velocity
        // of the remaining agent must still be reset to zero.
        foreach (Entity agent in (Entity[])[avoiding, idle, obeying]) field.world.Destroy(agent);
        field.Update();
        Assert.Equal(default, field.Velocity(free));
    });

    /// <summary>
    /// The second agent has priority 0 on layer 0 in each row. A negative priority or another layer
    /// separates the two completely: neither avoids the other.
    /// </summary>
    [Theory]
    [InlineData(0, 0, true, true)]
    [InlineData(1, 0, false, true)] // the agent with the higher priority doesn't avoid the other
    [InlineData(0, 1, false, false)]
    [InlineData(-1, 0, false, false)]
    public void Priorities_and_layers_decide_which_agent_avoids(int priority, int layer, bool first, bool second) => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity a = field.Add(0, 0, priority, layer), b = field.Add(1.2f, 0);
        field.Send(a, new Vector3(9, 0, 0));
        field.Send(b, new Vector3(-9, 0, 0));
        field.Update();
        // The agents walk straight at each other with speed 2, so any velocity other than these
        // two means that an agent swerved or slowed down.
        Assert.Equal((first, second), (field.Velocity(a) != new Vector3(2, 0, 0), field.Velocity(b) != new Vector3(-2, 0, 0)));
    });

    [Fact]
    public void A_crowd_at_one_position_spreads_no_faster_than_its_speed() => TestEngine.Run(() =>
    {
        using var field = new Field();
        // Agents at the same point have no direction away from each other, and they have no target
        // either, so avoidance alone must separate them.
        Entity[] crowd = [.. Enumerable.Range(0, 300).Select(_ => field.Add(10, 10))];
        for (int frame = 0; frame < 10; frame++)
        {
            field.Update();
            Assert.All(crowd, agent => Assert.InRange(field.Velocity(agent).magnitude, 0, 2.01f));
        }
        Assert.Equal(300, crowd.Select(field.At).Distinct().Count());
    });

    [Fact]
    public void The_tree_finds_the_eight_nearest_neighbours() => TestEngine.Run(() =>
    {
        var random = new Random(7);
        var tree = new AgentTree(3000);
        for (int i = 0; i < 3000; i++)
        {
            // A third of the agents share five positions, so that many neighbours are equally far away.
            Vector3 position = i % 3 == 0 ? new Vector3(i % 5, 0, 3) : new Vector3(random.NextSingle() * 40, 0, random.NextSingle() * 15);
            // Priorities run from -1 to 2 and layers from 0 to 1. For example, i = 5 gets priority
            // 0 on layer 1.
            var rank = new SteeringCollisionAvoidance { priority = i % 4 - 1, layer = i % 2 };
            tree.leaves[i] = new AgentLeaf(new Entity(i, 1), position, default, 1, rank);
        }
        tree.Sort(onOneWorker: false).Complete();
        // The ids that Find returns are used as indices into this copy, so it must be taken after
        // sorting.
        AgentLeaf[] all = tree.leaves.AsSpan().ToArray();
        for (int i = 0; i < 3000; i += 7)
        {
            AgentLeaf self = all[i];
            float Distance(int other) => (all[other].position - self.position).sqrMagnitude;
            // The plain search states the rule: an agent with a negative priority finds nobody,
            // and others find agents on their own layer with at least their own priority, closer
            // than 1. Distances are compared instead of ids, because among equally distant
            // neighbours the choice is open.
            float[] expected = [.. Enumerable.Range(0, 3000)
                .Where(j => j != i && self.priority >= 0 && all[j].priority >= self.priority
                    && all[j].layer == self.layer && Distance(j) < 1)
                .Select(Distance).Order().Take(8)];
            Assert.Equal(expected, Ids(tree.Find(self, 1)).Select(Distance));
        }
    });

    /// <summary>
    /// Only the first "count" entries are copied, since the rest hold no result.
    /// </summary>
    internal static unsafe int[] Ids(Nearest found)
    {
        int[] ids = new int[found.count];
        for (int i = 0; i < ids.Length; i++) ids[i] = found.ids[i];
        return ids;
    }

    [Theory]
    [InlineData(float.NaN, 1, 1, 1)]
    [InlineData(0, float.NaN, 1, 1)]
    [InlineData(0, 1, float.NaN, 1)]
    [InlineData(0, 0, 0, 1)]
    [InlineData(0, 1e30f, 1, 1)]
    [InlineData(1e30f, 1, float.PositiveInfinity, 1)]
    [InlineData(0, 1, 1, float.NaN)]
    public void An_agent_with_invalid_values_does_not_affect_others(
        float x, float radius, float speed, float desiredSpeed) => TestEngine.Run(() =>
    {
        using var field = new Field();
        Entity bad = field.Add(x, 0, radius: radius, speed: speed);
        Entity[] others = [.. Enumerable.Range(0, 40).Select(i => field.Add(i % 4, i / 20))]; // five at each position
        for (int frame = 0; frame < 20; frame++)
        {
            field.world.Get<SteeringBehaviour>(bad).Apply(new Vector3(desiredSpeed, 0, 0), 1);
            foreach (Entity agent in others) field.Send(agent, new Vector3(9, 0, 0));
            // One frame in the middle has no duration, so a division by the frame time would show
            // up in the velocities.
            field.Update(frame == 9 ? 0 : FRAME);
            // Comparisons with NaN are false, so this also fails for a velocity that isn't a
            // number.
            Assert.All(others.Append(bad), agent => Assert.True(field.Velocity(agent).magnitude < 1e9f));
        }
        Assert.All(others, agent => Assert.True(field.At(agent).magnitude < 9));
        // The others start at x = 3 or less. At speed 2 the 19 frames with a duration allow about
        // 0.63 units, so passing 3.2 proves that they still make progress.
        Assert.Contains(others, agent => field.At(agent).x > 3.2f);
    });

    [Fact]
    public void Results_are_the_same_with_one_worker_and_with_all() => TestEngine.Run(() =>
    {
        Vector3[] Run(bool onOneWorker)
        {
            using var field = new Field();
            field.avoidance.usesOneWorker = onOneWorker;
            field.avoidance.CreateObstacle([new(1, 6), new(-1, 6), new(-1, 4), new(1, 4)]);
            // Agents with even numbers start on the left and walk right, the others walk towards
            // them, and the obstacle lies between. Agents i and i + 600 start at the same point,
            // which makes ties between neighbours likely.
            Entity[] agents = [.. Enumerable.Range(0, 1200)
                .Select(i => field.Add((i % 2 == 0 ? -3 : 3) + i / 60 % 10 * 0.6f, i % 60 * 0.6f, radius: 0.25f))];
            for (int frame = 0; frame < 60; frame++)
            {
                for (int i = 0; i < agents.Length; i++) field.Send(agents[i], new Vector3(i % 2 == 0 ? 9 : -9, 0, i % 60 * 0.6f));
                field.Update();
            }
            return [.. agents.Select(field.At)];
        }
        // No tolerance is given: dividing the work among workers must not change any position.
        Assert.True(Run(false).AsSpan().SequenceEqual(Run(true)));
    });

    [Fact]
    public void A_crowd_leaves_no_garbage() => TestEngine.Run(() =>
    {
        using var field = new Field();
        field.avoidance.CreateObstacle([new(9, 9), new(8, 9), new(8, 8)]);
        // The agents stand 1 apart in a grid of 40 by 25, within the neighbour distance of 2, so
        // the search and the avoidance have work to do.
        for (int i = 0; i < 1000; i++) field.Add(i % 40, i / 40);
        TestEngine.Frame();
        Assert.Equal(0, TestEngine.Garbage());
    });
}

/*
 * Chooses the velocity at which agents move in a step and writes it to SteeringVel, which
 * SteeringBehaviourSystem then applies to their positions. An update first rebuilds the obstacle
 * tree if polygons have changed, then copies the agents into a tree of leaves, and finally solves
 * for each avoiding agent against the neighbours and edges near it. Agents whose avoidance is
 * disabled or absent get their desired velocity instead. The jobs are chained through Dependency,
 * because solving needs both trees sorted.
 */
using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Turns desired velocities into velocities that avoid collisions.</summary>
[InGroup<SteeringBehaviourSystemGroup>]
public sealed partial class ReciprocalCollisionAvoidanceSystem : GameSystem
{
    readonly SteeringObstacles _obstacles = new();
    Query _agents = null!, _avoiding = null!, _disabled = null!, _withoutAvoidance = null!;

    /// <summary>For tests: solves on a single worker, with exactly the same results.</summary>
    internal bool usesOneWorker;

    /// <summary>The obstacles as of the last update, for use in jobs.</summary>
    internal ObstacleTree Obstacles => _obstacles.Tree;

    /// <param name="vertices">x and z, counter-clockwise when seen from above.</param>
    public Handle CreateObstacle(ReadOnlySpan<Vector2> vertices) => _obstacles.Create(vertices);
    /// <param name="corners">Relative to the transform, counter-clockwise when seen from above.</param>
    public Handle CreateObstacle(Transform transform, ReadOnlySpan<Vector3> corners) => _obstacles.Create(transform, corners);
    /// <summary>
    /// Reads the collider's transform only once, here. An obstacle that moves later must be removed
    /// and created again.
    /// </summary>
    public Handle CreateObstacle(BoxCollider collider) => _obstacles.Create(collider);
    public Handle CreateObstacle(SphereCollider collider) => _obstacles.Create(collider);
    /// <summary>
    /// Agents keep avoiding the obstacle until the next update rebuilds the tree.
    /// </summary>
    public void RemoveObstacle(Handle obstacle) => _obstacles.Remove(obstacle);

    protected override void OnCreate()
    {
        QueryBuilder Agents() => World.Query().All<LocalTransform, SteeringAgent, SteeringBehaviour, SteeringVel>();
        // Present also matches agents whose avoidance is disabled. They need a leaf in the tree so
        // that others can avoid them, while only those in _avoiding are solved.
        _agents = Agents().All<SteeringReciprocalCollisionAvoidance>().Present<SteeringCollisionAvoidance>().Build();
        _avoiding = Agents().All<SteeringReciprocalCollisionAvoidance, SteeringCollisionAvoidance>().Build();
        _disabled = Agents().All<SteeringReciprocalCollisionAvoidance>().Disabled<SteeringCollisionAvoidance>().Build();
        _withoutAvoidance = Agents().Absent<SteeringReciprocalCollisionAvoidance, SteeringCollisionAvoidance>().Build();
    }

    /// <summary>
    /// Polygons outlive a stop, since only the tree is disposed. Starting marks them as changed, so
    /// the next update fills the new tree with them, including those created while the system
    /// wasn't running.
    /// </summary>
    protected override void OnStartRunning() => _obstacles.Start();
    protected override void OnStopRunning() => _obstacles.Stop();

    protected override void OnUpdate()
    {
        // Runs even without any agents, so that the tree is already built while the map loads: for many obstacles, this takes some time.
        ObstacleTree obstacles = _obstacles.Update(out JobHandle sorted);
        Dependency = sorted;
        // Counts the agents with disabled avoidance too, because this is the number of leaves that
        // Collect fills.
        int count = _agents.Count;
        // Avoidance divides by the delta time.
        if (count > 0 && DeltaTime > 0) Avoid(count, obstacles);
        Dependency = _disabled.ScheduleParallel(new UseDesiredVelocity(), Dependency);
        Dependency = _withoutAvoidance.ScheduleParallel(new UseDesiredVelocity(), Dependency);
    }

    void Avoid(int count, ObstacleTree obstacles)
    {
        var tree = new AgentTree(count);
        // Copies the velocities before Solve overwrites them. Agents thus see their neighbours'
        // previous velocities, whatever order the chunks are solved in. Sorting needs the filled
        // leaves, hence the wait.
        _agents.ScheduleParallel(new Collect { leaves = tree.leaves }).Complete();
        Dependency = JobHandle.Combine([tree.Sort(usesOneWorker), Dependency]);
        // Uses the same step length with which SteeringBehaviourSystem later moves the agents.
        var solve = new Solve { tree = tree, obstacles = obstacles, deltaTime = World.System<SteeringBehaviourSystemGroup>().StepTime };
        Dependency = usesOneWorker ? _avoiding.Schedule(solve, Dependency) : _avoiding.ScheduleParallel(solve, Dependency, batch: 1);
    }

    struct Collect : IChunkJob
    {
        public NativeArray<AgentLeaf> leaves;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
            ReadOnlySpan<SteeringVel> velocities = chunk.Read<SteeringVel>();
            ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
            ReadOnlySpan<SteeringCollisionAvoidance> avoidances = chunk.Read<SteeringCollisionAvoidance>();
            // Each chunk fills its own range of leaves, so chunks can run in parallel. For
            // example, three agents in a chunk whose first index is 5 become leaves 5, 6 and 7.
            int next = chunk.FirstIndex;
            foreach (int i in chunk)
                leaves[next++] = new AgentLeaf(ids[i], poses[i].Position, velocities[i].value, agents[i].radius, avoidances[i]);
        }
    }

    struct Solve : IChunkJob
    {
        public AgentTree tree;
        public ObstacleTree obstacles;
        public float deltaTime;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Entity> ids = chunk.Entities;
            ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
            ReadOnlySpan<SteeringAgent> agents = chunk.Read<SteeringAgent>();
            ReadOnlySpan<SteeringBehaviour> steerings = chunk.Read<SteeringBehaviour>();
            ReadOnlySpan<SteeringCollisionAvoidance> avoidances = chunk.Read<SteeringCollisionAvoidance>();
            ReadOnlySpan<SteeringReciprocalCollisionAvoidance> ranges = chunk.Read<SteeringReciprocalCollisionAvoidance>();
            Span<SteeringVel> velocities = chunk.Write<SteeringVel>();
            // Allocated once per chunk and reused for each agent. Inside the loop, the stack would
            // grow with each agent until the method returns.
            Span<VelocityLine> buffer = stackalloc VelocityLine[VelocitySolver.MAX_LINES];
            foreach (int i in chunk)
            {
                // Must be built before the new velocity is written below, as it holds the previous
                // one.
                var self = new AgentLeaf(ids[i], poses[i].Position, velocities[i].value, agents[i].radius, avoidances[i]);
                ref readonly SteeringBehaviour steering = ref steerings[i];
                // The desired velocity is a weighted average: (4, 0) with weight 1 and (0, 4) with
                // weight 3 add up to (4, 12), which divided by 4 gives (1, 3). Weights can be
                // negative, so a sum of 0 or less yields no desired velocity.
                var mover = new Mover
                {
                    id = self.id, position = self.position, lastPosition = steering.lastPosition.xz(), velocity = self.velocity,
                    desiredVelocity = steering.desirePriorities > 0 ? steering.desire.xz() / steering.desirePriorities : default,
                    radius = self.radius, speed = MathF.Max(0, AgentLeaf.Sanitize(agents[i].speed)),
                };
                Vector2 velocity = Choose(mover, self, ranges[i], buffer);
                // The solver's y is the world's z. A result that is NaN, infinite or too large to
                // square becomes zero, since the next update would otherwise read it back into the
                // leaves.
                velocities[i].value = float.IsFinite(velocity.sqrMagnitude) ? new Vector3(velocity.x, 0, velocity.y) : default;
            }
        }

        readonly unsafe Vector2 Choose(Mover mover, in AgentLeaf self, in SteeringReciprocalCollisionAvoidance range,
            Span<VelocityLine> buffer)
        {
            Nearest neighbours = tree.Find(self, range.neighborDistance);
            // Searches as far as the agent can get within its time horizon: a radius of 0.5, a
            // speed of 4 and a horizon of 2 seconds give 8.5. Agents with a negative priority
            // ignore obstacles as well.
            Nearest edges = self.priority < 0 ? default : obstacles.Find(mover.position, mover.radius + mover.speed * range.timeHorizon);
            var turn = new FrontTurn(mover);
            // The comparison also turns a NaN horizon into 0.1, which MathF.Max would pass on.
            var lines = new VelocityLines(mover, range.timeHorizon > 0.1f ? range.timeHorizon : 0.1f, deltaTime, buffer);
            for (int i = 0; i < edges.count; i++)
            {
                ref readonly ObstacleEdge edge = ref obstacles.edges[edges.ids[i]];
                turn.Add(edge.point, obstacles.edges[edge.next].point);
                lines.Add(obstacles.edges.AsSpan(), edges.ids[i]);
            }
            // The solver tells obstacle lines from agent lines only by this count of leading
            // lines, so all edges must be added before the first neighbour.
            int fixedLines = lines.Count;
            for (int i = 0; i < neighbours.count; i++)
            {
                ref readonly AgentLeaf other = ref tree.leaves[neighbours.ids[i]];
                turn.Add(other);
                lines.Add(other);
            }
            // Bend comes last, after the turn has been given all edges and neighbours.
            return VelocitySolver.Solve(lines.All, fixedLines, mover.speed, turn.Bend());
        }
    }

    /// <summary>
    /// Moves each agent without avoidance at the weighted sum of its own desired velocities. An agent with avoidance uses their weighted
    /// average instead, and always moves horizontally.
    /// </summary>
    struct UseDesiredVelocity : IChunkJob
    {
        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<SteeringBehaviour> steerings = chunk.Read<SteeringBehaviour>();
            Span<SteeringVel> velocities = chunk.Write<SteeringVel>();
            // The sum isn't divided by the weights or limited to the agent's speed: two desires of
            // 3 in the same direction, each with weight 1, give 6. Height is kept, and a sum that
            // isn't finite stops the agent.
            foreach (int i in chunk) velocities[i].value = float.IsFinite(steerings[i].desire.sqrMagnitude) ? steerings[i].desire : default;
        }
    }
}

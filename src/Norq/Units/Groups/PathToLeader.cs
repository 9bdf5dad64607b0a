using System;
using Engine;
using Engine.Entities;
using static Norq.TerrainRuntimeData;

namespace Norq;

/// <summary>
/// Finds paths around obstacles for members that return to their leader.
/// The paths are in the leader's <see cref="NavFlowField"/>, which is calculated when a member first needs it.
/// </summary>
struct PathToLeader : IComponent
{
    /// <summary>Side length of the flow field in cells.</summary>
    const int WIDTH = 128;
    /// <summary>How far the start or end of a path may be moved out of a blocked cell, in cells along x and y.</summary>
    const int SEARCH_RADIUS = 5;
    /// <summary>How many cells members look ahead on their path.</summary>
    const int LOOKAHEAD = 2;
    /// <summary>The flow field is out of date once the leader is this far from where it was when the field was requested.</summary>
    const float MAX_LEADER_OFFSET = 2;
    /// <summary>Members walk straight to their slot if it is within this distance or the group's radius.</summary>
    const float DIRECT_DISTANCE = 1;

    /// <summary>The obstacles that members have to walk around.</summary>
    public readonly struct Obstacles(NavigationSystem navigation, ReciprocalCollisionAvoidanceSystem steering)
    {
        public readonly NativeNavMesh nodes = navigation.Nodes;
        public readonly ObstacleTree edges = steering.Obstacles;
    }

    Vector2 _leaderPosition;
    int _obstacleStamp;
    /// <summary>Centre of the previous flow field, which members use while the new one is calculated.</summary>
    Vector2 _previousCenter;
    /// <summary>Whether a member needs the flow field. Several threads may set it at once, but none of them reads it.</summary>
    public bool isNeeded { get; private set; }

    /// <summary>Requests a new flow field if the current one is out of date. Called when a member needs it.</summary>
    public static void Update(EntityRow leader, NavigationSystem navigation)
    {
        if (!leader.Has<PathToLeader>()) return; // scripts can destroy any entity
        ref PathToLeader path = ref leader.Get<PathToLeader>();
        path.isNeeded = false;
        Vector2 position = leader.Get<LocalTransform>().Position.xz();
        ref NavFlowField field = ref leader.Get<NavFlowField>();
        bool isNear = (position - path._leaderPosition).sqrMagnitude < MAX_LEADER_OFFSET * MAX_LEADER_OFFSET;
        if (isNear && field.status == NavStatus.COMPLETE && path._obstacleStamp == navigation.obstacleStamp) return;
        path._leaderPosition = position;
        path._obstacleStamp = navigation.obstacleStamp;
        path._previousCenter = field.center;
        NativeNavMesh nodes = navigation.Nodes;
        field = new NavFlowField { status = NavStatus.PENDING, dim = WIDTH, center = CenterOf(nodes, FindFree(nodes, default, position)) };
    }

    /// <summary>Whether an obstacle's edge blocks the straight path to the goal, or is so close that the member would get stuck.</summary>
    public static bool IsBlocked(EntityRow member, in Obstacles obstacles, Vector2 goal)
    {
        const float RADIUS_FRACTION = 0.9f; // below 1, so that the member can walk along a wall that it touches
        Vector2 position = member.Get<LocalTransform>().Position.xz();
        Vector2 ahead = SteeringBehaviour.Direction(goal - position) * (RADIUS_FRACTION * member.Get<SteeringAgent>().radius);
        var side = new Vector2(ahead.y, -ahead.x);
        return obstacles.edges.Blocks(position - side, goal) || obstacles.edges.Blocks(position + side, goal);
    }

    /// <summary>
    /// Finds the next point of a member's path. Returns false if the member should walk straight to the goal, for example because no path
    /// is known yet.
    /// </summary>
    public static bool TryGetNextPoint(EntityRow member, EntityRow leader, in Obstacles obstacles, Vector2 goal, out Vector2 next)
    {
        next = default;
        NativeNavMesh nodes = obstacles.nodes;
        Vector2 position = member.Get<LocalTransform>().Position.xz();
        // Only the edges of steering obstacles stop members. Blocked cells of the navigation grid don't, so no path around them is needed.
        if (!leader.Has<PathToLeader>() || !nodes.IsCreated || !IsBlocked(member, obstacles, goal)) return false;
        // While a marching group isn't visible, its members walk straight to their goal, even through walls, so that they keep up.
        bool isInvisible = member.Get<SteeringCollisionAvoidance>().priority < 0 && !leader.Get<Visibility>().value;
        if (isInvisible && leader.Get<UnitGroup.March>().IsRunning) return false;
        if (!nodes.TryGetCoords(position, out _) || !nodes.TryGetCoords(goal, out Vector2Int goalCell)) return false;
        if (IsOpen(nodes, position, goal)) return false;
        ref PathToLeader path = ref leader.Get<PathToLeader>();
        path.isNeeded = true;
        NavFlowField field = leader.Get<NavFlowField>();
        if (!leader.TryGet(out Buffer<NavFlow> flows) || flows.Length == 0) return false;

        Vector2Int center = nodes.GetCoords(field.status == NavStatus.PENDING ? path._previousCenter : field.center);
        Vector2Int origin = center - new Vector2Int(WIDTH / 2, WIDTH / 2);
        Vector2Int cell = FindFree(nodes, obstacles.edges, position) - origin;
        for (int i = 0; i <= SEARCH_RADIUS; i++)
        {
            NavFlow.Direction flow = (uint)cell.x < WIDTH && (uint)cell.y < WIDTH
                ? flows[cell.x + WIDTH * cell.y].value : NavFlow.Direction.NONE;
            // The path ends within a few cells. If the goal's cell is blocked, the path doesn't reach it, and the member walks straight.
            if (flow == NavFlow.Direction.NONE) return i > 0 && IsFree(nodes, goalCell);
            Vector2 step = NavFlow.DIRECTIONS[(int)flow];
            cell += new Vector2Int(Math.Sign(step.x), Math.Sign(step.y));
            Vector2 nextCenter = CenterOf(nodes, cell + origin);
            if (i == 0 || i < LOOKAHEAD && !IsBlocked(member, obstacles, nextCenter)) next = nextCenter;
        }
        return true;
    }

    /// <summary>
    /// Finds the next point of a member's path to its slot. Returns false if the member should walk straight to the slot.
    /// </summary>
    public static bool TryGetNextPointToSlot(EntityRow member, EntityRow leader, in Obstacles obstacles, Vector2 slot, out Vector2 next)
    {
        next = default;
        Vector2 position = member.Get<LocalTransform>().Position.xz(), leaderPosition = leader.Get<LocalTransform>().Position.xz();
        return (slot - position).magnitude > MathF.Max(leader.Get<UnitGroup>().radius, DIRECT_DISTANCE)
            // The path leads to the leader, so it only helps if the slot is closer to the leader than the member is.
            && (leaderPosition - position).magnitude > (leaderPosition - slot).magnitude
            && TryGetNextPoint(member, leader, obstacles, slot, out next);
    }

    /// <summary>
    /// Whether all cells on the line and next to it are free. The flow field doesn't help then, because it only leads around blocked cells.
    /// </summary>
    static bool IsOpen(in NativeNavMesh nodes, Vector2 from, Vector2 to)
    {
        int count = (int)MathF.Ceiling((to - from).magnitude / nodes.cell);
        for (int i = 0; i <= count; i++)
        {
            Vector2Int cell = nodes.GetCoords(Vector2.Lerp(from, to, (float)i / count));
            for (int y = -1; y <= 1; y++)
                for (int x = -1; x <= 1; x++)
                    if (!IsFree(nodes, cell + new Vector2Int(x, y))) return false;
        }
        return true;
    }

    static Vector2 CenterOf(in NativeNavMesh nodes, Vector2Int cell) =>
        nodes.GetPositionFromCoords(new Vector2(cell.x + 0.5f, cell.y + 0.5f));

    /// <summary>
    /// Returns the nearest free cell, or the position's own cell if there is none. Prefers cells that aren't behind a thin wall.
    /// </summary>
    static Vector2Int FindFree(in NativeNavMesh nodes, in ObstacleTree edges, Vector2 position)
    {
        const int BEHIND_EDGE_PENALTY = 2 * SEARCH_RADIUS * SEARCH_RADIUS + 1;
        Vector2Int from = nodes.GetCoords(position);
        Vector2Int found = from;
        int nearest = int.MaxValue;
        if (IsFree(nodes, from)) return from;
        for (int y = -SEARCH_RADIUS; y <= SEARCH_RADIUS; y++)
            for (int x = -SEARCH_RADIUS; x <= SEARCH_RADIUS; x++)
            {
                Vector2Int cell = from + new Vector2Int(x, y);
                int distanceSq = x * x + y * y;
                if (distanceSq >= nearest || !IsFree(nodes, cell)) continue;
                if (edges.Blocks(position, CenterOf(nodes, cell))) distanceSq += BEHIND_EDGE_PENALTY;
                if (distanceSq < nearest)
                {
                    found = cell;
                    nearest = distanceSq;
                }
            }
        return found;
    }

    static bool IsFree(in NativeNavMesh nodes, Vector2Int cell) =>
        nodes.TryGetNavNodeFromCoords(cell, out NavNode node) && node == NavNode.NONE;
}

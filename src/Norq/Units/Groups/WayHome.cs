using System;
using Engine;
using Engine.Entities;
using static Norq.TerrainRuntimeData;

namespace Norq;

/// <summary>
/// On every leader: members come to him round what stands between.
/// A <see cref="NavFlowField"/> beside it holds the ways, from the first time that somebody needs one.
/// </summary>
struct WayHome : IComponent
{
    /// <summary>The field's side in cells.</summary>
    const int WIDTH = 128;
    /// <summary>So many cells from free ground one still finds it. When the leader stands on none, the last steps to him are straight.</summary>
    const int BESIDE = 5;
    /// <summary>In cells: who looks farther ahead cuts corners.</summary>
    const int AHEAD = 2;
    /// <summary>The ways hold until the leader is so far from where they lead.</summary>
    const float STALE = 2;
    /// <summary>Who is so near to his slot goes there straight, however small his group is.</summary>
    const float NEAR = 1;

    /// <summary>What there is to go round.</summary>
    public readonly struct Ground(NavigationSystem ways, ReciprocalCollisionAvoidanceSystem steering)
    {
        public readonly NativeNavMesh nodes = ways.Nodes;
        public readonly ObstacleTree edges = steering.Obstacles;
    }

    Vector2 _place;
    int _obstacles;
    /// <summary>Where the ways lead that hold while new ones are found: nobody stops for those.</summary>
    Vector2 _last;
    /// <summary>Members say so at the same time, and none of them reads it.</summary>
    public bool isNeeded { get; private set; }

    /// <summary>Has the ways found, because somebody needs them.</summary>
    public static void Update(EntityRow leader, NavigationSystem ways)
    {
        if (!leader.Has<WayHome>()) return; // a script may remove any entity
        ref WayHome home = ref leader.Get<WayHome>();
        home.isNeeded = false;
        Vector2 place = leader.Get<LocalTransform>().Position.xz();
        ref NavFlowField field = ref leader.Get<NavFlowField>();
        bool isNear = (place - home._place).sqrMagnitude < STALE * STALE;
        if (isNear && field.status == NavStatus.COMPLETE && home._obstacles == ways.obstacleStamp) return;
        (home._place, home._obstacles, home._last) = (place, ways.obstacleStamp, field.center);
        NativeNavMesh nodes = ways.Nodes;
        field = new NavFlowField { status = NavStatus.PENDING, dim = WIDTH, center = MiddleOf(nodes, FindFree(nodes, default, place)) };
    }

    /// <summary>Whether an edge keeps a member from going there straight. He is as wide as he is, or he would hang on corners.</summary>
    public static bool IsBlocked(EntityRow member, in Ground ground, Vector2 goal)
    {
        const float SHARE = 0.9f; // of his radius: whose side touches a wall can go along it
        Vector2 position = member.Get<LocalTransform>().Position.xz();
        Vector2 ahead = SteeringBehaviour.Direction(goal - position) * (SHARE * member.Get<SteeringAgent>().radius);
        var side = new Vector2(ahead.y, -ahead.x);
        return ground.edges.Blocks(position - side, goal) || ground.edges.Blocks(position + side, goal);
    }

    /// <summary>Where a member goes next. False when he can go straight to his goal, and while nothing better is known.</summary>
    public static bool TryFind(EntityRow member, EntityRow leader, in Ground ground, Vector2 goal, out Vector2 next)
    {
        next = default;
        NativeNavMesh nodes = ground.nodes;
        Vector2 position = member.Get<LocalTransform>().Position.xz();
        // What only leads ways keeps nobody from going straight on.
        if (!leader.Has<WayHome>() || !nodes.IsCreated || !IsBlocked(member, ground, goal)) return false;
        // Nor does a wall keep out who isn't seen, as long as he has to keep up with others who aren't.
        bool isUnseen = member.Get<SteeringCollisionAvoidance>().priority < 0 && !leader.Get<Visibility>().value;
        if (isUnseen && leader.Get<UnitGroup.March>().IsRunning) return false;
        if (!nodes.TryGetCoords(position, out _) || !nodes.TryGetCoords(goal, out Vector2Int to)) return false;
        if (IsOpen(nodes, position, goal)) return false;
        ref WayHome home = ref leader.Get<WayHome>();
        home.isNeeded = true;
        NavFlowField field = leader.Get<NavFlowField>();
        if (!leader.TryGet(out Buffer<NavFlow> flows) || flows.Length == 0) return false;

        Vector2Int middle = nodes.GetCoords(field.status == NavStatus.PENDING ? home._last : field.center);
        Vector2Int origin = middle - new Vector2Int(WIDTH / 2, WIDTH / 2);
        Vector2Int at = FindFree(nodes, ground.edges, position) - origin;
        for (int i = 0; i <= BESIDE; i++)
        {
            NavFlow.Direction flow = (uint)at.x < WIDTH && (uint)at.y < WIDTH ? flows[at.x + WIDTH * at.y].value : NavFlow.Direction.NONE;
            if (flow == NavFlow.Direction.NONE) return i > 0 && IsFree(nodes, to); // it leads right up to him
            Vector2 step = NavFlow.DIRECTIONS[(int)flow];
            at += new Vector2Int(Math.Sign(step.x), Math.Sign(step.y));
            Vector2 middleOfNext = MiddleOf(nodes, at + origin);
            if (i == 0 || i < AHEAD && !IsBlocked(member, ground, middleOfNext)) next = middleOfNext;
        }
        return true;
    }

    /// <summary>The same for who goes to a slot. Only who is far from it goes round: slots may reach up to a wall, or stand behind one.</summary>
    public static bool TryFindSlot(EntityRow member, EntityRow leader, in Ground ground, Vector2 slot, out Vector2 next)
    {
        next = default;
        Vector2 position = member.Get<LocalTransform>().Position.xz(), home = leader.Get<LocalTransform>().Position.xz();
        return (slot - position).magnitude > MathF.Max(leader.Get<UnitGroup>().radius, NEAR)
            && (home - position).magnitude > (home - slot).magnitude && TryFind(member, leader, ground, slot, out next);
    }

    /// <summary>Whether nothing is blocked on the line or beside it: then no ways lead round what stands there.</summary>
    static bool IsOpen(in NativeNavMesh nodes, Vector2 from, Vector2 to)
    {
        int count = (int)MathF.Ceiling((to - from).magnitude / nodes.cell);
        for (int i = 0; i <= count; i++)
        {
            Vector2Int at = nodes.GetCoords(Vector2.Lerp(from, to, (float)i / count));
            for (int y = -1; y <= 1; y++)
                for (int x = -1; x <= 1; x++)
                    if (!IsFree(nodes, at + new Vector2Int(x, y))) return false;
        }
        return true;
    }

    static Vector2 MiddleOf(in NativeNavMesh nodes, Vector2Int cell) => nodes.GetPositionFromCoords(new Vector2(cell.x + 0.5f, cell.y + 0.5f));

    /// <summary>
    /// The nearest free cell, or the same one when there is none.
    /// Whoever stands close to a thin wall finds one on his own side: those behind an edge count only when there are no others.
    /// </summary>
    static Vector2Int FindFree(in NativeNavMesh nodes, in ObstacleTree edges, Vector2 place)
    {
        const int BEHIND = 2 * BESIDE * BESIDE + 1;
        Vector2Int from = nodes.GetCoords(place);
        (Vector2Int found, int nearest) = (from, int.MaxValue);
        if (IsFree(nodes, from)) return from;
        for (int y = -BESIDE; y <= BESIDE; y++)
            for (int x = -BESIDE; x <= BESIDE; x++)
            {
                Vector2Int cell = from + new Vector2Int(x, y);
                int away = x * x + y * y;
                if (away >= nearest || !IsFree(nodes, cell)) continue;
                if (edges.Blocks(place, MiddleOf(nodes, cell))) away += BEHIND;
                if (away < nearest) (found, nearest) = (cell, away);
            }
        return found;
    }

    static bool IsFree(in NativeNavMesh nodes, Vector2Int cell) => nodes.TryGetNavNodeFromCoords(cell, out NavNode node) && node == NavNode.NONE;
}

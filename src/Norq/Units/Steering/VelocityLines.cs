using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>The agent whose velocity is being chosen, in the horizontal plane. Vectors contain x and z.</summary>
struct Mover
{
    public Entity id;
    public Vector2 position, lastPosition, velocity, desiredVelocity;
    public float radius, speed;
}

/// <summary>
/// Collects the lines that limit an agent's velocity to prevent collisions: first the lines for obstacles, then those for other agents.
/// </summary>
ref struct VelocityLines(in Mover mover, float horizon, float deltaTime, Span<VelocityLine> buffer)
{
    readonly Mover _mover = mover;
    /// <summary>
    /// Inverse of the time horizon, used to avoid future collisions, and inverse of the time step, used to separate agents that already
    /// overlap.
    /// </summary>
    readonly float _perHorizon = 1 / horizon, _perFrame = 1 / deltaTime;
    readonly Span<VelocityLine> _lines = buffer;
    int _count;

    public readonly int Count => _count;
    public readonly ReadOnlySpan<VelocityLine> All => _lines[.._count];

    void Add(Vector2 direction, Vector2 point) => _lines[_count++] = new VelocityLine { direction = direction, point = point };

    /// <summary>
    /// Adds the velocity limit for another agent. It demands only half of the velocity change that avoids a collision, and leaves the other
    /// half to the other agent.
    /// </summary>
    public void Add(in AgentLeaf other)
    {
        Vector2 offset = other.position - _mover.position, relativeVelocity = _mover.velocity - other.velocity, direction, change;
        float distanceSq = offset.sqrMagnitude, radii = _mover.radius + other.radius;
        bool overlaps = distanceSq <= radii * radii;
        float perSecond = overlaps ? _perFrame : _perHorizon;
        Vector2 fromTip = relativeVelocity - perSecond * offset;
        float lengthSq = fromTip.sqrMagnitude, dot = Vector2.Dot(fromTip, offset);
        if (overlaps || dot < 0 && dot * dot > radii * radii * lengthSq)
        {
            float length = MathF.Sqrt(lengthSq);
            // If both agents have the same position and velocity, their ids determine in which direction they separate.
            Vector2 outwards = length > 1e-9f ? fromTip / length : SteeringBehaviour.Direction(SideOf(_mover.id) - SideOf(other.id));
            direction = new Vector2(outwards.y, -outwards.x);
            change = (radii * perSecond - length) * outwards;
        }
        else
        {
            direction = Vector2.Cross(offset, fromTip) > 0 ? LeftTangent(offset, radii) : -RightTangent(offset, radii);
            change = Vector2.Dot(relativeVelocity, direction) * direction - relativeVelocity;
        }
        Add(direction, _mover.velocity + 0.5f * change);
    }

    static Vector2 SideOf(Entity id)
    {
        const float ANGLE_STEP = 2.4f; // about the golden angle, so successive ids spread all around
        (float x, float y) = MathF.SinCos(ANGLE_STEP * id.Index);
        return new Vector2(x, y);
    }

    /// <summary>Adds the velocity limit for an obstacle's edge. Edges don't move, so the agent has to avoid the collision alone.</summary>
    public void Add(ReadOnlySpan<ObstacleEdge> edges, int index)
    {
        ref readonly ObstacleEdge from = ref edges[index], to = ref edges[from.next];
        Vector2 start = from.point - _mover.position, end = to.point - _mover.position, edge = end - start;
        float radius = _mover.radius, radiusSq = radius * radius;
        if (!(edge.sqrMagnitude > 0) || IsCovered(start, end)) return;

        float along = -Vector2.Dot(start, edge) / edge.sqrMagnitude;
        bool isInLine = (start + along * edge).sqrMagnitude <= radiusSq;
        if (along < 0 && start.sqrMagnitude <= radiusSq)
        {
            if (from.isConvex) Add(SteeringBehaviour.Direction(new Vector2(-start.y, start.x)), default);
            return;
        }
        if (along > 1 && end.sqrMagnitude <= radiusSq)
        {
            if (to.isConvex && Vector2.Cross(end, to.direction) >= 0) Add(SteeringBehaviour.Direction(new Vector2(-end.y, end.x)), default);
            return;
        }
        if (isInLine && along >= 0 && along <= 1)
        {
            Add(-from.direction, default);
            return;
        }

        // If the agent is in line with the edge, only the edge's nearer corner matters.
        if (isInLine)
        {
            if (along < 0) to = ref from;
            else from = ref to;
            if (!from.isConvex) return;
            start = end = from.point - _mover.position;
        }
        // The velocities with which the agent would hit the edge lie between two rays, one for each end of the edge.
        Vector2 before = -edges[from.previous].direction;
        var left = new SideRay { origin = _perHorizon * start, direction = from.isConvex ? LeftTangent(start, radius) : -from.direction };
        var right = new SideRay { origin = _perHorizon * end, direction = to.isConvex ? RightTangent(end, radius) : from.direction };
        // A ray that would lead into the neighbouring edge runs along that edge instead.
        if (from.isConvex && Vector2.Cross(left.direction, before) >= 0)
        {
            left.direction = before;
            left.followsNeighbour = true;
        }
        if (to.isConvex && Vector2.Cross(right.direction, to.direction) <= 0)
        {
            right.direction = to.direction;
            right.followsNeighbour = true;
        }
        AddNearest(left, right, from.direction, isCorner: isInLine);
    }

    /// <summary>Whether an earlier line already keeps the agent away from the whole edge.</summary>
    readonly bool IsCovered(Vector2 start, Vector2 end)
    {
        float minDistance = _mover.radius * _perHorizon - VelocitySolver.EPSILON;
        foreach (ref readonly VelocityLine line in All)
            if (Vector2.Cross(_perHorizon * start - line.point, line.direction) >= minDistance
                && Vector2.Cross(_perHorizon * end - line.point, line.direction) >= minDistance) return true;
        return false;
    }

    /// <summary>One of the two rays that enclose the velocities with which the agent would hit an obstacle's edge.</summary>
    struct SideRay
    {
        public Vector2 origin, direction;
        /// <summary>
        /// Whether the ray runs along the obstacle's previous or next edge. The ray then adds no velocity limit, because that edge adds its
        /// own.
        /// </summary>
        public bool followsNeighbour;
    }

    /// <summary>
    /// Adds a limit where the boundary of the forbidden velocities is nearest to the current velocity.
    /// The boundary consists of both rays and the line between their origins.
    /// </summary>
    void AddNearest(in SideRay left, in SideRay right, Vector2 edge, bool isCorner)
    {
        Vector2 velocity = _mover.velocity, between = right.origin - left.origin;
        float along = isCorner ? 0.5f : Vector2.Dot(velocity - left.origin, between) / between.sqrMagnitude;
        float alongLeft = Vector2.Dot(velocity - left.origin, left.direction);
        float alongRight = Vector2.Dot(velocity - right.origin, right.direction);
        if (alongLeft < 0 && (along < 0 || isCorner && alongRight < 0)) AddRound(left.origin);
        else if (along > 1 && alongRight < 0) AddRound(right.origin);
        else
        {
            float toEdge = along < 0 || along > 1 || isCorner
                ? float.PositiveInfinity : (velocity - left.origin - along * between).sqrMagnitude;
            float toLeft = alongLeft < 0 ? float.PositiveInfinity : (velocity - left.origin - alongLeft * left.direction).sqrMagnitude;
            float toRight = alongRight < 0 ? float.PositiveInfinity : (velocity - right.origin - alongRight * right.direction).sqrMagnitude;
            if (toEdge <= toLeft && toEdge <= toRight) AddBeside(left.origin, -edge);
            else if (toLeft <= toRight)
            {
                if (!left.followsNeighbour) AddBeside(left.origin, left.direction);
            }
            else if (!right.followsNeighbour) AddBeside(right.origin, -right.direction);
        }
    }

    void AddRound(Vector2 origin)
    {
        Vector2 outwards = SteeringBehaviour.Direction(_mover.velocity - origin);
        Add(new Vector2(outwards.y, -outwards.x), origin + _mover.radius * _perHorizon * outwards);
    }

    void AddBeside(Vector2 origin, Vector2 direction) =>
        Add(direction, origin + _mover.radius * _perHorizon * new Vector2(-direction.y, direction.x));

    /// <summary>
    /// Direction in which the agent just passes to the left of a circle. The offset is the circle's centre relative to the agent.
    /// </summary>
    static Vector2 LeftTangent(Vector2 offset, float radius)
    {
        float distanceSq = offset.sqrMagnitude, length = MathF.Sqrt(distanceSq - radius * radius);
        return new Vector2(offset.x * length - offset.y * radius, offset.x * radius + offset.y * length) / distanceSq;
    }

    static Vector2 RightTangent(Vector2 offset, float radius)
    {
        float distanceSq = offset.sqrMagnitude, length = MathF.Sqrt(distanceSq - radius * radius);
        return new Vector2(offset.x * length + offset.y * radius, -offset.x * radius + offset.y * length) / distanceSq;
    }
}

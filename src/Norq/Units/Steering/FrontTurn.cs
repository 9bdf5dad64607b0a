using System;
using Engine;

namespace Norq;

/// <summary>
/// Turns the desired velocity aside if agents or obstacle edges are ahead, so that crowds can pass each other without getting stuck.
/// </summary>
struct FrontTurn(in Mover mover)
{
    const float TINY = 9.9999994e-11f, NO_SIDE = 0.00001f;
    /// <summary>Difference between the largest and the smallest turn weight: 0.65f - 0.15f, which isn't exactly 0.5f.</summary>
    const float TURN_WEIGHT_RANGE = 0.49999997f;

    readonly Mover _mover = mover;
    readonly Vector2 _ahead = SteeringBehaviour.Direction(mover.desiredVelocity);
    /// <summary>
    /// Total weight of the agents and edges ahead, and the weight of those on the right minus the weight of those on the left.
    /// </summary>
    float _weight, _side;
    int _count;

    public void Add(in AgentLeaf other) => Add(other.position - _mover.position, other.radius + _mover.radius, 0.1f, 0.75f, 0.25f);

    public void Add(Vector2 from, Vector2 to) =>
        Add(ClosestPoint(from, to, _mover.position) - _mover.position, _mover.radius, 0.05f, 0.85f, 0.2f);

    /// <summary>Adds an agent or edge if it is ahead. Its weight is higher if it is nearer, or more directly ahead.</summary>
    /// <param name="minCosine">
    /// An agent or edge only counts as ahead if the cosine of its angle to the desired direction is larger than this.
    /// </param>
    /// <param name="minFarCosine">Like <paramref name="minCosine"/>, but for agents and edges that aren't close to this agent.</param>
    /// <param name="minGap">
    /// Limits the weight of agents and edges that touch this agent. The smaller this value, the higher the limit.
    /// </param>
    void Add(Vector2 offset, float radii, float minCosine, float minFarCosine, float minGap)
    {
        float lengthSq = offset.sqrMagnitude;
        if (lengthSq <= TINY) return;
        float length = MathF.Sqrt(lengthSq), gap = length - radii;
        Vector2 direction = offset / length;
        float cosine = Vector2.Dot(_ahead, direction);
        if (cosine <= minCosine || gap > MathF.Max(2 * _mover.radius, 0.5f) && cosine < minFarCosine) return;
        float weight = MathF.Min((cosine - minCosine) / (1 - minCosine), 1) / MathF.Max(gap + minGap, minGap);
        float across = Vector2.Cross(_ahead, direction);
        _weight += weight;
        if (MathF.Abs(across) > NO_SIDE) _side += across > 0 ? -weight : weight;
        _count++;
    }

    /// <summary>Returns the new velocity, which has the same speed as the desired one.</summary>
    public readonly Vector2 Bend()
    {
        if (_count == 0 || _mover.desiredVelocity.sqrMagnitude <= TINY) return _mover.desiredVelocity;
        Vector2 step = _mover.position - _mover.lastPosition;
        Vector2 motion = SteeringBehaviour.Direction(
            _mover.velocity.sqrMagnitude > 0.0025f ? _mover.velocity : step.sqrMagnitude > TINY ? step : default);
        float slowSpeed = MathF.Max(0.25f * _mover.speed, 0.1f);
        bool isStuck = _mover.velocity.sqrMagnitude < slowSpeed * slowSpeed && step.sqrMagnitude <= 0.0004f;

        float strength = Math.Clamp(0.35f * _weight, 0, 1);
        if (isStuck) strength = MathF.Max(strength, 0.55f);
        float turnWeight = 0.15f + TURN_WEIGHT_RANGE * strength;
        if (isStuck) turnWeight = MathF.Max(turnWeight, 0.55f);

        (float sine, float cosine) = MathF.SinCos(ChooseSide(Vector2.Cross(_ahead, motion), isStuck) * (0.2f + 0.45f * strength));
        var turned = new Vector2(_ahead.x * cosine - _ahead.y * sine, _ahead.x * sine + _ahead.y * cosine);
        Vector2 bent = Mix(_ahead, turned, turnWeight);
        if (motion.sqrMagnitude > 0) bent = Mix(bent, motion, 0.25f);
        return bent * _mover.desiredVelocity.magnitude;
    }

    /// <summary>Returns 1 for left and -1 for right.</summary>
    /// <param name="drift">Above 0 if the agent already moves to the left of its desired direction.</param>
    readonly int ChooseSide(float drift, bool isStuck)
    {
        float side = MathF.Abs(_side);
        // Makes two agents that block each other both turn left, so that they can pass. If they chose their sides freely, they could keep
        // stepping into each other's way.
        if (isStuck && _count == 1 && side > NO_SIDE) return 1;
        bool isBalanced = side < MathF.Max(0.35f * _weight, 0.2f);
        bool isAgainstDrift = side < 0.9f * _weight && side > NO_SIDE && drift > 0 != _side > 0;
        if (MathF.Abs(drift) > 0.02f && (isBalanced || isAgainstDrift)) return MathF.Sign(drift);
        if (side > NO_SIDE) return MathF.Sign(_side);
        // No side is better, so the agent's position decides: agents in neighbouring cells of a grid turn to different sides.
        float cellNumber = MathF.Floor(4 * _mover.position.x) + MathF.Floor(4 * _mover.position.y);
        return cellNumber % 2 != 0 ? 1 : -1;
    }

    static Vector2 Mix(Vector2 direction, Vector2 other, float weight)
    {
        Vector2 mixed = SteeringBehaviour.Direction(direction + weight * (other - direction));
        return mixed.sqrMagnitude > 0 ? mixed : direction;
    }

    static Vector2 ClosestPoint(Vector2 from, Vector2 to, Vector2 point)
    {
        Vector2 edge = to - from;
        float lengthSq = edge.sqrMagnitude;
        return lengthSq <= TINY ? from : from + Math.Clamp(Vector2.Dot(point - from, edge) / lengthSq, 0, 1) * edge;
    }
}

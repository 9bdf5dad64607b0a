using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>A snapshot of a unit that chooses its own targets, taken in each frame.</summary>
struct Fighter : IPointTreeItem
{
    public Vector3 position;
    public Entity id, leader;
    /// <summary>Decides between enemies at the same distance: PVE units attack the enemy with the lowest number.</summary>
    public int number;
    public bool isStanding;

    /// <summary>Dead units and units without a valid position get 0 as their <see cref="kinds"/>, so that searches ignore them.</summary>
    public Fighter(Entity id, int number, Entity leader, Vector3 position, Unit.State state, ArcadeTeam team)
    {
        (this.id, this.number, this.leader, isStanding) = (id, number, leader, state == Unit.State.IDLE);
        if (state != Unit.State.DIE && float.IsFinite(position.sqrMagnitude)) (this.position, kinds) = (position, 1u << (int)team);
    }

    public readonly Vector2 groundPosition => position.xz();
    /// <summary>The bit of the unit's team, or 0 if the unit is dead or has no valid position.</summary>
    public uint kinds { get; }
}

/// <summary>
/// Decides whether a stray unit should walk back to its leader. If a standing unit blocks its way, it stays: otherwise, groups would push
/// each other around forever.
/// </summary>
struct StraySearch(EntityRows entities, Entity leader, Vector2 leaderPosition, Vector2 position, float radius) : IPointTreeSearch<Fighter>
{
    /// <summary>Units within this distance of their leader don't have to return to it. A multiple of the group's radius.</summary>
    const float MAX_DISTANCE = 1.125f;
    /// <summary>
    /// BLOCKING_DISTANCE: distance within which other units can block the way. EDGE_WIDTH: minimum width of the zone that counts as the
    /// group's edge. Both are multiples of the unit's radius.
    /// </summary>
    const float BLOCKING_DISTANCE = 2.5f, EDGE_WIDTH = 1.5f;
    /// <summary>
    /// Minimum width of the zone that counts as the group's edge, given as the seconds that a unit needs to cross it. Fast units need a
    /// wider zone, because they swerve farther around standing units.
    /// </summary>
    const float SWERVE_TIME = 0.06f;

    /// <summary>Radius of the area that counts as occupied by the group. Its members may be allowed to stray farther.</summary>
    float _groupRadius;
    float _distance, _edgeRadius;
    bool _isApproaching, _isBlocked;

    public readonly Vector2 groundPosition => position;
    public readonly uint kinds => uint.MaxValue;
    public float rangeSq { get; private set; } = BLOCKING_DISTANCE * radius * BLOCKING_DISTANCE * radius;

    /// <param name="allowedDistance">Units that are nearer to their leader than this don't return.</param>
    public static bool ShouldReturn(
        in PointTree<Fighter> crowd, EntityRows entities, ref UnitGroup.RadiusCache radii, in GroupInfo info, EntityRow fighter,
        float allowedDistance = 0)
    {
        Vector2 position = fighter.Get<LocalTransform>().Position.xz(), toLeader = info.position - position;
        float groupRadius = MAX_DISTANCE * info.group.radius, limit = MathF.Max(allowedDistance, groupRadius);
        float distance = toLeader.magnitude;
        if (!(limit > 0 && distance >= limit)) return false;
        Entity leader = fighter.Get<Unit>().leader;
        groupRadius = MathF.Max(groupRadius, MAX_DISTANCE * radii.RadiusOf(leader));
        if (distance < groupRadius) return false;
        ref readonly SteeringAgent own = ref fighter.Get<SteeringAgent>();
        var search = new StraySearch(entities, leader, info.position, position, own.radius)
        {
            _groupRadius = groupRadius, _distance = distance,
            _edgeRadius = MathF.Max(limit, groupRadius) + MathF.Max(EDGE_WIDTH * own.radius, SWERVE_TIME * own.speed),
            _isApproaching = Vector2.Dot(toLeader, fighter.Get<SteeringVel>().value.xz()) > 0,
        };
        crowd.Search(ref search);
        return !search._isBlocked;
    }

    /// <summary>Ends the search if the other unit blocks the way back to the leader.</summary>
    public void Visit(in Fighter other, int index)
    {
        if (!other.isStanding || other.kinds == 0 || !((other.groundPosition - position).sqrMagnitude < rangeSq)) return;
        float otherDistance = (other.groundPosition - leaderPosition).magnitude;
        if (!(otherDistance < _distance - BLOCKING_DISTANCE * radius / 10)) return; // the other unit isn't clearly nearer to the leader
        // While the unit is still getting nearer to its leader, it isn't blocked by members of its own group that stand near the leader.
        bool isBlocking = other.leader != leader ? OverlapsGroup(other.leader)
            : otherDistance > _edgeRadius || !_isApproaching && _distance < _edgeRadius;
        if (isBlocking)
        {
            _isBlocked = true;
            rangeSq = 0;
        }
    }

    readonly bool OverlapsGroup(Entity otherLeader) =>
        entities[otherLeader] is var other && other.TryGet(out LocalTransform pose) && other.TryGet(out UnitGroup group)
        && (pose.Position.xz() - leaderPosition).magnitude < _groupRadius + MAX_DISTANCE * group.radius;
}

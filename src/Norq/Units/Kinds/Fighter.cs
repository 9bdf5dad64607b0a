using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>A unit that chooses its own targets, as it was at the start of the frame.</summary>
struct Fighter : IPlaced
{
    public Vector3 position;
    public Entity id, leader;
    public int number;
    public bool isStanding;

    /// <summary>Dead units and those without a valid position get no kind, so searches don't find them.</summary>
    public Fighter(Entity id, int number, Entity leader, Vector3 position, Unit.State state, ArcadeTeam team)
    {
        (this.id, this.number, this.leader, isStanding) = (id, number, leader, state == Unit.State.IDLE);
        if (state != Unit.State.DIE && float.IsFinite(position.sqrMagnitude)) (this.position, kinds) = (position, 1u << (int)team);
    }

    public readonly Vector2 place => position.xz();
    /// <summary>The bit of the unit's team.</summary>
    public uint kinds { get; }
}

/// <summary>
/// Decides whether a unit that is too far from its leader returns. It doesn't while a standing unit blocks its way close by: otherwise
/// groups would push each other around forever, and fast units would circle their own group.
/// </summary>
struct StraySearch(EntityRows entities, Entity leader, Vector2 home, Vector2 position, float size) : IPlaceSearch<Fighter>
{
    /// <summary>In group radii: units farther from the leader return to it.</summary>
    const float STRAYS = 1.125f;
    /// <summary>In unit radii: how near others must be to block the way, and the width of the group's edge.</summary>
    const float MEETS = 2.5f, EDGE = 1.5f;
    /// <summary>In seconds of movement: how wide fast units swerve around standing ones. The group's edge is at least as wide.</summary>
    const float SWERVE = 0.06f;

    /// <summary>Radius of the area that the group occupies, even if its members may stray farther.</summary>
    float _reach;
    float _away, _edge;
    bool _comesNearer, _isFound;

    public readonly Vector2 place => position;
    public readonly uint kinds => uint.MaxValue;
    public float rangeSq { get; private set; } = MEETS * size * MEETS * size;

    /// <param name="least">Distance from the leader that is always allowed.</param>
    public static bool IsAstray(
        in PlaceTree<Fighter> crowd, EntityRows entities, ref UnitGroup.Room room, in Company company, EntityRow fighter, float least = 0)
    {
        Vector2 position = fighter.Get<LocalTransform>().Position.xz(), way = company.place - position;
        float reach = STRAYS * company.group.radius, limit = MathF.Max(least, reach), away = way.magnitude;
        if (!(limit > 0 && away >= limit)) return false;
        Entity leader = fighter.Get<Unit>().leader;
        reach = MathF.Max(reach, STRAYS * room.RadiusOf(leader));
        if (away < reach) return false;
        ref readonly SteeringAgent own = ref fighter.Get<SteeringAgent>();
        var search = new StraySearch(entities, leader, company.place, position, own.radius)
        {
            _reach = reach, _away = away, _edge = MathF.Max(limit, reach) + MathF.Max(EDGE * own.radius, SWERVE * own.speed),
            _comesNearer = Vector2.Dot(way, fighter.Get<SteeringVel>().value.xz()) > 0,
        };
        crowd.Search(ref search);
        return !search._isFound;
    }

    /// <summary>
    /// The way is blocked by units of groups that overlap this one, and by members of its own group beyond the group's edge. For a unit
    /// within the edge that isn't getting nearer, any member of its group blocks the way.
    /// </summary>
    public void Meet(in Fighter other, int index)
    {
        if (!other.isStanding || other.kinds == 0 || !((other.place - position).sqrMagnitude < rangeSq)) return;
        float away = (other.place - home).magnitude;
        if (!(away < _away - MEETS * size / 10)) return; // the other unit stands beside this one
        bool isInTheWay = other.leader != leader ? SharesPlace(other.leader) : away > _edge || !_comesNearer && _away < _edge;
        if (isInTheWay) (_isFound, rangeSq) = (true, 0);
    }

    readonly bool SharesPlace(Entity company) =>
        entities[company] is var other && other.TryGet(out LocalTransform pose) && other.TryGet(out UnitGroup group)
        && (pose.Position.xz() - home).magnitude < _reach + STRAYS * group.radius;
}

using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Somebody who finds his foes on his own, as the frame began.</summary>
struct Fighter : IPlaced
{
    public Vector3 position;
    public Entity id, leader;
    public int number;
    public bool isStanding;

    /// <summary>Who has fallen or is nowhere isn't found.</summary>
    public Fighter(Entity id, int number, Entity leader, Vector3 position, Unit.State state, ArcadeTeam team)
    {
        (this.id, this.number, this.leader, isStanding) = (id, number, leader, state == Unit.State.IDLE);
        if (state != Unit.State.DIE && float.IsFinite(position.sqrMagnitude)) (this.position, kinds) = (position, 1u << (int)team);
    }

    public readonly Vector2 place => position.xz();
    /// <summary>A bit for his team.</summary>
    public uint kinds { get; }
}

/// <summary>
/// Who is too far from his leader comes back, unless somebody stands so near on the way who can't make room:
/// else companies would push each other about for ever, and fast men would run round their own one.
/// </summary>
struct StraySearch(EntityRows entities, Entity leader, Vector2 home, Vector2 position, float size) : IPlaceSearch<Fighter>
{
    /// <summary>In radii of the group: who is farther from the leader comes back.</summary>
    const float STRAYS = 1.125f;
    /// <summary>In radii: so near he meets somebody, and so much farther out is still the edge of his company.</summary>
    const float MEETS = 2.5f, EDGE = 1.5f;
    /// <summary>In seconds of his way: so wide a fast man swerves round those who stand there.</summary>
    const float SWERVE = 0.06f;

    /// <summary>So far his company stands, however far its men may stray.</summary>
    float _reach;
    float _away, _edge;
    bool _comesNearer, _isFound;

    public readonly Vector2 place => position;
    public readonly uint kinds => uint.MaxValue;
    public float rangeSq { get; private set; } = MEETS * size * MEETS * size;

    /// <param name="least">So far away he may be in any case.</param>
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
    /// In the way are men of companies that share the place, and his own ones who stand outside,
    /// or any of them when he is at the edge and comes no nearer.
    /// </summary>
    public void Meet(in Fighter other, int index)
    {
        if (!other.isStanding || other.kinds == 0 || !((other.place - position).sqrMagnitude < rangeSq)) return;
        float away = (other.place - home).magnitude;
        if (!(away < _away - MEETS * size / 10)) return; // who is hardly nearer stands beside him
        bool isInTheWay = other.leader != leader ? SharesPlace(other.leader) : away > _edge || !_comesNearer && _away < _edge;
        if (isInTheWay) (_isFound, rangeSq) = (true, 0);
    }

    readonly bool SharesPlace(Entity company) =>
        entities[company] is var other && other.TryGet(out LocalTransform pose) && other.TryGet(out UnitGroup group)
        && (pose.Position.xz() - home).magnitude < _reach + STRAYS * group.radius;
}

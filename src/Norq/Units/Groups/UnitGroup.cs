using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>The leader of a group: no body, but a place, slots for members, a march and foes.</summary>
public partial struct UnitGroup : IComponent
{
    /// <summary>As wide as its slots.</summary>
    public float radius;
    /// <summary>The radius of those that keep others away from its middle.</summary>
    public float walls;
    /// <summary>At which it marches now.</summary>
    public float speed;
    /// <summary>It holds its place, so nobody lures its members away from there.</summary>
    public bool isHeld;
    /// <summary>It has somebody to attack, also while it can't get at him. Its members then strike back at others, too.</summary>
    public bool isAttacking;
    /// <summary>It has stood before its foes for a while, and nobody strikes them. All its members then go for them, however far they are.</summary>
    public bool letsAllGo;

    /// <summary>The gap between neighbours as a share of their radii.</summary>
    public const float SPACE_RADIUS_RATIO = 0.15f;
    public const float MAX_SHUFFLE_PRECISION = 8, MAX_SHUFFLE_PRECISION_SQ = 64, MAX_SHUFFLE_EPSILON = 0.125f;
    /// <summary>Slots are numbered by a byte.</summary>
    public const int MAX_MEMBERS = 256;
    public const int MAX_ATTACK_RELATIONS = 4, MAX_ATTACK_MEMBERS = 48;

    /// <summary>
    /// Who is there stands in their middle and is as large as they are: whoever is before them reaches him, and the other way round.
    /// </summary>
    internal static bool IsBehindWalls(EntityRow leader, ref Vector2 place, ref float size)
    {
        float walls = leader.Get<UnitGroup>().walls;
        Vector2 middle = leader.Get<LocalTransform>().Position.xz();
        if (!(walls > 0) || (place - middle).magnitude > walls) return false;
        (place, size) = (middle, MathF.Max(size, walls));
        return true;
    }

    public enum State : byte
    {
        IDLE, MARCH, ATTACK,
    }

    public struct StateMachine(State state) : IComponent
    {
        public State state = state;
    }

    /// <summary>The share of members that stays alive.</summary>
    public struct HealthRatio : IComponent
    {
        public float value;
    }

    /// <summary>Members shall find new slots and walk there.</summary>
    public struct UpdatePlacement : IComponent
    {
        public bool value;
    }

    /// <summary>Members shall stand on their slots at once.</summary>
    public struct UpdatePlacementImmediate : IComponent
    {
        public bool value;
    }

    /// <summary>The leader it attacks, or none.</summary>
    public struct Attack : IComponent
    {
        public Entity value;
    }

    public struct Shield : IComponent
    {
        public bool value;
    }

    /// <summary>The side it fights for, when a ray looks for groups.</summary>
    public struct PickMark : IComponent
    {
        public int value;
    }
}

/// <summary>What leaders are made of.</summary>
public struct UnitGroupArchetype : IComponent
{
    public Archetype value;

    public static Archetype Create(World world) => world.Archetype(
        typeof(LocalToWorld), typeof(LocalTransform), typeof(Visibility), typeof(VisibilityBounds),
        typeof(UnitGroup), typeof(UnitGroup.StateMachine), typeof(LastOrder), typeof(UnitGroup.HealthRatio),
        typeof(UnitGroup.UpdatePlacement), typeof(UnitGroup.UpdatePlacementImmediate),
        typeof(UnitGroup.Placement), typeof(UnitGroup.PlacementRedirectIndex),
        typeof(UnitGroup.March), typeof(UnitGroup.MarchPathCorner), typeof(WayHome), typeof(NavFlowField), typeof(NavFlow),
        typeof(UnitGroup.Attack), typeof(UnitGroup.AttackRelation), typeof(UnitGroup.AttackRelationMember),
        typeof(UnitGroup.Shield), typeof(UnitGroup.PickMark), typeof(UnitGroup.Sequence));
}

using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// The leader of a group. It isn't a unit itself, but an entity that stores the group's position, slots, march and enemies.
/// </summary>
public partial struct UnitGroup : IComponent
{
    /// <summary>Radius of the group's area.</summary>
    public float radius;
    /// <summary>Distance from the group's centre to the farthest corner of its obstacles, such as walls; 0 if it has none.</summary>
    public float obstacleRadius;
    /// <summary>Speed of the current march, or else of the last one.</summary>
    public float speed;
    /// <summary>Whether PVE units only fight near their group, so that enemies can't lure them away.</summary>
    public bool holdsPosition;
    /// <summary>
    /// Whether the group attacks another group, even if it is still marching towards that group. Its members may then also fight back
    /// against other enemies.
    /// </summary>
    public bool isAttacking;
    /// <summary>Whether all members advance on the enemy, because none of them has attacked it for a while.</summary>
    public bool allMembersAdvance;

    /// <summary>Gap between neighbours as a fraction of their average radius.</summary>
    public const float SPACE_RADIUS_RATIO = 0.15f;
    public const float MAX_SHUFFLE_PRECISION = 8, MAX_SHUFFLE_PRECISION_SQ = 64, MAX_SHUFFLE_EPSILON = 0.125f;
    /// <summary>Limited because slot indices are stored in a byte.</summary>
    public const int MAX_MEMBERS = 256;
    public const int MAX_ATTACK_RELATIONS = 4, MAX_ATTACK_MEMBERS = 48;

    /// <summary>
    /// Returns whether a unit is in the area that its group's obstacles, such as walls, surround. If so, changes the given position and
    /// radius to those of this area, so that attacks can reach across the walls.
    /// </summary>
    internal static bool IsWithinObstacles(EntityRow leader, ref Vector2 position, ref float radius)
    {
        float obstacleRadius = leader.Get<UnitGroup>().obstacleRadius;
        Vector2 center = leader.Get<LocalTransform>().Position.xz();
        if (!(obstacleRadius > 0) || (position - center).magnitude > obstacleRadius) return false;
        position = center;
        radius = MathF.Max(radius, obstacleRadius);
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

    /// <summary>Health of the whole group, from 0 to 1. Members die until only about this fraction of them is alive.</summary>
    public struct HealthRatio : IComponent
    {
        public float value;
    }

    /// <summary>Whether slots should be assigned to members again.</summary>
    public struct UpdatePlacement : IComponent
    {
        public bool value;
    }

    /// <summary>Whether members should be moved to their slots immediately.</summary>
    public struct UpdatePlacementImmediate : IComponent
    {
        public bool value;
    }

    /// <summary>Leader of the group that this group attacks; the null entity if none.</summary>
    public struct Attack : IComponent
    {
        public Entity value;
    }

    public struct Shield : IComponent
    {
        public bool value;
    }

    /// <summary>A number by which <see cref="UnitGroupSystem.Pick"/> selects groups, such as their team.</summary>
    public struct PickMark : IComponent
    {
        public int value;
    }
}

/// <summary>The archetype of group leaders.</summary>
public struct UnitGroupArchetype : IComponent
{
    public Archetype value;

    public static Archetype Create(World world) => world.Archetype(
        typeof(LocalToWorld), typeof(LocalTransform), typeof(Visibility), typeof(VisibilityBounds),
        typeof(UnitGroup), typeof(UnitGroup.StateMachine), typeof(LastOrder), typeof(UnitGroup.HealthRatio),
        typeof(UnitGroup.UpdatePlacement), typeof(UnitGroup.UpdatePlacementImmediate),
        typeof(UnitGroup.Placement), typeof(UnitGroup.PlacementRedirectIndex),
        typeof(UnitGroup.March), typeof(UnitGroup.MarchPathCorner), typeof(PathToLeader), typeof(NavFlowField), typeof(NavFlow),
        typeof(UnitGroup.Attack), typeof(UnitGroup.AttackRelation), typeof(UnitGroup.AttackRelationMember),
        typeof(UnitGroup.Shield), typeof(UnitGroup.PickMark), typeof(UnitGroup.Sequence));
}

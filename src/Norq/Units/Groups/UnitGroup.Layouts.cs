using System;
using Engine;
using Engine.Entities;

namespace Norq;

// Layouts: where members stand around their leader. They usually leave out members that are dead, have no SteeringAgent, or are marked as
// shadow or virtual in their Placement.
public partial struct UnitGroup
{
    /// <summary>Maximum number of members in a row.</summary>
    const int MAX_ROW = 31;

    /// <summary>Calculates the group's radius from the current positions of its slots, without moving them.</summary>
    public static float UpdatePlacements(Buffer<Placement> placements, EntityRows units)
    {
        float radius = 0;
        foreach (ref Placement slot in placements)
            if (TryGetMemberRadius(slot, units, out float memberRadius)
                && slot.relative.magnitude + memberRadius is var reach && reach > radius) radius = reach;
        return radius;
    }

    /// <summary>
    /// Spreads members at random over a disc, except members whose position was set explicitly. Returns the group's radius.
    /// </summary>
    public static float UpdatePlacementsRandom(Buffer<Placement> placements, EntityRows units)
    {
        if (placements.Length <= 1) return PlaceSingle(placements, units); // even if its position was set explicitly
        float radius = CalculateRadius(placements, units);
        foreach (ref Placement slot in placements)
        {
            if (slot.HasPlace || !TryGetMemberRadius(slot, units, out _)) continue;
            Vector2 offset = MainRandom.InDisc() * radius;
            slot.relative = new Vector3(offset.x, 0, offset.y);
        }
        return radius;
    }

    /// <summary>Sorts members by batch and arranges them in rows that roughly form a square. Returns half the square's width.</summary>
    public static float UpdatePlacementsToSquare(Buffer<Placement> placements, EntityRows units)
    {
        if (placements.Length <= 1) return PlaceSingle(placements, units);
        Span<Placement> slots = placements.AsSpan();
        SortByBatch(slots);
        float width = CalculateWidth(placements, units);
        Span<int> row = stackalloc int[MAX_ROW];
        Span<float> radii = stackalloc float[MAX_ROW];
        float length = 0, depth = 0, previousLargest = 0;
        int count = 0;
        for (int i = 0; i < slots.Length; i++)
        {
            if (TryGetMemberRadius(slots[i], units, out float memberRadius))
            {
                length += 2 * memberRadius + (count > 0 && radii[count - 1] > 0 ? UnitGroupUtils.Gap(radii[count - 1], memberRadius) : 0);
                row[count] = i;
                radii[count++] = memberRadius;
            }
            bool isLast = i + 1 == slots.Length || slots[i + 1].Batch != slots[i].Batch;
            if (count == 0 || !isLast && count < MAX_ROW && !(length > width - memberRadius)) continue;

            float largest = 0;
            foreach (float radius in radii[..count]) largest = MathF.Max(largest, radius);
            if (previousLargest > 0) depth -= (previousLargest + largest) * (1 + SPACE_RADIUS_RATIO / 2);
            PlaceRow(slots, row[..count], radii, -length / 2, depth);
            previousLargest = largest;
            length = 0;
            count = 0;
        }
        foreach (ref Placement slot in slots)
            if (TryGetMemberRadius(slot, units, out _)) slot.relative.z -= depth / 2;
        return width / 2;
    }

    /// <summary>
    /// Places the members of a row side by side. Each member is shifted to the left by half its radius, so the row isn't exactly centred.
    /// </summary>
    static void PlaceRow(Span<Placement> slots, ReadOnlySpan<int> row, ReadOnlySpan<float> radii, float x, float z)
    {
        for (int i = 0; i < row.Length; i++)
        {
            slots[row[i]].relative = new Vector3(x + radii[i] / 2, 0, z);
            x += 2 * radii[i] + (i + 1 < row.Length ? UnitGroupUtils.Gap(radii[i], radii[i + 1]) : 0);
        }
    }

    /// <summary>Places a group's only member at the leader's position, even if the member is dead. Returns the member's radius.</summary>
    static float PlaceSingle(Buffer<Placement> placements, EntityRows units)
    {
        if (placements.Length == 0) return 0;
        placements[0].relative = Vector3.zero;
        return units[placements[0].member].TryGet(out SteeringAgent agent) ? agent.radius : 0;
    }

    /// <summary>Half the side length of a square with the area that the members need.</summary>
    static float CalculateRadius(Buffer<Placement> placements, EntityRows units) => CalculateWidth(placements, units) / 2;

    /// <summary>
    /// Calculates the radius that a group needs, including members that joined after its last layout. Caches the last result, because units
    /// that are updated one after another usually belong to the same group.
    /// </summary>
    internal struct RadiusCache(EntityRows entities)
    {
        Entity _leader;
        float _radius;

        public float RadiusOf(Entity leader)
        {
            if (leader == _leader) return _radius;
            _leader = leader;
            return _radius = entities[leader].TryGet(out Buffer<Placement> slots) ? CalculateRadius(slots, entities) : 0;
        }
    }

    /// <summary>Side length of a square with the area that the members need.</summary>
    static float CalculateWidth(Buffer<Placement> placements, EntityRows units)
    {
        float area = 0;
        foreach (ref Placement slot in placements)
            if (TryGetMemberRadius(slot, units, out float memberRadius))
                area += 4 * memberRadius * memberRadius + 2 * memberRadius * SPACE_RADIUS_RATIO;
        return MathF.Sqrt(area);
    }

    static bool TryGetMemberRadius(in Placement slot, EntityRows units, out float radius)
    {
        radius = 0;
        if (!slot.IsAliveCommonUnit || !units[slot.member].TryGet(out SteeringAgent agent)) return false;
        radius = agent.radius;
        return true;
    }

    /// <summary>A stable sort: members of the same batch keep their order.</summary>
    static void SortByBatch(Span<Placement> slots)
    {
        Placement.Comparer byBatch = default;
        for (int i = 1; i < slots.Length; i++)
        {
            Placement moved = slots[i];
            int to = i;
            for (; to > 0 && byBatch.Compare(slots[to - 1], moved) > 0; to--) slots[to] = slots[to - 1];
            slots[to] = moved;
        }
    }

    /// <summary>
    /// Returns the world position of the slot that a member currently uses. This can be another member's slot, because members that can
    /// march exchange slots to shorten their paths.
    /// </summary>
    /// <param name="redirects">For each member, the index of the slot that it currently uses.</param>
    /// <param name="index">Index of the member's own slot.</param>
    public static Vector3 GetDestination(in LocalTransform leader, Buffer<Placement> placements,
        Buffer<PlacementRedirectIndex> redirects, int index)
    {
        if ((uint)index >= (uint)placements.Length) return leader.Position;
        int slot = index < redirects.Length && placements[index].IsAliveCommonDynamicUnit ? redirects[index].value : index;
        // A slot that was exchanged with another member may have been removed since. The member then uses its own slot.
        return leader.TransformPoint(placements[slot < placements.Length ? slot : index].relative);
    }
}

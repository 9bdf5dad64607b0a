using System;
using Engine;
using Engine.Entities;

namespace Norq;

// Where members stand. Who has no size takes no part, nor do the dead, shadows and those that go their own way.
public partial struct UnitGroup
{
    /// <summary>A wider row ends here.</summary>
    const int MAX_ROW = 31;

    /// <summary>The radius of the slots as they are.</summary>
    public static float UpdatePlacements(Buffer<Placement> placements, EntityRows units)
    {
        float radius = 0;
        foreach (ref Placement slot in placements)
            if (TryGetSize(slot, units, out float size) && slot.relative.magnitude + size is var reach && reach > radius) radius = reach;
        return radius;
    }

    /// <summary>Scatters the members over a disc. Slots that somebody chose stay.</summary>
    public static float UpdatePlacementsRandom(Buffer<Placement> placements, EntityRows units)
    {
        if (placements.Length <= 1) return PlaceFirst(placements, units);
        float radius = ReckonRadius(placements, units);
        foreach (ref Placement slot in placements)
        {
            if (slot.HasPlace || !TryGetSize(slot, units, out _)) continue;
            Vector2 place = MainRandom.InDisc() * radius;
            slot.relative = new Vector3(place.x, 0, place.y);
        }
        return radius;
    }

    /// <summary>A square of rows, the lowest batch in front; no row holds members of two batches. Sorts the placements.</summary>
    public static float UpdatePlacementsToSquare(Buffer<Placement> placements, EntityRows units)
    {
        if (placements.Length <= 1) return PlaceFirst(placements, units);
        Span<Placement> slots = placements.AsSpan();
        SortByBatch(slots);
        float width = ReckonWidth(placements, units);
        Span<int> row = stackalloc int[MAX_ROW];
        Span<float> sizes = stackalloc float[MAX_ROW];
        float length = 0, depth = 0, ahead = 0;
        int count = 0;
        for (int i = 0; i < slots.Length; i++)
        {
            if (TryGetSize(slots[i], units, out float size))
            {
                length += 2 * size + (count > 0 && sizes[count - 1] > 0 ? UnitGroupUtils.Gap(sizes[count - 1], size) : 0);
                (row[count], sizes[count++]) = (i, size);
            }
            bool isLast = i + 1 == slots.Length || slots[i + 1].Batch != slots[i].Batch;
            if (count == 0 || !isLast && count < MAX_ROW && !(length > width - size)) continue;

            float largest = 0;
            foreach (float one in sizes[..count]) largest = MathF.Max(largest, one);
            if (ahead > 0) depth -= (ahead + largest) * (1 + SPACE_RADIUS_RATIO / 2);
            PlaceRow(slots, row[..count], sizes, -length / 2, depth);
            (ahead, length, count) = (largest, 0, 0);
        }
        foreach (ref Placement slot in slots)
            if (TryGetSize(slot, units, out _)) slot.relative.z -= depth / 2;
        return width / 2;
    }

    /// <summary>
    /// Each stands half a radius behind the end of the one before, so the square lies a little to the left of its leader.
    /// </summary>
    static void PlaceRow(Span<Placement> slots, ReadOnlySpan<int> row, ReadOnlySpan<float> sizes, float x, float z)
    {
        for (int i = 0; i < row.Length; i++)
        {
            slots[row[i]].relative = new Vector3(x + sizes[i] / 2, 0, z);
            x += 2 * sizes[i] + (i + 1 < row.Length ? UnitGroupUtils.Gap(sizes[i], sizes[i + 1]) : 0);
        }
    }

    /// <summary>One alone stands where its leader is, dead or alive.</summary>
    static float PlaceFirst(Buffer<Placement> placements, EntityRows units)
    {
        if (placements.Length == 0) return 0;
        placements[0].relative = Vector3.zero;
        return units[placements[0].member].TryGet(out SteeringAgent agent) ? agent.radius : 0;
    }

    /// <summary>Of a circle that has room for all.</summary>
    static float ReckonRadius(Buffer<Placement> placements, EntityRows units) => ReckonWidth(placements, units) / 2;

    /// <summary>
    /// The radius that groups need as they are, also for those who joined since they were laid out.
    /// It is reckoned once for all men of a group who follow each other.
    /// </summary>
    internal struct Room(EntityRows entities)
    {
        Entity _leader;
        float _radius;

        public float RadiusOf(Entity leader)
        {
            if (leader == _leader) return _radius;
            _leader = leader;
            return _radius = entities[leader].TryGet(out Buffer<Placement> slots) ? ReckonRadius(slots, entities) : 0;
        }
    }

    /// <summary>The side of a square that has room for all.</summary>
    static float ReckonWidth(Buffer<Placement> placements, EntityRows units)
    {
        float area = 0;
        foreach (ref Placement slot in placements)
            if (TryGetSize(slot, units, out float size)) area += 4 * size * size + 2 * size * SPACE_RADIUS_RATIO;
        return MathF.Sqrt(area);
    }

    static bool TryGetSize(in Placement slot, EntityRows units, out float radius)
    {
        radius = 0;
        if (!slot.IsAliveCommonUnit || !units[slot.member].TryGet(out SteeringAgent agent)) return false;
        radius = agent.radius;
        return true;
    }

    /// <summary>Members of one batch keep their order, so that who is in order already stays where he is.</summary>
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

    /// <summary>The slot of the member at the index, in the world. Only those who march change places.</summary>
    public static Vector3 GetDestination(in LocalTransform leader, Buffer<Placement> placements,
        Buffer<PlacementRedirectIndex> redirects, int index)
    {
        if ((uint)index >= (uint)placements.Length) return leader.Position;
        int slot = index < redirects.Length && placements[index].IsAliveCommonDynamicUnit ? redirects[index].value : index;
        // A removal can leave numbers behind that lead nowhere: then its own slot is still free.
        return leader.TransformPoint(placements[slot < placements.Length ? slot : index].relative);
    }
}

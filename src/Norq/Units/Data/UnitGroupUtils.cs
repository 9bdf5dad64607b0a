using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Calculates dense formations of ranks one behind the other, about as wide as deep.</summary>
public static class UnitGroupUtils
{
    public const int MASK_STATIC = 1;
    /// <summary>Gap between two neighbours as a fraction of their average radius.</summary>
    public const float SPACE_RADIUS_RATIO = UnitGroup.SPACE_RADIUS_RATIO;

    public static bool IsStatic(int mask) => (mask & MASK_STATIC) != 0;

    /// <summary>Returns half the diagonal of a square with the area that units of these radii need.</summary>
    public static float GetTestudoRadius(ReadOnlySpan<float> radii) => MathF.Sqrt(SumOfAreas(radii, 1)) * 0.5f * MathF.Sqrt(2);

    /// <summary>
    /// Places units of one kind in ranks, from front to back. Completes the last rank even if this exceeds <paramref name="max"/>.
    /// </summary>
    /// <param name="max">Maximum number of positions.</param>
    public static void GetTestudoPlacements(UnitData data, int count, out List<Vector3> positions, out List<Quaternion> rotations, int max)
    {
        positions = [];
        rotations = [];
        int wanted = Math.Min(count, max);
        if (wanted < 1) return;
        float radius = data.Radius, step = MathF.Max((2 + SPACE_RADIUS_RATIO) * radius, 0.001f);
        float area = 4 * radius * radius * count + SPACE_RADIUS_RATIO * radius * (count - 1);
        int columns = Math.Max(Numbers.ToInt32(MathF.Ceiling(MathF.Sqrt(area) / step)), 1), ranks = (count + columns - 1) / columns;
        for (float z = step * (ranks * 0.5f - 0.5f); positions.Count < wanted; z -= step)
        {
            int length = Math.Min(count - positions.Count, columns);
            for (int i = 0; i < length; i++)
            {
                positions.Add(new Vector3(step * (i - length * 0.5f + 0.5f), 0, z));
                rotations.Add(Quaternion.identity);
            }
        }
    }

    /// <summary>Places units of several kinds in ranks. Each batch starts a new rank behind the previous batch.</summary>
    /// <param name="batches">Number of units in each batch. <paramref name="radii"/> lists the units batch by batch.</param>
    public static void GetTestudoPlacements(ReadOnlySpan<int> batches, ReadOnlySpan<float> radii, List<Vector3> positions)
    {
        positions.Clear();
        foreach (float _ in radii) positions.Add(default);
        if (radii.Length < 2) return;
        float maxWidth = MathF.Sqrt(SumOfAreas(radii, 2)), z = 0, previousLargest = -1;
        int first = 0;
        foreach (int batch in batches)
            for (int end = Math.Min(first + batch, radii.Length); first < end;)
            {
                ReadOnlySpan<float> rank = radii[first..(first + CountRank(radii[first..end], maxWidth, out float width))];
                float largest = 0;
                foreach (float radius in rank) largest = MathF.Max(largest, radius);
                if (previousLargest >= 0) z -= (previousLargest + largest) * (1 + SPACE_RADIUS_RATIO * 0.5f);
                previousLargest = largest;
                float x = -width / 2;
                for (int i = 0; i < rank.Length; i++)
                {
                    positions[first + i] = new Vector3(x + rank[i] * 0.5f, 0, z);
                    x += 2 * rank[i] + (i + 1 < rank.Length ? Gap(rank[i], rank[i + 1]) : 0);
                }
                first += rank.Length;
            }
        for (int i = 0; i < positions.Count; i++) positions[i] -= new Vector3(0, 0, z / 2);
    }

    /// <summary>Counts the units of the next rank. The first unit that makes the rank too wide still belongs to it.</summary>
    static int CountRank(ReadOnlySpan<float> radii, float maxWidth, out float width)
    {
        width = 2 * radii[0];
        int count = 1;
        for (; count < radii.Length && width <= maxWidth; count++) width += 2 * radii[count] + Gap(radii[count - 1], radii[count]);
        return count;
    }

    internal static float Gap(float a, float b) => (a + b) * 0.5f * SPACE_RADIUS_RATIO;

    static float SumOfAreas(ReadOnlySpan<float> radii, float gaps)
    {
        float sum = 0;
        foreach (float radius in radii) sum += 4 * radius * radius + SPACE_RADIUS_RATIO * gaps * radius;
        return sum;
    }
}

using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Assigns members to slots with the smallest sum of squared distances (Hungarian algorithm). Distances become integer weights from 8 to
/// 64, where nearer pairs weigh more. With integers and a fixed order the result is always the same.
/// A pair can be matched while its labels add up to its weight. If no such pair leads to a free slot, the labels are adjusted.
/// </summary>
struct SlotAssignment(int capacity)
{
    struct Side
    {
        /// <summary>Index of the placement.</summary>
        public int index;
        public Vector3 position, slot;
    }

    readonly NativeArray<Side> _sides = new(capacity, Allocator.Temporary, clear: false);
    /// <summary>One row per member.</summary>
    readonly NativeArray<byte> _weights = new(capacity * capacity, Allocator.Temporary, clear: false);
    readonly NativeArray<int> _memberLabels = new(capacity, Allocator.Temporary, clear: false);
    readonly NativeArray<int> _slotLabels = new(capacity, Allocator.Temporary, clear: false);
    readonly NativeArray<int> _memberOf = new(capacity, Allocator.Temporary, clear: false);
    readonly NativeArray<bool> _seenMembers = new(capacity, Allocator.Temporary, clear: false);
    readonly NativeArray<bool> _seenSlots = new(capacity, Allocator.Temporary, clear: false);
    int _count;
    /// <summary>Smallest change of the labels that lets another pair be matched.</summary>
    int _smallestChange;

    /// <param name="index">Index of the placement with this member and this slot.</param>
    public void Add(int index, Vector3 position, Vector3 slot) =>
        _sides[_count++] = new Side { index = index, position = position, slot = slot };

    /// <summary>Writes the slot of each added member into the redirects, then removes the members.</summary>
    public void Solve(Buffer<UnitGroup.PlacementRedirectIndex> redirects)
    {
        CalculateWeights();
        Match();
        for (int slot = 0; slot < _count; slot++) redirects[_sides[_memberOf[slot]].index].value = (byte)_sides[slot].index;
        _count = 0;
    }

    internal readonly void CalculateWeights()
    {
        Span<Side> sides = _sides.AsSpan()[.._count];
        float longest = UnitGroup.MAX_SHUFFLE_EPSILON;
        foreach (ref Side member in sides)
            foreach (ref Side slot in sides)
                if ((member.position - slot.slot).sqrMagnitude is var way && way > longest) longest = way;
        float scale = (UnitGroup.MAX_SHUFFLE_PRECISION_SQ - UnitGroup.MAX_SHUFFLE_PRECISION) / longest;
        Span<byte> weights = _weights;
        int next = 0;
        foreach (ref Side member in sides)
            foreach (ref Side slot in sides)
            {
                float weight = UnitGroup.MAX_SHUFFLE_PRECISION_SQ - scale * (member.position - slot.slot).sqrMagnitude;
                weights[next++] = (byte)Math.Max(0, Numbers.ToInt32(MathF.Round(weight)));
            }
    }

    internal void Match()
    {
        for (int i = 0; i < _count; i++)
        {
            _memberLabels[i] = 0;
            foreach (byte weight in _weights.AsSpan().Slice(i * _count, _count)) _memberLabels[i] = Math.Max(_memberLabels[i], weight);
            (_slotLabels[i], _memberOf[i]) = (0, -1);
        }
        for (int i = 0; i < _count; i++)
        {
            while (true)
            {
                _seenMembers.Clear();
                _seenSlots.Clear();
                _smallestChange = int.MaxValue;
                if (Search(i)) break;
                for (int j = 0; j < _count; j++)
                {
                    if (_seenMembers[j]) _memberLabels[j] -= _smallestChange;
                    if (_seenSlots[j]) _slotLabels[j] += _smallestChange;
                }
            }
        }
    }

    /// <summary>Finds a slot for the member: a free one, or one whose member can move to another.</summary>
    bool Search(int member)
    {
        _seenMembers[member] = true;
        ReadOnlySpan<byte> weights = _weights.AsSpan().Slice(member * _count, _count);
        for (int slot = 0; slot < weights.Length; slot++)
        {
            if (_seenSlots[slot]) continue;
            int missing = _memberLabels[member] + _slotLabels[slot] - weights[slot];
            if (missing > 0)
            {
                _smallestChange = Math.Min(_smallestChange, missing);
                continue;
            }
            _seenSlots[slot] = true;
            if (_memberOf[slot] >= 0 && !Search(_memberOf[slot])) continue;
            _memberOf[slot] = member;
            return true;
        }
        return false;
    }
}

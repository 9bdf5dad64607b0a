using System;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>
/// Assigns members to slots so that the sum of the squared distances is nearly minimal. Uses the Hungarian algorithm with integer weights.
/// </summary>
struct SlotAssignment(int capacity)
{
    /// <summary>A member and its original slot. The algorithm can assign another entry's slot to the member.</summary>
    struct Entry
    {
        /// <summary>Index of the member's <see cref="UnitGroup.Placement"/> in its group's buffer.</summary>
        public int index;
        public Vector3 position, slot;
    }

    readonly NativeArray<Entry> _entries = new(capacity, Allocator.Temporary, clear: false);
    /// <summary>The weight of each pair of a member and a slot; larger for shorter distances. One row per member.</summary>
    readonly NativeArray<byte> _weights = new(capacity * capacity, Allocator.Temporary, clear: false);
    /// <summary>
    /// Labels of the Hungarian algorithm. A member can only get a slot if the member's label and the slot's label add up to the weight of
    /// this pair.
    /// </summary>
    readonly NativeArray<int> _memberLabels = new(capacity, Allocator.Temporary, clear: false);
    readonly NativeArray<int> _slotLabels = new(capacity, Allocator.Temporary, clear: false);
    readonly NativeArray<int> _memberOf = new(capacity, Allocator.Temporary, clear: false);
    readonly NativeArray<bool> _visitedMembers = new(capacity, Allocator.Temporary, clear: false);
    readonly NativeArray<bool> _visitedSlots = new(capacity, Allocator.Temporary, clear: false);
    int _count;
    /// <summary>
    /// If a member finds no slot, <see cref="_memberLabels"/> and <see cref="_slotLabels"/> are adjusted by this amount: the smallest one
    /// that makes another slot possible.
    /// </summary>
    int _minSlack;

    /// <summary>
    /// Adds a member, given the index of its <see cref="UnitGroup.Placement"/>, its own position and the position of its slot.
    /// </summary>
    public void Add(int index, Vector3 position, Vector3 slot) =>
        _entries[_count++] = new Entry { index = index, position = position, slot = slot };

    /// <summary>Writes the index of each added member's slot into the buffer, and then forgets the added members.</summary>
    public void Solve(Buffer<UnitGroup.PlacementRedirectIndex> redirects)
    {
        CalculateWeights();
        Match();
        for (int slot = 0; slot < _count; slot++) redirects[_entries[_memberOf[slot]].index].value = (byte)_entries[slot].index;
        _count = 0;
    }

    internal readonly void CalculateWeights()
    {
        Span<Entry> entries = _entries.AsSpan()[.._count];
        float maxDistanceSq = UnitGroup.MAX_SHUFFLE_EPSILON;
        foreach (ref Entry member in entries)
            foreach (ref Entry slot in entries)
                if ((member.position - slot.slot).sqrMagnitude is var distanceSq && distanceSq > maxDistanceSq) maxDistanceSq = distanceSq;
        float scale = (UnitGroup.MAX_SHUFFLE_PRECISION_SQ - UnitGroup.MAX_SHUFFLE_PRECISION) / maxDistanceSq;
        Span<byte> weights = _weights;
        int next = 0;
        foreach (ref Entry member in entries)
            foreach (ref Entry slot in entries)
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
            _slotLabels[i] = 0;
            _memberOf[i] = -1;
        }
        for (int i = 0; i < _count; i++)
        {
            while (true)
            {
                _visitedMembers.Clear();
                _visitedSlots.Clear();
                _minSlack = int.MaxValue;
                if (TryAssign(i)) break;
                for (int j = 0; j < _count; j++)
                {
                    if (_visitedMembers[j]) _memberLabels[j] -= _minSlack;
                    if (_visitedSlots[j]) _slotLabels[j] += _minSlack;
                }
            }
        }
    }

    /// <summary>Finds a slot for the member: a free one, or one whose current member can move to another slot.</summary>
    bool TryAssign(int member)
    {
        _visitedMembers[member] = true;
        ReadOnlySpan<byte> weights = _weights.AsSpan().Slice(member * _count, _count);
        for (int slot = 0; slot < weights.Length; slot++)
        {
            if (_visitedSlots[slot]) continue;
            int slack = _memberLabels[member] + _slotLabels[slot] - weights[slot];
            if (slack > 0)
            {
                _minSlack = Math.Min(_minSlack, slack);
                continue;
            }
            _visitedSlots[slot] = true;
            if (_memberOf[slot] >= 0 && !TryAssign(_memberOf[slot])) continue;
            _memberOf[slot] = member;
            return true;
        }
        return false;
    }
}

using System;

namespace Engine;

/// <summary>
/// Blends from one clip to another. Fields that both animate are interpolated from one value to the other.
/// Those that only the new clip animates start at their current value; those that only the old one animates keep its value.
/// If a lower layer animates them too, they start at that layer's value, or return to it.
/// </summary>
sealed class ClipMix
{
    /// <summary>
    /// In <see cref="_sources"/>, for targets that the old clip lacks: they start at their value from when the blend began,
    /// or at that of a lower layer.
    /// </summary>
    const int HELD = -1, BELOW = -2;

    ClipBinding _from = null!, _to = null!;
    AnimatorLayerPlayer? _layer;
    /// <summary>For each target of the new clip, the index of the same target in the old one, or <see cref="HELD"/> or <see cref="BELOW"/>.</summary>
    int[] _sources = [];
    /// <summary>For each target of the old clip: whether the new clip writes it, too; if not, whether a lower layer does.</summary>
    bool[] _isTaken = [], _isBelow = [];
    float[] _held = [], _below = [];
    /// <summary>For each target of the new clip, then of the old: the rotation between the two blended values one frame ago.</summary>
    Quaternion[] _turns = [];
    float _share;

    /// <param name="layer">The layer that plays both clips, if there may be others below it.</param>
    public void Begin(ClipBinding from, ClipBinding to, AnimatorLayerPlayer? layer = null)
    {
        (_from, _to, _layer) = (from, to, layer);
        from.Refresh();
        to.Refresh();
        Match();
    }

    /// <summary>Writes the blended values of both clips.</summary>
    /// <param name="share">Weight of the new clip, from 0 to 1.</param>
    public void Apply(float fromTime, float toTime, float share)
    {
        if (_from.Refresh() | _to.Refresh()) Match();
        if (share < _share) Array.Fill(_turns, Quaternion.identity); // the blend starts again, as in a timeline that loops
        _share = share;
        _from.Evaluate(fromTime);
        ReadOnlySpan<float> old = _from.values;
        if (ReferenceEquals(_from, _to))
        {
            // A transition from a state to itself: both clips are one binding with one row of values, so the old ones need a copy.
            // _held is free for it, as no target lacks a source.
            old.CopyTo(_held);
            old = _held;
        }
        _to.Evaluate(toTime);
        ReadOnlySpan<ClipTarget> targets = _to.targets, leaving = _from.targets;
        for (int i = 0; i < targets.Length; i++)
        {
            ref readonly ClipTarget target = ref targets[i];
            int source = _sources[i];
            if (source == BELOW) target.Read(_held);
            if (source >= 0) target.Mix(old[leaving[source].place..], _to.values, share, ref _turns[i]);
            else target.Mix(_held.AsSpan(target.place), _to.values, share, ref _turns[i]);
        }
        for (int i = 0; i < leaving.Length; i++)
        {
            if (!_isBelow[i]) continue;
            leaving[i].Read(_below);
            leaving[i].Mix(_below.AsSpan(leaving[i].place), _from.values, 1 - share, ref _turns[targets.Length + i]);
        }
        _from.Write(_isTaken.AsSpan(0, leaving.Length));
        _to.Write();
    }

    /// <summary>Writes the old clip's values one last time, except for targets that the new clip has, too.</summary>
    public void Leave(float fromTime)
    {
        if (_from.Refresh() | _to.Refresh()) Match();
        _from.Evaluate(fromTime);
        _from.Write(_isTaken.AsSpan(0, _from.targets.Length));
    }

    void Match()
    {
        ReadOnlySpan<ClipTarget> old = _from.targets, targets = _to.targets;
        if (_sources.Length < targets.Length) _sources = new int[targets.Length];
        if (_held.Length < _to.values.Length) _held = new float[_to.values.Length];
        if (_below.Length < _from.values.Length) _below = new float[_from.values.Length];
        if (_isTaken.Length < old.Length) (_isTaken, _isBelow) = (new bool[old.Length], new bool[old.Length]);
        if (_turns.Length < targets.Length + old.Length) _turns = new Quaternion[targets.Length + old.Length];
        Array.Fill(_turns, Quaternion.identity);
        Array.Clear(_isTaken);
        for (int i = 0; i < targets.Length; i++)
        {
            // Clips for the same model mostly have the same targets in the same order.
            int source = i < old.Length && old[i].IsSameAs(targets[i]) ? i : old.Length - 1;
            while (source >= 0 && !old[source].IsSameAs(targets[i])) source--;
            if (source >= 0) _isTaken[source] = true;
            else targets[i].Read(_held);
            _sources[i] = source >= 0 ? source : IsBelow(targets[i]) ? BELOW : HELD;
        }
        for (int i = 0; i < old.Length; i++) _isBelow[i] = !_isTaken[i] && IsBelow(old[i]);
    }

    bool IsBelow(in ClipTarget target) => _layer is not null && _layer.IsMovedBelow(target);
}

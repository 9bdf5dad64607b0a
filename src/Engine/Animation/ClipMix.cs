using System;

namespace Engine;

/// <summary>
/// One clip takes over from another. Fields that both have go straight from one value to the other.
/// Those that only the new clip has start from where they are; those that only the old one has stay with it.
/// Where a lower layer moves them, too, they start from there, and go back to it.
/// </summary>
sealed class ClipMix
{
    /// <summary>Where a new target starts that the old clip lacks: where it was, or where a lower layer has it.</summary>
    const int HELD = -1, BELOW = -2;

    ClipBinding _from = null!, _to = null!;
    AnimatorLayerPlayer? _layer;
    /// <summary>For each target of the new clip the same one of the old.</summary>
    int[] _sources = [];
    /// <summary>Targets of the old clip that the new one writes, and those that a lower layer does.</summary>
    bool[] _isTaken = [], _isBelow = [];
    float[] _held = [], _below = [];
    /// <summary>For each target of the new clip, then of the old: how far apart the two rotations were a frame ago.</summary>
    Quaternion[] _turns = [];
    float _share;

    /// <param name="layer">Whose clips they are, if there may be others below.</param>
    public void Begin(ClipBinding from, ClipBinding to, AnimatorLayerPlayer? layer = null)
    {
        (_from, _to, _layer) = (from, to, layer);
        from.Refresh();
        to.Refresh();
        Match();
    }

    /// <summary>Writes both.</summary>
    /// <param name="share">Of the new clip, from 0 to 1.</param>
    public void Apply(float fromTime, float toTime, float share)
    {
        if (_from.Refresh() | _to.Refresh()) Match();
        if (share < _share) Array.Fill(_turns, Quaternion.identity); // what goes back, as a timeline that repeats, begins anew
        _share = share;
        _from.Evaluate(fromTime);
        ReadOnlySpan<float> old = _from.values;
        if (ReferenceEquals(_from, _to))
        {
            // A state that begins anew: it has one row for both, and nothing else is held.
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

    /// <summary>The old clip's last word: writes only what the new one doesn't have.</summary>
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
            // Clips of one figure mostly move the same in the same order.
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

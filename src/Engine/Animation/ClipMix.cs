using System;

namespace Engine;

/// <summary>
/// One clip takes over from another. Fields that both have go straight from one value to the other.
/// Those that only the new clip has start from where they are; those that only the old one has stay with it.
/// </summary>
sealed class ClipMix
{
    ClipBinding? _from;
    ClipBinding _to = null!;
    /// <summary>For each target of the new clip the same one of the old, -1 for none.</summary>
    int[] _sources = [];
    /// <summary>Targets of the old clip that the new one writes.</summary>
    bool[] _isTaken = [];
    float[] _held = [];

    /// <param name="from">None where nothing moved so far.</param>
    public void Begin(ClipBinding? from, ClipBinding to)
    {
        (_from, _to) = (from, to);
        from?.Refresh();
        to.Refresh();
        Match();
    }

    /// <summary>Writes both.</summary>
    /// <param name="share">Of the new clip, from 0 to 1.</param>
    public void Apply(float fromTime, float toTime, float share)
    {
        bool isOther = _from is not null && _from.Refresh();
        if (_to.Refresh() | isOther) Match();
        _from?.Evaluate(fromTime);
        ReadOnlySpan<float> old = _from is null ? default : _from.values;
        if (ReferenceEquals(_from, _to))
        {
            // A state that begins anew: it has one row for both, and nothing else is held.
            old.CopyTo(_held);
            old = _held;
        }
        _to.Evaluate(toTime);
        ReadOnlySpan<ClipTarget> targets = _to.targets;
        for (int i = 0; i < targets.Length; i++)
        {
            ref readonly ClipTarget target = ref targets[i];
            int source = _sources[i];
            if (source >= 0) target.Mix(old[_from!.targets[source].place..], _to.values, share);
            else target.Mix(_held.AsSpan(target.place), _to.values, share);
        }
        _from?.Write(_isTaken.AsSpan(0, _from.targets.Length));
        _to.Write();
    }

    void Match()
    {
        ReadOnlySpan<ClipTarget> old = _from is null ? default : _from.targets, targets = _to.targets;
        if (_sources.Length < targets.Length) _sources = new int[targets.Length];
        if (_held.Length < _to.values.Length) _held = new float[_to.values.Length];
        if (_isTaken.Length < old.Length) _isTaken = new bool[old.Length];
        Array.Clear(_isTaken);
        for (int i = 0; i < targets.Length; i++)
        {
            // Clips of one figure mostly move the same in the same order.
            int source = i < old.Length && old[i].IsSameAs(targets[i]) ? i : old.Length - 1;
            while (source >= 0 && !old[source].IsSameAs(targets[i])) source--;
            _sources[i] = source;
            if (source >= 0) _isTaken[source] = true;
            else targets[i].Read(_held);
        }
    }
}

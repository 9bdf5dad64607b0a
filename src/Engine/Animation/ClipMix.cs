using System;

namespace Engine;

/// <summary>Blends from an old animation clip to a new one.</summary>
sealed class ClipMix
{
    /// <summary>
    /// Special values in <see cref="_sources"/> for targets that the old clip doesn't animate. Such targets are blended from their value
    /// at the start of the blend, or from a lower layer's current value.
    /// </summary>
    const int START_VALUE = -1, LOWER_LAYER = -2;

    ClipBinding _from = null!, _to = null!;
    AnimatorLayerPlayer? _layer;
    /// <summary>For each target of the new clip, the index of the same target in the old clip, or one of the constants above.</summary>
    int[] _sources = [];
    /// <summary>For each target of the old clip: whether the new clip writes it, too; if not, whether a lower layer writes it.</summary>
    bool[] _isTaken = [], _isInLowerLayer = [];
    float[] _startValues = [], _lowerValues = [];
    /// <summary>
    /// For each target, the difference between its two input rotations in the previous frame, see <see cref="ClipTarget.Mix"/>. The new
    /// clip's targets are first, followed by those of the old clip.
    /// </summary>
    Quaternion[] _differences = [];
    float _weight;

    /// <param name="layer">
    /// The animator layer that plays both clips. Null if it is the lowest layer, or if the clips aren't played by an animator.
    /// </param>
    public void Begin(ClipBinding from, ClipBinding to, AnimatorLayerPlayer? layer = null)
    {
        _from = from;
        _to = to;
        _layer = layer;
        from.Refresh();
        to.Refresh();
        Match();
    }

    /// <summary>Writes the blended values of both clips.</summary>
    /// <param name="weight">Weight of the new clip, from 0 to 1.</param>
    public void Apply(float fromTime, float toTime, float weight)
    {
        if (_from.Refresh() | _to.Refresh()) Match();
        if (weight < _weight) Array.Fill(_differences, Quaternion.identity); // the blend may start again, as in a timeline that loops
        _weight = weight;
        _from.Evaluate(fromTime);
        ReadOnlySpan<float> old = _from.values;
        if (ReferenceEquals(_from, _to))
        {
            // In a transition from a state to itself, both clips share one binding, so its values are copied before they are overwritten.
            // _startValues can hold the copy, because this array is otherwise only needed for targets that the old clip doesn't animate.
            old.CopyTo(_startValues);
            old = _startValues;
        }
        _to.Evaluate(toTime);
        ReadOnlySpan<ClipTarget> targets = _to.targets, oldTargets = _from.targets;
        for (int i = 0; i < targets.Length; i++)
        {
            ref readonly ClipTarget target = ref targets[i];
            int source = _sources[i];
            if (source == LOWER_LAYER) target.Read(_startValues);
            if (source >= 0) target.Mix(old[oldTargets[source].offset..], _to.values, weight, ref _differences[i]);
            else target.Mix(_startValues.AsSpan(target.offset), _to.values, weight, ref _differences[i]);
        }
        for (int i = 0; i < oldTargets.Length; i++)
        {
            if (!_isInLowerLayer[i]) continue;
            oldTargets[i].Read(_lowerValues);
            oldTargets[i].Mix(_lowerValues.AsSpan(oldTargets[i].offset), _from.values, 1 - weight, ref _differences[targets.Length + i]);
        }
        _from.Write(_isTaken.AsSpan(0, oldTargets.Length));
        _to.Write();
    }

    /// <summary>Writes the old clip's values one last time, except for targets that the new clip writes, too.</summary>
    public void WriteLast(float fromTime)
    {
        if (_from.Refresh() | _to.Refresh()) Match();
        _from.Evaluate(fromTime);
        _from.Write(_isTaken.AsSpan(0, _from.targets.Length));
    }

    void Match()
    {
        ReadOnlySpan<ClipTarget> old = _from.targets, targets = _to.targets;
        if (_sources.Length < targets.Length) _sources = new int[targets.Length];
        if (_startValues.Length < _to.values.Length) _startValues = new float[_to.values.Length];
        if (_lowerValues.Length < _from.values.Length) _lowerValues = new float[_from.values.Length];
        if (_isTaken.Length < old.Length)
        {
            _isTaken = new bool[old.Length];
            _isInLowerLayer = new bool[old.Length];
        }
        if (_differences.Length < targets.Length + old.Length) _differences = new Quaternion[targets.Length + old.Length];
        Array.Fill(_differences, Quaternion.identity);
        Array.Clear(_isTaken);
        for (int i = 0; i < targets.Length; i++)
        {
            // Tries the same index first, because clips for the same model mostly have the same targets in the same order.
            int source = i < old.Length && old[i].IsSameAs(targets[i]) ? i : old.Length - 1;
            while (source >= 0 && !old[source].IsSameAs(targets[i])) source--;
            if (source >= 0) _isTaken[source] = true;
            else targets[i].Read(_startValues);
            _sources[i] = source >= 0 ? source : IsInLowerLayer(targets[i]) ? LOWER_LAYER : START_VALUE;
        }
        for (int i = 0; i < old.Length; i++) _isInLowerLayer[i] = !_isTaken[i] && IsInLowerLayer(old[i]);
    }

    bool IsInLowerLayer(in ClipTarget target) => _layer is not null && _layer.IsAnimatedByLowerLayer(target);
}

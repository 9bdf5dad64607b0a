using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>
/// A clip, compiled for playback. All its players share one instance.
/// The clip is split into pieces wherever any curve has a key. Each piece is a row of cubic polynomials, one for each animated number:
/// <code>
/// piece 0: a a a ... b b b ... c c c ... d d d ...    number i at fraction t of the piece = a + b t + c t² + d t³
/// piece 1: ...                                         the last piece keeps the values at the end
/// </code>
/// </summary>
sealed class ClipPieces
{
    /// <summary>Start time of each piece in seconds.</summary>
    readonly float[] _times;
    readonly float[] _rows;

    /// <summary>
    /// For each curve: where its value starts in the span that <see cref="Evaluate"/> fills, and how many floats it consists of.
    /// The count of an invalid curve is 0.
    /// </summary>
    public readonly int[] offsets, counts;
    /// <summary>
    /// How many numbers are animated, including padding. Curves of three numbers take up four, so that Euler angles have space for the
    /// quaternion that replaces them.
    /// </summary>
    public readonly int width;
    /// <summary>The <see cref="offsets"/> of all curves that animate a transform's rotation as a quaternion.</summary>
    readonly List<int> _rotations = [];

    public ClipPieces(AnimationClip clip)
    {
        FieldCurve[] curves = clip.curves;
        (offsets, counts) = (new int[curves.Length], new int[curves.Length]);
        var times = new SortedSet<float> { 0 };
        for (int i = 0; i < curves.Length; i++)
        {
            counts[i] = CountNumbers(clip, curves[i]);
            bool isVector = counts[i] > 2;
            offsets[i] = isVector ? width = (width + 3) & ~3 : width;
            width += isVector ? (counts[i] + 3) & ~3 : counts[i];
            if (counts[i] > 0) times.UnionWith(curves[i].times!);
        }
        width = Math.Max((width + 3) & ~3, 4); // rounded up to whole vectors
        _times = [.. times];
        _rows = new float[_times.Length * width * 4];
        for (int i = 0; i < curves.Length; i++)
        {
            FieldCurve curve = curves[i];
            bool isRotation = counts[i] == 4 && curve.field == ClipBinding.ROTATION, isNegated = false;
            if (isRotation)
            {
                curve.values = TakeShorterRotations(curve.values!, out isNegated);
                _rotations.Add(offsets[i]);
            }
            for (int number = 0; number < counts[i]; number++)
                Fill(curve, counts[i], number, offsets[i] + number, clip, isRotation, isNegated ? -1 : 1);
        }
    }

    /// <summary>Creates the pieces for a part of another clip.</summary>
    /// <param name="returnTime">Seconds added at the end, in which all values return linearly to the first ones; 0 for none.</param>
    public ClipPieces(ClipPieces original, float from, float to, float returnTime)
    {
        offsets = original.offsets;
        counts = original.counts;
        width = original.width;
        _rotations = original._rotations;
        var times = new List<float> { 0 };
        foreach (float time in original._times)
            if (time > from && time < to) times.Add(time - from);
        if (to > from) times.Add(to - from);
        if (returnTime > 0) times.Add(to - from + returnTime);
        _times = [.. times];
        _rows = new float[_times.Length * width * 4];

        int end = _times.Length - (returnTime > 0 ? 2 : 1);
        for (int piece = 0; piece < end; piece++)
        {
            // Finds the source piece by the middle of the new piece, because rounding may put the start of the new piece into the previous
            // source piece.
            int source = original.Find(from + (_times[piece] + _times[piece + 1]) / 2);
            float span = source + 1 < original._times.Length ? original._times[source + 1] - original._times[source] : 1;
            float start = (from + _times[piece] - original._times[source]) / span, fraction = (_times[piece + 1] - _times[piece]) / span;
            for (int i = 0; i < width; i++) this[piece, i] = original[source, i].Part(start, fraction);
        }
        Span<float> first = new float[width], last = new float[width];
        int lastPiece = 0;
        original.Evaluate(from, first, ref lastPiece);
        original.Evaluate(to, last, ref lastPiece);
        // On the way back from the last to the first value, rotations must take the shorter arc. For this, the first quaternion is negated
        // if necessary, which doesn't change its rotation.
        foreach (int offset in _rotations)
            if (Quaternion.Dot(ClipTarget.Rotation(first, offset), ClipTarget.Rotation(last, offset)) < 0)
                for (int i = offset; i < offset + 4; i++) first[i] = -first[i];
        for (int i = 0; i < width; i++)
        {
            this[end, i] = returnTime > 0 ? new Cubic(last[i], first[i] - last[i], 0, 0) : new Cubic(last[i], 0, 0, 0);
            if (returnTime > 0) this[end + 1, i] = new Cubic(first[i], 0, 0, 0);
        }
    }

    /// <summary>Calculates the values that all curves have at the given time.</summary>
    /// <param name="time">In seconds. Before the first key and after the last one, the values stay constant.</param>
    /// <param name="piece">Index of the piece that was used last. It is tried first, because it is usually still the right one.</param>
    public void Evaluate(float time, Span<float> values, ref int piece)
    {
        float[] times = _times;
        int next = piece + 1;
        if (!(time >= times[piece] && (next == times.Length || time < times[next]))) next = (piece = Find(time)) + 1;
        Vector128<float> t = Vector128.Create(next < times.Length ? MathF.Max(time - times[piece], 0) / (times[next] - times[piece]) : 0);
        int width = this.width;
        ref float row = ref _rows[piece * width * 4], value = ref values[..width][0];
        for (nuint i = 0; i < (nuint)width; i += 4)
        {
            Vector128<float> a = Vector128.LoadUnsafe(ref row, i), b = Vector128.LoadUnsafe(ref row, i + (nuint)width);
            Vector128<float> c = Vector128.LoadUnsafe(ref row, i + (nuint)width * 2);
            Vector128<float> d = Vector128.LoadUnsafe(ref row, i + (nuint)width * 3);
            (((d * t + c) * t + b) * t + a).StoreUnsafe(ref value, i);
        }
    }

    int Find(float time)
    {
        int low = 0, high = _times.Length; // the piece is in [low, high)
        while (high - low > 1)
        {
            int middle = (low + high) >> 1;
            if (_times[middle] <= time) low = middle;
            else high = middle;
        }
        return low;
    }

    Cubic this[int piece, int number]
    {
        get
        {
            int index = piece * width * 4 + number;
            return new Cubic(_rows[index], _rows[index + width], _rows[index + width * 2], _rows[index + width * 3]);
        }
        set
        {
            int index = piece * width * 4 + number;
            (_rows[index], _rows[index + width], _rows[index + width * 2], _rows[index + width * 3]) = value;
        }
    }

    static int CountNumbers(AnimationClip clip, in FieldCurve curve)
    {
        float[] times = curve.times ?? [], values = curve.values ?? [];
        bool isValid = times.Length > 0 && values.Length > 0 && values.Length % times.Length == 0 && times[0] >= 0;
        for (int i = 1; i < times.Length; i++) isValid &= times[i] > times[i - 1];
        if (isValid) return values.Length / times.Length;
        clip.Warn($"the curve of {curve.path}:{curve.field} needs ascending times from 0 on and equally many values for each, "
            + $"but has {times.Length} times and {values.Length} values");
        return 0;
    }

    /// <summary>
    /// Negates quaternions where necessary, so that each rotation takes the shorter arc to the next key. A quaternion and its negative are
    /// the same rotation.
    /// </summary>
    /// <param name="isNegated">Whether the last key now has the opposite sign of the first.</param>
    static float[] TakeShorterRotations(float[] values, out bool isNegated)
    {
        values = [.. values];
        Span<Quaternion> keys = MemoryMarshal.Cast<float, Quaternion>(values.AsSpan());
        for (int i = 1; i < keys.Length; i++)
            if (Quaternion.Dot(keys[i - 1], keys[i]) < 0) keys[i] = new Quaternion(-keys[i].x, -keys[i].y, -keys[i].z, -keys[i].w);
        isNegated = Quaternion.Dot(keys[0], keys[^1]) < 0;
        return values;
    }

    /// <param name="roundFactor">
    /// In a loop, the first key follows the last one. This factor makes their signs match: -1 if they are quaternions with opposite signs,
    /// otherwise 1.
    /// </param>
    void Fill(in FieldCurve curve, int count, int number, int offset, AnimationClip clip, bool isRotation, float roundFactor)
    {
        float[] times = curve.times!, values = curve.values!;
        int last = times.Length - 1;
        float gap = values[number] * roundFactor - values[last * count + number];
        if (curve.field == ClipBinding.EULER_ANGLES) gap = MathF.IEEERemainder(gap, 360);
        float pause = clip.length - times[last] + times[0]; // from the last key to the first key of the next loop
        bool isClosed = clip.loops && MathF.Abs(gap) < 1e-4f && pause < 1e-4f;
        for (int piece = 0, key = -1; piece < _times.Length; piece++)
        {
            while (key < last && times[key + 1] <= _times[piece]) key++;
            if (key < 0 || key == last || curve.shape == CurveShape.Step)
            {
                this[piece, offset] = new Cubic(values[Math.Max(key, 0) * count + number], 0, 0, 0);
                continue;
            }
            float span = times[key + 1] - times[key];
            float from = values[key * count + number], change = values[(key + 1) * count + number] - from;
            bool isSmooth = curve.shape == CurveShape.Smooth;
            // `start` and `end` are the curve's slopes at the two keys, multiplied by the time between the keys.
            float start = isSmooth ? Slope(key) * span : ChangeBetween(key, key + 1);
            float end = isSmooth ? Slope(key + 1) * span : -ChangeBetween(key + 1, key);
            var cubic = new Cubic(from, start, 3 * change - 2 * start - end, start + end - 2 * change);
            this[piece, offset] = cubic.Part((_times[piece] - times[key]) / span, (_times[piece + 1] - _times[piece]) / span);
        }

        // Returns the slope of the curve at a key: normally that of a straight line from the previous key to the next one. At the first
        // and last key, the slope is 0 unless the clip loops seamlessly.
        float Slope(int key)
        {
            if (!isClosed && (key == 0 || key == last)) return 0;
            // The curve arrives at the key `end` and continues from the key `start`. They only differ where a loop restarts.
            int end = key == 0 ? last : key, start = key == last ? 0 : key;
            if (IsConstant(end - 1) || IsConstant(start)) return 0;
            float change = ChangeBetween(start, start + 1) * (key == last ? roundFactor : 1)
                - ChangeBetween(end, end - 1) * (key == 0 ? roundFactor : 1);
            return change / (times[start + 1] - times[start] + times[end] - times[end - 1]);
        }

        // Whether the value stays the same up to the next key. If so, the slope is 0: otherwise the curve would overshoot and return.
        bool IsConstant(int key) => values.AsSpan(key * count, count).SequenceEqual(values.AsSpan((key + 1) * count, count));

        // Returns the slope at a key towards the other one, multiplied by the time between them. This is the difference of their values,
        // except for quaternions: they follow the arc between the keys, because a wheel would otherwise rotate unevenly.
        float ChangeBetween(int key, int other)
        {
            float from = values[key * count + number], to = values[other * count + number];
            if (!isRotation) return to - from;
            float cosine = MathF.Min(Quaternion.Dot(Rotation(key), Rotation(other)), 1), angle = MathF.Acos(cosine);
            return (to - from * cosine) * (angle > 0 ? angle / MathF.Sin(angle) : 1);
        }

        Quaternion Rotation(int key) => ClipTarget.Rotation(values, key * count);
    }

    readonly record struct Cubic(float a, float b, float c, float d)
    {
        /// <summary>Returns a part of the curve as a curve of its own, in which t runs from 0 to 1 again.</summary>
        public Cubic Part(float start, float fraction) => new(
            a + start * (b + start * (c + start * d)),
            fraction * (b + start * (2 * c + start * 3 * d)),
            fraction * fraction * (c + start * 3 * d),
            fraction * fraction * fraction * d);
    }
}

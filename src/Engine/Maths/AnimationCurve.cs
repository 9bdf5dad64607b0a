namespace Engine;

/// <summary>
/// A key of a curve, with the slopes before and after it. If a slope between two keys is infinite, the value jumps at the second key.
/// </summary>
public struct Keyframe
{
    public float time, value, inTangent, outTangent;

    public Keyframe(float time, float value) : this(time, value, 0, 0) { }

    public Keyframe(float time, float value, float inTangent, float outTangent)
    {
        this.time = time;
        this.value = value;
        this.inTangent = inTangent;
        this.outTangent = outTangent;
    }
}

/// <summary>How a curve continues before its first and after its last key.</summary>
public enum CurveWrap { Clamp, Loop, PingPong }

/// <summary>A function of time that interpolates between keys.</summary>
public sealed class AnimationCurve
{
    Keyframe[] _keys;

    public CurveWrap beforeStart, afterEnd;

    public AnimationCurve(params Keyframe[] keys) => _keys = Sorted(keys);

    public static AnimationCurve Constant(float timeStart, float timeEnd, float value) => Linear(timeStart, value, timeEnd, value);

    public static AnimationCurve Linear(float timeStart, float valueStart, float timeEnd, float valueEnd)
    {
        float slope = timeStart == timeEnd ? 0 : (valueEnd - valueStart) / (timeEnd - timeStart);
        return new AnimationCurve(new Keyframe(timeStart, valueStart, slope, slope), new Keyframe(timeEnd, valueEnd, slope, slope));
    }

    public static AnimationCurve EaseInOut(float timeStart, float valueStart, float timeEnd, float valueEnd) =>
        new(new Keyframe(timeStart, valueStart), new Keyframe(timeEnd, valueEnd));

    public int length => _keys.Length;
    public Keyframe this[int index] => _keys[index];

    /// <summary>Returns a copy. Assigned keys are sorted by time.</summary>
    public Keyframe[] keys { get => (Keyframe[])_keys.Clone(); set => _keys = Sorted(value); }

    static Keyframe[] Sorted(Keyframe[] keys)
    {
        var ordered = (Keyframe[])keys.Clone();
        for (int i = 1; i < ordered.Length; i++) // stable, and fast because keys are mostly sorted already
        {
            Keyframe key = ordered[i];
            int to = i;
            for (; to > 0 && ordered[to - 1].time > key.time; to--) ordered[to] = ordered[to - 1];
            ordered[to] = key;
        }
        return ordered;
    }

    /// <summary>Returns 0 if the curve has no keys.</summary>
    public float Evaluate(float time)
    {
        Keyframe[] keys = _keys;
        if (keys.Length == 0) return 0;
        time = Wrap(time, keys[0].time, keys[^1].time);
        if (!(time > keys[0].time)) return keys[0].value;
        if (time >= keys[^1].time) return keys[^1].value;

        int low = 0, high = keys.Length - 1; // keys[low].time <= time < keys[high].time
        while (high - low > 1)
        {
            int middle = (low + high) >> 1;
            if (keys[middle].time <= time) low = middle;
            else high = middle;
        }
        return Interpolate(keys[low], keys[high], time);
    }

    float Wrap(float time, float start, float end)
    {
        CurveWrap mode = time < start ? beforeStart : time > end ? afterEnd : CurveWrap.Clamp;
        return mode switch
        {
            CurveWrap.Loop => start + Maths.Repeat(time - start, end - start),
            CurveWrap.PingPong => start + Maths.PingPong(time - start, end - start),
            _ => time,
        };
    }

    static float Interpolate(in Keyframe from, in Keyframe to, float time)
    {
        if (float.IsInfinity(from.outTangent) || float.IsInfinity(to.inTangent)) return from.value;
        float span = to.time - from.time, t = (time - from.time) / span, t2 = t * t, t3 = t2 * t;
        return (2 * t3 - 3 * t2 + 1) * from.value + (t3 - 2 * t2 + t) * span * from.outTangent
            + (3 * t2 - 2 * t3) * to.value + (t3 - t2) * span * to.inTangent;
    }
}

using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>How a curve goes on from a point: smoothly, with gentle ends; straight; or all at once when the next one is reached.</summary>
public enum CurveShape { Smooth, Linear, Step }

/// <summary>
/// What a clip does with one field. The path leads from the animated object down to the one that has it, through names.
/// A field is any stored one that consists of numbers, "localEulerAngles" of a transform, "active" of a SceneObject,
/// or "material._Name" of a renderer.
/// </summary>
[Stored]
public partial struct FieldCurve
{
    public string? path, type, field;
    /// <summary>In seconds, one after the other.</summary>
    public float[]? times;
    /// <summary>All numbers of the field for the first time, then those for the next.</summary>
    public float[]? values;
    public CurveShape shape;
}

/// <summary>Calls a method of the animated object's components when a clip gets there.</summary>
[Stored]
public partial struct ClipEvent
{
    public float time;
    public string? method, text;
}

/// <summary>Values that change over time. What it says when it is first played holds for good.</summary>
[Stored]
public sealed partial class AnimationClip : Object, IStoredHooks
{
    public FieldCurve[] curves = [];
    public ClipEvent[] events = [];
    /// <summary>Begins anew at its end.</summary>
    public bool loops;
    /// <summary>Frames a second, for those who cut it by frames.</summary>
    public float frameRate = 30;
    [Stored] float _length;

    /// <summary>Before all that a clip calls.</summary>
    internal const double BEGINNING = double.NegativeInfinity;

    ClipPieces? _pieces;
    HashSet<string>? _reported;

    /// <summary>In seconds. Without a length of its own it ends with its last point or event.</summary>
    public float length
    {
        get => _length > 0 ? _length : _length = FindEnd();
        set => _length = value;
    }

    internal ClipPieces pieces => _pieces ??= new ClipPieces(this);

    void IStoredHooks.Prepare() => _ = pieces;

    /// <summary>Where a clip is that has run for so long.</summary>
    internal float Wrap(double time)
    {
        if (!loops) return (float)Math.Clamp(time, 0, length);
        return length > 0 ? (float)(time - Math.Floor(time / length) * length) : 0;
    }

    /// <summary>Calls what lies after one time and up to another in the order in which the clip gets there, of one round at most.</summary>
    /// <param name="from"><see cref="BEGINNING"/> for what starts to play; later than the other time for what runs backwards.</param>
    /// <param name="isReversed">The times count from the clip's end.</param>
    /// <param name="player">Hears only what has a text: a "Stop" is for the smoke beside it, and the clip goes on.</param>
    internal void CallEvents(SceneObject target, double from, double to, bool isReversed = false, Animation? player = null)
    {
        if (events.Length == 0) return;
        if (to < from) (from, to, isReversed) = (length - from, length - to, !isReversed);
        bool isRing = loops && length > 0;
        double first = from == BEGINNING ? 0 : from;
        if (isRing) from = Math.Max(from, to - length);
        for (double round = isRing ? Math.Floor(Math.Max(first, from) / length) * length : 0; round <= to; round += length)
        {
            for (int i = 0; i < events.Length; i++)
            {
                ClipEvent call = events[isReversed ? events.Length - 1 - i : i];
                double time = round + (isReversed ? length - call.time : call.time);
                if (time > from && time <= to) Call(target, call, player);
            }
            if (!isRing) return;
        }
    }

    void Call(SceneObject target, in ClipEvent call, Animation? player)
    {
        string method = call.method ?? "", text = call.text ?? "";
        try
        {
            // Without a text those come first who want none.
            bool isHeard = text.Length == 0
                ? target.Notify(method, default, player) || target.Notify(method, text, player)
                : target.Notify(method, text) || target.Notify(method);
            if (!isHeard) Warn($"nobody on {target.name} hears of \"{method}\"");
        }
        catch (Exception exception)
        {
            target.Report(exception);
        }
    }

    /// <summary>The part between two frames as a clip of its own.</summary>
    /// <param name="addLoopFrame">One more frame leads back to the first.</param>
    internal AnimationClip Cut(int firstFrame, int lastFrame, bool addLoopFrame)
    {
        if (lastFrame < firstFrame || firstFrame < 0) throw new ArgumentException($"{name} has no frames from {firstFrame} to {lastFrame}");
        float from = MathF.Min(firstFrame / frameRate, length), to = MathF.Min(lastFrame / frameRate, length);
        float loop = addLoopFrame ? 1 / frameRate : 0;
        var part = new AnimationClip { name = name, curves = curves, loops = loops, frameRate = frameRate, _length = to - from + loop };
        part.events = Array.ConvertAll(Array.FindAll(events, e => e.time >= from && e.time <= to), e => e with { time = e.time - from });
        part._pieces = new ClipPieces(pieces, from, to, loop);
        return part;
    }

    /// <summary>Once for each fault, however many objects the clip plays on.</summary>
    internal void Warn(string fault)
    {
        if ((_reported ??= []).Add(fault)) Log.Warning("Animation", $"{name}: {fault}");
    }

    float FindEnd()
    {
        float end = 0;
        foreach (FieldCurve curve in curves)
            if (curve.times is { Length: > 0 } times) end = MathF.Max(end, times[^1]);
        foreach (ClipEvent call in events) end = MathF.Max(end, call.time);
        return end;
    }
}

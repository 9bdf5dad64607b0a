using System;
using System.Collections.Generic;
using System.Globalization;

namespace Engine;

/// <summary>How a curve gets from one key to the next: smoothly, evenly, or in one step when the next key is reached.</summary>
public enum CurveShape { Smooth, Linear, Step }

/// <summary>
/// Animates one field that consists of numbers. It can be a stored field, "localEulerAngles" of a transform, "active" of a SceneObject, or
/// "material._Name" of a renderer.
/// </summary>
[Stored]
public partial struct FieldCurve
{
    /// <summary>Path below the animated object, such as "body/head"; full name of the type that has the field; name of the field.</summary>
    public string? path, type, field;
    /// <summary>Times of the keys in seconds, in ascending order.</summary>
    public float[]? times;
    /// <summary>All numbers of the field at the first key, then those at the next one, and so on.</summary>
    public float[]? values;
    public CurveShape shape;
}

/// <summary>
/// Calls a method of the animated object's components when the clip reaches a time. The method can take the text as a string or an integer.
/// </summary>
[Stored]
public partial struct ClipEvent
{
    public float time;
    public string? method, text;
}

/// <summary>Animates fields over time. The curves mustn't be changed once the clip has been loaded or used.</summary>
[Stored]
public sealed partial class AnimationClip : Object, IStoredHooks
{
    public FieldCurve[] curves = [];
    /// <summary>In ascending order of their times.</summary>
    public ClipEvent[] events = [];
    /// <summary>Whether the clip starts again at its end.</summary>
    public bool loops;
    /// <summary>Frames per second. Only needed to cut out the part between two frame numbers; doesn't affect playback.</summary>
    public float frameRate = 30;
    [Stored] float _length;

    /// <summary>Stands for a time before the start of the clip, so that events at 0 are still called.</summary>
    internal const double BEGINNING = double.NegativeInfinity;

    ClipPieces? _pieces;
    HashSet<string>? _reported;

    /// <summary>In seconds. If it isn't set, the clip ends with its last key or event.</summary>
    public float length
    {
        get => _length > 0 ? _length : _length = FindEnd();
        set => _length = value;
    }

    internal ClipPieces pieces => _pieces ??= new ClipPieces(this);

    void IStoredHooks.Prepare() => _ = pieces;

    /// <summary>Converts the time since the clip started to a time within the clip.</summary>
    internal float Wrap(double time)
    {
        if (!loops) return (float)Math.Clamp(time, 0, length);
        return length > 0 ? (float)(time - Math.Floor(time / length) * length) : 0;
    }

    /// <summary>
    /// Calls the events that the clip has passed since the last call. Each event is called only once, even if the clip has looped several
    /// times.
    /// </summary>
    /// <param name="from">Time up to which events have already been called; <see cref="BEGINNING"/> if the clip has just started.</param>
    /// <param name="to">The current time; can be less than <paramref name="from"/>.</param>
    /// <param name="isReversed">Whether both times count from the clip's end, as in animator states with a negative speed.</param>
    /// <param name="player">
    /// The component that plays the clip. Events without a text don't call its methods, because a "Stop", for example, is meant for
    /// particles on the same object, not for the clip.
    /// </param>
    internal void CallEvents(SceneObject target, double from, double to, bool isReversed = false, Animation? player = null)
    {
        if (events.Length == 0) return;
        if (to < from)
        {
            from = length - from;
            to = length - to;
            isReversed = !isReversed;
        }
        bool isLooping = loops && length > 0;
        double first = from == BEGINNING ? 0 : from;
        if (isLooping) from = Math.Max(from, to - length);
        for (double round = isLooping ? Math.Floor(Math.Max(first, from) / length) * length : 0; round <= to; round += length)
        {
            for (int i = 0; i < events.Length; i++)
            {
                ClipEvent clipEvent = events[isReversed ? events.Length - 1 - i : i];
                double time = round + (isReversed ? length - clipEvent.time : clipEvent.time);
                if (time > from && time <= to) Call(target, clipEvent, player);
            }
            if (!isLooping) return;
        }
    }

    void Call(SceneObject target, in ClipEvent clipEvent, Animation? player)
    {
        string method = clipEvent.method ?? "", text = clipEvent.text ?? "";
        try
        {
            // If the event has no text, methods without a parameter are tried first, otherwise methods that take a text.
            bool isHandled = text.Length == 0
                ? target.Notify(method, default, player) || target.Notify(method, text, player)
                : target.Notify(method, text)
                    || int.TryParse(text, CultureInfo.InvariantCulture, out int number) && target.Notify(method, number)
                    || target.Notify(method);
            if (!isHandled) Warn($"an event calls \"{method}\", but no component of {target.name} has such a method");
        }
        catch (Exception exception)
        {
            target.Report(exception);
        }
    }

    /// <summary>Creates a new clip from the part of this clip between two frames.</summary>
    /// <param name="addLoopFrame">Adds one more frame, in which the clip returns to the first one.</param>
    internal AnimationClip Cut(int firstFrame, int lastFrame, bool addLoopFrame)
    {
        if (lastFrame < firstFrame || firstFrame < 0) throw new ArgumentException($"{name} has no frames from {firstFrame} to {lastFrame}");
        float from = MathF.Min(firstFrame / frameRate, length), to = MathF.Min(lastFrame / frameRate, length);
        float frame = 1 / frameRate, loop = addLoopFrame ? frame : 0;
        var part = new AnimationClip
        {
            name = name, curves = curves, loops = loops, frameRate = frameRate,
            _length = MathF.Max(to - from + loop, frame), // for a single frame; 0 would mean that no length is set
        };
        part.events = Array.ConvertAll(Array.FindAll(events, e => e.time >= from && e.time <= to), e => e with { time = e.time - from });
        part._pieces = new ClipPieces(pieces, from, to, loop);
        return part;
    }

    /// <summary>Logs each fault only once, however many objects the clip plays on.</summary>
    internal void Warn(string fault)
    {
        if ((_reported ??= []).Add(fault)) Log.Warning("Animation", $"{name}: {fault}");
    }

    float FindEnd()
    {
        float end = 0;
        foreach (FieldCurve curve in curves)
            if (curve.times is { Length: > 0 } times) end = MathF.Max(end, times[^1]);
        foreach (ClipEvent clipEvent in events) end = MathF.Max(end, clipEvent.time);
        return end;
    }
}

using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Engine.Playables;
using Engine.Timeline;
using Norq.Utils;

namespace Norq;

/// <summary>Raises the events of its clips when a timeline passes their start.</summary>
[Stored]
public sealed partial class EventTrack : TimelineTrack
{
    /// <summary>A clip with this label raises <see cref="OnFire"/> with the "value" of its data, which is JSON.</summary>
    public const string STRING_EVENT = "StringEvent";

    /// <summary>
    /// Called for each event, with the bound transform, the event's label and its data. The last argument is the clip's duration in
    /// seconds, or, for an <see cref="EventListTrackClip"/>, the time since its start.
    /// </summary>
    Action<Transform?, string?, string?, double>? _monitor;

    /// <summary>Raised by the tracks of all directors.</summary>
    public static event Action<PlayableDirector, string>? OnFire;

    /// <summary>Returns the unit that timelines refer to by the given id. Set by scripts.</summary>
    public static Func<int, Entity>? GetEntityCreatedByEventTrack { get; set; }

    /// <summary>Sets the receiver of this track's events. Directors use it when they next build their graph.</summary>
    public void SetMonitor(Action<Transform?, string?, string?, double>? monitor) => _monitor = monitor;

    protected override ClipBehaviour CreateMixer(PlayableGraph graph) => new EventTrackMixerBehaviour(_monitor);

    protected override void OnDestroy() => _monitor = null;

    internal static void Fire(PlayableDirector director, string value) => OnFire?.Invoke(director, value);
}

[Stored]
public abstract partial class BaseEventTrackClip : PlayableAsset
{
    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) => new EventTrackBehaviour(this);
}

[Stored]
public sealed partial class EventTrackClip : BaseEventTrackClip
{
    public string? label, data;
}

/// <summary>
/// A clip with several events. They are only passed to the callback that <see cref="EventTrack.SetMonitor"/> has set, and don't raise
/// <see cref="EventTrack.OnFire"/>.
/// </summary>
[Stored]
public sealed partial class EventListTrackClip : BaseEventTrackClip
{
    public string[]? labelArray, dataArray;
}

public sealed class EventTrackBehaviour(BaseEventTrackClip clip) : CrossingBehaviour
{
    public BaseEventTrackClip Clip => clip;
}

public sealed class EventTrackMixerBehaviour(Action<Transform?, string?, string?, double>? monitor) : ClipBehaviour
{
    protected override void Process(in Playable playable, Engine.Object? bound)
    {
        for (int i = 0; i < playable.inputCount; i++)
        {
            Playable input = playable.GetInput(i);
            if (input.behaviour is not EventTrackBehaviour behaviour || !behaviour.Crosses(playable, input.start)) continue;
            if (behaviour.Clip is EventListTrackClip list) Notify(list, bound as Transform, playable.time - input.start);
            else if (behaviour.Clip is EventTrackClip single) Notify(single, bound as Transform, input.duration, playable.graph.director!);
        }
    }

    void Notify(EventListTrackClip clip, Transform? bound, double time)
    {
        string[] labels = clip.labelArray ?? [], data = clip.dataArray ?? [];
        for (int i = 0; i < Math.Min(labels.Length, data.Length); i++) monitor?.Invoke(bound, labels[i], data[i], time);
    }

    void Notify(EventTrackClip clip, Transform? bound, double duration, PlayableDirector director)
    {
        monitor?.Invoke(bound, clip.label, clip.data, duration);
        if (clip.label != EventTrack.STRING_EVENT) return;
        Dictionary<string, object?> values = Json.ReadObject(clip.data);
        EventTrack.Fire(director, values.GetValueOrDefault("value") as string ?? "");
    }
}

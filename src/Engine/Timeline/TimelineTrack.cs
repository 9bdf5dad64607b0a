using System;
using System.Collections.Generic;
using Engine.Playables;

namespace Engine.Timeline;

/// <summary>A sequence of clips for one object.</summary>
[Stored]
public abstract partial class TimelineTrack : PlayableAsset, IStoredHooks
{
    [Stored] string _title = "";
    public TimelineClip[] clips = [];

    /// <summary>Bindings in files refer to the track by its title. Setting the title also renames the asset.</summary>
    public string title
    {
        get => _title;
        set => name = _title = value;
    }

    HashSet<string>? _reported;

    /// <summary>Type of the object to which the track must be bound; null if it needs none.</summary>
    protected internal virtual Type? target => null;

    public override double duration
    {
        get
        {
            double end = 0;
            foreach (TimelineClip clip in clips) end = Math.Max(end, clip.end);
            return end;
        }
    }

    /// <summary>
    /// Creates a behaviour that is called after all clips of the track and can access them as inputs. Null if the track needs none.
    /// </summary>
    protected internal virtual ClipBehaviour? CreateMixer(PlayableGraph graph) => null;

    /// <summary>
    /// Resets values that the clips have changed on the bound object, by copying them from the corresponding object in the template.
    /// </summary>
    protected internal virtual void PutBack(Object bound, Object template) { }

    /// <summary>
    /// Warns if the track lacks the object that it needs, or is bound to one of the wrong type.
    /// Doesn't warn if the track was bound to null on purpose.
    /// </summary>
    internal void CheckBinding(PlayableDirector director, Object? bound)
    {
        if (target is not { } type || type.IsInstanceOfType(bound) || bound is null && director.HasBinding(this)) return;
        string found = bound is null ? "but nothing is bound to it" : $"not a {bound.GetType().Name}";
        Warn(director, $"the track \"{title}\" needs a {type.Name}, {found}");
    }

    /// <summary>Logs a warning, unless the track has already logged the same one.</summary>
    internal void Warn(PlayableDirector director, string fault)
    {
        if ((_reported ??= []).Add(fault)) Log.Warning("Timeline", $"{director.name}: {fault}");
    }

    void IStoredHooks.AfterLoad()
    {
        if (_title.Length > 0) name = _title;
    }
}

/// <summary>An asset that plays on a track at a certain time.</summary>
[Stored]
public sealed partial class TimelineClip
{
    /// <summary>Start time and duration in seconds. With a duration of 0, the clip lasts as long as its asset.</summary>
    public double start, duration;
    public PlayableAsset? asset;

    public double end => start + (duration > 0 || asset == null ? duration : asset!.duration);
}

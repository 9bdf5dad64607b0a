using System;
using System.Collections.Generic;
using Engine.Timeline;

namespace Engine.Playables;

// This part stores the objects to which the tracks are bound, and those to which clips refer by name.
public sealed partial class PlayableDirector
{
    [Stored] List<TrackBinding> _bindings = [];
    [Stored] List<ExposedValue> _references = [];

    public void RebindPlayableGraphOutputs() => _graph?.Rebind();

    /// <param name="key">A track.</param>
    public Object? GetGenericBinding(Object? key)
    {
        int index = FindBinding(key);
        return index >= 0 && _bindings[index].bound is { isDestroyed: false } bound ? bound : null;
    }

    /// <summary>Whether the track has a binding, even if it is bound to null.</summary>
    internal bool HasBinding(TimelineTrack track) => FindBinding(track) >= 0;

    public void SetGenericBinding(Object? key, Object? value)
    {
        if (key == null) throw new ArgumentNullException(nameof(key));
        ClearGenericBinding(key);
        _bindings.Add(new TrackBinding { key = key, bound = value });
        _graph?.Rebind();
    }

    public void ClearGenericBinding(Object? key)
    {
        if (FindBinding(key) is >= 0 and int index) _bindings.RemoveAt(index);
        _graph?.Rebind();
    }

    public Object? GetReferenceValue(PropertyName id) =>
        _references.Find(value => value.Is(id)).value is { isDestroyed: false } found ? found : null;

    public void SetReferenceValue(PropertyName id, Object? value)
    {
        ClearReferenceValue(id);
        _references.Add(new ExposedValue { id = id.id, value = value });
    }

    public void ClearReferenceValue(PropertyName id) => _references.RemoveAll(value => value.Is(id));

    /// <summary>
    /// Resets values that the tracks have changed, by copying them from the template.
    /// Objects outside this copy of the template aren't reset.
    /// </summary>
    void IReusable.Reset(Component? template, Transform copy)
    {
        if (playableAsset is not TimelineAsset timeline || template is not PlayableDirector templateDirector) return;
        foreach (TimelineTrack track in timeline.tracks)
            if (track != null && GetGenericBinding(track) is { } bound && templateDirector.GetGenericBinding(track) is { } templateBound
                && AnimationTrack.RootOf(bound)?.IsChildOf(copy) == true)
                track.PutBack(bound, templateBound);
    }

    int FindBinding(Object? key) =>
        _bindings.FindIndex(binding => binding.key == null
            ? key is TimelineTrack track && track.title == binding.track
            : ReferenceEquals(binding.key, key));

    /// <summary>Binds an object to a track. Scripts identify the track by <see cref="key"/>, files by its title.</summary>
    [Stored]
    internal partial struct TrackBinding
    {
        public string? track;
        public Object? key, bound;
    }

    [Stored]
    internal partial struct ExposedValue
    {
        /// <summary>Null if a script has set the value, because scripts only pass the name's hash.</summary>
        public string? name;
        public int id;
        public Object? value;

        public readonly bool Is(PropertyName other) => (string.IsNullOrEmpty(name) ? id : NameHash.Of(name)) == other.id;
    }
}

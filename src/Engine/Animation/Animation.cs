using System;
using System.Collections;
using System.Collections.Generic;

namespace Engine;

/// <summary>Which other clips stop when a clip starts to play.</summary>
public enum PlayMode { StopSameLayer = 0, StopAll = 4 }

/// <summary>
/// Plays clips by name on its object and all objects below it. Enumerating the component returns the playback states of its clips.
/// </summary>
[Stored]
public sealed partial class Animation : Behaviour, IEnumerable, IReusable
{
    static readonly RunList<Animation> s_running = new();

    [Stored] AnimationClip? _clip;
    [Stored] List<NamedClip> _clips = [];
    /// <summary>Whether the default clip starts each time the component becomes active and enabled.</summary>
    public bool playOnAwake = true;

    /// <summary>
    /// The playback states of the clips, from the lowest layer to the highest; null until first used.
    /// Every change creates another array, so that loops over the old one can continue.
    /// </summary>
    AnimationState[]? _states;

    /// <summary>The default clip.</summary>
    public AnimationClip? clip
    {
        get => _clip == null ? null : _clip;
        set
        {
            _clip = value;
            if (value != null && FindDefault() is null) AddClip(value, value.name);
        }
    }

    public bool isPlaying
    {
        get
        {
            foreach (AnimationState state in States)
                if (state.isPlaying) return true;
            return false;
        }
    }

    public IEnumerator GetEnumerator() => States.GetEnumerator();

    /// <summary>Plays the default clip.</summary>
    public bool Play(PlayMode mode = PlayMode.StopSameLayer) => Play(FindDefault(), mode);

    /// <summary>
    /// Plays a clip from its current time. Returns false if there is no such clip, or if the component is disabled or inactive.
    /// </summary>
    public bool Play(string animation, PlayMode mode = PlayMode.StopSameLayer)
    {
        AnimationState? chosen = Find(animation);
        if (chosen is null) Log.Warning("Animation", $"{name} has no clip \"{animation}\"");
        return Play(chosen, mode);
    }

    bool Play(AnimationState? chosen, PlayMode mode)
    {
        CheckAlive();
        if (chosen is null || !isActiveAndEnabled) return false;
        foreach (AnimationState state in States)
            if (state != chosen && (mode == PlayMode.StopAll || state.layer == chosen.layer)) state.Stop();
        chosen.Play();
        return true;
    }

    public void Stop()
    {
        foreach (AnimationState state in States) state.Stop();
    }

    public void Stop(string name) => Find(name)?.Stop();

    public void Rewind()
    {
        foreach (AnimationState state in States) state.time = 0;
    }

    public void Rewind(string name)
    {
        if (Find(name) is { } state) state.time = 0;
    }

    /// <summary>Applies all playing clips at their current time immediately.</summary>
    public void Sample()
    {
        foreach (AnimationState state in States)
            if (state.isPlaying) state.Sample();
    }

    /// <summary>
    /// Undoes the changes that clips have made to the object: copies the animated values from its template. Only considers clips that the
    /// template has, too.
    /// </summary>
    void IReusable.Reset(Component? template, Transform copy)
    {
        if (template is not Animation templateAnimation) return;
        foreach (AnimationState state in States)
            foreach (AnimationState other in templateAnimation.States)
                if (ReferenceEquals(state.clip, other.clip)) state.ResetTo(other);
    }

    /// <summary>Adds a clip under a name. If another clip has this name already, it is replaced.</summary>
    public void AddClip(AnimationClip? clip, string newName) => Add(clip, newName, clip);

    /// <summary>Adds the part of a clip between two frames as a new clip.</summary>
    public void AddClip(AnimationClip? clip, string newName, int firstFrame, int lastFrame, bool addLoopFrame = false) =>
        Add(clip?.Cut(firstFrame, lastFrame, addLoopFrame), newName, clip);

    public void RemoveClip(AnimationClip? clip) => Remove(state => state.source == clip);
    public void RemoveClip(string clipName) => Remove(state => state.name == clipName);

    void Add(AnimationClip? clip, string newName, AnimationClip? source)
    {
        CheckAlive();
        if (clip == null) throw new ArgumentNullException(nameof(clip));
        ArgumentNullException.ThrowIfNull(newName);
        RemoveClip(newName);
        _clips.Add(new NamedClip { name = newName, clip = clip });
        _states = [.. States, new AnimationState(this, newName, clip!, source!)];
        OrderStates();
    }

    void Remove(Predicate<AnimationState> matches)
    {
        foreach (AnimationState state in States)
            if (matches(state)) state.Stop();
        _states = Array.FindAll(States, state => !matches(state));
        _clips = [.. Array.ConvertAll(_states, state => new NamedClip { name = state.name, clip = state.clip })];
    }

    AnimationState? FindDefault() => clip is null ? null : Array.Find(States, state => state.source == _clip);

    AnimationState? Find(string name)
    {
        foreach (AnimationState state in States)
            if (state.name == name) return state;
        return null;
    }

    AnimationState[] States
    {
        get
        {
            if (_states is not null) return _states;
            var states = new List<AnimationState>();
            if (_clip != null && !_clips.Exists(named => named.clip == _clip)) _clips.Insert(0, new NamedClip { clip = _clip });
            foreach (NamedClip named in _clips)
            {
                if (named.clip == null) continue;
                string title = string.IsNullOrEmpty(named.name) ? named.clip.name : named.name;
                states.Add(new AnimationState(this, title, named.clip, named.clip));
            }
            return _states = [.. states];
        }
    }

    internal void OrderStates()
    {
        AnimationState[] states = [.. States];
        for (int i = 1; i < states.Length; i++)
            for (int index = i; index > 0 && states[index - 1].layer > states[index].layer; index--)
                (states[index], states[index - 1]) = (states[index - 1], states[index]);
        _states = states;
    }

    protected override void OnEnable()
    {
        s_running.Add(this);
        if (playOnAwake && clip is not null) Play();
    }

    protected override void OnDisable()
    {
        s_running.Remove(this);
        Stop();
    }

    internal static void AdvanceAll() => s_running.Run(static animation => animation.Advance(Time.deltaTime));
    /// <summary>Starts the Animation components that were enabled since the last update. Returns false if there are none.</summary>
    internal static bool BeginNew() => s_running.RunNew(static animation => animation.Advance(0));
    internal static void ResetAll() => s_running.Clear();

    void Advance(float seconds)
    {
        foreach (AnimationState state in States)
            if (state.isPlaying) state.Advance(seconds);
    }

    [Stored]
    internal partial struct NamedClip
    {
        /// <summary>Name by which the clip is played; null or empty to use the clip's own name.</summary>
        public string? name;
        public AnimationClip? clip;
    }
}

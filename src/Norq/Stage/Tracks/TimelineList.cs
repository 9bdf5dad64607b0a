using System.Collections.Generic;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>
/// Timelines for the director on the same object, found by name or by number from 1. A queued timeline starts when the current one's
/// duration has passed, whatever the playback speed.
/// </summary>
[Stored]
public sealed partial class TimelineList : Engine.Behaviour
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public TimelineAsset? asset;
    }

    readonly record struct QueueItem(TimelineAsset Asset, DirectorWrapMode Mode, float Speed);

    public List<Pair> list = [];
    /// <summary>
    /// Whether timelines can be found by name. This field's misleading name can't be changed, because it is part of the stored data.
    /// </summary>
    public bool rename;

    readonly Queue<QueueItem> _queue = [];
    PlayableDirector? _director;
    /// <summary>
    /// Timer for the queue, in seconds: the next timeline starts when _time has reached _duration. While a timeline is rewound, the timer
    /// runs backwards.
    /// </summary>
    float _duration, _time;
    bool _rewind;

    public PlayableDirector? Director => _director != null ? _director : _director = GetComponent<PlayableDirector>();

    /// <summary>
    /// Clears the queue and plays a timeline as soon as the object is active. Returns the timeline's duration in seconds; -1 if there is no
    /// such timeline.
    /// </summary>
    /// <param name="wrapMode">A <see cref="DirectorWrapMode"/>.</param>
    public float Use(int index, int wrapMode = 0, float speed = 1) => UseAlone(Find(index), wrapMode, speed);
    public float Use(string name, int wrapMode = 0, float speed = 1) => UseAlone(Find(name), wrapMode, speed);

    public void Enqueue(int index, int wrapMode = 0) => Enqueue(Find(index), wrapMode);
    public void Enqueue(string name, int wrapMode = 0) => Enqueue(Find(name), wrapMode);

    /// <summary>Plays a timeline from its end to its beginning.</summary>
    public float Rewind(int index) => Rewind(Find(index));
    public float Rewind(string name) => Rewind(Find(name));

    /// <summary>Prepares a timeline without playing it.</summary>
    public void SetAsset(int index) => SetAsset(Find(index));
    public void SetAsset(string name) => SetAsset(Find(name));

    public void SetDirectorSpeed(float speed) => Director?.playableGraph.SetSpeed(speed);

    /// <summary>Jumps to a time in seconds, and applies the timeline's values there.</summary>
    public void Evaluate(float time)
    {
        if (Director is not { } director) return;
        director.time = time;
        director.Evaluate();
    }

    public bool Contains(string? name) => Find(name) is not null;
    public float GetDurationTime(int index) => DurationOf(Find(index));
    public float GetDurationTime(string name) => DurationOf(Find(name));

    public string? GetRunningTimelineName() => GetIndex() is > 0 and int index ? list[index - 1].name : null;

    /// <summary>Number of the director's timeline, from 1; 0 if it isn't in the list.</summary>
    public int GetIndex() => Director?.playableAsset is { } asset ? list.FindIndex(pair => ReferenceEquals(pair.asset, asset)) + 1 : 0;

    public bool IsDone() => Director?.state != PlayState.Playing;

    /// <summary>Stops the director and clears the queue. A timeline that plays backwards still continues to its beginning.</summary>
    public void Stop()
    {
        _queue.Clear();
        Finish();
        Director?.Stop();
    }

    protected override void OnUpdate()
    {
        if (_duration <= 0 || Director is not { } director) return;
        if (_rewind && _time < 0)
        {
            _duration = _time = 0;
            _rewind = false;
            director.Pause();
            return;
        }
        float before = _time, step = _rewind ? -Time.deltaTime : Time.deltaTime;
        _time += step;
        float progress = _time / _duration;
        // A slow frame is evaluated in several steps, because a single one could skip short clips.
        int parts = 1 + (int)(Time.deltaTime * 32);
        for (int i = 1; i <= parts && director.timeUpdateMode == DirectorUpdateMode.Manual; i++)
            Evaluate((float)director.duration * (before + step * i / parts) / _duration);
        if (progress < 1 || _queue.Count == 0) return;
        Finish();
        if (_time >= _duration && !_rewind) UseNext(director); // an event at the end may have started another timeline
    }

    /// <summary>Completes a timeline that is nearly over, because scripts that waited for its duration expect it to be over.</summary>
    void Finish()
    {
        if (Director is { } director) Finish(director, 2 * Time.deltaTime); // the director can be a frame behind, plus rounding errors
    }

    /// <summary>
    /// Completes a timeline that is nearly over. Must be called before the timeline is stopped or replaced, because the director would only
    /// apply the last step later in the frame.
    /// </summary>
    /// <param name="rest">Maximum remaining seconds. If more are left, nothing happens.</param>
    internal static void Finish(PlayableDirector director, double rest)
    {
        if (director.state != PlayState.Playing || director.time >= director.duration || director.duration - director.time > rest) return;
        director.time = director.duration;
        director.Evaluate(isJump: false);
    }

    void UseNext(PlayableDirector director)
    {
        while (_queue.TryDequeue(out QueueItem next))
        {
            if (next.Asset == null)
            {
                Log.Warning("TimelineList", $"{name}: a queued timeline no longer exists");
                continue;
            }
            if (director.extrapolationMode == DirectorWrapMode.Loop && next.Mode != DirectorWrapMode.Loop)
                Log.Warning("TimelineList", $"{name} timeline will pause the previous loop mode");
            Use(next.Asset, next.Mode, next.Speed);
            return;
        }
    }

    float UseAlone(TimelineAsset? asset, int wrapMode, float speed)
    {
        _queue.Clear();
        if (asset is null) return -1;
        Finish();
        return Use(asset, (DirectorWrapMode)wrapMode, speed);
    }

    float Use(TimelineAsset asset, DirectorWrapMode mode, float speed)
    {
        float duration = (float)asset.duration;
        if (!sceneObject.activeInHierarchy)
        {
            // Sets the timer to its end, so that OnUpdate starts the queued timeline as soon as the object is active.
            _duration = _time = 1;
            _rewind = false;
            _queue.Enqueue(new QueueItem(asset, mode, speed));
            return duration;
        }
        if (duration <= 0 || Director is not { } director) return 0;
        _time = 0;
        _rewind = false;
        _duration = duration;
        director.timeUpdateMode = DirectorUpdateMode.Game;
        director.playableAsset = asset;
        director.RebuildGraph();
        director.Play(asset, mode);
        Evaluate(0);
        SetDirectorSpeed(speed);
        return duration;
    }

    void Enqueue(TimelineAsset? asset, int wrapMode)
    {
        if (asset is not null) _queue.Enqueue(new QueueItem(asset, (DirectorWrapMode)wrapMode, 1));
    }

    float Rewind(TimelineAsset? asset)
    {
        if (asset is null) return -1;
        WarnIfInactive();
        SetAsset(asset);
        _duration = (float)asset.duration;
        _rewind = true;
        if (Director is { } director) director.timeUpdateMode = DirectorUpdateMode.Manual;
        return _time = _duration;
    }

    void SetAsset(TimelineAsset? asset)
    {
        if (asset is null || Director is not { } director) return;
        director.playableAsset = asset;
        director.RebuildGraph();
    }

    float DurationOf(TimelineAsset? asset)
    {
        WarnIfInactive();
        return asset is null ? -1 : (float)asset.duration;
    }

    void WarnIfInactive()
    {
        if (!sceneObject.activeInHierarchy) Log.Warning("TimelineList", $"TimelineList.Use: {name} is not active in hierarchy.");
    }

    TimelineAsset? Find(int index) => index >= 1 && index <= list.Count ? NullIfDestroyed(list[index - 1].asset) : null;
    TimelineAsset? Find(string? name) => rename && list.Find(pair => pair.name == name) is { } found ? NullIfDestroyed(found.asset) : null;

    static TimelineAsset? NullIfDestroyed(TimelineAsset? asset) => asset == null ? null : asset;
}

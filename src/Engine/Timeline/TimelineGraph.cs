using System;
using System.Linq;
using Engine.Timeline;

namespace Engine.Playables;

/// <summary>
/// The tracks and clips of a timeline, as one director plays them.
/// Adding, moving or removing tracks or clips only takes effect in the director's next graph.
/// Any callback may end the graph, which aborts the current step.
/// </summary>
sealed class TimelineGraph
{
    public readonly PlayableDirector director;
    public readonly double duration;
    public readonly Track[] tracks;
    /// <summary>The clips of all tracks, one track after another. The clips of a track are sorted by start time.</summary>
    public readonly Clip[] clips;

    /// <summary>Indices of the clips that are playing.</summary>
    readonly int[] _playing;
    int _playingCount;
    /// <summary>
    /// Time at which the next clip starts or ends. Until then, the playing clips stay the same. 0 if they must be found again.
    /// </summary>
    double _nextChange;
    /// <summary>Whether any behaviour overrides <see cref="ClipBehaviour.Prepare"/>.</summary>
    bool _prepares;
    bool _isStepping, _isPauseDue;

    public TimelineGraph(PlayableDirector director, TimelineAsset? timeline)
    {
        this.director = director;
        duration = timeline?.duration ?? 0;
        TimelineTrack[] authored = Array.FindAll(timeline?.tracks ?? [], track => track != null);
        tracks = new Track[authored.Length];
        int count = 0;
        for (int i = 0; i < tracks.Length; count += tracks[i++].clipCount)
        {
            TimelineClip[] sorted = Sort(authored[i].clips);
            tracks[i] = new Track { asset = authored[i], authored = sorted, firstClip = count, clipCount = sorted.Length };
        }
        clips = new Clip[count];
        _playing = new int[count];
        for (int i = 0; i < tracks.Length; i++) CreateClips(i);
        Rebind();
    }

    public double time { get; private set; }
    /// <summary>
    /// The time at the previous step, in seconds. Negative in the first step, and in the first step after a loop has restarted at 0.
    /// </summary>
    public double previousTime { get; private set; } = -1;
    public double speed { get; set; } = 1;
    public bool isEnded { get; private set; }
    public bool hasStepped { get; private set; }

    public void Rebind()
    {
        foreach (ref Track track in tracks.AsSpan()) track.bound = director.GetGenericBinding(track.asset);
    }

    /// <param name="isJump">
    /// Whether to skip the clips between the previous and the new time.
    /// <see cref="ApplySkippedClips"/> still applies the results of skipped animations.
    /// </param>
    public void Step(double newTime, bool isJump)
    {
        previousTime = hasStepped ? time : -1;
        time = newTime;
        hasStepped = true;
        _isStepping = true;
        if (newTime < previousTime || newTime >= _nextChange)
        {
            UpdatePlaying(isJump);
            if (isJump) ApplySkippedClips();
            CallAll(Phase.Play);
        }
        else
            for (int i = 0; i < _playingCount; i++) clips[_playing[i]].time = newTime - clips[_playing[i]].start;
        if (_prepares) CallAll(Phase.Prepare);
        CallAll(Phase.Process);
        for (int i = 0; i < tracks.Length && !isEnded; i++)
            if (tracks[i].mixer is not null) Call(Phase.Process, ~i);
        bool isPaused = _isPauseDue;
        _isPauseDue = false;
        _isStepping = false;
        if (isPaused) Pause();
    }

    /// <summary>Finds the clips that play at the current time, and ends the others.</summary>
    void UpdatePlaying(bool isJump)
    {
        double now = time;
        _playingCount = 0;
        _nextChange = double.PositiveInfinity;
        for (int i = 0; i < clips.Length && !isEnded; i++)
        {
            ref Clip clip = ref clips[i];
            if (clip.start > now) _nextChange = Math.Min(_nextChange, clip.start);
            else if (clip.end > now) _nextChange = Math.Min(_nextChange, clip.end);
            // At the very end of the timeline, clips that last until then still play.
            if (now >= clip.start && (now < clip.end || now == duration && clip.end >= duration))
            {
                clip.time = now - clip.start;
                _playing[_playingCount++] = i;
            }
            else if (clip.isPlaying) Finish(i, now >= clip.end);
            else if (clip.isPaused || !isJump && clip.start > previousTime && now >= clip.end)
            {
                // Starts and immediately ends clips that a long step has skipped, and paused clips that don't contain the current time.
                // Otherwise, their effects would be lost.
                clip.time = Math.Max(previousTime - clip.start, 0);
                Call(Phase.Play, i);
                Finish(i, now >= clip.end);
            }
        }
    }

    /// <summary>
    /// After a jump, applies the values that skipped animations would have left.
    /// If several animations change the same value, the last one in the direction of the jump wins.
    /// </summary>
    void ApplySkippedClips()
    {
        bool isBackwards = time < previousTime;
        (double from, double to) = isBackwards ? (time, previousTime) : (previousTime, time);
        for (int i = FindNext(-1); i >= 0 && !isEnded; i = FindNext(i))
        {
            if (clips[i].isPlaying) continue;
            clips[i].time = isBackwards ? 0 : clips[i].end - clips[i].start;
            Call(Phase.ApplySkipped, i);
        }

        int FindNext(int last)
        {
            int next = -1;
            for (int i = 0; i < clips.Length; i++)
            {
                bool isPassed = isBackwards ? clips[i].start > from && clips[i].start <= to : clips[i].end > from && clips[i].end <= to;
                if (isPassed && (last < 0 || IsBefore(last, i)) && (next < 0 || IsBefore(i, next))) next = i;
            }
            return next;
        }

        bool IsBefore(int one, int other) => isBackwards
            ? (clips[one].start, one).CompareTo((clips[other].start, other)) > 0
            : (clips[one].end, one).CompareTo((clips[other].end, other)) < 0;
    }

    /// <summary>
    /// Pauses all clips; <see cref="ClipBehaviour.OnPlay"/> is called again when playback resumes.
    /// If this is called during a step, the clips are paused at the end of the step.
    /// </summary>
    public void Pause()
    {
        if (_isStepping)
        {
            _isPauseDue = true;
            return;
        }
        foreach (ref Clip clip in clips.AsSpan()) clip.isPaused |= clip.isPlaying;
        Pause(after: double.NegativeInfinity);
    }

    /// <summary>Called when a looping timeline restarts. Clips that fill the whole timeline continue; all others are paused.</summary>
    public void StartNextRound()
    {
        Pause(after: 0);
        // Clips that were paused at the timeline's end are complete. If they still counted as paused, the next round would begin by
        // resuming and ending them, before their actual start time.
        foreach (ref Clip clip in clips.AsSpan()) clip.isPaused = false;
        time = -1;
    }

    void Pause(double after)
    {
        _nextChange = 0;
        for (int i = 0; i < clips.Length && !isEnded; i++)
            if (clips[i].isPlaying && clips[i].start > after) Call(Phase.Pause, i);
    }

    public void End()
    {
        if (isEnded) return;
        Pause(after: double.NegativeInfinity);
        isEnded = true;
        foreach (Phase phase in (ReadOnlySpan<Phase>)[Phase.End, Phase.Destroy])
        {
            for (int i = 0; i < clips.Length; i++) Call(phase, i);
            for (int i = 0; i < tracks.Length; i++) Call(phase, ~i);
        }
    }

    /// <summary>Returns the clips sorted by start time, because they may have been authored in any order.</summary>
    static TimelineClip[] Sort(TimelineClip[] clips)
    {
        for (int i = 1; i < clips.Length; i++)
            if (clips[i].start < clips[i - 1].start) return [.. clips.OrderBy(static clip => clip.start)];
        return clips;
    }

    void CreateClips(int trackIndex)
    {
        ref Track track = ref tracks[trackIndex];
        for (int i = 0; i < track.clipCount; i++)
        {
            TimelineClip authored = track.authored[i];
            ref Clip clip = ref clips[track.firstClip + i];
            clip.end = authored.end;
            clip.start = authored.start;
            clip.track = trackIndex;
            clip.inverseDuration = clip.end > clip.start ? 1 / (clip.end - clip.start) : 0;
            int previous = track.firstClip + i - 1;
            while (previous >= track.firstClip && clips[previous].end <= clip.start) previous--;
            // A clip that ends before the previous one, such as a short greeting during a long walk, interrupts it without blending.
            if (previous >= track.firstClip && clip.end >= clips[previous].end)
            {
                clips[previous].fadeOut = clip.fadeIn = (float)(clips[previous].end - clip.start);
                clips[previous].next = track.firstClip + i;
                clip.previous = previous;
            }
            Call(Phase.Create, track.firstClip + i);
        }
        Call(Phase.Create, ~trackIndex);
    }

    /// <summary>Ends a clip after processing its last moment, or its first moment if the timeline has moved backwards.</summary>
    void Finish(int clip, bool isOver)
    {
        clips[clip].time = isOver ? clips[clip].end - clips[clip].start : 0;
        if (!isEnded) Call(Phase.Process, clip);
        if (!isEnded) Call(Phase.Pause, clip);
    }

    void CallAll(Phase phase)
    {
        int i = 0;
        while (i < _playingCount && !isEnded)
        {
            try
            {
                if (phase == Phase.Process)
                    for (; i < _playingCount && !isEnded; i++)
                    {
                        ref readonly Clip clip = ref clips[_playing[i]];
                        clip.behaviour?.Process(new Playable(this, clip.track, _playing[i]), tracks[clip.track].boundIfAlive);
                    }
                for (; i < _playingCount && !isEnded; i++)
                    if (phase != Phase.Play || !clips[_playing[i]].isPlaying) CallClip(phase, _playing[i]);
            }
            catch (Exception exception)
            {
                director.Report(exception);
                i++;
            }
        }
    }

    /// <summary>Calls a clip or the mixer of a track. Exceptions are logged, so that the others are still called.</summary>
    /// <param name="index">Index of a clip; for a mixer, the bitwise complement of its track's index.</param>
    void Call(Phase phase, int index)
    {
        try
        {
            if (index < 0) CallMixer(phase, ~index);
            else CallClip(phase, index);
        }
        catch (Exception exception)
        {
            director.Report(exception);
        }
    }

    void CallClip(Phase phase, int index)
    {
        ref Clip clip = ref clips[index];
        if (phase == Phase.Create)
        {
            PlayableAsset? asset = tracks[clip.track].authored[index - tracks[clip.track].firstClip].asset;
            if (asset != null) clip.behaviour = asset.CreateBehaviour(new PlayableGraph(this));
            _prepares |= clip.behaviour?.prepares == true;
            return;
        }
        if (phase == Phase.Play)
        {
            clip.isPlaying = true;
            clip.isPaused = false;
        }
        else if (phase == Phase.Pause)
        {
            clip.isPlaying = false;
            // Not checked earlier, because scripts may bind the track while the clip is playing.
            tracks[clip.track].asset.CheckBinding(director, tracks[clip.track].bound);
        }
        if (clip.behaviour is not { } behaviour) return;
        var playable = new Playable(this, clip.track, index);
        switch (phase)
        {
            case Phase.Play: behaviour.OnPlay(playable); break;
            case Phase.Pause: behaviour.OnPause(playable); break;
            case Phase.Prepare: behaviour.Prepare(playable); break;
            case Phase.Process: behaviour.Process(playable, tracks[clip.track].boundIfAlive); break;
            case Phase.ApplySkipped: behaviour.ApplySkipped(playable, tracks[clip.track].boundIfAlive); break;
            case Phase.End: behaviour.OnEnd(); break;
            case Phase.Destroy: behaviour.OnDestroyed(); break;
        }
    }

    void CallMixer(Phase phase, int index)
    {
        ref Track track = ref tracks[index];
        if (phase == Phase.Create) track.mixer = track.asset.CreateMixer(new PlayableGraph(this));
        else if (phase == Phase.Process) track.mixer?.Process(new Playable(this, index, -1), track.boundIfAlive);
        else if (phase == Phase.End) track.mixer?.OnEnd();
        else if (phase == Phase.Destroy) track.mixer?.OnDestroyed();
    }

    enum Phase { Create, Play, Pause, Prepare, Process, ApplySkipped, End, Destroy }

    public struct Track
    {
        public TimelineTrack asset;
        /// <summary>The track's clips, sorted by start time.</summary>
        public TimelineClip[] authored;
        /// <summary>Index of the track's first clip among all clips, and how many clips it has.</summary>
        public int firstClip, clipCount;
        public ClipBehaviour? mixer;
        public Object? bound;

        public readonly Object? boundIfAlive => bound == null ? null : bound;
    }

    public struct Clip
    {
        public int track;
        public double start, end;
        /// <summary>1 divided by the duration; 0 for a clip without duration.</summary>
        public double inverseDuration;
        /// <summary>Seconds for which the clip blends with the previous and with the next clip; 0 for none.</summary>
        public float fadeIn, fadeOut;
        /// <summary>Indices of the previous and the next clip; only valid if this one blends with them.</summary>
        public int previous, next;
        public ClipBehaviour? behaviour;
        public bool isPlaying;
        /// <summary>Whether the clip was playing when the director was paused, and hasn't resumed since.</summary>
        public bool isPaused;
        /// <summary>Seconds since the beginning of the clip.</summary>
        public double time;
    }
}

using System;
using System.IO;
using System.Threading;
using System.Threading.Tasks;

namespace Engine.Video;

public enum VideoSource { Clip, Address }

/// <summary>
/// What says how far a film should be: it runs freely, by the game's clock, or by <see cref="VideoPlayer.externalReferenceTime"/>.
/// </summary>
public enum VideoTimeReference { Free, Internal, External }

/// <summary>What moves a film on. Without sound that is heard, the first is the second of the others.</summary>
public enum VideoClock { Sound, Game, UnscaledGame }

/// <summary>
/// Plays a film: into a texture, onto a surface or a camera's plane, with its sound.
/// A film that can't be played is told to <see cref="errorReceived"/>, and the game goes on.
/// </summary>
[Stored]
public sealed partial class VideoPlayer : Player<VideoPlayer>
{
    [Stored] VideoClip? _clip;
    [Stored] string? _url;
    [Stored] VideoSource _source;
    public bool isLooping;
    /// <summary>The clock stands until the first picture is there.</summary>
    public bool waitForFirstFrame = true;
    /// <summary>Leaves out pictures that are late; else all are shown, however late.</summary>
    public bool skipOnDrop = true;
    public float playbackSpeed = 1;
    public VideoClock timeUpdateMode;
    public VideoTimeReference timeReference;
    public bool sendFrameReadyEvents;

    Task<WebmFile>? _opening;
    CancellationTokenSource? _leaving;
    Film? _film;
    /// <summary>In seconds, over all rounds since the last search.</summary>
    double _clock;
    int _round;
    /// <summary>The picture that is shown, once there is one.</summary>
    long _frame;
    bool _isShown;

    /// <summary>At the end of every round.</summary>
    public event Action<VideoPlayer>? loopPointReached;
    /// <summary>With the reason.</summary>
    public event Action<VideoPlayer, string>? errorReceived;
    /// <summary>With the number of the picture that is shown now, if <see cref="sendFrameReadyEvents"/> says so.</summary>
    public event Action<VideoPlayer, long>? frameReady;

    /// <summary>Another film ends the present one.</summary>
    public VideoClip? clip
    {
        get => _clip == null ? null : _clip;
        set => Change(ref _clip, value);
    }

    /// <summary>Of a file on this machine or in the web.</summary>
    public string? url
    {
        get => _url;
        set => Change(ref _url, value);
    }

    public VideoSource source
    {
        get => _source;
        set => Change(ref _source, value);
    }

    public bool isPlaying { get; private set; }
    public bool isPaused { get; private set; }
    /// <summary>Its first picture is there.</summary>
    public bool isPrepared => _film is not null && _isShown;

    /// <summary>In seconds.</summary>
    public double time
    {
        get => _clock - _round * length;
        set => Seek(value);
    }

    public double externalReferenceTime { get; set; }
    /// <summary>Of the clock that it follows.</summary>
    public double clockTime => timeReference == VideoTimeReference.External ? externalReferenceTime : time;

    /// <summary>The picture that is shown, from 0; -1 for none.</summary>
    public long frame
    {
        get => _isShown ? _frame : -1;
        set
        {
            if (_film is not null) Seek(_film.file.picture.blocks[(int)Math.Clamp(value, 0, _film.file.picture.blocks.Count - 1)].Time);
        }
    }

    public double length => _film?.file.duration ?? 0;
    public ulong frameCount => (ulong)(_film?.file.picture.blocks.Count ?? 0);
    public float frameRate => _film is null ? 0 : (float)(1 / _film.file.picture.frameTime);
    public uint width => (uint)(_film?.file.picture.width ?? 0);
    public uint height => (uint)(_film?.file.picture.height ?? 0);
    public uint pixelAspectRatioNumerator => 1;
    public uint pixelAspectRatioDenominator => 1;

    public bool canSetTime => _film is not null;
    public bool canStep => _film is not null;
    public bool canSetPlaybackSpeed => true;
    public bool canSetSkipOnDrop => true;
    public bool canSetTimeUpdateMode => true;

    /// <summary>Opens the film and shows its first picture.</summary>
    public void Prepare()
    {
        CheckAlive();
        if (_film is not null || _opening is not null || !isActiveAndEnabled) return;
        if (source == VideoSource.Address) _opening = FilmSource.Open(url ?? "", (_leaving = new CancellationTokenSource()).Token);
        else if (clip is { } film)
            try
            {
                Open(film.opened);
            }
            catch (InvalidDataException error)
            {
                Fail(error.Message);
            }
    }

    /// <summary>Goes on after a pause. One that has come to its end begins anew.</summary>
    public override void Play()
    {
        if (!isActiveAndEnabled) return;
        (isPlaying, isPaused) = (true, false);
        Prepare();
        if (_film is null) isPlaying &= _opening is not null;
        else if (time >= length) Seek(0);
    }

    public void Pause()
    {
        if (!isPlaying) return;
        (isPlaying, isPaused) = (false, true);
        FollowSound();
    }

    /// <summary>The film is closed; the last picture stays where it is.</summary>
    public override void Stop()
    {
        StopSound();
        s_onPlanes.Remove(this);
        _film?.Dispose();
        _leaving?.Cancel();
        (_film, _opening, _leaving) = (null, null, null);
        (isPlaying, isPaused, _isShown) = (false, false, false);
        (_clock, _round) = (0, 0);
    }

    /// <summary>To the next picture.</summary>
    public void StepForward()
    {
        if (_film is null || !_isShown) return;
        Pause();
        isPaused = true;
        if (_frame + 1 < _film.file.picture.blocks.Count) _clock = _round * length + _film.file.picture.blocks[(int)_frame + 1].Time;
    }

    /// <summary>See <see cref="Film.WaitUntilAhead"/>.</summary>
    internal void WaitUntilAhead() => _film?.WaitUntilAhead();

    private protected override void Advance()
    {
        if (screen is { } seen) seen.filmFrame = Time.frameCount;
        if (_opening is { IsCompleted: true }) FinishOpening(_opening);
        if (_film is not { } film) return;
        if (film.fault is { } fault)
        {
            Fail(fault);
            return;
        }
        (film.loops, film.skips) = (isLooping, skipOnDrop);
        if (isPlaying && (_isShown || !waitForFirstFrame)) AdvanceClock(film);
        FollowSound();
        // When a script ends the loop, pictures of a round that won't come may be ready.
        double due = isLooping ? _clock : Math.Min(_clock, Math.BitDecrement((_round + 1) * length));
        if (film.TryTake(due, !_isShown, out ReadOnlySpan<Color32> pixels, out int frame))
        {
            Show(pixels);
            film.Drop();
            (_frame, _isShown) = (frame, true);
            if (sendFrameReadyEvents) frameReady?.Invoke(this, frame);
        }
        if (isPlaying && ReferenceEquals(film, _film) && time >= length) EndRound();
    }

    void AdvanceClock(Film film)
    {
        if (timeReference == VideoTimeReference.External)
        {
            double wanted = isLooping
                ? externalReferenceTime - Math.Floor(externalReferenceTime / length) * length
                : Math.Clamp(externalReferenceTime, 0, length);
            if (wanted < time || wanted > time + 1) Seek(wanted);
            else _clock += wanted - time;
        }
        else if (timeUpdateMode == VideoClock.Sound && soundTime is { } heard) _clock = Math.Max(_clock, heard);
        else
        {
            float seconds = timeUpdateMode == VideoClock.Game ? Time.deltaTime : Time.unscaledDeltaTime;
            _clock += Math.Min(Time.LimitStep(seconds * Math.Max(playbackSpeed, 0)), length); // who gets ahead of all rounds never stops
        }
    }

    void EndRound()
    {
        if (isLooping) _round++;
        else
        {
            _clock = (_round + 1) * length;
            isPlaying = false;
        }
        loopPointReached?.Invoke(this);
    }

    void Seek(double wanted)
    {
        if (!(wanted >= 0)) wanted = 0;
        (_clock, _round) = (_film is null ? wanted : Math.Min(wanted, length), 0);
        _film?.Seek(_clock, StartSound(_film));
    }

    void Open(WebmFile file)
    {
        _film = new Film(file) { loops = isLooping };
        Seek(_clock);
    }

    void FinishOpening(Task<WebmFile> opening)
    {
        _opening = null;
        try
        {
            Open(opening.GetAwaiter().GetResult());
        }
        catch (Exception error) when (error is IOException or InvalidDataException or UnauthorizedAccessException
            or ArgumentException or NotSupportedException or System.Net.Http.HttpRequestException or OperationCanceledException)
        {
            Fail(error.Message);
        }
    }

    void Fail(string reason)
    {
        Stop();
        string? film = source == VideoSource.Address ? url : _clip?.name;
        string message = $"The film{(string.IsNullOrEmpty(film) ? "" : $" \"{film}\"")} can't be played: {reason}";
        Log.Error("Video", $"{name}: {message}");
        errorReceived?.Invoke(this, message);
    }

    void Change<T>(ref T present, T value)
    {
        if (Equals(present, value)) return;
        Stop();
        present = value;
    }
}

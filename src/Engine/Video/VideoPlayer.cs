using System;
using System.IO;
using System.Threading;
using System.Threading.Tasks;

namespace Engine.Video;

public enum VideoSource { Clip, Address }

/// <summary>
/// Whether a video follows <see cref="VideoPlayer.externalReferenceTime"/>. Free and Internal both mean that it doesn't.
/// </summary>
public enum VideoTimeReference { Free, Internal, External }

/// <summary>
/// The clock that advances a video, unless its time reference is External. If no sound is played, Sound means the same as UnscaledGame.
/// </summary>
public enum VideoClock { Sound, Game, UnscaledGame }

/// <summary>
/// Plays a video with its sound: in a texture, on a surface, or behind or in front of a camera's scene.
/// If a video can't be played, <see cref="errorReceived"/> is raised, and the game continues.
/// </summary>
[Stored]
public sealed partial class VideoPlayer : Player<VideoPlayer>
{
    [Stored] VideoClip? _clip;
    [Stored] string? _url;
    [Stored] VideoSource _source;
    public bool isLooping;
    /// <summary>Whether the video's time only starts to advance once the first frame is shown.</summary>
    public bool waitForFirstFrame = true;
    /// <summary>Whether to skip frames that are late.</summary>
    public bool skipOnDrop = true;
    public float playbackSpeed = 1;
    public VideoClock timeUpdateMode;
    public VideoTimeReference timeReference;
    public bool sendFrameReadyEvents;

    Task<WebmFile>? _opening;
    CancellationTokenSource? _cancellation;
    VideoDecoder? _decoder;
    /// <summary>Position in seconds, plus the length of the video for each time that it has repeated since the last seek.</summary>
    double _clock;
    int _round;
    /// <summary>Index of the frame that is shown, if there is one.</summary>
    long _frame;
    bool _isShown;

    /// <summary>Also called at the end of a video that doesn't loop.</summary>
    public event Action<VideoPlayer>? loopPointReached;
    /// <summary>Called with the reason when a video can't be played.</summary>
    public event Action<VideoPlayer, string>? errorReceived;
    /// <summary>Called with the index of each frame that is shown, if <see cref="sendFrameReadyEvents"/> is set.</summary>
    public event Action<VideoPlayer, long>? frameReady;

    /// <summary>Setting another clip stops the current video.</summary>
    public VideoClip? clip
    {
        get => _clip == null ? null : _clip;
        set => Change(ref _clip, value);
    }

    /// <summary>Path of a video on this machine, or its address on the web.</summary>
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
    /// <summary>Whether the video is open, and one of its frames has been shown.</summary>
    public bool isPrepared => _decoder is not null && _isShown;

    /// <summary>Time within the video in seconds.</summary>
    public double time
    {
        get => _clock - _round * length;
        set => Seek(value);
    }

    public double externalReferenceTime { get; set; }
    public double clockTime => timeReference == VideoTimeReference.External ? externalReferenceTime : time;

    /// <summary>Index of the frame that is shown, from 0; -1 if there is none.</summary>
    public long frame
    {
        get => _isShown ? _frame : -1;
        set
        {
            if (_decoder?.file.video.blocks is { } blocks) Seek(blocks[(int)Math.Clamp(value, 0, blocks.Count - 1)].Time);
        }
    }

    public double length => _decoder?.file.duration ?? 0;
    public ulong frameCount => (ulong)(_decoder?.file.video.blocks.Count ?? 0);
    public float frameRate => _decoder is null ? 0 : (float)(1 / _decoder.file.video.frameTime);
    public uint width => (uint)(_decoder?.file.video.width ?? 0);
    public uint height => (uint)(_decoder?.file.video.height ?? 0);
    public uint pixelAspectRatioNumerator => 1;
    public uint pixelAspectRatioDenominator => 1;

    public bool canSetTime => _decoder is not null;
    public bool canStep => _decoder is not null;
    public bool canSetPlaybackSpeed => true;
    public bool canSetSkipOnDrop => true;
    public bool canSetTimeUpdateMode => true;

    /// <summary>Opens the video, and shows the frame at its current time.</summary>
    public void Prepare()
    {
        CheckAlive();
        if (_decoder is not null || _opening is not null || !isActiveAndEnabled) return;
        if (source == VideoSource.Address) _opening = VideoLoader.Open(url ?? "", (_cancellation = new CancellationTokenSource()).Token);
        else if (clip is { } video)
            try
            {
                Open(video.opened);
            }
            catch (InvalidDataException error)
            {
                Fail(error.Message);
            }
    }

    /// <summary>Continues after a pause. A video that has ended starts again.</summary>
    public override void Play()
    {
        if (!isActiveAndEnabled) return;
        isPlaying = true;
        isPaused = false;
        Prepare();
        if (_decoder is null) isPlaying &= _opening is not null;
        else if (time >= length) Seek(0);
    }

    public void Pause()
    {
        if (!isPlaying) return;
        isPlaying = false;
        isPaused = true;
        FollowSound();
    }

    /// <summary>Closes the video. Its last frame only stays visible if the video was shown in a texture or on a surface.</summary>
    public override void Stop()
    {
        StopSound();
        s_onPlanes.Remove(this);
        _decoder?.Dispose();
        _cancellation?.Cancel();
        _decoder = null;
        _opening = null;
        _cancellation = null;
        isPlaying = false;
        isPaused = false;
        _isShown = false;
        _clock = 0;
        _round = 0;
    }

    /// <summary>Shows the next frame, and pauses.</summary>
    public void StepForward()
    {
        if (_decoder is null || !_isShown) return;
        Pause();
        isPaused = true;
        if (_frame + 1 < _decoder.file.video.blocks.Count) _clock = _round * length + _decoder.file.video.blocks[(int)_frame + 1].Time;
    }

    /// <summary>See <see cref="VideoDecoder.WaitUntilAhead"/>.</summary>
    internal void WaitUntilAhead() => _decoder?.WaitUntilAhead();

    private protected override void Advance()
    {
        if (screen is { } seen) seen.lastVideoFrame = Time.frameCount;
        if (_opening is { IsCompleted: true }) FinishOpening(_opening);
        if (_decoder is not { } decoder) return;
        if (decoder.fault is { } fault)
        {
            Fail(fault);
            return;
        }
        decoder.loops = isLooping;
        decoder.skips = skipOnDrop;
        if (isPlaying && (_isShown || !waitForFirstFrame)) AdvanceClock(decoder);
        FollowSound();
        // After a script has turned off looping, frames of the next repetition may be decoded already. They must not be shown.
        double due = isLooping ? _clock : Math.Min(_clock, Math.BitDecrement((_round + 1) * length));
        if (decoder.TryTake(due, !_isShown, out ReadOnlySpan<Color32> pixels, out int frame))
        {
            Show(pixels);
            decoder.Drop();
            _frame = frame;
            _isShown = true;
            if (sendFrameReadyEvents) frameReady?.Invoke(this, frame);
        }
        if (isPlaying && ReferenceEquals(decoder, _decoder) && time >= length) EndRound();
    }

    void AdvanceClock(VideoDecoder decoder)
    {
        if (timeReference == VideoTimeReference.External)
        {
            double wanted = isLooping
                ? externalReferenceTime - Math.Floor(externalReferenceTime / length) * length
                : Math.Clamp(externalReferenceTime, 0, length);
            double step = wanted - time;
            if (isLooping && step < -length / 2) step += length; // the video has reached its end and repeats
            if (step is < 0 or > 1) Seek(wanted);
            else _clock += step;
        }
        else if (timeUpdateMode == VideoClock.Sound && soundTime is { } audibleTime) _clock = Math.Max(_clock, audibleTime);
        else
        {
            float seconds = timeUpdateMode == VideoClock.Game ? Time.deltaTime : Time.unscaledDeltaTime;
            // The clock advances by at most the length of the video, because only one repetition can be counted per game frame.
            _clock += Math.Min(Time.LimitStep(seconds * Math.Max(playbackSpeed, 0)), length);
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
        _clock = _decoder is null ? wanted : Math.Min(wanted, length);
        _round = 0;
        _decoder?.Seek(_clock, StartSound(_decoder));
    }

    void Open(WebmFile file)
    {
        _decoder = new VideoDecoder(file) { loops = isLooping };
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
        string? video = source == VideoSource.Address ? url : _clip?.name;
        string message = $"The video{(string.IsNullOrEmpty(video) ? "" : $" \"{video}\"")} can't be played: {reason}";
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

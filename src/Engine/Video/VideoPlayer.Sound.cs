using System;
using System.Collections.Generic;

namespace Engine.Video;

/// <summary>How a video's sound is played: not at all, through audio sources, or directly. The last value has the effect of None.</summary>
public enum VideoSoundOutput { None, Source, Direct, Nobody }

public sealed partial class VideoPlayer
{
    const int MAX_TRACKS = 64;

    [Stored] List<TrackOutput> _tracks = [];
    [Stored] VideoSoundOutput _audioOutputMode = VideoSoundOutput.Direct;
    [Stored] ushort _controlledAudioTrackCount = 1;

    /// <summary>The stream of each sound track of the video; null for tracks that aren't played.</summary>
    AudioStream?[] _streams = [];
    /// <summary>The value of <see cref="_clock"/> when the streams started.</summary>
    double _soundStart;

    public static ushort controlledAudioTrackMaxCount => MAX_TRACKS;
    public ushort audioTrackCount => (ushort)(_decoder?.file.sounds.Length ?? 0);
    public bool canSetDirectAudioVolume => true;

    /// <summary>Number of tracks that can be heard, counted from the first one. The others are silent.</summary>
    public ushort controlledAudioTrackCount
    {
        get => _controlledAudioTrackCount;
        set
        {
            _controlledAudioTrackCount = Math.Min(value, controlledAudioTrackMaxCount);
            RestartSound();
        }
    }

    public VideoSoundOutput audioOutputMode
    {
        get => _audioOutputMode;
        set
        {
            _audioOutputMode = value;
            RestartSound();
        }
    }

    public void EnableAudioTrack(ushort trackIndex, bool enabled)
    {
        OutputOf(trackIndex).isOff = !enabled;
        RestartSound();
    }

    public bool IsAudioTrackEnabled(ushort trackIndex) => !OutputOf(trackIndex).isOff;
    public ushort GetAudioChannelCount(ushort trackIndex) => (ushort)(TrackOf(trackIndex)?.channels ?? 0);
    public uint GetAudioSampleRate(ushort trackIndex) => (uint)(TrackOf(trackIndex)?.rate ?? 0);
    public string? GetAudioLanguageCode(ushort trackIndex) =>
        TrackOf(trackIndex)?.language is { Length: > 0 } language and not "und" ? language : null;

    public void SetDirectAudioMute(ushort trackIndex, bool mute) => OutputOf(trackIndex).isMute = mute;
    public bool GetDirectAudioMute(ushort trackIndex) => OutputOf(trackIndex).isMute;
    public void SetDirectAudioVolume(ushort trackIndex, float volume) => OutputOf(trackIndex).volume = Maths.Clamp01(volume);
    public float GetDirectAudioVolume(ushort trackIndex) => OutputOf(trackIndex).volume;

    public void SetTargetAudioSource(ushort trackIndex, AudioSource? source)
    {
        OutputOf(trackIndex).source = source;
        RestartSound();
    }

    public AudioSource? GetTargetAudioSource(ushort trackIndex) =>
        OutputOf(trackIndex).source is { isDestroyed: false } source ? source : null;

    /// <summary>
    /// Position of the sound that is played now, in the time of <see cref="_clock"/>; null if there is no sound, or it has ended.
    /// </summary>
    double? soundTime
    {
        get
        {
            foreach (AudioStream? stream in _streams)
                if (stream is not null && !(stream.isComplete && stream.position >= stream.written)) return _soundStart + stream.position;
            return null;
        }
    }

    WebmFile.Track? TrackOf(ushort index) => _decoder?.file.sounds is { } sounds && index < sounds.Length ? sounds[index] : null;

    TrackOutput OutputOf(ushort index)
    {
        if (index >= MAX_TRACKS)
            throw new ArgumentOutOfRangeException(nameof(index), index, $"A video has at most {MAX_TRACKS} sound tracks");
        while (_tracks.Count <= index) _tracks.Add(new TrackOutput());
        return _tracks[index];
    }

    AudioStream?[] StartSound(VideoDecoder decoder)
    {
        StopSound();
        _streams = new AudioStream?[decoder.file.sounds.Length];
        _soundStart = _clock;
        for (int i = 0; i < Math.Min(_streams.Length, controlledAudioTrackCount); i++)
        {
            TrackOutput output = OutputOf((ushort)i);
            AudioSource? source = audioOutputMode == VideoSoundOutput.Source && output.source is { isDestroyed: false } target
                ? target
                : null;
            if (output.isOff || audioOutputMode != VideoSoundOutput.Direct && source is null) continue;
            AudioStream stream = decoder.MakeStream(i);
            stream.isPaused = true;
            if (Sounds.Start(stream, source)) _streams[i] = stream;
        }
        return _streams;
    }

    void StopSound()
    {
        foreach (AudioStream? stream in _streams)
            if (stream is not null) Sounds.Stop(stream);
        _streams = [];
    }

    void RestartSound()
    {
        if (_decoder is not null) Seek(time);
    }

    /// <summary>
    /// Pauses the sound together with the video, and keeps both in sync if the video follows a clock other than the sound.
    /// </summary>
    void FollowSound()
    {
        float speed = playbackSpeed * (timeUpdateMode == VideoClock.Game ? Time.timeScale : 1);
        bool followsClock = timeUpdateMode != VideoClock.Sound || timeReference == VideoTimeReference.External;
        for (int i = 0; i < _streams.Length; i++)
        {
            if (_streams[i] is not { } stream) continue;
            double late = _clock - _soundStart - stream.position;
            if (late > 0.1 && (followsClock || !isPlaying)) stream.Skip(late);
            stream.isPaused = !isPlaying || !(speed > 0) || waitForFirstFrame && !_isShown || followsClock && late < -0.1;
            stream.pitch = speed;
            stream.volume = audioOutputMode == VideoSoundOutput.Direct ? OutputOf((ushort)i).isMute ? 0 : OutputOf((ushort)i).volume : 1;
        }
    }

    [Stored]
    internal sealed partial class TrackOutput
    {
        public bool isOff, isMute;
        public float volume = 1;
        public AudioSource? source;
    }
}

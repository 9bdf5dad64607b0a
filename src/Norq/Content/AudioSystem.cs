using System;
using System.Collections;
using System.Collections.Generic;
using Engine;
using Norq.Archive;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Plays music and sounds. Channels are groups of the audio mixer. Short sounds share one audio source per channel. Sounds with a handle
/// have their own source, so that they can be stopped, faded or looped individually.
/// </summary>
public sealed partial class AudioSystem : Behaviour, IGlobalSystem
{
    Handle<Addressable> _mixerArchive;
    AudioMixer? _mixer;
    SceneObject? _children;
    readonly Dictionary<string, AudioMixerGroup?> _mixers = [];
    readonly List<AudioSource> _freeAudioSources = [];
    readonly Dictionary<AudioMixerGroup, AudioSource> _oneShotAudioSources = [];
    readonly HandleEntries<AudioClip, Audio> _audios = new();
    /// <summary>Sounds that were removed, but are still fading out.</summary>
    readonly List<Audio> _removeAudios = [];
    readonly List<OneShotAudio> _oneShotAudios = [];
    readonly AudioDucking _ducking = new();

    public static AudioSystem? Instance { get; private set; }

    public void OnInitialize()
    {
        if (_children == null)
        {
            _children = new SceneObject("Audio Sources");
            _children.transform.SetParent(transform, false);
        }
        Instance = this;
    }

    public IEnumerator OnReset()
    {
        Clear();
        yield break;
    }

    protected override void OnDestroy() => Clear();

    public void Initialize(AudioMixer? mixer)
    {
        Clear();
        _mixer = mixer;
    }

    public void Initialize(string addressable)
    {
        Clear();
        _mixer = Load<AudioMixer>(addressable, "audio mixer", out _mixerArchive);
    }

    /// <summary>Returns the first mixer group whose path contains the name.</summary>
    public AudioMixerGroup? GetAudioMixerGroup(string name)
    {
        if (!_mixers.TryGetValue(name, out AudioMixerGroup? group)) _mixers.Add(name, group = mixer.FindGroup(name));
        return group;
    }

    public void SetFloatParam(string name, float value) => mixer.SetFloat(name, value);

    public void TransitionToSnapshot(string snapshot, float timeToReach)
    {
        MixerSnapshot found = mixer.FindSnapshot(snapshot)
            ?? throw new ArgumentException($"The audio mixer has no snapshot \"{snapshot}\"");
        mixer.TransitionTo(found, timeToReach);
    }

    public bool PlayOneShot(AudioMixerGroup channel, AudioClip? clip, float volume = 1)
    {
        if (!_oneShotAudioSources.TryGetValue(channel, out AudioSource? source))
            _oneShotAudioSources.Add(channel, source = AllocAudioSource(channel));
        if (clip != null) source.PlayOneShot(clip!, _ducking.Add(clip!, volume, now));
        return true;
    }

    public void PlayOneShot(AudioMixerGroup channel, string addressable, float volume = 1)
    {
        ArgumentNullException.ThrowIfNull(channel); // checked before the clip is loaded, which would otherwise stay loaded
        if (Load<AudioClip>(addressable, "audio clip", out Handle<Addressable> archive) is not { } clip) return;
        PlayOneShot(channel, clip, volume);
        _oneShotAudios.Add(new OneShotAudio(now, clip.length, archive));
    }

    /// <summary>Stops the short sounds of a channel.</summary>
    public void StopSfx(AudioMixerGroup channel)
    {
        if (_oneShotAudioSources.TryGetValue(channel, out AudioSource? source)) source.Stop();
    }

    public Handle Create(AudioMixerGroup? channel) => _audios.Add(new Audio(AllocAudioSource(channel)));

    /// <summary>Plays a clip on the handle's audio source. Returns its length in seconds, or 0 if nothing is played.</summary>
    public float Play(Handle handle, AudioClip? clip, bool loop, float fadeInDuration = 0, float volume = 1)
    {
        if (!_audios.TryGet(handle, out Audio? audio)) return 0;
        ArchiveSystem.Release(ref audio.archive);
        return Start(audio, clip, loop, fadeInDuration, volume);
    }

    public float Play(Handle handle, string addressable, bool loop, float fadeInDuration = 0, float volume = 1)
    {
        if (!_audios.TryGet(handle, out Audio? audio)) return 0;
        if (Load<AudioClip>(addressable, "audio clip", out Handle<Addressable> archive) is not { } clip) return 0;
        ArchiveSystem.Release(ref audio.archive);
        audio.archive = archive;
        return Start(audio, clip, loop, fadeInDuration, volume);
    }

    public void Stop(Handle handle)
    {
        if (_audios.TryGet(handle, out Audio? audio)) audio.source.Stop();
    }

    public void Resume(Handle handle)
    {
        if (_audios.TryGet(handle, out Audio? audio)) audio.source.Play();
    }

    /// <summary>Invalidates the handle immediately, but stops the sound only after it has faded out.</summary>
    public void Remove(Handle handle, float fadeOutDuration)
    {
        if (!_audios.TryGet(handle, out Audio? audio)) return;
        _audios.Remove(handle);
        if (fadeOutDuration > 0)
        {
            audio.Fade(now, fadeOutDuration, audio.source.volume, 0);
            _removeAudios.Add(audio);
        }
        else Free(audio);
    }

    protected override void OnUpdate()
    {
        for (int i = _oneShotAudios.Count - 1; i >= 0; i--)
        {
            if (now - _oneShotAudios[i].time <= _oneShotAudios[i].duration) continue;
            ArchiveSystem.Instance.Unload(_oneShotAudios[i].archive);
            _oneShotAudios[i] = _oneShotAudios[^1];
            _oneShotAudios.RemoveAt(_oneShotAudios.Count - 1);
        }
        _ducking.RemoveFinished(now);
        foreach (Audio audio in _audios) audio.Advance(now);
        for (int i = _removeAudios.Count - 1; i >= 0; i--)
        {
            Audio audio = _removeAudios[i];
            if (audio.Advance(now)) continue;
            _removeAudios[i] = _removeAudios[^1];
            _removeAudios.RemoveAt(_removeAudios.Count - 1);
            Free(audio);
        }
    }

    /// <summary>
    /// Stops and removes all sounds, and releases their assets. Must be called before <see cref="ArchiveSystem.Initialize"/>, which unloads
    /// the clips.
    /// </summary>
    internal void Clear()
    {
        ArchiveSystem.Release(ref _mixerArchive);
        _mixer = null;
        foreach (OneShotAudio audio in _oneShotAudios) ArchiveSystem.Instance.Unload(audio.archive);
        foreach (Audio audio in _audios) Free(audio);
        foreach (Audio audio in _removeAudios) Free(audio);
        foreach (AudioSource source in _oneShotAudioSources.Values) FreeAudioSource(source);
        _ducking.Clear();
        _oneShotAudioSources.Clear();
        _oneShotAudios.Clear();
        _audios.Clear();
        _removeAudios.Clear();
        _mixers.Clear();
    }

    static double now => Time.unscaledTime; // unscaled, so that fades continue while the game is paused

    AudioMixer mixer => _mixer != null ? _mixer
        : throw new InvalidOperationException("There is no audio mixer yet: call Initialize first");

    float Start(Audio audio, AudioClip? clip, bool loop, float fadeInDuration, float volume)
    {
        AudioSource source = audio.source;
        if (clip == null)
        {
            source.clip = null;
            return 0;
        }
        volume = _ducking.Add(clip, volume, now);
        audio.Fade(now, fadeInDuration, 0, volume);
        source.volume = fadeInDuration > 0 ? 0 : volume;
        source.loop = loop;
        source.clip = clip;
        source.Play();
        return clip.length;
    }

    /// <summary>Returns null if there is no such asset. Nothing stays loaded in that case.</summary>
    static T? Load<T>(string addressable, string kind, out Handle<Addressable> archive) where T : Object
    {
        archive = ArchiveSystem.Instance.Load(addressable);
        T? asset = ArchiveSystem.Instance.Get<T>(archive);
        if (!Object.IsNone(asset)) return asset;
        Log.Warning("", $"Failed to find load {kind} from {addressable}!");
        ArchiveSystem.Release(ref archive);
        return null;
    }

    void Free(Audio audio)
    {
        FreeAudioSource(audio.source);
        ArchiveSystem.Release(ref audio.archive);
    }

    AudioSource AllocAudioSource(AudioMixerGroup? channel)
    {
        AudioSource source;
        if (_freeAudioSources.Count == 0) source = _children!.AddComponent<AudioSource>();
        else
        {
            source = _freeAudioSources[^1];
            _freeAudioSources.RemoveAt(_freeAudioSources.Count - 1);
            source.enabled = true;
            source.volume = 1;
        }
        source.group = channel;
        return source;
    }

    void FreeAudioSource(AudioSource source)
    {
        if (source == null) return; // when the program ends, the source may be destroyed before this system
        source.clip = null;
        source.group = null;
        source.loop = false;
        source.enabled = false;
        _freeAudioSources.Add(source);
    }

    /// <summary>A short sound that is playing, and the request for its clip, which is released when the sound has ended.</summary>
    readonly record struct OneShotAudio(double time, float duration, Handle<Addressable> archive);

    /// <summary>A sound with a handle: its audio source, the request for its clip, and the fade of its volume.</summary>
    sealed class Audio(AudioSource source)
    {
        public readonly AudioSource source = source;
        public Handle<Addressable> archive;
        double _time;
        float _duration, _from, _to;

        public void Fade(double time, float duration, float from, float to)
        {
            _time = time;
            _duration = duration;
            _from = from;
            _to = to;
        }

        /// <summary>Updates the volume. Returns false if the fade is complete or there is none.</summary>
        public bool Advance(double time)
        {
            if (!(_duration > 0)) return false;
            float progress = Maths.Clamp01((float)((time - _time) / _duration));
            source.volume = _from + (_to - _from) * progress;
            if (progress >= 1) _duration = 0;
            return progress < 1;
        }
    }
}

using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>Plays all sounds of the game, with a limited number of voices.</summary>
static class Sounds
{
    const int VOICES = 96;
    /// <summary>
    /// While at least this many short sounds are playing, new sounds can't take the voices of looping clips. Otherwise, many short sounds
    /// could silence all looping clips.
    /// </summary>
    const int SHORT_VOICES = 32;
    /// <summary>Gain below which a sound can't be heard. Audio sources don't start short sounds with a lower gain.</summary>
    const float SILENCE = 0.001f;

    static readonly List<Voice> s_playing = new(VOICES), s_idle = new(VOICES);
    /// <summary>Looping clips for which there is no voice at the moment, with their positions in seconds.</summary>
    static readonly List<(AudioSource Source, AudioClip Clip, double Position)> s_waiting = [];

    internal static void Open(bool isSilent)
    {
        AudioDevice.Open(isSilent);
        for (int i = 0; i < VOICES; i++) s_idle.Add(new Voice());
    }

    internal static void Close()
    {
        s_playing.Clear();
        s_idle.Clear();
        s_waiting.Clear();
        AudioDevice.Close();
    }

    /// <summary>
    /// Updates all sounds, for example their positions.
    /// Called once per frame after the late updates, because scripts can move audio sources until then.
    /// </summary>
    internal static void Advance()
    {
        AudioMixer.AdvanceAll(Time.unscaledDeltaTime);
        AudioListener.UpdatePosition();
        for (int i = s_playing.Count - 1; i >= 0; i--)
        {
            Voice voice = s_playing[i];
            // Short sounds that start during a pause are dropped. Otherwise all of them would be heard at once when the pause ends.
            if (voice.isPlaying && !(AudioDevice.isPaused && voice.isShort && voice.position == 0)) voice.UpdateFromSource();
            else Free(i);
        }
        for (int i = s_waiting.Count - 1; i >= 0; i--) ResumeWaiting(i);
        AudioDevice.Advance(Time.unscaledDeltaTime);
    }

    internal static void Reset()
    {
        for (int i = s_playing.Count - 1; i >= 0; i--) Free(i);
        s_waiting.Clear();
        AudioMixer.ResetAll();
        AudioListener.ResetListener();
        AudioDevice.Reset();
    }

    public static void Start(AudioSource source, AudioClip clip, float scale, bool isClip)
    {
        if (!isClip && Voice.GainOf(source, scale) < SILENCE) return; // a silent clip is started, as it may get louder
        if (TakeVoice(isClip ? float.MaxValue : LoudnessOf(source, scale)) is { } voice) Start(voice, source, clip, scale, isClip);
        else if (isClip && source.loop) s_waiting.Add((source, clip, 0));
    }

    static void Start(Voice voice, AudioSource source, AudioClip clip, float scale, bool isClip, double from = 0)
    {
        voice.source = source;
        voice.clip = clip;
        voice.scale = scale;
        voice.isClip = isClip;
        voice.UpdateFromSource();
        voice.Play(clip.samples, from);
    }

    static float LoudnessOf(AudioSource source, float scale) => Voice.GainOf(source, scale)
        * (source.isPlaced ? AudioDevice.AttenuationAt(source.transform.position, source.reach) : 1);

    /// <summary>
    /// Continues a waiting clip if there is a voice for it.
    /// It only replaces sounds that are less than half as loud, so that sounds of similar loudness don't keep replacing each other.
    /// </summary>
    static void ResumeWaiting(int index)
    {
        (AudioSource source, AudioClip clip, double position) = s_waiting[index];
        if (TakeVoice(LoudnessOf(source, 1) / 2, VOICES) is not { } voice) return;
        s_waiting.RemoveAt(index);
        Start(voice, source, clip, 1, isClip: true, position);
    }

    public static void StartAt(AudioClip clip, Vector3 position, float volume)
    {
        if (TakeVoice(volume * AudioDevice.AttenuationAt(position, 1)) is not { } voice) return;
        voice.source = null;
        voice.clip = clip;
        voice.isClip = false;
        voice.loops = false;
        voice.gain = volume;
        voice.pitch = 1;
        voice.SetPosition(position, 1);
        voice.Play(clip.samples);
    }

    /// <summary>
    /// Plays a stream, with the position and volume of the audio source if there is one. Returns false if no voice is available.
    /// </summary>
    public static bool Start(AudioStream stream, AudioSource? source)
    {
        if (TakeVoice(float.MaxValue) is not { } voice) return false;
        voice.source = source;
        voice.stream = stream;
        voice.isClip = false;
        voice.scale = 1;
        if (source is null) voice.ClearPosition();
        voice.UpdateFromSource();
        voice.Play(stream);
        return true;
    }

    public static void Stop(AudioStream stream)
    {
        for (int i = s_playing.Count - 1; i >= 0; i--)
            if (ReferenceEquals(s_playing[i].stream, stream)) Free(i);
    }

    public static bool IsPlaying(AudioSource source)
    {
        foreach (Voice voice in s_playing)
            if (voice.isClip && ReferenceEquals(voice.source, source)) return voice.isPlaying;
        foreach ((AudioSource waiting, _, _) in s_waiting)
            if (ReferenceEquals(waiting, source)) return true;
        return false;
    }

    public static void Stop(AudioSource source, bool onlyClip)
    {
        for (int i = s_playing.Count - 1; i >= 0; i--)
            if (ReferenceEquals(s_playing[i].source, source) && s_playing[i].stream is null && (s_playing[i].isClip || !onlyClip)) Free(i);
        for (int i = s_waiting.Count - 1; i >= 0; i--)
            if (ReferenceEquals(s_waiting[i].Source, source)) s_waiting.RemoveAt(i);
    }

    public static void Stop(AudioClip clip)
    {
        for (int i = s_playing.Count - 1; i >= 0; i--)
            if (ReferenceEquals(s_playing[i].clip, clip)) Free(i);
        for (int i = s_waiting.Count - 1; i >= 0; i--)
            if (ReferenceEquals(s_waiting[i].Clip, clip)) s_waiting.RemoveAt(i);
    }

    /// <summary>
    /// Returns an idle voice, or takes the voice of a quieter sound: of a short one if possible, otherwise of a looping clip.
    /// Returns null if there is none.
    /// </summary>
    /// <param name="loudness">Only sounds that are quieter than this can lose their voice.</param>
    /// <param name="maxShortSounds">While at least this many short sounds are playing, looping clips keep their voices.</param>
    static Voice? TakeVoice(float loudness, int maxShortSounds = SHORT_VOICES)
    {
        if (s_idle.Count == 0)
        {
            int softest = FindSofter(loudness, static voice => voice.isShort, out int count);
            if (softest < 0 && count < maxShortSounds) softest = FindSofter(loudness, static voice => voice.isClip && voice.loops, out _);
            if (softest < 0) return null;
            Voice replaced = s_playing[softest];
            if (replaced.isClip) s_waiting.Add((replaced.source!, replaced.clip!, replaced.position));
            Free(softest);
        }
        Voice voice = s_idle[^1];
        s_idle.RemoveAt(s_idle.Count - 1);
        s_playing.Add(voice);
        return voice;
    }

    /// <param name="count">Number of all voices that match, however loud they are.</param>
    static int FindSofter(float loudness, Predicate<Voice> matches, out int count)
    {
        int softest = -1;
        count = 0;
        for (int i = 0; i < s_playing.Count; i++)
        {
            if (!matches(s_playing[i])) continue;
            count++;
            if (s_playing[i].loudness < loudness)
            {
                softest = i;
                loudness = s_playing[i].loudness;
            }
        }
        return softest;
    }

    static void Free(int index)
    {
        Voice voice = s_playing[index];
        voice.Stop();
        voice.source = null;
        voice.clip = null;
        voice.stream = null;
        s_playing[index] = s_playing[^1];
        s_playing.RemoveAt(s_playing.Count - 1);
        s_idle.Add(voice);
    }

    sealed class Voice : AudioVoice
    {
        /// <summary>The audio source that plays the sound; null if the sound was started without one.</summary>
        public AudioSource? source;
        public AudioClip? clip;
        public AudioStream? stream;
        public float scale;
        /// <summary>Whether the sound is the source's own clip, which can loop.</summary>
        public bool isClip;

        public bool isShort => !isClip && stream is null;

        public static float GainOf(AudioSource source, float scale) =>
            source.volume * scale * (source.group is { isDestroyed: false } group ? group.gain : 1);

        /// <summary>Updates the voice from its audio source.</summary>
        public void UpdateFromSource()
        {
            if (stream is not null)
            {
                // A video continues silently if its audio source is disabled or destroyed.
                gain = (source is null ? 1 : source.isActiveAndEnabled ? GainOf(source, 1) : 0) * stream.volume;
                pitch = (source is null ? 1 : source.pitch) * stream.pitch;
            }
            if (source == null) return;
            if (stream is null)
            {
                gain = GainOf(source, scale);
                pitch = source.pitch;
            }
            loops = isClip && source.loop;
            if (source.isPlaced) SetPosition(source.transform.position, MathF.Max(source.reach, 0.01f));
            else ClearPosition();
        }
    }
}

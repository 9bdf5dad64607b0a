using System;
using System.Runtime.InteropServices;
using System.Threading;
using static SDL.SDL3;

namespace Engine;

/// <summary>
/// Mixes all sounds to stereo. If there is a sound card, a thread mixes slightly ahead of playback, so that slow frames don't interrupt the
/// sound.
/// </summary>
public static unsafe class AudioDevice
{
    public const int RATE = 48000;
    const int CHANNELS = 2, BYTES = CHANNELS * sizeof(float);
    /// <summary>
    /// Samples per channel: at most BLOCK are mixed in one step, about AHEAD are buffered ahead of playback, and KEPT are stored for
    /// <see cref="ReadLatest"/>.
    /// </summary>
    const int BLOCK = 512, AHEAD = 2048, KEPT = 16384;

    /// <summary>
    /// Maximum seconds of sound that are mixed per frame if there is no sound card. Prevents sounds from skipping the whole time for which
    /// the machine was suspended.
    /// </summary>
    const float LONGEST_STEP = 2;

    /// <summary>Held while sound is mixed, and by code that must not run during the mix.</summary>
    internal static readonly Lock s_mixing = new();

    static readonly float[] s_latest = new float[KEPT * CHANNELS];
    static readonly float[] s_block = new float[BLOCK * CHANNELS];
    static long s_mixed;
    static double s_pendingSamples;
    static Vector3 s_listenerPosition;

    static nint s_device, s_context;
    static ISoundOutput? s_output;
    static Thread? s_thread;
    static volatile bool s_isClosing, s_isPaused;
    static bool s_wasPaused;

    public static bool isOpen => s_device != 0;
    /// <summary>Whether there is a sound card or sound server that plays the mix.</summary>
    public static bool hasOutput => s_output is { isHeard: true };

    /// <summary>While this is true, all sounds are paused. They continue from the same position.</summary>
    public static bool isPaused { get => s_isPaused; set => s_isPaused = value; }

    /// <param name="isSilent">Whether to leave the sound card alone, for tests and offscreen drawing.</param>
    internal static void Open(bool isSilent)
    {
        // OpenAL is only used for mixing. Without this setting, it would also contact the sound servers, and wait half a minute for a
        // server that doesn't respond.
        if (OperatingSystem.IsLinux()) SetEnvironment("ALSOFT_DRIVERS", "null", 0);
        s_device = OpenAL.alcLoopbackOpenDeviceSOFT(null);
        int* attributes = stackalloc int[]
        {
            OpenAL.FORMAT_CHANNELS, OpenAL.STEREO, OpenAL.FORMAT_TYPE, OpenAL.FLOAT, OpenAL.FREQUENCY, RATE,
            OpenAL.HRTF, 0, OpenAL.OUTPUT_LIMITER, 1, 0,
        };
        s_context = s_device == 0 ? 0 : OpenAL.alcCreateContext(s_device, attributes);
        if (s_context == 0 || OpenAL.alcMakeContextCurrent(s_context) == 0)
            throw new DeviceException("Sound can't be played: the program's OpenAL library doesn't work on this machine.");
        if (!isSilent) OpenOutput();
    }

    internal static void Close()
    {
        s_isClosing = true;
        s_thread?.Join();
        s_thread = null;
        s_isClosing = false;
        s_output?.Close();
        s_output = null;
        AudioVoice.ClearAll();
        OpenAL.alcMakeContextCurrent(0);
        OpenAL.alcDestroyContext(s_context);
        OpenAL.alcCloseDevice(s_device);
        s_context = s_device = 0;
    }

    /// <summary>
    /// Without a sound card, mixes the sound of a frame, so that sounds still end. Otherwise does nothing, because a thread mixes.
    /// </summary>
    internal static void Advance(float seconds)
    {
        if (hasOutput) return;
        s_pendingSamples += Math.Min(seconds, LONGEST_STEP) * (double)RATE;
        while (s_pendingSamples >= 1)
        {
            int count = (int)Math.Min(s_pendingSamples, BLOCK);
            Mix(count);
            s_pendingSamples -= count;
        }
    }

    internal static void Reset()
    {
        lock (s_mixing) Array.Clear(s_latest);
        s_pendingSamples = 0;
        isPaused = false;
        SetListener(1);
    }

    internal static void SetListener(float volume) => OpenAL.alListenerf(OpenAL.GAIN, volume >= 0 ? MathF.Min(volume, 16) : 0);

    internal static void SetListener(Vector3 position, Vector3 forward, Vector3 up)
    {
        s_listenerPosition = position;
        OpenAL.alListener3f(OpenAL.POSITION, position.x, position.y, -position.z);
        float* axes = stackalloc float[] { forward.x, forward.y, -forward.z, up.x, up.y, -up.z };
        OpenAL.alListenerfv(OpenAL.ORIENTATION, axes);
    }

    /// <summary>
    /// Returns the fraction of a sound's volume that reaches the listener. Uses the same formula as OpenAL, which mixes the sounds.
    /// </summary>
    internal static float AttenuationAt(Vector3 position, float reach)
    {
        float distance = Vector3.Distance(position, s_listenerPosition);
        return distance > reach ? reach / distance : 1;
    }

    /// <summary>
    /// Copies the last mixed samples of a channel; 0 is the left one.
    /// Samples that are no longer stored are returned as silence.
    /// </summary>
    public static void ReadLatest(Span<float> samples, int channel)
    {
        if (channel is < 0 or >= CHANNELS)
            throw new ArgumentOutOfRangeException(nameof(channel), channel, $"The mix has the channels 0 to {CHANNELS - 1}");
        int unknown = Math.Max(samples.Length - KEPT, 0);
        samples[..unknown].Clear();
        lock (s_mixing)
        {
            long start = s_mixed - samples.Length + KEPT;
            for (int i = unknown; i < samples.Length; i++) samples[i] = s_latest[(int)((start + i) % KEPT) * CHANNELS + channel];
        }
    }

    static void OpenOutput()
    {
        // The buffer for the sound server is one block larger than the one for SDL, because it also contains samples that are already on
        // their way to the output.
        if (SDL_GetHint(SDL_HINT_AUDIO_DRIVER) == null) s_output = PulseAudio.Open(RATE, CHANNELS, (AHEAD + 2 * BLOCK) * BYTES);
        s_output ??= SdlAudio.Open(RATE, CHANNELS, (AHEAD + BLOCK) * BYTES);
        if (s_output is null)
        {
            Log.Info("Audio", $"Sound is disabled, because no sound card could be opened: {SDL_GetError()}");
            return;
        }
        s_thread = new Thread(Feed) { IsBackground = true, Name = "sound", Priority = ThreadPriority.Highest };
        s_thread.Start();
    }

    static void Feed()
    {
        while (!s_isClosing)
        {
            if (s_output!.GetWritableBytes() < BLOCK * BYTES)
            {
                Thread.Sleep(4);
                continue;
            }
            Mix(BLOCK);
            s_output.Write(s_block);
        }
    }

    static void Mix(int count)
    {
        lock (s_mixing)
        {
            bool paused = isPaused;
            if (paused && s_wasPaused) Array.Clear(s_block);
            else
                fixed (float* samples = s_block) OpenAL.alcRenderSamplesSOFT(s_device, samples, count);
            if (paused != s_wasPaused) Fade(s_block.AsSpan(0, count * CHANNELS), isIn: s_wasPaused);
            s_wasPaused = paused;
            int at = (int)(s_mixed % KEPT), first = Math.Min(count, KEPT - at);
            Array.Copy(s_block, 0, s_latest, at * CHANNELS, first * CHANNELS);
            Array.Copy(s_block, first * CHANNELS, s_latest, 0, (count - first) * CHANNELS);
            s_mixed += count;
        }
    }

    /// <summary>Fades a block in or out, because an abrupt pause would click.</summary>
    static void Fade(Span<float> samples, bool isIn)
    {
        for (int i = 0; i < samples.Length; i++) samples[i] *= (isIn ? i + 1f : samples.Length - i) / samples.Length;
    }

    /// <summary>Sets an environment variable for native libraries, which don't see those that .NET sets.</summary>
    [DllImport("libc", EntryPoint = "setenv")] static extern int SetEnvironment(string name, string value, int replaces);
}

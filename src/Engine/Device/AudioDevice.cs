using System;
using System.Runtime.InteropServices;
using System.Threading;
using static SDL.SDL3;

namespace Engine;

/// <summary>
/// Mixes all sound into stereo, always into memory.
/// Where there is a sound card a thread hands it the mix a little ahead of time, so that no slow frame is heard;
/// without one each frame mixes as much as its time asks for, so that sounds still end.
/// </summary>
public static unsafe class AudioDevice
{
    public const int RATE = 48000;
    const int CHANNELS = 2, BYTES = CHANNELS * sizeof(float);
    /// <summary>
    /// In samples of each channel: what is mixed at once, how much the card has in advance, what is kept for whoever looks at it.
    /// </summary>
    const int BLOCK = 512, AHEAD = 2048, KEPT = 16384;

    /// <summary>
    /// Seconds that a frame mixes at most. After a longer standstill, such as a machine's sleep, sounds go on where they were, as with a card.
    /// </summary>
    const float LONGEST_STEP = 2;

    /// <summary>Held while sound is mixed, and by whoever changes what the mix reads.</summary>
    internal static readonly Lock s_mixing = new();

    static readonly float[] s_latest = new float[KEPT * CHANNELS];
    static readonly float[] s_block = new float[BLOCK * CHANNELS];
    static long s_mixed;
    static double s_owed;
    static Vector3 s_ear;

    static nint s_device, s_context;
    static ISoundOutput? s_output;
    static Thread? s_thread;
    static volatile bool s_isClosing, s_isPaused;
    static bool s_wasStill;

    public static bool isOpen => s_device != 0;
    /// <summary>Whether anybody can hear it.</summary>
    public static bool hasCard => s_output is { isHeard: true };

    /// <summary>All sounds wait, and go on where they were.</summary>
    public static bool isPaused { get => s_isPaused; set => s_isPaused = value; }

    /// <param name="isSilent">Leaves the sound card alone, for tests and pictures.</param>
    internal static void Open(bool isSilent)
    {
        // The library only mixes. Else it would ask the sound servers, too, and wait half a minute for one that doesn't answer.
        if (OperatingSystem.IsLinux()) SetEnvironment("ALSOFT_DRIVERS", "null", 0);
        s_device = OpenAL.alcLoopbackOpenDeviceSOFT(null);
        int* attributes = stackalloc int[]
        {
            OpenAL.FORMAT_CHANNELS, OpenAL.STEREO, OpenAL.FORMAT_TYPE, OpenAL.FLOAT, OpenAL.FREQUENCY, RATE,
            OpenAL.HRTF, 0, OpenAL.OUTPUT_LIMITER, 1, 0,
        };
        s_context = s_device == 0 ? 0 : OpenAL.alcCreateContext(s_device, attributes);
        if (s_context == 0 || OpenAL.alcMakeContextCurrent(s_context) == 0)
            throw new DeviceException("Sound can't be mixed here: the program's OpenAL library doesn't fit this machine.");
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
        AudioVoice.ForgetAll();
        OpenAL.alcMakeContextCurrent(0);
        OpenAL.alcDestroyContext(s_context);
        OpenAL.alcCloseDevice(s_device);
        s_context = s_device = 0;
    }

    /// <summary>Where no card asks for sound: the mix of so many seconds.</summary>
    internal static void Advance(float seconds)
    {
        if (hasCard) return;
        s_owed += Math.Min(seconds, LONGEST_STEP) * (double)RATE;
        while (s_owed >= 1)
        {
            int count = (int)Math.Min(s_owed, BLOCK);
            Mix(count);
            s_owed -= count;
        }
    }

    internal static void Reset()
    {
        lock (s_mixing) Array.Clear(s_latest);
        s_owed = 0;
        isPaused = false;
        SetListener(1);
    }

    internal static void SetListener(float volume) => OpenAL.alListenerf(OpenAL.GAIN, volume >= 0 ? MathF.Min(volume, 16) : 0);

    internal static void SetListener(Vector3 position, Vector3 forward, Vector3 up)
    {
        s_ear = position;
        OpenAL.alListener3f(OpenAL.POSITION, position.x, position.y, -position.z);
        float* axes = stackalloc float[] { forward.x, forward.y, -forward.z, up.x, up.y, -up.z };
        OpenAL.alListenerfv(OpenAL.ORIENTATION, axes);
    }

    /// <summary>How much of a sound's loudness reaches the listener, as the mix has it.</summary>
    internal static float AttenuationAt(Vector3 position, float reach)
    {
        float distance = Vector3.Distance(position, s_ear);
        return distance > reach ? reach / distance : 1;
    }

    /// <summary>
    /// The last samples of a channel that were mixed, 0 being the left one.
    /// What is older than the device remembers is silence.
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
        // The server counts what is on its way to the output, too.
        if (SDL_GetHint(SDL_HINT_AUDIO_DRIVER) == null) s_output = PulseAudio.Open(RATE, CHANNELS, (AHEAD + 2 * BLOCK) * BYTES);
        s_output ??= SdlAudio.Open(RATE, CHANNELS, (AHEAD + BLOCK) * BYTES);
        if (s_output is null)
        {
            Log.Info("Audio", $"There is no sound: {SDL_GetError()}");
            return;
        }
        s_thread = new Thread(Feed) { IsBackground = true, Name = "sound", Priority = ThreadPriority.Highest };
        s_thread.Start();
    }

    static void Feed()
    {
        while (!s_isClosing)
        {
            if (s_output!.FindRoom() < BLOCK * BYTES)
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
            bool isStill = isPaused;
            if (isStill && s_wasStill) Array.Clear(s_block);
            else
                fixed (float* samples = s_block) OpenAL.alcRenderSamplesSOFT(s_device, samples, count);
            if (isStill != s_wasStill) Fade(s_block.AsSpan(0, count * CHANNELS), isIn: s_wasStill);
            s_wasStill = isStill;
            int at = (int)(s_mixed % KEPT), first = Math.Min(count, KEPT - at);
            Array.Copy(s_block, 0, s_latest, at * CHANNELS, first * CHANNELS);
            Array.Copy(s_block, first * CHANNELS, s_latest, 0, (count - first) * CHANNELS);
            s_mixed += count;
        }
    }

    /// <summary>A pause that cut the waves would click.</summary>
    static void Fade(Span<float> samples, bool isIn)
    {
        for (int i = 0; i < samples.Length; i++) samples[i] *= (isIn ? i + 1f : samples.Length - i) / samples.Length;
    }

    /// <summary>Libraries don't see what .NET sets.</summary>
    [DllImport("libc", EntryPoint = "setenv")] static extern int SetEnvironment(string name, string value, int replaces);
}

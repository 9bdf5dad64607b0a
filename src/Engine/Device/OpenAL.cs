using System.Runtime.InteropServices;

namespace Engine;

/// <summary>The functions of OpenAL Soft that the engine uses. The library is shipped with the program.</summary>
static unsafe class OpenAL
{
    const string LIBRARY = "openal";

    // Attributes of the device and its context.
    public const int FORMAT_CHANNELS = 0x1990, FORMAT_TYPE = 0x1991, FREQUENCY = 0x1007, MONO_SOURCES = 0x1010,
        HRTF = 0x1992, OUTPUT_LIMITER = 0x199A;
    public const int STEREO = 0x1501, FLOAT = 0x1406;

    // Attributes of sources and of the listener.
    public const int RELATIVE = 0x202, PITCH = 0x1003, POSITION = 0x1004, BUFFER = 0x1009, GAIN = 0x100A, ORIENTATION = 0x100F,
        STATE = 0x1010, PLAYING = 0x1012, REFERENCE_DISTANCE = 0x1020, DIRECT_CHANNELS = 0x1033, SPATIALIZE = 0x1214;
    public const int REMIX_UNMATCHED = 2;

    public const int MONO16 = 0x1101, STEREO16 = 0x1103;

    [DllImport(LIBRARY)] public static extern nint alcLoopbackOpenDeviceSOFT(byte* name);
    [DllImport(LIBRARY)] public static extern nint alcCreateContext(nint device, int* attributes);
    [DllImport(LIBRARY)] public static extern byte alcMakeContextCurrent(nint context);
    [DllImport(LIBRARY)] public static extern void alcDestroyContext(nint context);
    [DllImport(LIBRARY)] public static extern byte alcCloseDevice(nint device);
    [DllImport(LIBRARY)] public static extern void alcRenderSamplesSOFT(nint device, float* samples, int count);

    [DllImport(LIBRARY)] public static extern void alListenerf(int what, float value);
    [DllImport(LIBRARY)] public static extern void alListener3f(int what, float x, float y, float z);
    [DllImport(LIBRARY)] public static extern void alListenerfv(int what, float* values);

    [DllImport(LIBRARY)] public static extern void alGenBuffers(int count, uint* buffers);
    /// <summary>
    /// Sets a callback that writes the buffer's samples during playback. The sound ends when it writes fewer bytes than requested.
    /// </summary>
    /// <param name="callback">
    /// Takes <paramref name="number"/>, the address to write to, and how many bytes are requested. Returns how many it has written.
    /// </param>
    [DllImport(LIBRARY)] public static extern void alBufferCallbackSOFT(uint buffer, int format, int frequency,
        delegate* unmanaged<nint, short*, int, int> callback, nint number);

    [DllImport(LIBRARY)] public static extern void alGenSources(int count, uint* sources);
    [DllImport(LIBRARY)] public static extern void alSourcef(uint source, int what, float value);
    [DllImport(LIBRARY)] public static extern void alSource3f(uint source, int what, float x, float y, float z);
    [DllImport(LIBRARY)] public static extern void alSourcei(uint source, int what, int value);
    [DllImport(LIBRARY)] public static extern void alGetSourcei(uint source, int what, int* value);
    [DllImport(LIBRARY)] public static extern void alSourcePlay(uint source);
    [DllImport(LIBRARY)] public static extern void alSourceStop(uint source);
    [DllImport(LIBRARY)] public static extern int alGetError();
}

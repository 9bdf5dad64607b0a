using System;
using System.Runtime.InteropServices;
using System.Threading;

namespace Engine;

/// <summary>Plays through the sound server of Linux. SDL can do this, too, but it crashes if the server has no output.</summary>
sealed unsafe class PulseAudio : ISoundOutput
{
    const string LIBRARY = "libpulse.so.0";
    /// <summary>
    /// Milliseconds between attempts to connect to the server or to an output. Also the longest time that Open waits.
    /// </summary>
    const int RETRY_MILLISECONDS = 1000;

    readonly nint _loop = pa_mainloop_new();
    readonly SampleSpec _format;
    readonly BufferSizes _sizes;
    nint _context, _stream;
    long _nextTry;
    volatile bool _isHeard;

    PulseAudio(int rate, int channels, int ahead)
    {
        const int FLOAT = 5;
        const uint ANY = uint.MaxValue;
        _format = new SampleSpec(FLOAT, (uint)rate, (byte)channels);
        _sizes = new BufferSizes(ANY, (uint)ahead, ANY, ANY, ANY);
    }

    /// <summary>Whether the server has an output that plays the sound.</summary>
    public bool isHeard => _isHeard;

    /// <summary>
    /// Returns null if there is no server. If the server is slow to respond, the program continues, and sound starts later.
    /// </summary>
    /// <param name="ahead">How many bytes the server buffers ahead of playback.</param>
    public static PulseAudio? Open(int rate, int channels, int ahead)
    {
        if (!NativeLibrary.TryLoad(LIBRARY, out _)) return null;
        var server = new PulseAudio(rate, channels, ahead);
        server.Connect();
        long end = Environment.TickCount64 + RETRY_MILLISECONDS;
        while (server.isConnecting && Environment.TickCount64 < end)
            if (pa_mainloop_iterate(server._loop, 0, null) == 0) Thread.Sleep(1);
        if (server.isConnecting || pa_context_get_state(server._context) == ContextState.Ready) return server;
        server.Close();
        return null;
    }

    public void Close()
    {
        Disconnect();
        pa_mainloop_free(_loop);
    }

    /// <summary>Must be called regularly, because it also processes the server's messages.</summary>
    public int GetWritableBytes()
    {
        while (pa_mainloop_iterate(_loop, 0, null) > 0) { }
        if (_context == 0)
        {
            if (Environment.TickCount64 >= _nextTry) Connect();
            return 0;
        }
        ContextState server = pa_context_get_state(_context);
        if (server == ContextState.Ready && _stream == 0) Begin();
        StreamState output = _stream == 0 ? StreamState.Creating : pa_stream_get_state(_stream);
        _isHeard = output == StreamState.Ready;
        if (server is ContextState.Unconnected or > ContextState.Ready || output is StreamState.Unconnected or > StreamState.Ready)
            Disconnect();
        return _isHeard ? (int)Math.Min(pa_stream_writable_size(_stream), int.MaxValue) : 0;
    }

    public void Write(ReadOnlySpan<float> samples)
    {
        fixed (float* first = samples) pa_stream_write(_stream, first, (nuint)samples.Length * sizeof(float), 0, 0, 0);
    }

    bool isConnecting => pa_context_get_state(_context) is > ContextState.Unconnected and < ContextState.Ready;

    void Connect()
    {
        _context = pa_context_new(pa_mainloop_get_api(_loop), AppDomain.CurrentDomain.FriendlyName);
        pa_context_connect(_context, null, 0, 0);
    }

    void Begin()
    {
        const int ADJUST_LATENCY = 0x2000;
        _stream = pa_stream_new(_context, "game", _format, 0);
        pa_stream_connect_playback(_stream, null, _sizes, ADJUST_LATENCY, 0, 0);
    }

    void Disconnect()
    {
        _isHeard = false;
        _nextTry = Environment.TickCount64 + RETRY_MILLISECONDS;
        if (_context == 0) return;
        if (_stream != 0) pa_stream_unref(_stream);
        pa_context_disconnect(_context);
        pa_context_unref(_context);
        _context = _stream = 0;
    }

    enum ContextState { Unconnected, Connecting, Authorizing, SettingName, Ready, Failed, Terminated }
    enum StreamState { Unconnected, Creating, Ready, Failed, Terminated }

    readonly record struct SampleSpec(int format, uint rate, byte channels);

    /// <summary>
    /// The buffer's sizes in bytes: maximum, target, minimum before playback starts, smallest request, and size for recording.
    /// </summary>
    readonly record struct BufferSizes(uint all, uint ahead, uint before, uint least, uint recorded);

    [DllImport(LIBRARY)] static extern nint pa_mainloop_new();
    [DllImport(LIBRARY)] static extern void pa_mainloop_free(nint loop);
    [DllImport(LIBRARY)] static extern nint pa_mainloop_get_api(nint loop);
    [DllImport(LIBRARY)] static extern int pa_mainloop_iterate(nint loop, int waits, int* result);
    [DllImport(LIBRARY)] static extern nint pa_context_new(nint api, [MarshalAs(UnmanagedType.LPUTF8Str)] string name);
    [DllImport(LIBRARY)] static extern int pa_context_connect(nint context, byte* server, int flags, nint calls);
    [DllImport(LIBRARY)] static extern ContextState pa_context_get_state(nint context);
    [DllImport(LIBRARY)] static extern void pa_context_disconnect(nint context);
    [DllImport(LIBRARY)] static extern void pa_context_unref(nint context);
    [DllImport(LIBRARY)] static extern nint pa_stream_new(
        nint context, [MarshalAs(UnmanagedType.LPUTF8Str)] string name, in SampleSpec format, nint map);
    [DllImport(LIBRARY)] static extern int pa_stream_connect_playback(
        nint stream, byte* output, in BufferSizes sizes, int flags, nint volume, nint other);
    [DllImport(LIBRARY)] static extern StreamState pa_stream_get_state(nint stream);
    [DllImport(LIBRARY)] static extern nuint pa_stream_writable_size(nint stream);
    [DllImport(LIBRARY)] static extern int pa_stream_write(nint stream, float* samples, nuint bytes, nint free, long offset, int seek);
    [DllImport(LIBRARY)] static extern void pa_stream_unref(nint stream);
}

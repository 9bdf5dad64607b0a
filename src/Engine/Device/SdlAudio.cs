using System;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Engine;

/// <summary>Plays on the system's sound card, through any driver that SDL finds for it.</summary>
sealed unsafe class SdlAudio : ISoundOutput
{
    readonly SDL_AudioStream* _card;
    readonly int _ahead;

    SdlAudio(SDL_AudioStream* card, int ahead)
    {
        _card = card;
        _ahead = ahead;
    }

    /// <summary>Returns null if there is no sound card; SDL_GetError then tells why.</summary>
    /// <param name="ahead">How many bytes are buffered ahead of playback.</param>
    public static SdlAudio? Open(int rate, int channels, int ahead)
    {
        SilenceDriver();
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO)) return null;
        var format = new SDL_AudioSpec { format = SDL_AUDIO_F32, channels = channels, freq = rate };
        SDL_AudioStream* card = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format, null, 0);
        if (card == null) return null;
        SDL_ResumeAudioStreamDevice(card);
        return new SdlAudio(card, ahead);
    }

    public bool isHeard => true;
    public int GetWritableBytes() => _ahead - SDL_GetAudioStreamQueued(_card);
    public void Close() => SDL_DestroyAudioStream(_card);

    public void Write(ReadOnlySpan<float> samples)
    {
        fixed (float* first = samples) SDL_PutAudioStreamData(_card, (nint)first, samples.Length * sizeof(float));
    }

    /// <summary>
    /// Stops the sound library of Linux from printing many lines to the terminal if there is no sound card. The engine logs a single line.
    /// </summary>
    static void SilenceDriver()
    {
        if (!NativeLibrary.TryLoad("libasound.so.2", out nint library)) return;
        if (NativeLibrary.TryGetExport(library, "snd_lib_error_set_handler", out nint set))
            ((delegate* unmanaged[Cdecl]<delegate* unmanaged[Cdecl]<void>, int>)set)(&Ignore);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Ignore() { }
}

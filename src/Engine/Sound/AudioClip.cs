/*
 * Keeps a sound's encoded file and decodes it once, on first use or earlier through Prepare; the
 * samples stay until destruction.
 */
namespace Engine;

/// <summary>A sound that can be played: a WAV or Ogg Vorbis file.</summary>
[Stored]
public sealed partial class AudioClip : Object, IStoredHooks, IDecodedSize
{
    [Stored] byte[] _file = [];
    AudioSamples? _samples;

    public static AudioClip FromFile(byte[] file) => new() { _file = file };

    /// <summary>In seconds.</summary>
    public float length => samples.seconds;

    /// <summary>
    /// Reading this decodes the file if needed. The cast makes the multiplication 64-bit.
    /// </summary>
    public long decodedSize => (long)samples.count * sizeof(short);

    internal AudioSamples samples
    {
        get
        {
            CheckAlive();
            return _samples ??= AudioCodec.Decode(_file);
        }
    }

    void IStoredHooks.Prepare() => _samples = AudioCodec.Decode(_file);

    protected override void OnDestroy()
    {
        // Comes first, so playback is told to stop before the samples are dropped.
        Sounds.Stop(this);
        _samples = null;
    }
}

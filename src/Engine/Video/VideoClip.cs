using System.IO;

namespace Engine.Video;

/// <summary>A film that can be played: a WebM file with VP8 or VP9 pictures, and Opus or Vorbis sound.</summary>
[Stored]
public sealed partial class VideoClip : Object, IStoredHooks, IDecodedSize
{
    [Stored] byte[] _file = [];
    WebmFile? _opened;

    public static VideoClip FromFile(byte[] file) => new() { _file = file };

    public long decodedSize => _file.Length;

    /// <summary>One that can't be read is an error that says why.</summary>
    internal WebmFile opened
    {
        get
        {
            CheckAlive();
            return _opened ??= new WebmFile(_file);
        }
    }

    /// <summary>One that can't be played would show nothing in the game, as only an empty one is meant to.</summary>
    void IStoredHooks.BeforeStore()
    {
        if (_file.Length > 0) Film.Check(opened);
    }

    void IStoredHooks.Prepare()
    {
        try
        {
            _ = opened;
        }
        catch (InvalidDataException)
        {
            // Whoever plays it hears of that.
        }
    }
}

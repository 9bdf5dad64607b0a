using System.IO;

namespace Engine.Video;

/// <summary>A film that can be played: a WebM file with VP8 or VP9 pictures, and Opus or Vorbis sound.</summary>
[Stored]
public sealed partial class VideoClip : Object, IStoredHooks, IDecodedSize
{
    [Stored] byte[] _file = [];
    WebmFile? _opened;

    public static VideoClip FromFile(byte[] file) => new() { _file = file };

    public long decodedSize => opened.bytes.Length;

    /// <summary>One that can't be read is an error that says why.</summary>
    internal WebmFile opened
    {
        get
        {
            CheckAlive();
            return _opened ??= new WebmFile(_file);
        }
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

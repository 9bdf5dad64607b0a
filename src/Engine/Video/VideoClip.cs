using System.IO;

namespace Engine.Video;

/// <summary>A video that can be played: a WebM file with VP8 or VP9 frames, and Opus or Vorbis sound.</summary>
[Stored]
public sealed partial class VideoClip : Object, IStoredHooks, IDecodedSize
{
    [Stored] byte[] _file = [];
    WebmFile? _opened;

    public static VideoClip FromFile(byte[] file) => new() { _file = file };

    public long decodedSize => _file.Length;

    /// <summary>The parsed file. Throws an <see cref="InvalidDataException"/> with the reason if it can't be read.</summary>
    internal WebmFile opened
    {
        get
        {
            CheckAlive();
            return _opened ??= new WebmFile(_file);
        }
    }

    /// <summary>
    /// Checks the video, so that a mistake is found before the game runs. Clips without a file are allowed.
    /// </summary>
    void IStoredHooks.BeforeStore()
    {
        if (_file.Length > 0) VideoDecoder.Check(opened);
    }

    void IStoredHooks.Prepare()
    {
        try
        {
            _ = opened;
        }
        catch (InvalidDataException)
        {
            // An unreadable file is only reported when a video player plays the clip.
        }
    }
}

using System;
using System.IO;
using Engine;
using Norq.Archive;

namespace Norq;

// Pictures from the web, kept beside the downloaded content under the hash of their address.
public static partial class LuaExtensions
{
    /// <summary>Null when it wasn't kept, or isn't a picture.</summary>
    public static Texture2D? ReadWebTextureFromLocal(string uri)
    {
        string path = ArchiveManifest.GetExternPathFromHashValue(ArchiveManifest.GetHashValue(uri));
        return File.Exists(path) ? Platform.Decode(File.ReadAllBytes(path)) : null;
    }

    /// <summary>Never over a file of the game, whatever the address.</summary>
    public static void WriteWebTextureToLocal(string uri, Texture2D texture)
    {
        ulong hash = ArchiveManifest.GetHashValue(uri);
        if (Framework.Archives?.IsContent(hash) == true)
            throw new ArgumentException($"\"{uri}\" names a file of the game, no picture", nameof(uri));
        Directory.CreateDirectory(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH);
        Files.WriteAtomically(ArchiveManifest.GetExternPathFromHashValue(hash), texture.EncodeJpeg());
    }
}

using System;
using System.IO;
using Engine;
using Norq.Archive;

namespace Norq;

// Images from the web, stored with the downloaded content under the hash of their address.
public static partial class LuaExtensions
{
    /// <summary>Returns null if the image wasn't stored or can't be decoded.</summary>
    public static Texture2D? ReadWebTextureFromLocal(string uri)
    {
        string path = ArchiveManifest.GetExternPathFromHashValue(ArchiveManifest.GetHashValue(uri));
        return File.Exists(path) ? Platform.Decode(Files.Read(path)) : null;
    }

    /// <summary>Throws if the address has the same hash as a file of the game, which would be overwritten.</summary>
    public static void WriteWebTextureToLocal(string uri, Texture2D texture)
    {
        ulong hash = ArchiveManifest.GetHashValue(uri);
        if (Framework.Archives?.IsContent(hash) == true)
            throw new ArgumentException($"\"{uri}\" has the hash of a game file, so its image can't be stored", nameof(uri));
        Directory.CreateDirectory(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH);
        Files.WriteAtomically(ArchiveManifest.GetExternPathFromHashValue(hash), texture.EncodeJpeg());
    }
}

using System.IO;
using Norq.PlatformServices;
using Norq.Utils.Encoding;

namespace Norq.Archive;

// Names and paths of content files. The game uses readable names, such as "ArchiveManifest". On disk and on the file server, a content
// file is named after the hash of its readable name.
public sealed partial class ArchiveManifest
{
    public static string ARCHIVE_MANIFEST_NAME { get; set; } = "ArchiveManifest";
    public static string ARCHIVE_ADDRESSABLE_MANIFEST_NAME { get; set; } = "ArchiveAddressableManifest";
    public static string ARCHIVE_DATABASE_NAME { get; set; } = "ArchiveDatabase";
    public static string APP_MANIFEST_NAME { get; set; } = "AppManifest";
    public static string APP_UPDATER_NAME { get; set; } = "updater.exe";

    public static string PERSISTENT_DATA_PATH { get; set; } = Platform.persistentDataPath;
    /// <summary>Folder of downloaded files.</summary>
    public static string ARCHIVE_DATA_EXTERN_PATH { get; set; } = Path.Combine(PERSISTENT_DATA_PATH, "ExternArchiveData");
    /// <summary>Folder of files copied from the application package.</summary>
    public static string ARCHIVE_DATA_PATH { get; set; } = Path.Combine(PERSISTENT_DATA_PATH, "ArchiveData");

    public static ulong GetHashValue(string name) => Fnv1a64.GetHashValue(name);
    public static string GetFileNameFromHashValue(ulong hash) => hash.ToString("X16");

    /// <summary>Returns the 8 bytes of the hash, most significant first.</summary>
    public static byte[] GetPasswordFromHashValue(ulong hash)
    {
        var key = new byte[sizeof(ulong)];
        System.Buffers.Binary.BinaryPrimitives.WriteUInt64BigEndian(key, hash);
        return key;
    }

    /// <summary>Converts a content file's readable name, such as "ArchiveManifest", to its name on disk.</summary>
    public static string GetFileName(string name) => GetFileNameFromHashValue(GetHashValue(name));
    /// <summary>Derives a file's encryption key from its readable name.</summary>
    public static byte[] GetPassword(string name) => GetPasswordFromHashValue(GetHashValue(name));

    public static string GetInternPathFromHashValue(ulong hash) => Path.Combine(ARCHIVE_DATA_PATH, GetFileNameFromHashValue(hash));
    public static string GetExternPathFromHashValue(ulong hash) => Path.Combine(ARCHIVE_DATA_EXTERN_PATH, GetFileNameFromHashValue(hash));

    /// <summary>
    /// Returns the path of a content file, preferably of the downloaded version. Copies the packaged version to disk if necessary. The
    /// returned path may not exist.
    /// </summary>
    public static string GetValidPathFromHashValue(ulong hash)
    {
        string path = GetExternPathFromHashValue(hash);
        if (File.Exists(path)) return path;
        path = GetInternPathFromHashValue(hash);
        PrepareInternalAssetFile(path);
        return path;
    }

    public static void PrepareInternalAssetFile(string path)
    {
        if (!File.Exists(path)) AndroidUtils.CopyAssetFile(Path.GetFileName(path), path);
    }

    public static string GetRemotePathFromHashValue(string remote, ulong hash) =>
        remote.Length == 0 || remote.EndsWith('/') ? remote + GetFileNameFromHashValue(hash) : $"{remote}/{GetFileNameFromHashValue(hash)}";

    /// <summary>Returns the platform's folder on the file server; null if the platform is unknown.</summary>
    public static string? GetPlatformIdentifier(string platform) => Platform.GetIdentifier(platform);
}

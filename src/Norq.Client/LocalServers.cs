using System;
using System.Globalization;
using System.IO;
using Norq.Archive;
using Norq.DevServers;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// Servers on this machine, which replace the game's servers on the internet: they tell the game the current version,
/// and serve the release that was packed next to the program.
/// </summary>
sealed class LocalServers : IDisposable
{
    readonly FileServer _files;
    readonly BalanceServer _balance;

    LocalServers(string folder)
    {
        _files = new FileServer(folder) { Speed = int.Parse(Settings.Get("downloadSpeed", "0"), CultureInfo.InvariantCulture) };
        _balance = new BalanceServer(int.Parse(Settings.Get("balanceServerPort", "0"), CultureInfo.InvariantCulture))
        {
            FileServer = _files.Address,
            // Read for each request, so that a release that is packed while the game runs is used from the next start.
            MinorVersion = () => FindRequiredVersion(folder),
        };
        if (Settings.Get("webSite") == null) Settings.Set("webSite", _files.Address);
        Settings.Set("balanceServerPort", _balance.Port.ToString(CultureInfo.InvariantCulture));
    }

    /// <summary>Returns null if the settings name another server, or there is no packed release.</summary>
    public static LocalServers? Start()
    {
        string folder = Settings.Get("remote", Path.Combine(ApplicationPackage.Folder, "..", "remote"));
        bool isPacked = File.Exists(Path.Combine(folder, ArchiveManifest.GetFileName(ArchiveManifest.ARCHIVE_MANIFEST_NAME)));
        return isPacked && Settings.Get("balanceServer") == null ? new LocalServers(folder) : null;
    }

    /// <summary>
    /// Returns the lowest version that the game accepts without an update: that of the packed release if exactly its files have been
    /// downloaded, otherwise int.MaxValue, which always causes an update. Version numbers alone don't tell, because several copies of the
    /// program share one download folder, but number their releases separately.
    /// </summary>
    static int FindRequiredVersion(string folder)
    {
        if (ArchiveManifest.Load(folder) is not { } served) return 0;
        ArchiveManifest? downloaded = ArchiveManifest.Load(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH);
        return downloaded?.items.AsSpan().SequenceEqual(served.items) == true ? served.minorVersion : int.MaxValue;
    }

    public void Dispose()
    {
        _balance.Dispose();
        _files.Dispose();
    }
}

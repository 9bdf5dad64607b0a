using System;
using System.Globalization;
using System.IO;
using Norq.Archive;
using Norq.DevServers;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// A game without servers in the world brings its own: they tell it what is current, and serve the release that was packed beside the program.
/// </summary>
sealed class HomeServers : IDisposable
{
    readonly FileServer _files;
    readonly BalanceServer _balance;

    HomeServers(string folder)
    {
        _files = new FileServer(folder) { Speed = int.Parse(Settings.Get("downloadSpeed", "0"), CultureInfo.InvariantCulture) };
        _balance = new BalanceServer(int.Parse(Settings.Get("balanceServerPort", "0"), CultureInfo.InvariantCulture))
        {
            FileServer = _files.Address,
            MinorVersion = () => NeededOf(folder), // packed anew while the game runs, it comes with the next start
        };
        if (Settings.Get("webSite") == null) Settings.Set("webSite", _files.Address);
        Settings.Set("balanceServerPort", _balance.Port.ToString(CultureInfo.InvariantCulture));
    }

    /// <summary>None when the settings name others.</summary>
    public static HomeServers? Start()
    {
        string folder = Settings.Get("remote", Path.Combine(ApplicationPackage.Folder, "..", "remote"));
        bool isThere = File.Exists(Path.Combine(folder, ArchiveManifest.GetFileName(ArchiveManifest.ARCHIVE_MANIFEST_NAME)));
        return isThere && Settings.Get("balanceServer") == null ? new HomeServers(folder) : null;
    }

    /// <summary>
    /// The version that a device needs at least. Each copy of the program counts its own releases, while all keep their downloads in one place: a number
    /// says nothing where another copy's files lie, so no number will do there.
    /// </summary>
    static int NeededOf(string folder)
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

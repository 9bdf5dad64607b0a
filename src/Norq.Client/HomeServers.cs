using System;
using System.Globalization;
using System.IO;
using Norq.Archive;
using Norq.DevServers;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>A game without servers in the world brings its own: they tell it what is current, and serve the release that was packed beside the program.</summary>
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
            MinorVersion = () => ArchiveManifest.Load(folder)?.minorVersion ?? 0, // packed anew while the game runs, it comes with the next start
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

    public void Dispose()
    {
        _balance.Dispose();
        _files.Dispose();
    }
}

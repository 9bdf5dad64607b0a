using System;
using System.Globalization;
using System.IO;
using Norq.Archive;
using Norq.DevServers;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// Local replacements for two of the game's servers.
/// The balance server tells the game whether its content is up to date, and the file server offers the packed release.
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
            // The version is determined for each request, because a new release may be packed while the game is running.
            MinorVersion = () => FindRequiredVersion(folder),
        };
        if (Settings.Get("webSite") == null) Settings.Set("webSite", _files.Address);
        string port = _balance.Port.ToString(CultureInfo.InvariantCulture);
        Settings.Set("balanceServerPort", port);
        Settings.Set("balanceServerPortCN", port);
    }

    /// <summary>Returns null if the settings name another server, or there is no packed release.</summary>
    public static LocalServers? Start()
    {
        string folder = Settings.Get("remote", Path.Combine(ApplicationPackage.Folder, "..", "remote"));
        bool isPacked = File.Exists(Path.Combine(folder, ArchiveManifest.GetFileName(ArchiveManifest.ARCHIVE_MANIFEST_NAME)));
        return isPacked && (Settings.Get("balanceServer") ?? Settings.Get("balanceServerCN")) == null ? new LocalServers(folder) : null;
    }

    /// <summary>
    /// Returns the lowest content version that doesn't need an update.
    /// If the downloaded files differ from the packed release, this is int.MaxValue, which always causes an update.
    /// </summary>
    static int FindRequiredVersion(string folder)
    {
        if (ArchiveManifest.Load(folder) is not { } served) return 0;
        ArchiveManifest? downloaded = ArchiveManifest.Load(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH);
        // Compares files, not versions, because another installation, which shares the downloaded files, may have replaced them with a
        // different release of the same version.
        return downloaded?.items.AsSpan().SequenceEqual(served.items) == true ? served.minorVersion : int.MaxValue;
    }

    public void Dispose()
    {
        _balance.Dispose();
        _files.Dispose();
    }
}

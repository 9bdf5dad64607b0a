using System;
using System.IO;
using Norq;
using Norq.Pack;
using Norq.PlatformServices;

/// <summary>The demo game, packed once for all tests. They must not change its files.</summary>
static class DemoGame
{
    static readonly Lazy<string> s_folder = new(() =>
    {
        string folder = Path.Combine(Platform.persistentDataPath, "demonstration");
        Packer.Pack(Path.Combine(Repository.Folder, "content"), folder);
        return folder;
    });

    public static string Package => Path.Combine(s_folder.Value, Packer.PACKAGE);
    public static string Remote => Path.Combine(s_folder.Value, Packer.REMOTE);
    /// <summary>Path of the bundle with the start screen, its texts and its fonts.</summary>
    public static string Resources => Path.Combine(Package, ApplicationPackage.RESOURCES);
}

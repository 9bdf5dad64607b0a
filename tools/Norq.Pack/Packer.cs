using System;
using System.IO;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using Norq.Archive;
using Norq.PlatformServices;
using Norq.Utils.Encoding;

namespace Norq.Pack;

/// <summary>
/// Turns the sources in content/ into two folders:
/// "remote", what the file server serves, and "package", what is installed with the program.
/// The latter is the release before, without the bundles of assets, so a new installation is small and fetches those at its first start.
/// </summary>
public static class Packer
{
    public const string PACKAGE = "package", REMOTE = "remote";
    const string VERSION_CODE = "VersionCode";

    /// <param name="update">Leaves the package as it is: the release is for programs that are installed already.</param>
    public static void Pack(string content, string output, bool update = false)
    {
        if (!File.Exists(Path.Combine(content, PACKAGE, "config")))
            throw new FileNotFoundException($"{content} is no folder of content: there is no {PACKAGE}/config.");
        string package = Path.Combine(output, PACKAGE), remote = Path.Combine(output, REMOTE);
        JsonObject config = update ? [] : ReadConfig(Path.Combine(content, PACKAGE, "config")); // before anything is written
        var release = new Release();
        Scripts.Add(release, Path.Combine(content, "scripts"));
        Texts.Add(release, Path.Combine(content, "texts"));
        byte[] resources = Assets.Add(release, Path.Combine(content, "assets"), Path.Combine(content, "resources"));
        string builtIn = Path.Combine(package, ApplicationPackage.RESOURCES);
        if (File.Exists(builtIn) && !File.ReadAllBytes(builtIn).AsSpan().SequenceEqual(resources))
            Log.Warning("Pack",
                $"{content}/resources has changed: whoever has the program keeps the start screen, pictures and fonts that came with it.");

        Release installed = release.Without(Assets.FOLDER);
        int version = release.Finish(ArchiveManifest.Load(remote) ?? new() { minorVersion = 1 });
        release.Write(remote);
        string pages = Path.Combine(content, "pages");
        foreach (string path in Release.FilesIn(pages, "*")) Files.CopyAtomically(path, Path.Combine(remote, Path.GetRelativePath(pages, path)));
        if (!update)
        {
            // Older than any release: without the assets it must not take the place of a download that has them.
            installed.Finish(new ArchiveManifest());
            installed.Write(package);
            AddOwnFiles(Path.Combine(content, PACKAGE), package, config);
            Files.WriteAtomically(builtIn, resources);
            foreach (string fonts in InstalledFonts.packages)
                Files.WriteAtomically(Path.Combine(package, $"{fonts}.licence.txt"), Encoding.UTF8.GetBytes(InstalledFonts.LicenceOf(fonts)));
        }
        Log.Info("Pack", $"release {version} in {output}");
    }

    static JsonObject ReadConfig(string path)
    {
        var source = new SourceFile(path);
        JsonObject config = [];
        source.At(source.Root, () =>
        {
            config = JsonObject.Create(source.Root) ?? [];
            config[VERSION_CODE] = ""; // looks at all names, of which none may stand there twice
        });
        return config;
    }

    /// <summary>
    /// Beside its content a package holds a configuration, files for the start screen, and "files":
    /// the names of all content files, a line each.
    /// </summary>
    static void AddOwnFiles(string source, string package, JsonObject config)
    {
        foreach (string path in Release.FilesIn(source, "*"))
            Files.CopyAtomically(path, Path.Combine(package, Path.GetFileName(path)));

        // The program fetches its packaged content anew whenever the version code changes. Copies of the program keep what they fetched
        // in one place, while each counts its own releases: a number of that kind says nothing there, a checksum of the list of files does.
        byte[] manifest = File.ReadAllBytes(Path.Combine(package, ArchiveManifest.GetFileName(ArchiveManifest.ARCHIVE_MANIFEST_NAME)));
        uint code = Crc32.Calculate(manifest) & int.MaxValue;
        config[VERSION_CODE] = code.ToString();
        Files.WriteAtomically(Path.Combine(package, "config"), Encoding.UTF8.GetBytes(config.ToJsonString()));

        var names = new StringBuilder();
        foreach (string path in Release.ContentFiles(package))
            names.Append(Path.GetFileName(path)).Append('\n');
        Files.WriteAtomically(Path.Combine(package, ApplicationPackage.NAME_LIST), Encoding.UTF8.GetBytes(names.ToString()));
    }
}

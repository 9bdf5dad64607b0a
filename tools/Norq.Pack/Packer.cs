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
/// Turns the sources in content/ into two folders. "package" is installed with the program. "remote" is for the file server, from which the
/// program downloads most assets.
/// </summary>
public static class Packer
{
    public const string PACKAGE = "package", REMOTE = "remote";
    const string VERSION_CODE = "VersionCode";

    /// <param name="update">Whether to write only the "remote" folder, from which installed programs download updates.</param>
    public static void Pack(string content, string output, bool update = false)
    {
        if (!File.Exists(Path.Combine(content, PACKAGE, "config")))
            throw new FileNotFoundException($"{content} isn't a content folder: {PACKAGE}/config is missing.");
        string package = Path.Combine(output, PACKAGE), remote = Path.Combine(output, REMOTE);
        // The configuration is read first, so that nothing is written if it has errors.
        JsonObject config = update ? [] : ReadConfig(Path.Combine(content, PACKAGE, "config"));
        var release = new Release();
        Scripts.Add(release, Path.Combine(content, "scripts"));
        Texts.Add(release, Path.Combine(content, "texts"));
        byte[] resources = Assets.Add(release, Path.Combine(content, "assets"), Path.Combine(content, "resources"));
        string builtIn = Path.Combine(package, ApplicationPackage.RESOURCES);
        if (File.Exists(builtIn) && !File.ReadAllBytes(builtIn).AsSpan().SequenceEqual(resources))
            Log.Warning("Pack",
                $"{content}/resources has changed: installed programs keep their old start screen, textures and fonts.");

        Release installed = release.Without(Assets.FOLDER);
        int version = release.Finish(ArchiveManifest.Load(remote) ?? new() { minorVersion = 1 });
        release.Write(remote);
        string pages = Path.Combine(content, "pages");
        foreach (string path in Release.FilesIn(pages, "*")) Files.CopyAtomically(path, Path.Combine(remote, Path.GetRelativePath(pages, path)));
        if (!update)
        {
            // The package gets an older version than any release, because it has no assets and must not replace a download that has them.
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
            // Accessing a property makes the JsonObject check for duplicate names. Here, At() adds the file's name to such errors.
            config[VERSION_CODE] = "";
        });
        return config;
    }

    /// <summary>
    /// Copies the files from content/package into the package, and writes the configuration and a list of the package's content files.
    /// </summary>
    static void AddOwnFiles(string source, string package, JsonObject config)
    {
        foreach (string path in Release.FilesIn(source, "*"))
            Files.CopyAtomically(path, Path.Combine(package, Path.GetFileName(path)));

        // The program only extracts the packaged content again if the version code has changed. So the code is calculated from the
        // manifest, which contains the checksums of all content files.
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

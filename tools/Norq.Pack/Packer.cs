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
/// Turns the sources in content/ into two folders: "remote", which the file server serves, and "package", which is installed with the
/// program. The package is small, because its only bundle is that of the built-in resources. The program downloads the other bundles when
/// it first starts, because the package has an older version number.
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
            // A JsonObject only detects duplicate names when a property is accessed. This access makes sure that the error names the file.
            config[VERSION_CODE] = "";
        });
        return config;
    }

    /// <summary>
    /// Adds the files from content/package, such as the configuration, and "files", a list of the package's content files.
    /// </summary>
    static void AddOwnFiles(string source, string package, JsonObject config)
    {
        foreach (string path in Release.FilesIn(source, "*"))
            Files.CopyAtomically(path, Path.Combine(package, Path.GetFileName(path)));

        // The program extracts its packaged content again whenever the version code changes, so different content needs different codes.
        // Release numbers aren't enough: two copies of the program can share the folder for extracted files, and have the same number for
        // different content.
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

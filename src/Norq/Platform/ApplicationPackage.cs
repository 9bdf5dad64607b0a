using System;
using System.Collections.Generic;
using System.IO;
using Engine;

namespace Norq.PlatformServices;

/// <summary>
/// The files that were installed with the program, such as content files and "config".
/// By default, they are in the folder "package" next to the program.
/// </summary>
public static class ApplicationPackage
{
    /// <summary>The file that contains the names of all packaged content files, each followed by a line feed.</summary>
    public const string NAME_LIST = "files";
    /// <summary>The bundle of built-in resources.</summary>
    public const string RESOURCES = "resources";

    static Dictionary<string, string>? s_config;

    public static string Folder { get; private set; } = Settings.Get("package", Path.Combine(AppContext.BaseDirectory, "package"));

    public static void Open(string folder)
    {
        Folder = folder;
        s_config = null;
        AndroidUtils.ForgetFileList();
        Platform.ForgetConfig();
    }

    public static byte[] Read(string name) => File.ReadAllBytes(PathOf(name));

    /// <summary>Returns the contents of the file <see cref="NAME_LIST"/>; empty if the package has none.</summary>
    public static byte[] ReadNameList() => File.Exists(PathOf(NAME_LIST)) ? Read(NAME_LIST) : [];

    /// <summary>Returns false if the package has no such file, or if it can't be copied.</summary>
    public static bool Copy(string name, string path)
    {
        string source = PathOf(name);
        if (!File.Exists(source)) return false;
        try
        {
            Files.CopyAtomically(source, path);
            return true;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Log.Exception("Platform", error);
            return false;
        }
    }

    public static string? Config(string key)
    {
        s_config ??= File.Exists(PathOf("config")) ? Settings.Read(Read("config")) : [];
        return s_config.GetValueOrDefault(key);
    }

    /// <summary>
    /// Returns the path of a packaged file. Rejects names that contain a folder:
    /// the package has no subfolders, and such a name could lead out of it.
    /// </summary>
    static string PathOf(string name) =>
        name == Path.GetFileName(name) && name != ".." ? Path.Combine(Folder, name)
            : throw new ArgumentException($"\"{name}\" is not a valid name for a packaged file.");
}

using System;
using System.IO;

/// <summary>The repository that the tests were built from.</summary>
public static class Repository
{
    public static string Folder { get; } = Find(AppContext.BaseDirectory);

    /// <summary>Returns the source of a map shader or of a file that map shaders include; null if there is none of that name.</summary>
    public static string? MapShader(string name)
    {
        string path = Path.Combine(Folder, "content/assets/map", name + ".glsl");
        return File.Exists(path) ? File.ReadAllText(path) : null;
    }

    static string Find(string folder) => File.Exists(Path.Combine(folder, "Norq.slnx"))
        ? folder
        : Find(Path.GetDirectoryName(folder) ?? throw new DirectoryNotFoundException("Norq.slnx"));
}

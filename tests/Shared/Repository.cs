using System;
using System.IO;

/// <summary>The sources that the tests were built from.</summary>
public static class Repository
{
    public static string Folder { get; } = Find(AppContext.BaseDirectory);

    /// <summary>The source of one of the map's shaders or of what they include, if there is one of that name.</summary>
    public static string? MapShader(string name)
    {
        string path = Path.Combine(Folder, "content/assets/map", name + ".glsl");
        return File.Exists(path) ? File.ReadAllText(path) : null;
    }

    static string Find(string folder) => File.Exists(Path.Combine(folder, "Norq.slnx"))
        ? folder
        : Find(Path.GetDirectoryName(folder) ?? throw new DirectoryNotFoundException("Norq.slnx"));
}

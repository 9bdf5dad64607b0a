using System;
using System.IO;

namespace Engine;

/// <summary>Replaces files whole: a crash or a full disk leaves the old content, and a reader never sees half of the new one.</summary>
public static class Files
{
    /// <summary>Makes missing folders too.</summary>
    public static void WriteWhole(string path, ReadOnlySpan<byte> bytes) => Replace(path, bytes, null);

    public static void CopyWhole(string source, string path)
    {
        using FileStream from = File.OpenRead(source);
        Replace(path, default, from);
    }

    static void Replace(string path, ReadOnlySpan<byte> bytes, Stream? rest)
    {
        string beside = PathBeside(path);
        try
        {
            using (var file = new FileStream(beside, FileMode.CreateNew, FileAccess.Write))
            {
                file.Write(bytes);
                rest?.CopyTo(file);
                file.Flush(flushToDisk: true);
            }
            File.Move(beside, path, overwrite: true);
        }
        catch
        {
            File.Delete(beside);
            throw;
        }
    }

    /// <summary>Where a name that comes from outside lies below a folder; none for one that leads out of it.</summary>
    public static string? PathBelow(string folder, string name)
    {
        if (name.Contains('\0')) return null;
        folder = Path.TrimEndingDirectorySeparator(Path.GetFullPath(folder)) + Path.DirectorySeparatorChar;
        string path = Path.GetFullPath(name, folder);
        return path.StartsWith(folder, StringComparison.Ordinal) && path.Length > folder.Length ? path : null;
    }

    /// <summary>Unique, as two threads may bring the same file.</summary>
    static string PathBeside(string path)
    {
        path = Path.GetFullPath(path);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        return $"{path}.{Path.GetRandomFileName()}";
    }
}

using System;
using System.IO;
using System.Threading;

namespace Engine;

/// <summary>Replaces files whole: a crash or a full disk leaves the old content, and a reader never sees half of the new one.</summary>
public static class Files
{
    /// <summary>Makes missing folders too.</summary>
    public static void WriteAtomically(string path, ReadOnlySpan<byte> bytes) => Replace(path, bytes, null);

    public static void CopyAtomically(string source, string path)
    {
        using FileStream from = File.OpenRead(source);
        Replace(path, default, from);
    }

    /// <summary>
    /// For whoever reads a file, changes it and writes it back: other copies of the program wait until the result is disposed.
    /// Nobody waits longer than a second, and none where nothing can be written: whoever must write goes on without it.
    /// </summary>
    public static IDisposable? Hold(string path)
    {
        string mark = path + ".lock";
        for (int i = 0; i < 100; i++)
            try
            {
                return new FileStream(mark, FileMode.OpenOrCreate, FileAccess.Write, FileShare.None);
            }
            catch (IOException error) when (IsInUse(error))
            {
                Thread.Sleep(10);
            }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException)
            {
                return null;
            }
        return null;
    }

    /// <summary>In the words of Windows, Linux and macOS.</summary>
    static bool IsInUse(IOException error) => (uint)error.HResult is 0x80070020 or 11 or 35;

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
    public static string? PathInside(string folder, string name)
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

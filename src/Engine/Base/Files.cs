using System;
using System.IO;
using System.Threading;

namespace Engine;

/// <summary>Replaces files atomically: after a crash or on a full disk the old content stays, and readers see no partial content.</summary>
public static class Files
{
    /// <summary>Replaces the file's content, or creates the file and missing folders.</summary>
    public static void WriteAtomically(string path, ReadOnlySpan<byte> bytes) => Replace(path, bytes, null);

    public static void CopyAtomically(string source, string path)
    {
        using FileStream from = File.OpenRead(source);
        Replace(path, default, from);
    }

    /// <summary>Reads a file that another instance of the program may be replacing.</summary>
    public static byte[] Read(string path) => WhenFree(() => File.ReadAllBytes(path));

    /// <summary>
    /// Locks a file for this instance of the program until the result is disposed. Returns null on errors, or if another instance keeps the
    /// file locked for about a second.
    /// </summary>
    public static IDisposable? TryLock(string path)
    {
        try
        {
            return WhenFree(() => new FileStream(path + ".lock", FileMode.OpenOrCreate, FileAccess.Write, FileShare.None));
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            return null;
        }
    }

    /// <summary>Repeats an operation for about a second if another process uses the file.</summary>
    static T WhenFree<T>(Func<T> operation)
    {
        for (int i = 0; ; i++)
            try
            {
                return operation();
            }
            catch (Exception error) when (i < 100 && IsInUse(error))
            {
                Thread.Sleep(10);
            }
    }

    /// <summary>
    /// Whether the error means that another process uses the file: the codes of Windows, Linux and macOS. Windows also denies access if a
    /// file can't be replaced because it is being read, for example by a virus scanner.
    /// </summary>
    static bool IsInUse(Exception error) =>
        (uint)error.HResult is 0x80070020 or 11 or 35 || OperatingSystem.IsWindows() && error is UnauthorizedAccessException;

    static void Replace(string path, ReadOnlySpan<byte> bytes, Stream? rest)
    {
        string temporary = TemporaryPathFor(path);
        try
        {
            using (var file = new FileStream(temporary, FileMode.CreateNew, FileAccess.Write))
            {
                file.Write(bytes);
                rest?.CopyTo(file);
                file.Flush(flushToDisk: true);
            }
            WhenFree(() => { File.Move(temporary, path, overwrite: true); return path; });
        }
        catch
        {
            File.Delete(temporary);
            throw;
        }
    }

    /// <summary>
    /// Combines a folder with an untrusted file name. Returns null if the name is invalid or the path isn't inside the folder.
    /// </summary>
    public static string? PathInside(string folder, string name)
    {
        if (name.Contains('\0')) return null;
        folder = Path.TrimEndingDirectorySeparator(Path.GetFullPath(folder)) + Path.DirectorySeparatorChar;
        string path = Path.GetFullPath(name, folder);
        return path.StartsWith(folder, StringComparison.Ordinal) && path.Length > folder.Length ? path : null;
    }

    /// <summary>
    /// Creates the file's folder if it is missing, and returns a temporary path in it. Unique, because two threads may write the same file.
    /// </summary>
    static string TemporaryPathFor(string path)
    {
        path = Path.GetFullPath(path);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        return $"{path}.{Path.GetRandomFileName()}";
    }
}

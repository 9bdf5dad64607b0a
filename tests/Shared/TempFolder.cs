/*
 * Creates a new directory on construction and resolves names against it; only Write creates
 * subfolders.
 */
using System;
using System.IO;

/// <summary>A temporary folder, which is deleted when this object is disposed.</summary>
public sealed class TempFolder : IDisposable
{
    public string Path { get; } = Directory.CreateTempSubdirectory("norq-test-").FullName;

    public string this[string name] => System.IO.Path.Combine(Path, name);

    public string Write(string name, string text)
    {
        string path = this[name];
        // WriteAllText doesn't create folders, so for "out/sub/a" this first makes "out" and
        // "out/sub".
        Directory.CreateDirectory(System.IO.Path.GetDirectoryName(path)!);
        File.WriteAllText(path, text);
        return path;
    }

    public void Dispose() => Directory.Delete(Path, recursive: true);
}

using System.IO;

namespace Norq.Archive;

/// <summary>The game's content by name.</summary>
public sealed partial class ArchiveSystem : IGlobalSystem
{
    public static ArchiveSystem Instance { get; private set; } = null!;

    public void OnInitialize() => Instance = this;

    /// <summary>The bytes of a content file. One that isn't there is an error that names it.</summary>
    public static byte[] Fetch(string name)
    {
        string path = ArchiveManifest.GetValidPathFromHashValue(ArchiveManifest.GetHashValue(name));
        return File.Exists(path) ? File.ReadAllBytes(path) : throw new FileNotFoundException($"There is no content file \"{name}\"", path);
    }

    /// <summary>Once a frame.</summary>
    public void Advance() { }
}

using System.IO.Compression;

namespace Norq.Utils;

public static class Zipper
{
    /// <summary>An entry that would land outside the folder is an error, and so is an existing file unless it may be replaced.</summary>
    public static void UnzipFile(string zipFile, string outputFolder, bool overwrite) =>
        ZipFile.ExtractToDirectory(zipFile, outputFolder, overwrite);
}

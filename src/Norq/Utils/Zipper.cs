using System.IO.Compression;

namespace Norq.Utils;

public static class Zipper
{
    /// <summary>
    /// Throws an exception if an entry would be written outside the folder, or if a file exists and must not be overwritten.
    /// </summary>
    public static void UnzipFile(string zipFile, string outputFolder, bool overwrite) =>
        ZipFile.ExtractToDirectory(zipFile, outputFolder, overwrite);
}

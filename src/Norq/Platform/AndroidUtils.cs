namespace Norq.PlatformServices;

/// <summary>The packaged files, as the game asks the phone for them.</summary>
public static partial class AndroidUtils
{
    public static byte[] ReadFile(string name) => ApplicationPackage.Read(name);
    public static bool CopyAssetFile(string name, string path) => ApplicationPackage.Copy(name, path);
    public static bool HaveInternalFile(string name) => ApplicationPackage.Contains(name);

    /// <summary>Asks for the list to be prepared; a folder needs no preparation.</summary>
    public static void LoadInternalFileList() { }
}

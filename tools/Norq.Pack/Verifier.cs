using System;
using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.Archive;
using Norq.Localization;
using Norq.Lua;
using Norq.PlatformServices;
using Norq.Utils.Encoding;

namespace Norq.Pack;

/// <summary>Reads a folder of content back as the program would.</summary>
public static class Verifier
{
    /// <summary>One line for each damaged file, beginning with its content name.</summary>
    public static List<string> Verify(string folder)
    {
        string name = ArchiveManifest.ARCHIVE_MANIFEST_NAME;
        ArchiveManifest? manifest = ArchiveUtils.Load<ArchiveManifest>(Path.Combine(folder, Release.FileName(name)), Release.Key(name));
        if (manifest == null)
            return [$"{name}: missing or damaged in {folder}."];
        var faults = new List<string>();
        using var context = new Context((string path, out string chunkName) => throw new FileNotFoundException(chunkName = path));
        foreach (ArchiveManifestItem item in manifest.items)
        {
            try
            {
                Check(item, folder, manifest, context);
            }
            catch (Exception error)
            {
                faults.Add($"{item.name}: {error.Message}");
            }
        }
        string resources = Path.Combine(folder, ApplicationPackage.RESOURCES); // only a package has them
        try
        {
            if (File.Exists(resources)) Bundle.Check(ApplicationPackage.RESOURCES, File.ReadAllBytes(resources));
        }
        catch (InvalidDataException error)
        {
            faults.Add(error.Message);
        }
        return faults;
    }

    static void Check(in ArchiveManifestItem item, string folder, ArchiveManifest manifest, Context context)
    {
        byte[] bytes = File.ReadAllBytes(Path.Combine(folder, ArchiveManifest.GetFileNameFromHashValue(item.uuid)));
        if (item.uuid != ArchiveManifest.GetHashValue(item.name) || bytes.Length != item.size || Alder32.Calculate(bytes) != item.checksum)
            throw new InvalidDataException("not the file that the manifest lists.");
        if (item.name.StartsWith(Scripts.FOLDER, StringComparison.Ordinal))
            CheckScript(item.name, bytes, context);
        else if (item.name.StartsWith(Assets.FOLDER, StringComparison.Ordinal))
            Bundle.Check(item.name, bytes);
        else if (item.name.EndsWith(Texts.TABLE, StringComparison.Ordinal))
            LocalizationUtil.GenerateLocalizationTable(File.ReadAllBytes(Path.Combine(folder, Release.FileName(Texts.IndexOf(item.name)))), bytes);
        else if (item.name == ArchiveManifest.ARCHIVE_ADDRESSABLE_MANIFEST_NAME)
            CheckAddressables(ArchiveUtils.Deserialize<ArchiveAddressableManifest>(bytes, Release.Key(item.name)), manifest);
    }

    static void CheckScript(string name, byte[] bytes, Context context)
    {
        Framework.CipherScript(name, bytes);
        if (!BinaryLuaTable.Is(bytes))
            context.Load(bytes, bytes.Length, name).Dispose();
        else
        {
            int result = BinaryLuaTable.Load(context.L, bytes, name);
            string? text = result == 0 ? null : Stack.CheckStr(context.L, -1);
            Stack.Pop(context.L, 1);
            if (text != null)
                throw new InvalidDataException(text);
        }
    }

    static void CheckAddressables(ArchiveAddressableManifest? addressables, ArchiveManifest manifest)
    {
        foreach (ArchiveAddressableManifestItem item in addressables?.items ?? throw new InvalidDataException("damaged."))
            if (!manifest.Contains(item.archive))
                throw new InvalidDataException($"the bundle of \"{item.addressable}\" is not listed.");
    }
}

/*
 * Loads the folder's manifest, then tests each file it lists: first name hash, size and checksum,
 * then the content, with a check chosen by the item's name. A check reports damage by throwing,
 * and Verify turns the exception into a line of its result. If the folder also holds files of an
 * installed program, those are checked last. The scripts share one Lua context, so a check must
 * leave its stack as it was.
 */
using System;
using System.Collections.Generic;
using System.Globalization;
using System.IO;
using System.Linq;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using Norq.Archive;
using Norq.Localization;
using Norq.Lua;
using Norq.PlatformServices;
using Norq.Utils.Encoding;

namespace Norq.Pack;

/// <summary>Checks a folder of packed content by reading it as the program would.</summary>
public static class Verifier
{
    /// <summary>Returns one line for each damaged file, beginning with its content name.</summary>
    public static List<string> Verify(string folder)
    {
        ArchiveManifest? manifest = ArchiveManifest.Load(folder);
        // Without a manifest nothing lists the content, so this line is then the whole result.
        if (manifest == null) return [$"{ArchiveManifest.ARCHIVE_MANIFEST_NAME}: missing or damaged in {folder}."];
        var faults = new List<string>();
        // The callback throws for whatever path it is given, so no script can be found through it;
        // CheckScript passes in the bytes itself.
        using var context = new Context((string path, out string chunkName) => throw new FileNotFoundException(chunkName = path));
        foreach (ArchiveManifestItem item in manifest.items) Try(item.name, () => Check(item, folder, manifest, context));
        // If a folder has any of these files, it is installed with the program and must have all of them.
        if (Array.Exists(s_ownFiles, file => File.Exists(Path.Combine(folder, file.Name))))
            foreach ((string file, Action<string, byte[]> check) in s_ownFiles)
                Try(file, () => check(folder, File.ReadAllBytes(Path.Combine(folder, file))));
        return faults;

        void Try(string name, Action check)
        {
            // Catching here, around a single check, lets the remaining files be checked after a
            // damaged one. A file that is absent is reported the same way, because reading it
            // throws.
            try
            {
                check();
            }
            catch (Exception error)
            {
                faults.Add($"{name}: {error.Message}");
            }
        }
    }

    /// <summary>The files that a package must have besides its content, and how to check them.</summary>
    static readonly (string Name, Action<string, byte[]> Check)[] s_ownFiles =
    [
        (ApplicationPackage.RESOURCES, static (_, bytes) => Bundle.Check("bundle", bytes)),
        (ApplicationPackage.NAME_LIST, CheckNames),
        ("config", static (_, bytes) => JsonNode.Parse(bytes)),
        ("check.bin", static (_, bytes) => long.Parse(bytes, CultureInfo.InvariantCulture)),
    ];

    static void CheckNames(string folder, byte[] list)
    {
        // Empty entries are dropped, so a line break at the end of the list adds no name. The
        // comparison below includes the order: the right names in another order than that of
        // Release.ContentFiles fail.
        string[] names = Encoding.UTF8.GetString(list).Split('\n', StringSplitOptions.RemoveEmptyEntries);
        if (!names.SequenceEqual(Release.ContentFiles(folder).Select(Path.GetFileName)))
            throw new InvalidDataException("not the names of the packaged files.");
    }

    static void Check(in ArchiveManifestItem item, string folder, ArchiveManifest manifest, Context context)
    {
        byte[] bytes = File.ReadAllBytes(Path.Combine(folder, ArchiveManifest.GetFileNameFromHashValue(item.uuid)));
        // This must come before the content checks, because the checksum covers the bytes as
        // stored, and CheckScript hands the same array to CipherScript.
        if (item.uuid != ArchiveManifest.GetHashValue(item.name) || bytes.Length != item.size || Alder32.Calculate(bytes) != item.checksum)
            throw new InvalidDataException("not the file that the manifest lists.");
        // The first matching case wins. An item that matches none has passed with the test above
        // alone.
        if (item.name.StartsWith(Scripts.FOLDER, StringComparison.Ordinal))
            CheckScript(item.name, bytes, context);
        else if (item.name.StartsWith(Assets.FOLDER, StringComparison.Ordinal))
            Bundle.Check("bundle", bytes);
        else if (item.name.EndsWith(Texts.TABLE, StringComparison.Ordinal))
        {
            // A table can only be read together with its index, so a missing index is reported
            // under the table's name. The generated table is dropped; only an exception counts.
            string index = Path.Combine(folder, ArchiveManifest.GetFileName(Texts.IndexOf(item.name)));
            LocalizationUtil.GenerateLocalizationTable(File.ReadAllBytes(index), bytes);
        }
        else if (item.name == ArchiveManifest.ARCHIVE_ADDRESSABLE_MANIFEST_NAME)
            CheckAddressables(ArchiveUtils.Deserialize<ArchiveAddressableManifest>(bytes, ArchiveManifest.GetPassword(item.name)), manifest);
    }

    static void CheckScript(string name, byte[] bytes, Context context)
    {
        Framework.CipherScript(name, bytes);
        if (!BinaryLuaTable.Is(bytes))
            context.Load(bytes, bytes.Length, name).Dispose();
        else
        {
            // Load leaves one value on the stack, an error message if the result isn't 0. The
            // message is read before the pop removes it, and the pop happens in both cases, so the
            // stack doesn't grow from script to script.
            int result = BinaryLuaTable.Load(context.L, bytes, name);
            string? text = result == 0 ? null : Stack.CheckStr(context.L, -1);
            Stack.Pop(context.L, 1);
            if (text != null) throw new InvalidDataException(text);
        }
    }

    static void CheckAddressables(ArchiveAddressableManifest? addressables, ArchiveManifest manifest)
    {
        // A null manifest or null list counts as damage. The first unlisted bundle ends the loop,
        // so at most one is reported.
        foreach (ArchiveAddressableManifestItem item in addressables?.items ?? throw new InvalidDataException("damaged."))
            if (!manifest.Contains(item.archive)) throw new InvalidDataException($"the bundle of \"{item.addressable}\" is not listed.");
    }
}

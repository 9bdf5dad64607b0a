using System.Collections.Generic;
using System.IO;

namespace Norq.Localization;

/// <summary>
/// Reads text tables. An index ("nqi") holds the keys, one more file a language ("nqt") the texts in the same order. Both begin with a
/// count in 2 bytes; every text has its length in UTF-8 before it.
/// </summary>
public static class LocalizationUtil
{
    public const string PREFIX = "LC_";

    /// <summary>Texts by prefixed key. Of two with one key the first counts.</summary>
    public static Dictionary<string, string> GenerateLocalizationTable(byte[] index, byte[] text)
    {
        var keys = new BinaryReader(new MemoryStream(index));
        var texts = new BinaryReader(new MemoryStream(text));
        int count = keys.ReadUInt16();
        texts.ReadUInt16();
        var table = new Dictionary<string, string>(count);
        for (int n = 0; n < count; n++)
            table.TryAdd(PREFIX + keys.ReadString().Trim(), texts.ReadString());
        return table;
    }
}

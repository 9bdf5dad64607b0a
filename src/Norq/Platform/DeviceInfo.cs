using System;
using System.IO;
using System.Text;
using Engine;

namespace Norq.PlatformServices;

/// <summary>Who this device is.</summary>
public static class DeviceInfo
{
    static string s_uniqueIdentifier = "";

    /// <summary>A desktop has no identifier to rely on, so the first run makes one up and keeps it with the data.</summary>
    public static string GetUniverseUniqueIdentifier()
    {
        if (s_uniqueIdentifier.Length > 0)
            return s_uniqueIdentifier;
        string path = Path.Combine(Platform.persistentDataPath, "device");
        if (File.Exists(path))
            s_uniqueIdentifier = File.ReadAllText(path).Trim();
        if (s_uniqueIdentifier.Length == 0)
        {
            string made = Guid.NewGuid().ToString();
            Files.WriteWhole(path, Encoding.UTF8.GetBytes(made));
            s_uniqueIdentifier = made;
        }
        return s_uniqueIdentifier;
    }
}

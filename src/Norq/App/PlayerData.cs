using System;
using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.Archive;
using Norq.Utils.Encoding;
using Encodings = System.Text.Encoding;

namespace Norq.Utils;

/// <summary>
/// A small store of texts, one file a key, enciphered for this device. Another device, or another store key in the settings, reads
/// garbled text out of it, not an error.
/// </summary>
public static class PlayerData
{
    static readonly Dictionary<string, PlayerDataInternal> s_PlayerData = [];

    public static string? Load(string key, string? defaultValue) => GetOrCreate(key).Load(defaultValue);
    public static void Save(string key, string value) => GetOrCreate(key).Save(value);

    /// <summary>Also for a key that nobody touched since the start.</summary>
    public static void Delete(string key)
    {
        GetOrCreate(key).Delete();
        s_PlayerData.Remove(key);
    }

    static PlayerDataInternal GetOrCreate(string key)
    {
        if (!s_PlayerData.TryGetValue(key, out PlayerDataInternal? entry)) s_PlayerData.Add(key, entry = new PlayerDataInternal(key));
        return entry;
    }
}

/// <summary>The file of one key.</summary>
sealed class PlayerDataInternal
{
    readonly string _encryptedFilePath;
    /// <summary>Where a developer may have put a readable copy; none in production, and for a key that is no file name.</summary>
    readonly string? _filePath;
    /// <summary>Without a key nothing is read or written.</summary>
    readonly byte[] _password = [];

    /// <summary>The device identifier is read anew for every entry, so a changed one doesn't reach those that exist.</summary>
    public PlayerDataInternal(string key)
    {
        _encryptedFilePath = Path.Combine(ArchiveManifest.PERSISTENT_DATA_PATH, "UserData", MD5.Calculate(key));
        _filePath = Envs.IsProduction ? null : Files.PathInside(Path.Combine(ArchiveManifest.PERSISTENT_DATA_PATH, "ReadableUserData"), key);
        string storeKey = Settings.Get("storeKey", "");
        if (storeKey.Length == 0)
            Log.Error("", "The setting \"storeKey\" is missing: player data can't be kept.");
        else
        {
            _password = Encodings.UTF8.GetBytes(Platform.GetDeviceUniverseUniqueIdentifier());
            Rc4.Encode(_password, Encodings.UTF8.GetBytes(storeKey));
        }
    }

    public string? Load(string? defaultValue)
    {
        if (!File.Exists(_encryptedFilePath)) return defaultValue;
        try
        {
            byte[] bytes = File.ReadAllBytes(_encryptedFilePath);
            Rc4.Encode(bytes, _password);
            return Encodings.UTF8.GetString(bytes);
        }
        catch (Exception error)
        {
            Log.Warning("", $"Failed to parse UserData: {error}.");
            return defaultValue;
        }
    }

    public void Save(string value)
    {
        byte[] bytes = Encodings.UTF8.GetBytes(value);
        Rc4.Encode(bytes, _password);
        Files.WriteAtomically(_encryptedFilePath, bytes);
    }

    public void Delete()
    {
        if (File.Exists(_filePath)) File.Delete(_filePath);
        if (File.Exists(_encryptedFilePath)) File.Delete(_encryptedFilePath);
    }
}

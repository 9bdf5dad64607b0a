using System;
using System.Collections.Generic;
using System.IO;
using Engine;
using Norq.Archive;
using Norq.Utils.Encoding;
using Encodings = System.Text.Encoding;

namespace Norq.Utils;

/// <summary>
/// Stores texts in encrypted files, one per key. If the device or the setting "storeKey" changes, <see cref="Load"/> returns garbage
/// instead of an error.
/// </summary>
public static class PlayerData
{
    static readonly Dictionary<string, PlayerDataInternal> s_PlayerData = [];

    public static string? Load(string key, string? defaultValue) => GetOrCreate(key).Load(defaultValue);
    public static void Save(string key, string value) => GetOrCreate(key).Save(value);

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

/// <summary>Stores the value of one key of <see cref="PlayerData"/> in an encrypted file.</summary>
sealed class PlayerDataInternal
{
    readonly string _encryptedFilePath;
    /// <summary>Path of an unencrypted copy of the value, which a developer may have created; always null in production.</summary>
    readonly string? _filePath;
    /// <summary>The encryption key. If it is empty, nothing can be read or written.</summary>
    readonly byte[] _password = [];

    public PlayerDataInternal(string key)
    {
        _encryptedFilePath = Path.Combine(ArchiveManifest.PERSISTENT_DATA_PATH, "UserData", MD5.Calculate(key));
        _filePath = Envs.IsProduction ? null : Files.PathInside(Path.Combine(ArchiveManifest.PERSISTENT_DATA_PATH, "ReadableUserData"), key);
        string storeKey = Settings.Get("storeKey", "");
        if (storeKey.Length == 0)
            Log.Error("", "The setting \"storeKey\" is missing, so player data can't be stored.");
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
            byte[] bytes = Files.Read(_encryptedFilePath);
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

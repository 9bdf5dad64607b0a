using System;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using System.IO;
using System.Text.Json;
using System.Text.Json.Serialization;
using System.Threading;

namespace Engine;

/// <summary>
/// Small values that are kept after the program has ended.
/// Each key has a number, an integer or a text, and counts as missing if it is read as another type.
/// Several instances of the program can share the file: each saves only its own changes, and sees those of the others at its next start.
/// The file is JSON: {"numbers": {"volume": 0.5}, "integers": {...}, "texts": {...}}.
/// </summary>
public static class Preferences
{
    sealed class Content
    {
        public SortedDictionary<string, float> numbers { get; } = new(StringComparer.Ordinal);
        public SortedDictionary<string, int> integers { get; } = new(StringComparer.Ordinal);
        public SortedDictionary<string, string> texts { get; } = new(StringComparer.Ordinal);

        public void CopyKey(string key, Content other)
        {
            CopyKey(key, numbers, other.numbers);
            CopyKey(key, integers, other.integers);
            CopyKey(key, texts, other.texts);
        }

        static void CopyKey<T>(string key, SortedDictionary<string, T> values, SortedDictionary<string, T> others)
        {
            if (others.TryGetValue(key, out T? value)) values[key] = value;
            else values.Remove(key);
        }
    }

    static readonly Lock s_lock = new();
    static readonly JsonSerializerOptions s_format = new()
    {
        WriteIndented = true, NumberHandling = JsonNumberHandling.AllowNamedFloatingPointLiterals,
        PreferredObjectCreationHandling = JsonObjectCreationHandling.Populate,
    };
    static Content s_content = new();
    static string? s_path;
    static readonly HashSet<string> s_changed = [];

    /// <summary>
    /// Reads the file, if it exists. From now on, <see cref="Save"/> writes to this file. If the path is null, nothing is read or saved.
    /// </summary>
    public static void Open(string? path)
    {
        s_path = path;
        s_content = Read() ?? new Content();
        s_changed.Clear();
    }

    public static float GetFloat(string key, float defaultValue = 0) => Get(s_content.numbers, key, defaultValue);
    public static int GetInt(string key, int defaultValue = 0) => Get(s_content.integers, key, defaultValue);
    [return: NotNullIfNotNull(nameof(defaultValue))]
    public static string? GetString(string key, string? defaultValue = "") => Get(s_content.texts, key, defaultValue!);

    public static void SetFloat(string key, float value) => Set(s_content.numbers, key, value);
    public static void SetInt(string key, int value) => Set(s_content.integers, key, value);
    public static void SetString(string key, string? value) => Set(s_content.texts, key, value ?? "");

    public static void DeleteKey(string key)
    {
        lock (s_lock)
        {
            if (s_content.numbers.Remove(key) | s_content.integers.Remove(key) | s_content.texts.Remove(key)) s_changed.Add(key);
        }
    }

    /// <summary>
    /// Writes all changes to the file that was passed to <see cref="Open"/>, if any. If this fails, the next call tries again.
    /// </summary>
    public static void Save()
    {
        lock (s_lock)
        {
            if (s_changed.Count == 0 || s_path is null) return;
            try
            {
                using IDisposable? held = Files.TryLock(s_path);
                Content content = Read() ?? s_content;
                foreach (string key in s_changed) content.CopyKey(key, s_content);
                Files.WriteAtomically(s_path, JsonSerializer.SerializeToUtf8Bytes(content, s_format));
                s_changed.Clear();
            }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException)
            {
                Log.Error("Preferences", $"{s_path} can't be written: {error.Message}");
            }
        }
    }

    static Content? Read()
    {
        if (!File.Exists(s_path)) return null;
        try
        {
            return JsonSerializer.Deserialize<Content>(Files.Read(s_path), s_format);
        }
        catch (Exception error) when (error is JsonException or InvalidOperationException)
        {
            string renamed = TryRenameDamaged() ? $" and was renamed to {s_path}.damaged" : "";
            Log.Error("Preferences", $"{s_path} can't be read{renamed}: {error.Message}");
            return null;
        }
    }

    /// <summary>Returns false if the file can't be renamed, for example because another instance has already done so.</summary>
    static bool TryRenameDamaged()
    {
        try
        {
            File.Move(s_path!, s_path + ".damaged", overwrite: true);
            return true;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            return false;
        }
    }

    static T Get<T>(SortedDictionary<string, T> values, string key, T defaultValue)
    {
        lock (s_lock) return values.GetValueOrDefault(key, defaultValue) ?? defaultValue; // the file may contain null
    }

    static void Set<T>(SortedDictionary<string, T> values, string key, T value)
    {
        lock (s_lock)
        {
            if (values.TryGetValue(key, out T? old) && EqualityComparer<T>.Default.Equals(old, value)) return;
            DeleteKey(key); // the key may hold a value of another kind
            values[key] = value;
            s_changed.Add(key);
        }
    }
}

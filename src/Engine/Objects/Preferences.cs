using System;
using System.Collections.Generic;
using System.IO;
using System.Text.Json;
using System.Text.Json.Serialization;

namespace Engine;

/// <summary>
/// Small values that outlive the program. A key holds one number, integer or text; asked for another kind it holds nothing.
/// The file is JSON: {"numbers": {"volume": 0.5}, "integers": {...}, "texts": {...}}.
/// </summary>
public static class Preferences
{
    sealed class Content
    {
        public SortedDictionary<string, float> numbers { get; set; } = new(StringComparer.Ordinal);
        public SortedDictionary<string, int> integers { get; set; } = new(StringComparer.Ordinal);
        public SortedDictionary<string, string> texts { get; set; } = new(StringComparer.Ordinal);
    }

    static readonly JsonSerializerOptions s_format = new() { WriteIndented = true, NumberHandling = JsonNumberHandling.AllowNamedFloatingPointLiterals };
    static Content s_content = new();
    static string? s_path;
    static bool s_isChanged;

    /// <summary>Reads the file, if there is one, and saves there from now on. A damaged one is set aside.</summary>
    public static void Open(string path)
    {
        s_path = path;
        s_content = new Content();
        s_isChanged = false;
        if (!File.Exists(path)) return;
        try
        {
            s_content = JsonSerializer.Deserialize<Content>(File.ReadAllBytes(path), s_format) ?? new Content();
        }
        catch (JsonException error)
        {
            File.Move(path, path + ".damaged", overwrite: true);
            Log.Error("Preferences", $"{path} can't be read and is now {path}.damaged: {error.Message}");
        }
    }

    public static float GetFloat(string key, float defaultValue = 0) => s_content.numbers.GetValueOrDefault(key, defaultValue);
    public static int GetInt(string key, int defaultValue = 0) => s_content.integers.GetValueOrDefault(key, defaultValue);
    public static string GetString(string key, string defaultValue = "") => s_content.texts.GetValueOrDefault(key, defaultValue);

    public static void SetFloat(string key, float value)
    {
        DeleteKey(key);
        s_content.numbers[key] = value;
    }

    public static void SetInt(string key, int value)
    {
        DeleteKey(key);
        s_content.integers[key] = value;
    }

    public static void SetString(string key, string? value)
    {
        DeleteKey(key);
        s_content.texts[key] = value ?? "";
    }

    public static bool HasKey(string key) => s_content.numbers.ContainsKey(key) || s_content.integers.ContainsKey(key) || s_content.texts.ContainsKey(key);

    public static void DeleteKey(string key)
    {
        s_isChanged = true;
        s_content.numbers.Remove(key);
        s_content.integers.Remove(key);
        s_content.texts.Remove(key);
    }

    /// <summary>Writes what has changed. Without a file the values last as long as the program.</summary>
    public static void Save()
    {
        if (!s_isChanged || s_path is null) return;
        Files.WriteWhole(s_path, JsonSerializer.SerializeToUtf8Bytes(s_content, s_format));
        s_isChanged = false;
    }
}

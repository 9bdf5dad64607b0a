using System;
using System.Collections.Generic;
using System.IO;
using System.Text.Json;
using Norq.Utils;

namespace Norq;

/// <summary>
/// The program's settings, such as server addresses. They are read from "settings.json" next to the program, unless another file is loaded.
/// </summary>
public static class Settings
{
    static Dictionary<string, string> s_values = [];

    static Settings()
    {
        string path = Path.Combine(AppContext.BaseDirectory, "settings.json");
        if (File.Exists(path)) Load(path);
    }

    /// <summary>Replaces all settings with those in a file. Throws an exception if the file's content is invalid.</summary>
    public static void Load(string path)
    {
        try
        {
            s_values = Read(File.ReadAllBytes(path));
        }
        catch (JsonException error)
        {
            throw new InvalidDataException($"{path}:{Json.Describe(error)}", error);
        }
    }

    public static string? Get(string name) => s_values.GetValueOrDefault(name);
    public static string Get(string name, string fallback) => s_values.GetValueOrDefault(name, fallback);

    /// <summary>Replaces a value without changing the file, for example by a command-line option. Null removes the value.</summary>
    public static void Set(string name, string? value)
    {
        if (value == null)
            s_values.Remove(name);
        else
            s_values[name] = value;
    }

    /// <summary>
    /// Reads a flat JSON object of strings, numbers and booleans. Also used for the configuration in the application package.
    /// </summary>
    internal static Dictionary<string, string> Read(byte[] json)
    {
        var withComments = new JsonDocumentOptions { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };
        using JsonDocument document = JsonDocument.Parse(json, withComments);
        if (document.RootElement.ValueKind != JsonValueKind.Object) throw new JsonException("Not an object.");
        var values = new Dictionary<string, string>();
        foreach (JsonProperty property in document.RootElement.EnumerateObject())
        {
            values[property.Name] = property.Value.ValueKind switch
            {
                JsonValueKind.String => property.Value.GetString()!,
                JsonValueKind.Number or JsonValueKind.True or JsonValueKind.False => property.Value.GetRawText(),
                _ => throw new JsonException($"\"{property.Name}\" must be a string, number or boolean."),
            };
        }
        return values;
    }
}

using System;
using System.Collections.Generic;
using System.IO;
using System.Text.Json;
using Norq.Utils;

namespace Norq;

/// <summary>
/// What a phone would know and a desktop doesn't: names, addresses, features, keys. One flat JSON object of texts, numbers and truth
/// values; "settings.json" beside the program unless another file is loaded.
/// </summary>
public static class Settings
{
    static Dictionary<string, string> s_values = [];

    static Settings()
    {
        string path = Path.Combine(AppContext.BaseDirectory, "settings.json");
        if (File.Exists(path)) Load(path);
    }

    /// <summary>Replaces all values. A file that isn't such an object is an error that names it.</summary>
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

    /// <summary>For options of the command line, which come before the file. None removes the value.</summary>
    public static void Set(string name, string? value)
    {
        if (value == null)
            s_values.Remove(name);
        else
            s_values[name] = value;
    }

    /// <summary>The form of this file is that of the application package's configuration too.</summary>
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
                _ => throw new JsonException($"\"{property.Name}\" is no text, number or truth value."),
            };
        }
        return values;
    }
}

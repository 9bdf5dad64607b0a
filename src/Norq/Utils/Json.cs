using System;
using System.Collections.Generic;
using System.IO;
using System.Text.Encodings.Web;
using System.Text.Json;

namespace Norq.Utils;

/// <summary>
/// Reads and writes JSON as dictionaries, lists and simple values.
/// Numbers are long if possible, otherwise double; <see cref="IDictionaryExtensions.GetIfAvailable"/> converts them.
/// </summary>
public static class Json
{
    /// <summary>
    /// Returns the line (1 if it is unknown) and what is wrong there, in a form that can follow a file's name: "4: a comma is missing".
    /// </summary>
    public static string Describe(JsonException error) => $"{(error.LineNumber ?? 0) + 1}: {error.Message.Split(" LineNumber: ")[0]}";

    static readonly JsonSerializerOptions s_format = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    /// <summary>Throws an exception if the text isn't a JSON object.</summary>
    public static Dictionary<string, object?> ReadObject(string? text)
    {
        using JsonDocument document = JsonDocument.Parse(text ?? "null");
        try
        {
            return Read(document.RootElement) as Dictionary<string, object?>
                ?? throw new InvalidDataException("The text is not a JSON object.");
        }
        catch (InvalidOperationException error) // half of a surrogate pair, as in "\ud800"
        {
            throw new JsonException(error.Message, error);
        }
    }

    public static bool TryReadObject(string? text, out Dictionary<string, object?> values)
    {
        try
        {
            values = ReadObject(text);
            return true;
        }
        catch (Exception error) when (error is JsonException or InvalidDataException)
        {
            values = [];
            return false;
        }
    }

    /// <summary>Converts a value to JSON. The keys of dictionaries keep their order.</summary>
    public static string Write(object? value) => JsonSerializer.Serialize(value, s_format);

    public static byte[] WriteBytes(object? value) => JsonSerializer.SerializeToUtf8Bytes(value, s_format);

    static object? Read(JsonElement element)
    {
        switch (element.ValueKind)
        {
            case JsonValueKind.Object:
                var values = new Dictionary<string, object?>();
                foreach (JsonProperty property in element.EnumerateObject()) values[property.Name] = Read(property.Value);
                return values;
            case JsonValueKind.Array:
                var list = new List<object?>(element.GetArrayLength());
                foreach (JsonElement item in element.EnumerateArray()) list.Add(Read(item));
                return list;
            case JsonValueKind.String: return element.GetString();
            case JsonValueKind.Number: return element.TryGetInt64(out long whole) ? whole : element.GetDouble();
            case JsonValueKind.True: return true;
            case JsonValueKind.False: return false;
            default: return null;
        }
    }
}

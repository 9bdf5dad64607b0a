using System;
using System.Collections.Generic;
using System.Globalization;

namespace Norq.Utils;

/// <summary>Reads the loosely typed values of parsed JSON.</summary>
public static class IDictionaryExtensions
{
    /// <summary>Returns the value if it is a string, and null otherwise.</summary>
    public static string? GetText(this IDictionary<string, object?> dictionary, string key) =>
        dictionary.TryGetValue(key, out object? value) ? value as string : null;

    /// <summary>
    /// Returns the value as a T, or the default value if there is none. Throws an exception if the value can't be converted.
    /// </summary>
    public static T? GetIfAvailable<T>(this IDictionary<string, object?> dictionary, string? key)
    {
        if (key == null || !dictionary.TryGetValue(key, out object? value) || value == null) return default;
        if (value is T typed) return typed;
        return typeof(T).IsEnum
            ? (T)Enum.ToObject(typeof(T), Convert.ToInt64(value, CultureInfo.InvariantCulture))
            : (T)Convert.ChangeType(value, typeof(T), CultureInfo.InvariantCulture);
    }
}

using System;
using System.Collections.Generic;
using System.Globalization;

namespace Norq.Utils;

/// <summary>Reads the loosely typed values of parsed JSON.</summary>
public static class IDictionaryExtensions
{
    /// <summary>The value if it is a text.</summary>
    public static string? GetText(this IDictionary<string, object?> dictionary, string key) =>
        dictionary.TryGetValue(key, out object? value) ? value as string : null;

    /// <summary>
    /// The value as a T, or T's default when there is none. A value that can't be converted raises the conversion's error.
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

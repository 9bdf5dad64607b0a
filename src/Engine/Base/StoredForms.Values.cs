/*
 * Converts flags, texts, numbers, enumerations and structs of numbers to and from JSON.
 * NumberForm's static functions do the number text in the invariant culture: RowForm calls them
 * for each of its numbers, and EnumerationForm writes through a NumberForm of long. Flags, numbers
 * and rows also expose their content as floats for animation; texts and enumerations keep the
 * inherited count of 0 and can't be animated.
 */
using System;
using System.Globalization;
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;
using System.Text.Json;

namespace Engine;

sealed class FlagForm : StoredForm<bool>
{
    public override bool Read(ref Utf8JsonReader json, StoredReader reader) => json.GetBoolean();
    public override void Write(bool value, StoredWriter writer) => writer.Json.WriteBooleanValue(value);
    public override int NumberCount => 1;
    public override float GetNumber(ref bool value, int index) => value ? 1 : 0;
    /// <summary>
    /// Interpolated values switch at the midpoint: 0.49 gives false, 0.5 gives true. SetNumbers
    /// compares the results, so going from 0.6 to 0.9 doesn't count as a change.
    /// </summary>
    public override void SetNumber(ref bool value, int index, float number) => value = number >= 0.5f;
}

sealed class TextForm : StoredForm<string>
{
    public override string Read(ref Utf8JsonReader json, StoredReader reader) => json.GetString()!;
    public override void Write(string value, StoredWriter writer) => writer.Json.WriteStringValue(value);
}

sealed class NumberForm<T> : StoredForm<T> where T : unmanaged, INumberBase<T>
{
    public override T Read(ref Utf8JsonReader json, StoredReader reader) => Parse(ref json);

    /// <summary>Accepts NaN and infinity as strings, because JSON has no numbers for them.</summary>
    public static T Parse(ref Utf8JsonReader json)
    {
        if (json.TokenType is not (JsonTokenType.Number or JsonTokenType.String))
            throw new FormatException($"a number is expected, not {json.TokenType}");
        // ValueSpan excludes the quotes of a string, so "NaN" is parsed like a bare number.
        // Integer types accept 2.0 but not 2.5, and a number out of range, such as 300 for a byte,
        // is an error.
        return T.TryParse(json.ValueSpan, NumberStyles.Float, CultureInfo.InvariantCulture, out T value) ? value
            : throw new FormatException($"{Encoding.UTF8.GetString(json.ValueSpan)} is no {typeof(T).Name}");
    }

    public override void Write(T value, StoredWriter writer) => Write(value, writer.Json);

    public static void Write(T value, Utf8JsonWriter json)
    {
        // Enough for the primitive types: a long needs at most 20 bytes, a double 24.
        Span<byte> text = stackalloc byte[64];
        value.TryFormat(text, out int length, default, CultureInfo.InvariantCulture);
        if (T.IsFinite(value)) json.WriteRawValue(text[..length]);
        else json.WriteStringValue(text[..length]);
    }

    public override int NumberCount => 1;
    public override float GetNumber(ref T value, int index) => float.CreateTruncating(value);
    /// <summary>
    /// Animated values can overshoot, so they are clamped instead of wrapping around: 300 becomes
    /// 255 in a byte. Integer types drop the fraction, so 2.7 becomes 2.
    /// </summary>
    public override void SetNumber(ref T value, int index, float number) => value = T.CreateSaturating(number);
}

/// <summary>Stored as a number. Files written by hand can use the name instead.</summary>
sealed class EnumerationForm<T> : StoredForm<T> where T : unmanaged, Enum
{
    static readonly NumberForm<long> s_number = new();

    public override T Read(ref Utf8JsonReader json, StoredReader reader) =>
        json.TokenType == JsonTokenType.String ? Parse(json.GetString()!) : (T)Enum.ToObject(typeof(T), json.GetInt64());

    /// <summary>
    /// TryParse is case-sensitive here. It also accepts digits and, for flags, several names
    /// separated by commas.
    /// </summary>
    static T Parse(string name) => Enum.TryParse(name, out T value)
        ? value
        : throw new FormatException($"there is no {typeof(T).Name} \"{name}\"{Spelling.Nearest(name, Enum.GetNames<T>())}");

    public override void Write(T value, StoredWriter writer) =>
        s_number.Write(Convert.ToInt64(value, CultureInfo.InvariantCulture), writer);
}

sealed class RowForm<T, TNumber> : StoredForm<T> where T : unmanaged where TNumber : unmanaged, INumberBase<TNumber>
{
    public override T Read(ref Utf8JsonReader json, StoredReader reader)
    {
        T value = default;
        // This span is a view of value, so storing into it fills the struct that is returned.
        Span<TNumber> numbers = Numbers(ref value);
        if (json.TokenType != JsonTokenType.StartArray)
            throw new FormatException($"{numbers.Length} numbers are expected, not {json.TokenType}");
        int count = 0;
        // Surplus numbers are parsed but not stored, so that the error can state the full count.
        // Four numbers for a Vector3 end with count 4 and "3 numbers are expected, not 4".
        for (; json.Read() && json.TokenType != JsonTokenType.EndArray; count++)
        {
            TNumber number = NumberForm<TNumber>.Parse(ref json);
            if (count < numbers.Length) numbers[count] = number;
        }
        return count == numbers.Length ? value : throw new FormatException($"{numbers.Length} numbers are expected, not {count}");
    }

    public override void Write(T value, StoredWriter writer)
    {
        writer.Json.WriteStartArray();
        foreach (TNumber number in Numbers(ref value)) NumberForm<TNumber>.Write(number, writer.Json);
        writer.Json.WriteEndArray();
    }

    /// <summary>
    /// For example, a Vector3 has 12 bytes and a float 4, which makes 3 numbers.
    /// </summary>
    public override int NumberCount => Unsafe.SizeOf<T>() / Unsafe.SizeOf<TNumber>();
    public override float GetNumber(ref T value, int index) => float.CreateTruncating(Numbers(ref value)[index]);
    public override void SetNumber(ref T value, int index, float number) => Numbers(ref value)[index] = TNumber.CreateSaturating(number);

    public override bool SetNumbers(ref T value, ReadOnlySpan<float> numbers)
    {
        // Only floats have the same memory layout as the input; other numbers must be converted
        // one by one.
        if (typeof(TNumber) != typeof(float)) return base.SetNumbers(ref value, numbers);
        ReadOnlySpan<byte> bytes = MemoryMarshal.AsBytes(numbers);
        Span<byte> current = MemoryMarshal.AsBytes(Numbers(ref value));
        // Compares bits, so an unchanged NaN is no change, but going from 0 to -0 is. The caller
        // must pass exactly NumberCount numbers: with fewer, this always reports a change, and
        // with more, CopyTo throws.
        if (bytes.SequenceEqual(current)) return false;
        bytes.CopyTo(current);
        return true;
    }

    /// <summary>
    /// Views the struct's memory as numbers without copying. T must consist of TNumber fields only,
    /// without padding, and their order in memory is the order in files. CreateSpan bypasses the
    /// compiler's lifetime checks, so the span must not be used after value is gone.
    /// </summary>
    static Span<TNumber> Numbers(ref T value) => MemoryMarshal.Cast<T, TNumber>(MemoryMarshal.CreateSpan(ref value, 1));
}

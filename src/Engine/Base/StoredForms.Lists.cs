/*
 * Reads, writes and copies arrays and lists with the help of a form for their elements. ArrayForm
 * handles the items one by one as a JSON list, while NumbersForm writes their memory as a blob and
 * falls back to ArrayForm to read a list. ListForm wraps either of them and converts between list
 * and array. Null stays null throughout and is distinct from an empty list.
 */
using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text.Json;

namespace Engine;

class ArrayForm<T>(StoredForm<T> element) : StoredForm<T[]>
{
    public override T[] Read(ref Utf8JsonReader json, StoredReader reader)
    {
        if (json.TokenType == JsonTokenType.Null) return null!;
        if (json.TokenType != JsonTokenType.StartArray) throw new FormatException($"a list is expected, not {json.TokenType}");
        // Each Read moves to the first token of the next item. The element's form must stop on
        // that item's last token, or the loop loses its place.
        List<T> items = [];
        while (json.Read() && json.TokenType != JsonTokenType.EndArray) items.Add(element.Read(ref json, reader));
        return [.. items];
    }

    public override void Write(T[] value, StoredWriter writer)
    {
        if (value == null)
        {
            writer.Json.WriteNullValue();
            return;
        }
        writer.Json.WriteStartArray();
        foreach (T item in value) element.Write(item, writer);
        writer.Json.WriteEndArray();
    }

    public override T[] Copy(T[] value, StoredCopier copier)
    {
        if (value == null) return null!;
        var copy = new T[value.Length];
        for (int i = 0; i < copy.Length; i++) copy[i] = element.Copy(value[i], copier);
        return copy;
    }
}

sealed class NumbersForm<T>(StoredForm<T> element) : ArrayForm<T>(element) where T : unmanaged
{
    /// <summary>
    /// The first token tells the two notations apart: an object is a blob from Write, anything else
    /// goes to ArrayForm. With elements of 12 bytes, a blob of 36 bytes becomes 3 items.
    /// </summary>
    public override T[] Read(ref Utf8JsonReader json, StoredReader reader) => json.TokenType == JsonTokenType.StartObject
        ? MemoryMarshal.Cast<byte, T>(reader.ReadBlob(ref json, Unsafe.SizeOf<T>())).ToArray()
        : base.Read(ref json, reader);

    public override void Write(T[] value, StoredWriter writer)
    {
        if (value == null) writer.Json.WriteNullValue();
        else writer.WriteBlob(MemoryMarshal.AsBytes<T>(value), Unsafe.SizeOf<T>());
    }

    /// <summary>
    /// Unmanaged elements contain no object references, so copying their memory is enough and the
    /// copier isn't needed.
    /// </summary>
    public override T[] Copy(T[] value, StoredCopier copier) => value == null ? null! : value.AsSpan().ToArray();
}

sealed class ListForm<T>(StoredForm<T[]> items) : StoredForm<List<T>>
{
    public override List<T> Read(ref Utf8JsonReader json, StoredReader reader) =>
        items.Read(ref json, reader) is { } read ? [.. read] : null!;
    public override void Write(List<T> value, StoredWriter writer) => items.Write(value?.ToArray()!, writer);
    public override List<T> Copy(List<T> value, StoredCopier copier) => value == null ? null! : [.. items.Copy(value.ToArray(), copier)];
}

using System;
using System.Buffers.Binary;
using System.Collections.Generic;
using System.IO;
using System.Text.Json;

namespace Engine;

/// <summary>
/// A bundle file, whose header is read and checked by the constructor. The file format:
/// <code>
/// "NQBUNDL1"                            8 bytes
/// length of the header                  4 bytes, little-endian
/// header                                a JSON object
/// zeros up to a multiple of 16
/// data area                             JSON texts of the objects, and binary arrays
/// </code>
/// The header's fields:
/// <code>
/// name                                  hash of the bundle's name
/// refs                                  name hashes of the bundles that this bundle refers to
/// objects                               a list with an entry for each object in the bundle
/// </code>
/// The fields of each entry:
/// <code>
/// id                                    number by which other objects refer to this object
/// type                                  full name of the C# type
/// name                                  address by which an asset is loaded, such as "icons/Sword"; "#Sword" if it has no address
/// called                                name of the loaded asset; if missing, the last part of the address, such as "Sword"
/// at                                    offset and length of the object's JSON text in the data area
/// </code>
/// </summary>
sealed class BundleFile
{
    public readonly record struct Entry(ulong Id, string Type, string Name, int Offset, int Length, string Called = "")
    {
        /// <summary>The name that an asset gets when it is loaded. Scene objects get the name in their JSON text instead.</summary>
        public string OwnName => Called.Length > 0 ? Called : Name.StartsWith('#') ? Name[1..] : Path.GetFileNameWithoutExtension(Name);
    }

    const int HEAD_START = 12, ALIGNMENT = 16;
    static ReadOnlySpan<byte> Magic => "NQBUNDL1"u8;

    byte[] _bytes;
    readonly int _area;

    public readonly string path;
    public ulong name;
    public readonly List<ulong> refs = [];
    public readonly List<Entry> objects = [];

    public BundleFile(string path, byte[] bytes)
    {
        this.path = path;
        _bytes = bytes;
        if (bytes.Length < HEAD_START || !bytes.AsSpan(0, Magic.Length).SequenceEqual(Magic)) throw Error("not a bundle file");
        uint head = BinaryPrimitives.ReadUInt32LittleEndian(bytes.AsSpan(Magic.Length));
        if (head > bytes.Length - HEAD_START) throw Error($"the header of {head} bytes is incomplete");
        _area = Math.Min(Align(HEAD_START + (int)head), bytes.Length);
        try
        {
            var json = new Utf8JsonReader(bytes.AsSpan(HEAD_START, (int)head));
            ReadHead(ref json);
        }
        catch (Exception exception) when (exception is JsonException or InvalidOperationException or FormatException)
        {
            throw Error($"the header is damaged: {exception.Message}");
        }
    }

    /// <summary>Returns bytes of the data area after the header. Throws if the range is outside of it, as in a damaged file.</summary>
    public ReadOnlySpan<byte> Range(long offset, long length) =>
        offset >= 0 && length >= 0 && offset <= _bytes.Length - _area && length <= _bytes.Length - _area - offset
            ? _bytes.AsSpan(_area + (int)offset, (int)length)
            : throw new FormatException($"there are no {length} bytes at {offset}");

    /// <summary>Frees the file's memory. Called when all objects are complete.</summary>
    public void DropBytes() => _bytes = [];

    public InvalidDataException Error(string fault) => new($"{path}: {fault}.");

    static int Align(int position) => position + ALIGNMENT - 1 & -ALIGNMENT;

    void ReadHead(ref Utf8JsonReader json)
    {
        json.Read();
        while (json.Read() && json.TokenType == JsonTokenType.PropertyName)
        {
            string property = json.GetString()!;
            json.Read();
            if (property == "name") name = json.GetUInt64();
            else if (property == "refs")
                while (json.Read() && json.TokenType != JsonTokenType.EndArray) refs.Add(json.GetUInt64());
            else if (property == "objects")
                while (json.Read() && json.TokenType != JsonTokenType.EndArray) objects.Add(ReadEntry(ref json));
            else json.Skip();
        }
    }

    Entry ReadEntry(ref Utf8JsonReader json)
    {
        ulong id = 0;
        string type = "", name = "", called = "";
        long offset = -1, length = 0;
        while (json.Read() && json.TokenType == JsonTokenType.PropertyName)
        {
            if (json.ValueTextEquals("id"u8))
            {
                json.Read();
                id = json.GetUInt64();
            }
            else if (json.ValueTextEquals("type"u8))
            {
                json.Read();
                string last = objects.Count > 0 ? objects[^1].Type : ""; // reused, as objects often have the type of the previous one
                type = json.ValueTextEquals(last) ? last : json.GetString() ?? "";
            }
            else if (json.ValueTextEquals("name"u8))
            {
                json.Read();
                name = json.GetString() ?? "";
            }
            else if (json.ValueTextEquals("called"u8))
            {
                json.Read();
                called = json.GetString() ?? "";
            }
            else if (json.ValueTextEquals("at"u8))
            {
                json.Read();
                json.Read();
                offset = json.GetInt64();
                json.Read();
                length = json.GetInt64();
                json.Read();
            }
            else json.Skip();
        }
        Range(offset, length);
        return new Entry(id, type, name, (int)offset, (int)length, called);
    }

    /// <summary>Creates the content of a bundle file.</summary>
    public static byte[] Write(ulong name, IEnumerable<ulong> refs, IReadOnlyList<Entry> objects, ReadOnlySpan<byte> area)
    {
        using MemoryStream head = new();
        using (Utf8JsonWriter json = new(head))
        {
            json.WriteStartObject();
            json.WriteNumber("name", name);
            json.WriteStartArray("refs");
            foreach (ulong other in refs) json.WriteNumberValue(other);
            json.WriteEndArray();
            json.WriteStartArray("objects");
            foreach (Entry entry in objects)
            {
                json.WriteStartObject();
                json.WriteNumber("id", entry.Id);
                json.WriteString("type", entry.Type);
                if (entry.Name.Length > 0) json.WriteString("name", entry.Name);
                if (entry.Called.Length > 0) json.WriteString("called", entry.Called);
                json.WriteStartArray("at");
                json.WriteNumberValue(entry.Offset);
                json.WriteNumberValue(entry.Length);
                json.WriteEndArray();
                json.WriteEndObject();
            }
            json.WriteEndArray();
            json.WriteEndObject();
        }
        int start = Align(HEAD_START + (int)head.Length);
        var bytes = new byte[start + area.Length];
        Magic.CopyTo(bytes);
        BinaryPrimitives.WriteInt32LittleEndian(bytes.AsSpan(Magic.Length), (int)head.Length);
        head.GetBuffer().AsSpan(0, (int)head.Length).CopyTo(bytes.AsSpan(HEAD_START));
        area.CopyTo(bytes.AsSpan(start));
        return bytes;
    }
}

using System;
using System.Buffers;
using System.Buffers.Binary;
using System.IO;
using System.Text;
using Engine;
using Norq.Utils.Encoding;

namespace Norq.Archive;

/// <summary>
/// Reads and writes manifests and the database. Their files contain the serialized data and a checksum. If a key is given, the whole file
/// is also compressed and encrypted.
/// </summary>
public static class ArchiveUtils
{
    public interface ISerializable
    {
        void Serialize(BinaryWriter writer);
        void Deserialize(BinaryReader reader);
    }

    const int LIMIT = 0x800000;
    /// <summary>Maximum compression ratio: LZF's longest back reference expands 3 bytes to 264.</summary>
    const int MAX_GROWTH = 88;

    static readonly UTF8Encoding s_text = new(encoderShouldEmitUTF8Identifier: false, throwOnInvalidBytes: true);

    /// <summary>Writes the file. Logs an error and returns false if this fails, or if the data is too large to be read again.</summary>
    public static bool Save<T>(T value, string path, byte[]? key) where T : ISerializable
    {
        try
        {
            Files.WriteAtomically(path, Serialize(value, key));
            return true;
        }
        catch (Exception error)
        {
            Report<T>("serialize", error);
            return false;
        }
    }

    /// <summary>Reads a file. Returns null if there is none. If it can't be read, logs an error and returns null.</summary>
    public static T? Load<T>(string path, byte[]? key) where T : class, ISerializable, new()
    {
        if (!File.Exists(path)) return null;
        byte[] bytes;
        try
        {
            bytes = Files.Read(path);
        }
        catch (Exception error)
        {
            Report<T>("load", error);
            return null;
        }
        return Deserialize<T>(bytes, key);
    }

    /// <summary>Like <see cref="Load"/>, for bytes in memory. With a key, the given array is decrypted in place.</summary>
    public static T? Deserialize<T>(byte[] bytes, byte[]? key) where T : class, ISerializable, new()
    {
        byte[]? buffer = null;
        try
        {
            int length = bytes.Length;
            if (key is { Length: > 0 })
            {
                Rc4.Encode(bytes, key);
                int capacity = LargestCapacity(bytes.Length);
                buffer = ArrayPool<byte>.Shared.Rent(capacity);
                length = Lzf.Decompress(bytes, buffer.AsSpan(0, capacity));
            }
            return Read<T>(buffer ?? bytes, length);
        }
        catch (Exception error)
        {
            Report<T>("deserialize", error);
            return null;
        }
        finally
        {
            if (buffer != null) ArrayPool<byte>.Shared.Return(buffer);
        }
    }

    /// <summary>
    /// Serializes a value and appends a checksum. If a key is given, also compresses and encrypts the result. Throws on failure.
    /// </summary>
    public static byte[] Serialize<T>(T value, byte[]? key) where T : ISerializable
    {
        var stream = new MemoryStream();
        var writer = new BinaryWriter(stream, s_text);
        value.Serialize(writer);
        writer.Write(Alder32.Calculate(stream.GetBuffer(), 0, (int)stream.Length));
        byte[] plain = stream.ToArray();
        if (key is not { Length: > 0 }) return plain;

        byte[] packed = Lzf.Compress(plain);
        if (LargestCapacity(packed.Length) < plain.Length)
            throw new InvalidDataException($"{plain.Length} bytes, compressed to {packed.Length}, exceed the largest buffer of readers.");
        Rc4.Encode(packed, key);
        return packed;
    }

    static T Read<T>(byte[] bytes, int length) where T : ISerializable, new()
    {
        int payload = length - sizeof(int);
        if (payload < 0 || Alder32.Calculate(bytes, 0, payload) != BinaryPrimitives.ReadInt32LittleEndian(bytes.AsSpan(payload)))
            throw new InvalidDataException("file corrupted.");
        var value = new T();
        value.Deserialize(new BinaryReader(new MemoryStream(bytes, 0, payload), s_text));
        return value;
    }

    /// <summary>
    /// Returns the maximum uncompressed length of a file with this compressed length. Readers allocate a buffer of this size, so the limit
    /// is part of the file format.
    /// </summary>
    static int LargestCapacity(int packed)
    {
        long capacity = 2L * packed;
        while (capacity > 0 && 2 * capacity < LIMIT)
            capacity *= 2;
        return (int)Math.Min(capacity, (long)packed * MAX_GROWTH);
    }

    static void Report<T>(string step, Exception error) => Log.Error(typeof(T).Name, $"Failed to {step} {typeof(T).Name}.\n{error}");
}

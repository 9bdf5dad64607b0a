using System;
using System.Buffers;
using System.Buffers.Binary;
using System.IO;
using System.Text;
using Engine;
using Norq.Utils.Encoding;

namespace Norq.Archive;

/// <summary>
/// The container of manifests and database: the payload, then its Adler-32 in 4 bytes. With a key both are packed by LZF and then
/// enciphered. The unpacked length is written nowhere: a reader tries twice the packed length, four times and so on below 8 MiB.
/// </summary>
public static class ArchiveUtils
{
    public interface ISerializable
    {
        void Serialize(BinaryWriter writer);
        void Deserialize(BinaryReader reader);
    }

    const int LIMIT = 0x800000;
    /// <summary>LZF's longest back reference writes 264 bytes for 3.</summary>
    const int MAX_GROWTH = 88;

    static readonly UTF8Encoding s_text = new(encoderShouldEmitUTF8Identifier: false, throwOnInvalidBytes: true);

    /// <summary>Logs a failure and returns false. Only a file that can be read again counts as saved.</summary>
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

    /// <summary>None when there is no such file, or, with an error in the log, when it can't be read.</summary>
    public static T? Load<T>(string path, byte[]? key) where T : class, ISerializable, new()
    {
        if (!File.Exists(path)) return null;
        byte[] bytes;
        try
        {
            bytes = File.ReadAllBytes(path);
        }
        catch (Exception error)
        {
            Report<T>("load", error);
            return null;
        }
        return Deserialize<T>(bytes, key);
    }

    /// <summary>As <see cref="Load"/>. With a key the given bytes are deciphered in place.</summary>
    public static T? Deserialize<T>(byte[] bytes, byte[]? key) where T : class, ISerializable, new()
    {
        byte[]? room = null;
        try
        {
            int length = bytes.Length;
            if (key is { Length: > 0 })
            {
                Rc4.Encode(bytes, key);
                int capacity = LargestCapacity(bytes.Length);
                room = ArrayPool<byte>.Shared.Rent(capacity);
                length = Lzf.Decompress(bytes, room.AsSpan(0, capacity));
            }
            return Read<T>(room ?? bytes, length);
        }
        catch (Exception error)
        {
            Report<T>("deserialize", error);
            return null;
        }
        finally
        {
            if (room != null) ArrayPool<byte>.Shared.Return(room);
        }
    }

    /// <summary>The container's bytes; a failure is raised.</summary>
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
            throw new InvalidDataException($"{plain.Length} bytes, packed to {packed.Length}, are more than a reader makes room for.");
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
    /// One pass into the last room that a reader tries takes what any of them would; more than the block can fill isn't needed.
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

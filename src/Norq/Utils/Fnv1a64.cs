using System;
using System.Buffers.Binary;
using System.Security.Cryptography;

namespace Norq.Utils.Encoding;

/// <summary>The 64-bit FNV-1a hash from which the names of content files are made.</summary>
public sealed class Fnv1a64 : HashAlgorithm
{
    const ulong BASIS = 0xCBF29CE484222325;
    const ulong PRIME = 0x100000001B3;

    ulong _hash = BASIS;

    /// <summary>
    /// Hashes the text's UTF-16 code units instead of bytes. If the text contains non-ASCII characters, the result therefore differs from
    /// the hash of its UTF-8 bytes.
    /// </summary>
    public static ulong GetHashValue(string text)
    {
        ulong hash = BASIS;
        foreach (char unit in text)
            hash = (hash ^ unit) * PRIME;
        return hash;
    }

    public override void Initialize() => _hash = BASIS;

    protected override void HashCore(byte[] array, int start, int size)
    {
        ArgumentNullException.ThrowIfNull(array);
        foreach (byte value in array.AsSpan(start, size))
            _hash = (_hash ^ value) * PRIME;
    }

    protected override byte[] HashFinal()
    {
        var bytes = new byte[sizeof(ulong)];
        BinaryPrimitives.WriteUInt64LittleEndian(bytes, _hash);
        return bytes;
    }
}

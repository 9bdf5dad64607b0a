using System;

namespace Norq.Utils.Encoding;

/// <summary>The RC4 stream cipher. It works in place, and the same call encrypts and decrypts. Each call restarts the key stream.</summary>
public static class Rc4
{
    public static void Encode(byte[] data, byte[] key) => Encode(data, 0, data.Length, key);

    public static void Encode(byte[]? data, int offset, int count, byte[]? key)
    {
        if (data == null || key == null) return;
        if (key.Length == 0) throw new IndexOutOfRangeException("The key is empty.");
        if ((uint)offset > (uint)data.Length || (uint)count > (uint)(data.Length - offset))
            throw new IndexOutOfRangeException($"The range {offset}, {count} lies outside the {data.Length} bytes.");
        Encode(data.AsSpan(offset, count), key);
    }

    static void Encode(Span<byte> data, byte[] key)
    {
        Span<byte> state = stackalloc byte[256];
        for (int n = 0; n < state.Length; n++)
            state[n] = (byte)n;
        byte j = 0;
        for (int n = 0; n < state.Length; n++)
        {
            j += (byte)(state[n] + key[n % key.Length]);
            (state[n], state[j]) = (state[j], state[n]);
        }
        byte i = 0;
        j = 0;
        foreach (ref byte value in data)
        {
            byte a = state[++i];
            byte b = state[j += a];
            state[i] = b;
            state[j] = a;
            value ^= state[(byte)(a + b)];
        }
    }
}

using System;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;
using Lanes = System.Runtime.Intrinsics.Vector256<uint>;

namespace Norq.Networking;

/// <summary>
/// The stream cipher for one direction of a connection.
/// Both sides generate the same ChaCha key stream from a seed, so the same call encrypts and decrypts.
/// </summary>
public sealed class NetworkEncoder
{
    const int CHUNK = 16 * 32;

    readonly byte[] _keys = new byte[CHUNK];
    readonly uint _seed;
    uint _block;
    int _used = CHUNK;

    public NetworkEncoder(uint seed) => _seed = seed;

    /// <summary>Encrypts or decrypts in place, and continues the key stream where the last call ended.</summary>
    public void Encode(Span<byte> bytes)
    {
        while (!bytes.IsEmpty)
        {
            if (_used == CHUNK)
            {
                FillKeys();
                _used = 0;
            }
            int count = Math.Min(bytes.Length, CHUNK - _used);
            Combine(bytes[..count], _keys.AsSpan(_used, count));
            _used += count;
            bytes = bytes[count..];
        }
    }

    static void Combine(Span<byte> bytes, ReadOnlySpan<byte> keys)
    {
        Span<Vector256<byte>> wide = MemoryMarshal.Cast<byte, Vector256<byte>>(bytes);
        ReadOnlySpan<Vector256<byte>> wideKeys = MemoryMarshal.Cast<byte, Vector256<byte>>(keys);
        for (int i = 0; i < wide.Length; i++)
            wide[i] ^= wideKeys[i];
        for (int i = wide.Length * 32; i < bytes.Length; i++)
            bytes[i] ^= keys[i];
    }

    /// <summary>
    /// Generates eight ChaCha blocks. Their words are interleaved: first word 0 of all eight blocks, then word 1 of all eight, and so on.
    /// </summary>
    void FillKeys()
    {
        // ChaCha's initial state: the constant "expand 32-byte k", the seed in all eight words of the key, the block number, and zeros.
        Lanes k0 = Vector256.Create(0x61707865u), k1 = Vector256.Create(0x3320646eu);
        Lanes k2 = Vector256.Create(0x79622d32u), k3 = Vector256.Create(0x6b206574u);
        Lanes seed = Vector256.Create(_seed), blocks = Vector256.Create(_block) + Vector256.Create(0u, 1, 2, 3, 4, 5, 6, 7);
        Lanes a0 = k0, a1 = k1, a2 = k2, a3 = k3;
        Lanes b0 = seed, b1 = seed, b2 = seed, b3 = seed, c0 = seed, c1 = seed, c2 = seed, c3 = seed;
        Lanes d0 = blocks, d1 = Lanes.Zero, d2 = Lanes.Zero, d3 = Lanes.Zero;
        for (int round = 0; round < 20; round += 2)
        {
            Quarter(ref a0, ref b0, ref c0, ref d0);
            Quarter(ref a1, ref b1, ref c1, ref d1);
            Quarter(ref a2, ref b2, ref c2, ref d2);
            Quarter(ref a3, ref b3, ref c3, ref d3);
            Quarter(ref a0, ref b1, ref c2, ref d3);
            Quarter(ref a1, ref b2, ref c3, ref d0);
            Quarter(ref a2, ref b3, ref c0, ref d1);
            Quarter(ref a3, ref b0, ref c1, ref d2);
        }
        Span<Lanes> keys = MemoryMarshal.Cast<byte, Lanes>(_keys.AsSpan());
        keys[0] = a0 + k0;
        keys[1] = a1 + k1;
        keys[2] = a2 + k2;
        keys[3] = a3 + k3;
        keys[4] = b0 + seed;
        keys[5] = b1 + seed;
        keys[6] = b2 + seed;
        keys[7] = b3 + seed;
        keys[8] = c0 + seed;
        keys[9] = c1 + seed;
        keys[10] = c2 + seed;
        keys[11] = c3 + seed;
        keys[12] = d0 + blocks;
        keys[13] = d1;
        keys[14] = d2;
        keys[15] = d3;
        _block += 8;
    }

    static void Quarter(ref Lanes a, ref Lanes b, ref Lanes c, ref Lanes d)
    {
        a += b;
        d = RotateLeft(d ^ a, 16);
        c += d;
        b = RotateLeft(b ^ c, 12);
        a += b;
        d = RotateLeft(d ^ a, 8);
        c += d;
        b = RotateLeft(b ^ c, 7);
    }

    static Lanes RotateLeft(Lanes v, int bits) => v << bits | v >>> 32 - bits;
}
